import { type Clock, systemClock } from './clock.ts';
import { database, result, written } from './database.ts';
import { attempt } from './device.ts';

/** Texts by key, read and written at once. A full storage throws and keeps what it had. */
export type KeyValueStorage = Pick<Storage, 'getItem' | 'setItem' | 'removeItem' | 'key' | 'length'>;

/** Whether the storage refused a change for want of room. */
export const isStorageFull = (error: unknown): boolean =>
  error instanceof DOMException && error.name === 'QuotaExceededError';

export class MemoryStorage implements KeyValueStorage {
  readonly #entries = new Map<string, string>();
  /** Made anew when keys have come or gone: who reads all entries asks for one key after the other. */
  #keys: string[] | null = null;

  get length(): number {
    return this.#entries.size;
  }
  key(index: number): string | null {
    this.#keys ??= [...this.#entries.keys()];
    return this.#keys[index] ?? null;
  }
  getItem(key: string): string | null {
    return this.#entries.get(key) ?? null;
  }
  setItem(key: string, value: string): void {
    if (!this.#entries.has(key)) this.#keys = null;
    this.#entries.set(key, value);
  }
  removeItem(key: string): void {
    this.#keys = null;
    this.#entries.delete(key);
  }
}

/** Stands between a storage and those who write to it. */
export abstract class StorageLayer implements KeyValueStorage {
  constructor(protected readonly below: KeyValueStorage) {}

  get length(): number {
    return this.below.length;
  }
  key(index: number): string | null {
    return this.below.key(index);
  }
  getItem(key: string): string | null {
    return this.below.getItem(key);
  }
  abstract setItem(key: string, value: string): void;
  abstract removeItem(key: string): void;
}

/** The new value of an entry; null: it was removed. */
export type Change = readonly [key: string, value: string | null];

/** The latest changes, on the disk within milliseconds. */
export interface Journal {
  read(): Promise<readonly Change[]>;
  append(changes: readonly Change[]): Promise<void>;
  /** Drops what had been appended when this was called. */
  clear(): Promise<void>;
}

/**
 * Stands in the storage once the journal has missed a change. What it holds is older from then on, and must not come back
 * over newer changes.
 */
const outdated = 'journal.outdated';

/** Longer than any web view takes to bring its key-value storage to the disk. */
const settlingTime = 30_000;

/**
 * A web view writes its key-value storage to the disk seconds after a change, and an app that is killed before then
 * loses what its driver had saved. So every change also goes into a journal, from which the next start brings it back.
 */
export class JournaledStorage extends StorageLayer {
  readonly #journal: Journal;
  readonly #clock: Clock;
  #unwritten: Change[] = [];
  #postpone = () => {};

  private constructor(storage: KeyValueStorage, journal: Journal, clock: Clock) {
    super(storage);
    this.#journal = journal;
    this.#clock = clock;
  }

  static async open(storage: KeyValueStorage, journal: Journal, clock: Clock): Promise<JournaledStorage> {
    if (storage.getItem(outdated) !== null) {
      await journal.clear();
      storage.removeItem(outdated);
    }
    let changes: Map<string, string | null>;
    try {
      changes = new Map(await journal.read());
      bringBack(storage, changes);
    } catch (error) {
      storage.setItem(outdated, 'true');
      throw error;
    }
    const journaled = new JournaledStorage(storage, journal, clock);
    if (changes.size > 0) journaled.#clearLater();
    return journaled;
  }

  setItem(key: string, value: string): void {
    this.below.setItem(key, value);
    this.#record([key, value]);
  }
  removeItem(key: string): void {
    this.below.removeItem(key);
    this.#record([key, null]);
  }

  /** What one callback changes goes to the disk together, or not at all. */
  #record(change: Change): void {
    if (this.#unwritten.push(change) > 1) return;
    queueMicrotask(() => {
      const changes = this.#unwritten;
      this.#unwritten = [];
      this.#journal.append(changes).catch((error) => {
        console.error('Failed to write the journal.', error);
        this.below.setItem(outdated, 'true');
      });
      this.#clearLater();
    });
  }

  /** Clears only after a quiet time: everything in the journal has then reached the storage's own files. */
  #clearLater(): void {
    this.#postpone();
    this.#postpone = this.#clock.after(settlingTime, async () => {
      try {
        await this.#journal.clear();
        this.below.removeItem(outdated);
      } catch (error) {
        console.error('Failed to clear the journal.', error);
      }
    });
  }
}

/** What shrinks comes first, so that an almost full storage has room for the rest. */
function bringBack(storage: KeyValueStorage, changes: ReadonlyMap<string, string | null>): void {
  const sizeOf = (key: string, value: string | null) => (value === null ? 0 : key.length + value.length);
  const growth = ([key, value]: Change) => sizeOf(key, value) - sizeOf(key, storage.getItem(key));
  for (const [key, value] of [...changes].sort((a, b) => growth(a) - growth(b))) {
    if (value === null) storage.removeItem(key);
    else if (storage.getItem(key) !== value) storage.setItem(key, value);
  }
}

const webViewJournal: Journal = {
  async read() {
    return result((await database()).transaction('journal').objectStore('journal').getAll());
  },
  async append(changes) {
    const transaction = (await database()).transaction('journal', 'readwrite', { durability: 'strict' });
    const journal = transaction.objectStore('journal');
    // In place of the entry's last change: what a driver has deleted is not to be read here.
    for (const change of changes) journal.put(change, change[0]);
    await written(transaction);
  },
  async clear() {
    const transaction = (await database()).transaction('journal', 'readwrite');
    transaction.objectStore('journal').clear();
    await written(transaction);
  },
};

/** `lasting` is false when the web view keeps nothing: all is gone once the app is closed, and the driver must know. */
export async function openStorage(): Promise<{ storage: KeyValueStorage; lasting: boolean }> {
  let storage: Storage;
  try {
    storage = window.localStorage;
  } catch (error) {
    console.error('The web view offers no storage.', error);
    return { storage: new MemoryStorage(), lasting: false };
  }
  // Else a phone that runs short of space may delete it all.
  attempt('promise to keep the storage', () => navigator.storage.persist());
  try {
    return { storage: await JournaledStorage.open(storage, webViewJournal, systemClock), lasting: true };
  } catch (error) {
    console.error('Changes of the last seconds are not safe from a sudden end: there is no journal.', error);
    return { storage, lasting: true };
  }
}

/** What the storage holds, in bytes, as web views count towards their limit: two for each byte of its JSON text. */
export function storageSize(storage: KeyValueStorage): number {
  const entries: Record<string, string | null> = {};
  for (let index = 0; index < storage.length; index++) {
    const key = storage.key(index) as string;
    entries[key] = storage.getItem(key);
  }
  return 2 * new TextEncoder().encode(JSON.stringify(entries)).length;
}
