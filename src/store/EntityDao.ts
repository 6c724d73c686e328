import { type Long, type RecordBase, type RecordClass, simpleName } from '../records/index.ts';
import type { EntityStore } from './EntityStore.ts';
import { namedQuery } from './namedQueries.ts';

/** The store as the keeper of one record type and its kinds. Unlike the store itself it takes copies everywhere. */
export class EntityDao<R extends RecordBase> {
  readonly recordClass: RecordClass<R>;
  readonly #store: EntityStore;

  constructor(store: EntityStore, recordClass: RecordClass<R>) {
    this.#store = store;
    this.recordClass = recordClass;
  }

  findAll(): R[] {
    const name = simpleName(this.recordClass);
    return this.#store.run(namedQuery(`find${name}All`), {}) as R[];
  }

  find(id: Long | string | null): R | null {
    return this.#store.find(this.recordClass, id);
  }

  persist(record: R): R {
    return this.#store.persist(record);
  }

  /** Keeps this state, whatever is there. */
  put(record: R): R {
    return this.#store.put(record);
  }

  /** Writes at once, and returns the held record: under the same id `find` may know one of another kind. */
  merge(record: R): R {
    const held = this.#store.merge(record);
    if (held === record) this.#store.flush(record);
    return held;
  }

  remove(record: R): void {
    this.#store.drop(record);
  }
}
