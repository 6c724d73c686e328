import { type KeyValueStorage, StorageLayer } from '../platform/storage.ts';

/** An entry of which only the length counts. */
const reserve = 'reserved-room';
/** Enough for the notes on some hundred records. */
const size = 50_000;

/**
 * Keeps some room for notes that must be written however full the storage is: a phone that can't note what it has told the
 * server, and what the server has answered, later takes the driver's own older state for somebody else's change.
 */
export class ReservedRoom extends StorageLayer {
  readonly #isNote: (key: string) => boolean;
  #reserved: number;

  constructor(storage: KeyValueStorage, isNote: (key: string) => boolean) {
    super(storage);
    this.#isNote = isNote;
    this.#reserved = storage.getItem(reserve)?.length ?? 0;
  }

  setItem(key: string, value: string): void {
    try {
      this.below.setItem(key, value);
    } catch (error) {
      if (!this.#isNote(key)) throw error;
      this.#useReserve(key, value);
      return;
    }
    if (this.#isNote(key)) this.#reserve(size);
  }
  /** A note gives back the room that it had: else the driver's records would take it, one short note after the other. */
  removeItem(key: string): void {
    const freed = this.#isNote(key) ? this.#lengthOf(key) : 0;
    this.below.removeItem(key);
    if (freed > 0) this.#reserve(Math.min(this.#reserved + freed, size));
  }

  #lengthOf(key: string): number {
    const value = this.below.getItem(key);
    return value === null ? 0 : key.length + value.length;
  }

  #useReserve(key: string, value: string): void {
    let left = this.#reserved;
    const before = this.#lengthOf(key);
    this.below.removeItem(reserve);
    this.#reserved = 0;
    try {
      this.below.setItem(key, value);
      left -= key.length + value.length - before;
    } finally {
      if (left > 0) this.#reserve(left);
    }
  }

  #reserve(length: number): void {
    if (this.#reserved === length) return;
    try {
      this.below.setItem(reserve, ' '.repeat(length));
      this.#reserved = length;
    } catch {
      console.info('The storage is full, but for the reserve.');
    }
  }
}
