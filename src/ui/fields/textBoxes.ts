import type { Widget } from '../binder.ts';
import { Field } from './Field.ts';
import { readNumber } from './readNumber.ts';

/**
 * A row with an `<ion-input>`: the one that is there, where it needs attributes of its own, else a new one with the row's
 * label.
 */
export abstract class InputField<T> extends Field<T> {
  /** What leads from this box to the next one. Of a box that is full Enter leads on, too. */
  movesOn: 'enter' | 'full' | 'never' = 'enter';
  protected readonly input: HTMLIonInputElement;

  constructor(row: HTMLElement) {
    super(row);
    this.input = row.querySelector('ion-input') ?? row.appendChild(document.createElement('ion-input'));
    this.input.label ??= row.getAttribute('label') ?? undefined;
    this.input.labelPlacement = 'stacked';
    this.input.enterkeyhint ??= 'next';
    // Ionic leaves capitals to the driver, while a phone's keyboard begins every sentence with one.
    if (!this.input.hasAttribute('autocapitalize')) this.input.autocapitalize = 'sentences';
    this.input.addEventListener('ionInput', () => this.announceChange());
  }

  get text(): string {
    return String(this.input.value ?? '');
  }
  /** Types for the driver, who finds the text as it stands here. */
  set text(text: string) {
    this.input.value = text;
  }

  /** Whether nothing more can be typed. */
  get isFull(): boolean {
    return false;
  }

  /** Runs on Enter, once there is something in the box. */
  onEnter(act: () => void): void {
    this.row.addEventListener('keydown', ({ key, isComposing }) => {
      if (key === 'Enter' && !isComposing && this.text.trim() !== '') act();
    });
  }

  override set label(label: string) {
    this.input.label = label;
  }

  set readonly(readonly: boolean) {
    this.input.readonly = readonly;
  }

  override focus(): void {
    this.input.setFocus();
  }
}

/** A text that is stored as it was typed, blanks included. */
export class TextBox extends InputField<string> {
  protected read(): string {
    return this.text;
  }
  protected show(value: string | null): void {
    this.input.value = value ?? '';
  }
  override get value(): string {
    return super.value;
  }
  override set value(value: string | null) {
    super.value = value ?? '';
  }
  /** Null as long as there are only blanks. */
  get entered(): string | null {
    return this.text.trim() === '' ? null : this.text;
  }
}

/** A number that is typed. Its value is `null` both when nothing and when no number stands in the box. */
export class NumberBox extends InputField<number | null> {
  constructor(
    row: HTMLElement,
    /** What was computed has more than anybody reads. */
    private readonly decimals: number,
  ) {
    super(row);
    this.input.inputmode = 'decimal';
    this.input.autocomplete = 'off';
  }

  protected read(): number | null {
    const number = readNumber(this.text);
    return Number.isNaN(number) ? null : number;
  }
  protected show(value: number | null): void {
    this.input.value = value === null ? '' : String(Number(value.toFixed(this.decimals)));
  }

  override get problem(): string | null {
    return Number.isNaN(readNumber(this.text)) ? `"${this.text}" is not a number.` : null;
  }
}

/** A box whose `<ion-input>` has attributes of its own: they decide what keyboard the phone brings up. */
export const boxWith =
  <T>(attributes: Readonly<Record<string, string>>, box: Widget<T>): Widget<T> =>
  (row, owner) => {
    const input = row.querySelector('ion-input') ?? row.appendChild(document.createElement('ion-input'));
    for (const [name, value] of Object.entries(attributes)) input.setAttribute(name, value);
    return box(row, owner);
  };

export const textBox: Widget<TextBox> = (row) => new TextBox(row);
export const numberBox: Widget<NumberBox> = (row) => new NumberBox(row, 3);
/** For what a mile or an hour pays, which is agreed on to the hundredth of a cent. */
export const payBox: Widget<NumberBox> = (row) => new NumberBox(row, 4);
