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
  #isWhole = false;

  constructor(storage: KeyValueStorage, isNote: (key: string) => boolean) {
    super(storage);
    this.#isNote = isNote;
    this.#isWhole = this.#reserved === size;
  }

  setItem(key: string, value: string): void {
    try {
      this.below.setItem(key, value);
    } catch (error) {
      if (!this.#isNote(key)) throw error;
      this.#useReserve(key, value);
      return;
    }
    if (!this.#isWhole && this.#isNote(key)) this.#fill();
  }
  removeItem(key: string): void {
    this.below.removeItem(key);
  }

  get #reserved(): number {
    return this.below.getItem(reserve)?.length ?? 0;
  }

  #useReserve(key: string, value: string): void {
    const left = this.#reserved - key.length - value.length;
    this.#isWhole = false;
    this.below.removeItem(reserve);
    this.below.setItem(key, value);
    if (left > 0) this.below.setItem(reserve, ' '.repeat(left));
  }

  #fill(): void {
    try {
      this.below.setItem(reserve, ' '.repeat(size));
      this.#isWhole = true;
    } catch {
      console.info('The storage is full, but for the reserve.');
    }
  }
}
