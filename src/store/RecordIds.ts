import type { KeyValueStorage } from '../platform/storage.ts';
import { type RecordClass, typesSharingIds } from '../records/index.ts';
import { entryKey } from './entries.ts';

/** The ids of the server begin above it. */
const highestFirstId = 999_999_999;

/**
 * The ids of new records, for all stores: a record that was deleted here but not yet on the server keeps its id in the
 * store of expected states, and a new one must not take its place.
 */
export class RecordIds {
  readonly #storage: KeyValueStorage;
  readonly #prefixes: readonly string[];
  readonly #random: () => number;
  /**
   * Another at each start of the app: a server that has had a record takes a new one for the same if both are alike to the
   * id.
   */
  readonly #first: number;
  readonly #next = new Map<RecordClass, number>();
  readonly #retired = new Set<string>();

  constructor(storage: KeyValueStorage, prefixes: readonly string[], random: () => number) {
    this.#storage = storage;
    this.#prefixes = prefixes;
    this.#random = random;
    this.#first = 1 + Math.floor(random() * highestFirstId);
  }

  next(recordClass: RecordClass): number {
    if (recordClass.identifier?.kind !== 'long') throw new Error('Not a generated attribute');
    let id = this.#next.get(recordClass) ?? this.#first;
    while (this.#isTaken(recordClass, id)) {
      id += Math.floor(this.#random() * 1000);
      // 0 means that a record has no id yet.
      if (id >= Number.MAX_SAFE_INTEGER) id = 1;
    }
    this.#next.set(recordClass, id + 1);
    return id;
  }

  /** Never again while the app runs: an open form may still hold the record that had this id. */
  retire(key: string): void {
    this.#retired.add(key);
  }

  #isTaken(recordClass: RecordClass, id: number): boolean {
    return typesSharingIds(recordClass).some((type) => {
      const key = entryKey(type, `${id}`);
      return (
        this.#retired.has(key) ||
        this.#prefixes.some((prefix) => this.#storage.getItem(prefix + key) !== null)
      );
    });
  }
}
