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

/**
 * A pattern such as "(###) ###-####" that lets only fitting characters in and shows the fixed ones itself. What is taken
 * out of the middle leaves free slots: if the rest moved up, it would be another number.
 */
export class Mask {
  readonly #tests: readonly RegExp[];
  readonly #template: string;
  /** The accepted characters; null for a free slot. */
  readonly #slots: (string | null)[];

  constructor(private readonly mask: string) {
    const parts = [...mask];
    this.#tests = parts.flatMap((part) => slots[part] ?? []);
    this.#template = parts.map((part) => (part in slots ? '_' : fixed.includes(part) ? part : '')).join('');
    this.#slots = this.#tests.map(() => null);
  }

  /** The template with the slots filled so far. */
  get shown(): string {
    const characters = this.#slots.values();
    return this.#template.replaceAll('_', () => characters.next().value ?? '_');
  }

  /** The accepted characters, without the fixed ones. */
  get typed(): string {
    return this.#slots.join('');
  }

  get isComplete(): boolean {
    return this.#isWhole(this.#slots);
  }

  /** The whole shown text once the mask is full, before that the typed characters alone. */
  get value(): string {
    return this.isComplete ? this.shown : this.typed;
  }

  /** Where the next character goes. */
  get caret(): number {
    const free = this.shown.indexOf('_');
    return free < 0 ? this.shown.length : free;
  }

  set(text: string): void {
    this.#slots.fill(null);
    this.#fill(text);
  }

  /**
   * Takes over what the browser made of the shown text, by whatever way it got there: keys, the suggestions of a soft
   * keyboard, a paste or the phone's own filling in.
   */
  accept(edited: string, caret: number, inputType: string): void {
    const shown = this.shown;
    // A digit behind the caret is an old one, though it may be the same as the one that was typed over it.
    const behind = edited.slice(caret);
    const tail = shown.endsWith(behind) ? behind.length : 0;
    const end = shown.length - tail;
    const longest = Math.min(caret, end);
    let start = 0;
    while (start < longest && shown[start] === edited[start]) start += 1;
    const added = edited.slice(start, edited.length - tail);

    // What takes the place of the whole text may have characters in common with it.
    const whole = [added, edited].find(
      (text) => !text.includes('_') && this.#isWhole(this.#charactersOf(text)),
    );
    if (whole !== undefined) {
      this.set(whole);
    } else if (end - start === 1 && added === '' && inputType !== 'insertText') {
      if (inputType !== 'deleteContentForward') this.#takeBack();
    } else {
      const slotsBefore = (position: number) => this.#template.slice(0, position).split('_').length - 1;
      const [first, last] = [slotsBefore(start), slotsBefore(end)];
      // Behind more than was selected, nothing would be in its place any more.
      const isLonger = start < end && this.#charactersOf(added).length > last - first;
      this.#slots.fill(null, first, isLonger ? undefined : last);
      this.#fill(added);
    }
  }

  /** Those that fit somewhere. Not every keyboard writes capitals by itself. */
  #charactersOf(text: string): string[] {
    const national = this.mask === phoneMask ? text.replace(countryCode, '') : text;
    const all = this.mask.includes('A') ? national.toUpperCase() : national;
    return [...all].filter((character) => this.#tests.some((test) => test.test(character)));
  }

  #isWhole(characters: readonly (string | null)[]): boolean {
    const areAllThere =
      characters.length === this.#tests.length &&
      characters.every((character, index) => character !== null && this.#tests[index]?.test(character));
    // After a country code, one more digit is to come.
    return areAllThere && !(this.mask === phoneMask && characters[0] === '1');
  }

  /** What does not fit the next free slot is dropped and uses up none. */
  #fill(text: string): void {
    for (const character of this.#charactersOf(text)) {
      const free = this.#slots.indexOf(null);
      if (this.#tests[free]?.test(character)) this.#slots[free] = character;
    }
  }

  /** Takes away the character before the caret, or else the last one. */
  #takeBack(): void {
    const free = this.#slots.indexOf(null);
    const taken = free > 0 ? free - 1 : this.#slots.findLastIndex((character) => character !== null);
    if (taken >= 0) this.#slots[taken] = null;
  }
}
