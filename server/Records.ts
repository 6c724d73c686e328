import { haveSameState, type Long, type RecordClass, type StoredRecord } from '../src/records/index.ts';
import { decodeValue, encodeValue } from '../src/wire/index.ts';
import { Arrivals } from './Arrivals.ts';
import type { Database } from './Database.ts';

/** What became of one record. */
export interface Change {
  readonly before: StoredRecord | null;
  readonly after: StoredRecord | null;
}

/**
 * All records of all drivers, in memory, with the database as their copy. Whoever gets a record changes a copy of it
 * and puts that back.
 */
export class Records {
  readonly arrivals: Arrivals;
  readonly #database: Database;
  readonly #records = new Map<Long, StoredRecord>();
  /** Of every record that the present transaction has touched, what it was before. */
  readonly #before = new Map<Long, StoredRecord | null>();

  constructor(database: Database) {
    this.#database = database;
    this.arrivals = new Arrivals(database);
    for (const { id, value } of database.all('SELECT id, value FROM records')) {
      this.#records.set(id as Long, decodeValue(value as string) as StoredRecord);
    }
  }

  /** The records of a type and its kinds. */
  all<R extends StoredRecord>(recordClass: RecordClass<R>): R[] {
    const all: R[] = [];
    for (const record of this.#records.values()) if (record instanceof recordClass) all.push(record);
    return all;
  }

  find<R extends StoredRecord>(recordClass: RecordClass<R>, id: Long | null): R | null {
    const record = id === null ? undefined : this.#records.get(id);
    return record instanceof recordClass ? record : null;
  }

  /** The same counter for everything that has an id; none is given twice. */
  newId(): number {
    return this.#database.get('UPDATE server SET lastId = lastId + 1 RETURNING lastId')?.lastId as number;
  }

  /** Stores a copy, and returns it; a record without an id gets one. */
  put<R extends StoredRecord>(record: R): R {
    const id = record.id ?? this.newId();
    const before = this.#records.get(id) ?? null;
    const after = Object.assign(record.copy(), { id });
    if (before && haveSameState(before, after)) return before as R;
    this.#database.run('REPLACE INTO records VALUES (?, ?)', [id, encodeValue(after)]);
    this.#remember(id, before);
    this.#records.set(id, after);
    return after;
  }

  /** Stores a copy of a record with other values in it. */
  change<R extends StoredRecord>(record: R, values: Partial<R>): R {
    return this.put(Object.assign(record.copy(), values) as R);
  }

  remove({ id }: StoredRecord): void {
    const before = id === null ? undefined : this.#records.get(id);
    if (id === null || !before) return;
    this.#database.run('DELETE FROM records WHERE id = ?', [id]);
    this.arrivals.addDeleted(before);
    this.#remember(id, before);
    this.#records.delete(id);
  }

  /** Everything that `work` writes is kept, or nothing. */
  transaction<T>(work: () => T): { readonly result: T; readonly changes: readonly Change[] } {
    this.#before.clear();
    this.#database.run('BEGIN');
    try {
      const result = work();
      this.#database.run('COMMIT');
      const changes = Array.from(this.#before, ([id, before]) => ({
        before,
        after: this.#records.get(id) ?? null,
      }));
      return { result, changes: changes.filter(({ before, after }) => before !== after) };
    } catch (error) {
      for (const [id, before] of this.#before) {
        if (before) this.#records.set(id, before);
        else this.#records.delete(id);
      }
      if (this.#database.inTransaction) this.#database.run('ROLLBACK');
      throw error;
    }
  }

  #remember(id: Long, before: StoredRecord | null): void {
    if (!this.#before.has(id)) this.#before.set(id, before);
  }
}
