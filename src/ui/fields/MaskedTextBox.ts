import type { Widget } from '../binder.ts';
import { Mask, phoneMask } from './mask.ts';
import { boxWith, InputField } from './textBoxes.ts';

/** A text box with an input mask: phone numbers, postal codes, years. */
export class MaskedTextBox extends InputField<string | null> {
  #mask = new Mask('');

  constructor(row: HTMLElement, mask: string) {
    super(row);
    this.input.autocapitalize = 'characters';
    this.input.autocorrect = 'off';
    this.input.spellcheck = false;
    // Before Ionic sees the input, so that its value and the driver's agree.
    row.addEventListener('input', (event) => this.#takeInput(event as InputEvent), { capture: true });
    row.addEventListener('focusin', (event) => this.#placeCaret(event.target as HTMLInputElement));
    row.addEventListener('click', ({ target }) => {
      const isSelecting = target instanceof HTMLInputElement && target.selectionStart !== target.selectionEnd;
      if (target instanceof HTMLInputElement && !isSelecting) this.#placeCaret(target);
    });
    this.setMask(mask);
  }

  override get isFull(): boolean {
    return this.#mask.isComplete;
  }

  /** Another mask empties the box. */
  setMask(mask: string): void {
    this.#mask = new Mask(mask);
    this.input.inputmode = /[AaBC]/.test(mask) ? 'text' : 'numeric';
    this.#draw(this.input);
  }

  protected read(): string | null {
    return this.#mask.value || null;
  }

  protected show(value: string | null): void {
    this.#mask.set(value ?? '');
    this.#draw(this.input);
  }

  #takeInput(event: InputEvent): void {
    const box = event.target as HTMLInputElement;
    this.#mask.accept(box.value, box.selectionStart ?? box.value.length, event.inputType);
    this.#draw(box);
    this.#placeCaret(box);
  }

  #draw(box: HTMLInputElement | HTMLIonInputElement): void {
    box.value = this.#mask.shown;
    this.row.classList.toggle('is-empty', this.#mask.typed === '');
  }

  #placeCaret(box: HTMLInputElement): void {
    box.setSelectionRange(this.#mask.caret, this.#mask.caret);
  }
}

export const maskedBox =
  (mask: string): Widget<MaskedTextBox> =>
  (row) =>
    new MaskedTextBox(row, mask);

/** A phone or fax number. */
export const phoneBox = boxWith({ type: 'tel' }, (row) => {
  const box = new MaskedTextBox(row, phoneMask);
  box.movesOn = 'full';
  return box;
});
