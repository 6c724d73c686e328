import { MemoryStorage } from '../storage.ts';

/** A storage that refuses changes after a while, as a full one does or one whose app was killed. */
export class FailingStorage extends MemoryStorage {
  changesLeft = Number.POSITIVE_INFINITY;
  /** How many more characters it takes. */
  roomLeft = Number.POSITIVE_INFINITY;
  /** How often it was changed so far. */
  changes = 0;

  override setItem(key: string, value: string): void {
    this.#fill(value.length - (this.getItem(key)?.length ?? 0));
    this.#count();
    super.setItem(key, value);
  }
  override removeItem(key: string): void {
    this.#count();
    this.#fill(-(this.getItem(key)?.length ?? 0));
    super.removeItem(key);
  }
  #fill(growth: number): void {
    if (growth > this.roomLeft) throw new Error('The storage is full.');
    this.roomLeft -= growth;
  }
  #count(): void {
    if (this.changesLeft === 0) throw new Error('The storage is full.');
    this.changesLeft--;
    this.changes++;
  }
}
