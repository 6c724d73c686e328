const slots: Record<string, RegExp> = {
  '#': /^[0-9]$/,
  '9': /^[0-9\s]$/,
  A: /^[A-Z]$/,
  a: /^[a-z]$/,
  B: /^[A-Za-z]$/,
  C: /^[A-Za-z0-9]$/,
};
const fixed = '/,*.-:(){}=+ ';

export const phoneMask = '(###) ###-####';
/** Some type it, and pastes bring it along. No number within the country begins with a 1. */
const countryCode = /^\D*1(?=(\D*\d){10})/;

/** A pattern such as "(###) ###-####" that lets only fitting characters in and shows the fixed ones itself. */
export class Mask {
  readonly #tests: readonly RegExp[];
  readonly #template: string;
  /** The accepted characters, without the fixed ones. */
  typed = '';

  constructor(private readonly mask: string) {
    const parts = [...mask];
    this.#tests = parts.flatMap((part) => slots[part] ?? []);
    this.#template = parts.map((part) => (part in slots ? '_' : fixed.includes(part) ? part : '')).join('');
  }

  /** The template with the slots filled so far. */
  get shown(): string {
    const typed = [...this.typed];
    return this.#template.replaceAll('_', () => typed.shift() ?? '_');
  }

  get isComplete(): boolean {
    return this.typed.length === this.#tests.length;
  }

  get value(): string {
    return this.isComplete ? this.shown : this.typed;
  }

  /** Where the next character goes. */
  get caret(): number {
    const free = this.shown.indexOf('_');
    return free < 0 ? this.shown.length : free;
  }

  /** Types the text through the mask. What does not fit is dropped and uses up no slot. */
  type(text: string): void {
    const all = this.typed + text;
    this.typed = '';
    for (const character of this.mask === phoneMask ? all.replace(countryCode, '') : all) {
      if (this.#tests[this.typed.length]?.test(character)) this.typed += character;
    }
  }

  /**
   * Takes over what the browser made of the shown text, by whatever way it got there: keys, the suggestions of a soft
   * keyboard, a paste or the phone's own filling in.
   */
  accept(edited: string, deletesForward: boolean): void {
    const shown = this.shown;
    let start = 0;
    while (start < shown.length && shown[start] === edited[start]) start += 1;
    let tail = 0;
    const longest = Math.min(shown.length, edited.length) - start;
    while (tail < longest && shown.at(-1 - tail) === edited.at(-1 - tail)) tail += 1;
    const end = shown.length - tail;
    const added = edited.slice(start, edited.length - tail);

    if (end === start) {
      this.type(added);
    } else if (end - start === 1 && added === '') {
      if (!deletesForward) this.typed = this.typed.slice(0, -1);
    } else {
      const slotsBefore = (position: number) =>
        [...this.#template.slice(0, position)].filter((character) => character === '_').length;
      const kept = this.typed.slice(slotsBefore(end));
      this.typed = this.typed.slice(0, slotsBefore(start));
      this.type(added + kept);
    }
  }
}
