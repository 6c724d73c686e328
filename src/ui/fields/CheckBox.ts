import type { Widget } from '../binder.ts';
import { Field } from './Field.ts';

/** A yes or no, with the box at the right. */
export class CheckBox extends Field<boolean> {
  readonly #box = document.createElement('ion-checkbox');

  constructor(row: HTMLElement) {
    super(row);
    this.#box.justify = 'space-between';
    this.label = row.getAttribute('label') ?? '';
    this.#box.addEventListener('ionChange', () => this.announceChange());
    row.append(this.#box);
  }

  protected read(): boolean {
    return this.#box.checked;
  }
  protected show(value: boolean | null): void {
    this.#box.checked = value === true;
  }
  override get value(): boolean {
    return super.value;
  }
  /** An absent value is a no. */
  override set value(value: boolean | null) {
    super.value = value === true;
  }

  override set label(label: string) {
    this.#box.textContent = label;
  }
}

export const checkBox: Widget<CheckBox> = (row) => new CheckBox(row);
