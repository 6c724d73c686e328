import type { RecordBase } from '../../records/record.ts';
import { validateProperty } from '../../records/validation.ts';
import type { Widget } from '../binder.ts';
import { iconNamed } from '../icons.ts';
import type { Field } from './Field.ts';

type AnyField = Pick<Field<unknown>, 'name' | 'hasError'>;

/** The box under a form that lists what is wrong with it, and marks the rows. */
export class ValidationPanel {
  readonly #messages = document.createElement('ul');
  #marked: AnyField[] = [];

  constructor(readonly element: HTMLElement) {
    element.classList.add('validation-panel', 'removed');
    element.setAttribute('role', 'alert');
    element.replaceChildren(iconNamed('warning'), this.#messages);
  }

  get isEmpty(): boolean {
    return this.#messages.childElementCount === 0 && this.#marked.length === 0;
  }

  /** Holds the record against its constraints, field by field in this order. */
  validate(record: RecordBase, fields: readonly AnyField[]): void {
    for (const field of fields) {
      const violations = validateProperty(record, field.name);
      if (violations.length > 0) this.mark(field);
      for (const { message } of violations) this.addMessage(message);
    }
  }

  /** `fields`: the rows that it is about. */
  addMessage(text: string, ...fields: AnyField[]): void {
    for (const field of fields) this.mark(field);
    const message = document.createElement('li');
    message.textContent = text;
    this.#messages.append(message);
    this.element.classList.remove('removed');
  }

  mark(field: AnyField): void {
    field.hasError = true;
    this.#marked.push(field);
  }

  clear(): void {
    this.#messages.replaceChildren();
    for (const field of this.#marked) field.hasError = false;
    this.#marked = [];
    this.element.classList.add('removed');
  }
}

export const validationPanel: Widget<ValidationPanel> = (element) => new ValidationPanel(element);
