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

function restore(storage: KeyValueStorage, entries: ReadonlyMap<string, string | null>): void {
  for (const [key, value] of entries) {
    if (value === null) storage.removeItem(key);
    else storage.setItem(key, value);
  }
}

/**
 * Takes back what had been begun when the app was killed. Before anything else is written: what the entries had said fits
 * into a full storage only in the place of the note.
 */
export function takeBackUnfinished(storage: KeyValueStorage): void {
  const begun = storage.getItem(unfinished);
  if (begun === null) return;
  const before = readNote(begun);
  try {
    restore(storage, before);
  } catch {
    storage.removeItem(unfinished);
    restore(storage, before);
  }
  storage.removeItem(unfinished);
}

/** Makes several changes happen as one, although the app may be killed between any two. */
export class AtomicStorage extends StorageLayer {
  #before: Map<string, string | null> | null = null;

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
