import { defineCustomElement as definePicker } from '@ionic/core/components/ion-picker.js';
import { defineCustomElement as defineColumn } from '@ionic/core/components/ion-picker-column.js';
import { defineCustomElement as defineOption } from '@ionic/core/components/ion-picker-column-option.js';
import type { Widget } from '../binder.ts';
import type { Owner } from '../owner.ts';
import { ChoiceField } from './ChoiceField.ts';
import { choose } from './chooser.ts';
import { readNumber } from './readNumber.ts';

for (const define of [definePicker, defineColumn, defineOption]) define();

const twoDigits = (hundredths: number) => String(hundredths).padStart(2, '0');

/** A row that holds a rate in dollars and cents, from 0 to `max`. */
export class NumberTextBox extends ChoiceField<number | null> {
  max = 100;

  constructor(row: HTMLElement, owner: Owner) {
    super(row, owner, null);
  }

  protected override textOf(value: number | null): string {
    return value === null ? '' : value.toFixed(2);
  }

  protected override parse(text: string): number | null {
    const value = readNumber(text);
    return value !== null && value >= 0 && value <= this.max ? Math.round(value * 100) / 100 : null;
  }

  protected override async open(): Promise<void> {
    const hundredths = Math.round((this.value ?? 0) * 100);
    const whole = column('Dollars', this.max + 1, Math.floor(hundredths / 100), String);
    const cents = column('Cents', 100, hundredths % 100, (value) => `.${twoDigits(value)}`);
    const picker = document.createElement('ion-picker');
    picker.append(whole, cents);
    if (await choose(this.owner, this.row, this.title, picker)) {
      this.choose(Math.min(Number(`${whole.value}.${twoDigits(Number(cents.value))}`), this.max));
    }
  }
}

function column(
  label: string,
  count: number,
  value: number,
  text: (value: number) => string,
): HTMLIonPickerColumnElement {
  const element = document.createElement('ion-picker-column');
  element.setAttribute('aria-label', label);
  element.value = value;
  for (let index = 0; index < count; index += 1) {
    const option = document.createElement('ion-picker-column-option');
    option.value = index;
    option.textContent = text(index);
    element.append(option);
  }
  return element;
}

export const rateBox: Widget<NumberTextBox> = (row, owner) => new NumberTextBox(row, owner);
