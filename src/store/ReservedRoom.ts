import type { KeyValueStorage } from '../platform/storage.ts';

/** An entry of which only the length counts. */
const reserve = 'reserved-room';
/** Enough for the notes on some hundred records. */
const size = 50_000;

/**
 * Keeps some room for notes that must be written however full the storage is: a phone that can't note what it has told the
 * server, and what the server has answered, later takes the driver's own older state for somebody else's change.
 */
export class ReservedRoom implements KeyValueStorage {
  readonly #storage: KeyValueStorage;
  readonly #isNote: (key: string) => boolean;
  #isWhole = false;

  constructor(storage: KeyValueStorage, isNote: (key: string) => boolean) {
    this.#storage = storage;
    this.#isNote = isNote;
    this.#isWhole = this.#reserved === size;
  }

  get length(): number {
    return this.#storage.length;
  }
  key(index: number): string | null {
    return this.#storage.key(index);
  }
  getItem(key: string): string | null {
    return this.#storage.getItem(key);
  }
  setItem(key: string, value: string): void {
    try {
      this.#storage.setItem(key, value);
    } catch (error) {
      if (!this.#isNote(key)) throw error;
      this.#useReserve(key, value);
      return;
    }
    if (!this.#isWhole && this.#isNote(key)) this.#fill();
  }
  removeItem(key: string): void {
    this.#storage.removeItem(key);
  }

  get #reserved(): number {
    return this.#storage.getItem(reserve)?.length ?? 0;
  }

  #useReserve(key: string, value: string): void {
    const left = this.#reserved - key.length - value.length;
    this.#isWhole = false;
    this.#storage.removeItem(reserve);
    this.#storage.setItem(key, value);
    if (left > 0) this.#storage.setItem(reserve, ' '.repeat(left));
  }

  #fill(): void {
    try {
      this.#storage.setItem(reserve, ' '.repeat(size));
      this.#isWhole = true;
    } catch {
      console.info('The storage is full, but for the reserve.');
    }
  }
}
