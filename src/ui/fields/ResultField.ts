import type { Widget } from '../binder.ts';
import { labelAndValue } from './labelAndValue.ts';

/** A row with what a form works out from its entries. It is there while there is something to show. */
class ResultField {
  readonly #label: HTMLElement;
  readonly #text: HTMLElement;

  constructor(readonly row: HTMLElement) {
    ({ label: this.#label, value: this.#text } = labelAndValue(row));
    row.classList.add('removed');
  }

  show(text: string | null, label = ''): void {
    this.#label.textContent = label;
    this.#text.textContent = text;
    this.row.classList.toggle('removed', text === null);
  }
}

export const resultField: Widget<ResultField> = (row) => new ResultField(row);
