import { closeKeyboard, scrollTop } from '../shell/PageShell.ts';
import type { Field } from './Field.ts';

interface Step {
  readonly field: Pick<Field<unknown>, 'row' | 'focus'>;
  /** True once the box is full: the focus then moves on without Enter. */
  readonly isFull?: () => boolean;
  readonly ignoresEnter?: () => boolean;
}

type TextField = Step['field'] & { readonly value: string | null };

/** The length of "(555) 123-4567". */
const phoneLength = 14;
const postalLengths: Readonly<Record<string, number>> = { US: 5, CA: 7 };

/** Lets a form be filled in from the keyboard alone: Enter moves to the next field, and out of the last one. */
export class FocusManager {
  #steps: readonly Step[] = [];

  /** `form` holds all the fields of the chain. */
  constructor(form: HTMLElement) {
    form.addEventListener('keydown', ({ key, repeat, isComposing, target }) => {
      const step = this.#stepOf(target);
      if (key === 'Enter' && !repeat && !isComposing && step && !step.ignoresEnter?.()) this.#next(step);
    });
    form.addEventListener('input', ({ target }) => {
      const step = this.#stepOf(target);
      if (step?.isFull?.()) this.#next(step);
    });
  }

  /** The order of the fields; phone and postal-code boxes are made with the functions below. */
  set fields(fields: readonly (Step['field'] | Step)[]) {
    this.#steps = fields.map((field) => ('field' in field ? field : { field }));
  }

  #stepOf(target: EventTarget | null): Step | undefined {
    return this.#steps.find(({ field }) => field.row.contains(target as Node));
  }

  #next(step: Step): void {
    const next = this.#steps[this.#steps.indexOf(step) + 1];
    if (next) {
      next.field.focus();
    } else {
      closeKeyboard();
      scrollTop();
    }
  }
}

export const phoneStep = (field: TextField): Step => ({
  field,
  isFull: () => field.value?.length === phoneLength,
});

/** Outside the United States and Canada a postal code has no known end, and Enter stays in the box. */
export const postalCodeStep = (field: TextField, country: () => string | null): Step => ({
  field,
  isFull: () => field.value?.length === postalLengths[country() ?? ''],
  ignoresEnter: () => postalLengths[country() ?? ''] === undefined,
});
