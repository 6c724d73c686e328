import type { Owner } from '../owner.ts';
import { closeKeyboard } from '../shell/PageShell.ts';
import { Field } from './Field.ts';
import { labelAndValue } from './labelAndValue.ts';

/** A row that shows its value and opens something to choose another: a tap, Enter or a paste changes it. */
export abstract class ChoiceField<T> extends Field<T> {
  readonly #label: HTMLElement;
  readonly #text: HTMLElement;
  #value: T;
  #isProposal = false;

  constructor(
    row: HTMLElement,
    protected readonly owner: Owner,
    initial: T,
  ) {
    super(row);
    this.#value = initial;
    ({ label: this.#label, value: this.#text } = labelAndValue(row));
    Object.assign(row, { button: true, detail: true });
    row.addEventListener('click', () => {
      closeKeyboard();
      this.open();
    });
    row.addEventListener('paste', (event) => {
      const text = event.clipboardData?.getData('text/plain') ?? '';
      const value = this.parse(text.trim());
      if (value !== null) this.choose(value);
    });
  }

  /** Lets the driver choose; ends with `choose`, or with nothing. */
  protected abstract open(): Promise<void>;
  protected abstract textOf(value: T): string;
  /** The value that a pasted text stands for, `null` if it is not in the field's form or out of its limits. */
  protected abstract parse(text: string): NonNullable<T> | null;
  /** What reads the same is the same: a stored time has seconds that nobody sees. */
  protected equal(a: T, b: T): boolean {
    return this.textOf(a) === this.textOf(b);
  }

  protected read(): T {
    return this.#value;
  }
  protected show(value: T): void {
    this.#isProposal = false;
    this.#value = value;
    this.#text.textContent = this.textOf(value);
  }

  /** Shows a value that nobody has chosen yet: choosing it is a change. */
  propose(value: T): void {
    this.value = value;
    this.#isProposal = true;
  }

  protected choose(value: T): void {
    if (!this.#isProposal && this.equal(value, this.#value)) return;
    this.show(value);
    this.announceChange();
  }

  override set label(label: string) {
    this.#label.textContent = label;
  }
  /** The label, as the heading of what the row opens. */
  protected get title(): string {
    return this.#label.textContent ?? '';
  }

  set disabled(disabled: boolean) {
    Object.assign(this.row, { button: !disabled, detail: !disabled, disabled });
  }
}
