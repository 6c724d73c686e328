import type { KeyValueStorage } from '../platform/storage.ts';

/** `rest`: until a whole synchronisation has been through. */
const parts = ['settings', 'log', 'rest'] as const;
type Part = (typeof parts)[number];

const notes = {
  settings: 'The settings are still to come from the server.',
  log: 'The log is still to come from the server.',
};

const keyOf = (part: Part) => `still.to.come.${part}`;

/**
 * Knows what the server has of the driver who signed in and the phone has not. Until then an empty list says nothing, and
 * nothing may be concluded from it. It is noted at the sign-in, so that a phone without a note has everything.
 */
export class StillToCome {
  constructor(private readonly storage: KeyValueStorage) {}

  /** Before the user is stored: whoever is signed in has a true note. */
  begin(isNewDriver: boolean): void {
    this.clear();
    for (const part of parts) {
      if (part === 'rest' || !isNewDriver) this.storage.setItem(keyOf(part), 'noted');
    }
  }

  /** Nobody knows the days and rules of a log whose settings are missing. */
  has(part: Part): boolean {
    return this.#isNoted(part) || (part === 'log' && this.#isNoted('settings'));
  }

  /** What stands in the place of a part that is missing; blank once it is there. */
  noteOn(part: keyof typeof notes): string {
    return this.has(part) ? notes[part] : '';
  }

  /** What a list says that may lack something. */
  get noteOnLists(): string {
    return this.isAnything ? 'Some records are still to come from the server.' : '';
  }

  get isAnything(): boolean {
    return parts.some((part) => this.#isNoted(part));
  }

  hasCome(part: Part): void {
    if (this.#isNoted(part)) this.storage.removeItem(keyOf(part));
  }

  /** At sign-out. */
  clear(): void {
    for (const part of parts) this.hasCome(part);
  }

  #isNoted(part: Part): boolean {
    return this.storage.getItem(keyOf(part)) !== null;
  }
}
