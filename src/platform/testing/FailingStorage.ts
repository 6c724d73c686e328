import { MemoryStorage } from '../storage.ts';

/** A storage that refuses changes after a while, as a full one does or one whose app was killed. */
export class FailingStorage extends MemoryStorage {
  changesLeft = Number.POSITIVE_INFINITY;
  /** How often it was changed so far. */
  changes = 0;

  override setItem(key: string, value: string): void {
    this.#count();
    super.setItem(key, value);
  }
  override removeItem(key: string): void {
    this.#count();
    super.removeItem(key);
  }
  #count(): void {
    if (this.changesLeft === 0) throw new Error('The storage is full.');
    this.changesLeft--;
    this.changes++;
  }
}
