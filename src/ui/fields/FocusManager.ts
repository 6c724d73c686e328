import { closeKeyboard, scrollTop } from '../shell/PageShell.ts';
import type { InputField } from './textBoxes.ts';

type Box = Pick<InputField<unknown>, 'row' | 'focus' | 'hidden' | 'isFull' | 'movesOn'>;

/** Lets a form be filled in from the keyboard alone: Enter moves to the next field, and out of the last one. */
export class FocusManager {
  /** In the order in which the focus moves. Those that are hidden are passed over. */
  fields: readonly Box[] = [];

  /** `form` holds all the fields of the chain. */
  constructor(form: HTMLElement) {
    form.addEventListener('keydown', ({ key, repeat, isComposing, target }) => {
      const box = this.#boxOf(target);
      if (key === 'Enter' && !repeat && !isComposing && box && box.movesOn !== 'never') this.#next(box);
    });
    form.addEventListener('input', ({ target }) => {
      const box = this.#boxOf(target);
      if (box?.movesOn === 'full' && box.isFull) this.#next(box);
    });
  }

  #boxOf(target: EventTarget | null): Box | undefined {
    return this.fields.find(({ row }) => row.contains(target as Node));
  }

  #next(box: Box): void {
    const next = this.fields.slice(this.fields.indexOf(box) + 1).find(({ hidden }) => !hidden);
    if (next) {
      next.focus();
    } else {
      closeKeyboard();
      scrollTop();
    }
  }
}
