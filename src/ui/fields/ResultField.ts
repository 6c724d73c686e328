import type { Widget } from '../binder.ts';
import './fields.css';

/** A row with what a form works out from its entries. It is there while there is something to show. */
class ResultField {
  readonly #label = document.createElement('div');
  readonly #text = document.createElement('div');

  constructor(readonly row: HTMLElement) {
    row.classList.add('field', 'removed');
    this.#label.className = 'field-label';
    this.#text.className = 'field-value';
    const texts = document.createElement('ion-label');
    texts.append(this.#label, this.#text);
    row.append(texts);
  }

  show(text: string | null, label = ''): void {
    this.#label.textContent = label;
    this.#text.textContent = text;
    this.row.classList.toggle('removed', text === null);
  }
}

export const resultField: Widget<ResultField> = (row) => new ResultField(row);
