import { type KeyValueStorage, StorageLayer } from '../platform/storage.ts';

/** Holds what the entries changed so far had said, as long as changes that belong together are under way. */
const unfinished = 'unfinished-changes';

/** Empty when the note is damaged: the app must start all the same. */
function readNote(note: string): ReadonlyMap<string, string | null> {
  try {
    return new Map(JSON.parse(note));
  } catch {
    // The error quotes what is stored, which belongs in no log.
    console.error('What was begun cannot be taken back: the note of it is damaged.');
    return new Map();
  }
}

/**
 * Makes several changes happen as one. The app may be killed between any two; the next start then takes back what had
 * been begun.
 */
export class AtomicStorage extends StorageLayer {
  #before: Map<string, string | null> | null = null;

  constructor(storage: KeyValueStorage) {
    super(storage);
    const begun = storage.getItem(unfinished);
    if (begun === null) return;
    const before = readNote(begun);
    try {
      this.#restore(before);
    } catch {
      // A full storage has no room for both the entries and the note of them.
      storage.removeItem(unfinished);
      this.#restore(before);
    }
    storage.removeItem(unfinished);
  }

  #restore(entries: ReadonlyMap<string, string | null>): void {
    for (const [key, value] of entries) {
      if (value === null) this.below.removeItem(key);
      else this.below.setItem(key, value);
    }
  }

  /** A change that fails ends the work, and those before it stay: memory has them too. */
  together<T>(work: () => T): T {
    if (this.#before) return work();
    this.#before = new Map();
    try {
      return work();
    } finally {
      if (this.#before?.size) this.below.removeItem(unfinished);
      this.#before = null;
    }
  }

  setItem(key: string, value: string): void {
    this.#remember(key);
    this.below.setItem(key, value);
  }
  removeItem(key: string): void {
    this.#remember(key);
    this.below.removeItem(key);
  }

  #remember(key: string): void {
    if (!this.#before || this.#before.has(key)) return;
    this.#before.set(key, this.below.getItem(key));
    try {
      this.below.setItem(unfinished, JSON.stringify([...this.#before]));
    } catch (error) {
      // Also deletions come through here, and they are what helps a full storage.
      console.error('Changes that belong together are made one by one.', error);
      this.below.removeItem(unfinished);
      this.#before = null;
    }
  }
}
