import type { Widget } from '../binder.ts';
import './fields.css';

/** The row that says how saving goes. */
export class LoadingMessage {
  readonly #spinner = document.createElement('ion-spinner');
  readonly #text = document.createElement('span');

  constructor(readonly element: HTMLElement) {
    element.classList.add('saving-message', 'removed');
    element.setAttribute('role', 'status');
    this.#spinner.ariaHidden = 'true';
    this.#text.dataset.field = 'loadingText';
    element.replaceChildren(this.#spinner, this.#text);
  }

  /** Shows a text; the spinner turns while the app is busy, as a text that ends in "..." says. */
  show(text: string, isBusy = text.endsWith('...')): void {
    this.#text.textContent = text;
    this.#spinner.classList.toggle('removed', !isBusy);
    this.element.classList.remove('removed', 'assertive', 'balanced');
  }

  showError(text: string): void {
    this.show(text, false);
    this.element.classList.add('assertive');
  }

  showSuccess(text: string): void {
    this.show(text, false);
    this.element.classList.add('balanced');
  }

  hide(): void {
    this.element.classList.add('removed');
  }
}

export const savingMessage: Widget<LoadingMessage> = (element) => new LoadingMessage(element);
