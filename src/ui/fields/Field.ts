import './fields.css';

/**
 * One row of a form. Its element is an `<ion-item data-field="…" label="…">`; the field puts label and value into it.
 */
export abstract class Field<T> {
  readonly #listeners: (() => void)[] = [];

  constructor(readonly row: HTMLElement) {
    row.classList.add('field');
  }

  /** What the form holds: `value` is what the driver sees, without the changes that he cancelled. */
  protected abstract read(): T;
  protected abstract show(value: T): void;

  get value(): T {
    return this.read();
  }
  /** Shows a value without telling anybody: `onChange` is about what the driver does. */
  set value(value: T) {
    this.show(value);
  }

  /** The `data-field` of the row, which is also the name of the record's property. */
  get name(): string {
    return this.row.dataset.field ?? '';
  }

  /** Why what was typed is no value of this field; `null` if it is one. */
  get problem(): string | null {
    return null;
  }

  /** Ends once the value is there, where that takes a moment after the driver has given it. */
  get arrival(): Promise<void> | null {
    return null;
  }

  abstract set label(label: string);

  /** Calls the listener after each change that the driver makes. */
  onChange(listener: () => void): void {
    this.#listeners.push(listener);
  }

  protected announceChange(): void {
    for (const listener of this.#listeners) listener();
  }

  /** Whether the whole row is hidden. */
  get hidden(): boolean {
    return this.row.classList.contains('removed');
  }
  set hidden(hidden: boolean) {
    this.row.classList.toggle('removed', hidden);
  }

  set hasError(hasError: boolean) {
    this.row.classList.toggle('has-error', hasError);
  }

  focus(): void {
    this.row.focus();
  }
}
