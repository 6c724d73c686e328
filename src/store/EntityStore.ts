import type { KeyValueStorage } from '../platform/storage.ts';
import {
  classOf,
  type Long,
  type RecordBase,
  type RecordClass,
  setOrigin,
  storedKindsOf,
  valuesOf,
} from '../records/index.ts';
import { AtomicStorage, takeBackUnfinished } from './AtomicStorage.ts';
import { entryKey, readEntry, storedFieldsOf, typeOfKey, writeEntry } from './entries.ts';
import type { NamedQuery, Values } from './NamedQuery.ts';
import { namedQuery, type ParametersOf, type QueryName, type ResultOf } from './namedQueries.ts';
import { RecordIds } from './RecordIds.ts';
import { ReservedRoom } from './ReservedRoom.ts';
import type { Cipher } from './secrets.ts';

/** One entry of the storage. */
interface Row {
  /** As last stored; null when the entry is damaged. */
  readonly values: Values | null;
  /** The one object that the store hands out for this entry, from the first time that somebody asks for it. */
  record: RecordBase | null;
}

/** The record is stored already, or another object holds its place. */
export class EntityExistsError extends Error {}

/** The record has been removed: an old copy of it must not bring it back. */
export class EntityRemovedError extends Error {}

function identifierOf(recordClass: RecordClass): string {
  if (!recordClass.identifier) throw new Error(`${recordClass.type} is not a known entity type`);
  return recordClass.identifier.name;
}
const idOf = (record: RecordBase) => valuesOf(record)[identifierOf(classOf(record))];
const hasId = (record: RecordBase) => ![null, 0, 0n].includes(idOf(record) as Long | null);
const keyOf = (record: RecordBase) => entryKey(classOf(record), idOf(record));

const isModified = (record: RecordBase, stored: Values | null) =>
  storedFieldsOf(classOf(record)).some(({ name }) => valuesOf(record)[name] !== stored?.[name]);

/**
 * The records on this phone. They are read once, at first use; each change goes to the storage first, and to memory only
 * when the storage has taken it. Of each record the store holds one object, which everybody is given.
 */
export class EntityStore {
  readonly #storage: KeyValueStorage;
  readonly #prefix: string;
  readonly #ids: RecordIds;
  readonly #cipher: Cipher;
  /** By type and key. */
  #rows: Map<RecordClass, Map<string, Row>> | null = null;
  /** Keys of removed records. */
  readonly #removed = new Set<string>();

  constructor(storage: KeyValueStorage, prefix: string, ids: RecordIds, cipher: Cipher) {
    this.#storage = storage;
    this.#prefix = prefix;
    this.#ids = ids;
    this.#cipher = cipher;
  }

  /** Stores a new record and holds this very object. */
  persist<R extends RecordBase>(record: R): R {
    const row = this.#rowOf(record);
    if (row?.record === record) return record;
    if (row) throw new EntityExistsError();
    this.#write(record, record);
    this.#removed.delete(keyOf(record));
    return record;
  }

  /**
   * Stores the state of a copy and returns the held record, which then has it too. What was changed in the held record
   * itself waits for `flush`.
   */
  merge<R extends RecordBase>(record: R): R {
    const row = this.#rowOf(record);
    if (row?.record === record) return record;
    if (this.#removed.has(keyOf(record))) {
      throw new EntityRemovedError(`Cannot merge removed entity ${record}`);
    }
    return this.put(record);
  }

  remove(record: RecordBase): void {
    if (!hasId(record)) return;
    const row = this.#rowOf(record);
    if (row?.values && row.record !== record) {
      throw new Error("Entities can't transition from DETACHED to REMOVE");
    }
    const key = keyOf(record);
    this.#storage.removeItem(this.#prefix + key);
    this.#table(classOf(record)).delete(key);
    this.#removed.add(key);
    this.#ids.retire(key);
  }

  /**
   * Keeps this state, whatever is there: an older one, a damaged one, none, or one that was removed. Returns the held
   * record.
   */
  put<R extends RecordBase>(record: R): R {
    const held = this.heldFor(record) ?? (new (classOf(record))() as R);
    this.#write(record, held);
    this.#removed.delete(keyOf(record));
    return held;
  }

  /** Removes whatever is there under the record's key. */
  drop(record: RecordBase): void {
    this.remove(this.heldFor(record) ?? record);
  }

  /** Gives a stored record another id; null: a new one. */
  move<R extends RecordBase>(record: R, id: Long | null): R {
    const moved = this.put(Object.assign(record.copy(), { id }));
    this.drop(record);
    return moved;
  }

  /** Lets go of a held record, whose entry stays, or forgets that the record was removed. */
  detach(record: RecordBase): void {
    const row = this.#rowOf(record);
    if (row?.record === record) row.record = null;
    this.#removed.delete(keyOf(record));
  }

  /** The held record of which this one is a copy, or this one itself. */
  heldFor<R extends RecordBase>(record: R): R | null {
    const row = this.#rowOf(record);
    return row?.values ? (this.#hold(row, classOf(record)) as R) : null;
  }

  /** The held record of this type, or of one of its kinds. */
  find<R extends RecordBase>(recordClass: RecordClass<R>, id: Long | string | null): R | null {
    for (const kind of storedKindsOf(recordClass)) {
      const row = this.#table(kind).get(entryKey(kind, id));
      if (row?.values) return this.#hold(row, kind) as R;
    }
    return null;
  }

  /** Whether there is an entry of exactly this type and id. `find` passes over a damaged one, yet it is no deletion. */
  hasEntry(recordClass: RecordClass, id: Long | string | null): boolean {
    return this.#table(recordClass).has(entryKey(recordClass, id));
  }

  query<N extends QueryName>(name: N, parameters: ParametersOf<N>): ResultOf<N>[] {
    return this.run(namedQuery(name), parameters) as ResultOf<N>[];
  }

  /** For a query whose name comes from a table or from outside. */
  run(query: NamedQuery, parameters: Values): RecordBase[] {
    const matches = query.filter(parameters);
    const found: RecordBase[] = [];
    for (const kind of storedKindsOf(query.recordClass)) {
      for (const row of this.#table(kind).values()) {
        if (row.values && matches(row.values)) found.push(this.#hold(row, kind));
      }
    }
    return query.sort(found) as RecordBase[];
  }

  /** Writes what anybody has changed in held records, or in this one alone. */
  flush(only: RecordBase | null = null): void {
    let changedId: Error | null = null;
    for (const rows of this.#load().values()) {
      for (const [key, { record, values }] of rows) {
        if (!record || (only && record !== only) || !isModified(record, values)) continue;
        if (keyOf(record) === key) this.#write(record, record);
        else {
          const expected = values?.[identifierOf(classOf(record))];
          changedId ??= new Error(
            `Detected ID attribute change in managed entity. Expected ID: ${expected}; Actual ID: ${idOf(record)}`,
          );
        }
      }
    }
    if (changedId) throw changedId;
  }

  /** Deletes every record of this store; what else the storage holds stays. */
  removeAll(): void {
    const keys = this.#keys();
    // Read again at the next use, so that memory agrees with the storage wherever this ends.
    this.#rows = null;
    this.#removed.clear();
    for (const [key] of keys) this.#storage.removeItem(this.#prefix + key);
  }

  /** Writes the state of `record`. `held` then has it as it would be read back, a number that isn't finite as null. */
  #write(record: RecordBase, held: RecordBase): void {
    const recordClass = classOf(record);
    const identifier = identifierOf(recordClass);
    const givenId = idOf(record);
    let values: Values;
    try {
      if (!hasId(record)) valuesOf(record)[identifier] = this.#ids.next(recordClass);
      const storageKey = this.#prefix + keyOf(record);
      const replaced = this.#rowOf(record)?.values ? this.#storage.getItem(storageKey) : null;
      const text = writeEntry(record, this.#cipher, replaced);
      // Read back first: nothing unreadable may replace what can be read.
      values = readEntry(text, recordClass, this.#cipher);
      this.#storage.setItem(storageKey, text);
    } catch (error) {
      valuesOf(record)[identifier] = givenId;
      throw error;
    }
    Object.assign(held, values);
    setOrigin(held, values);
    this.#table(recordClass).set(keyOf(record), { values, record: held });
  }

  #hold(row: Row, recordClass: RecordClass): RecordBase {
    if (!row.record) {
      row.record = new recordClass(row.values ?? {});
      setOrigin(row.record, row.values ?? {});
    }
    return row.record;
  }

  #rowOf(record: RecordBase): Row | undefined {
    return this.#table(classOf(record)).get(keyOf(record));
  }

  #table(recordClass: RecordClass): Map<string, Row> {
    const rows = this.#load();
    let table = rows.get(recordClass);
    if (!table) {
      table = new Map();
      rows.set(recordClass, table);
    }
    return table;
  }

  #load(): Map<RecordClass, Map<string, Row>> {
    if (this.#rows) return this.#rows;
    this.#rows = new Map();
    for (const [key, recordClass] of this.#keys()) {
      let values: Values | null = null;
      try {
        const read = readEntry(this.#storage.getItem(this.#prefix + key) ?? '', recordClass, this.#cipher);
        if (identifierOf(recordClass) in read) values = read;
      } catch {
        // The error quotes what is stored, which belongs in no log.
      }
      if (!values) console.error(`A damaged entry is passed over: ${key}`);
      this.#table(recordClass).set(key, { values, record: null });
    }
    return this.#rows;
  }

  /** The keys of this store's entries, without its prefix. */
  #keys(): [key: string, recordClass: RecordClass][] {
    const keys: [string, RecordClass][] = [];
    for (let index = 0; index < this.#storage.length; index++) {
      const storageKey = this.#storage.key(index) ?? '';
      const key = storageKey.startsWith(this.#prefix) ? storageKey.slice(this.#prefix.length) : '';
      const recordClass = typeOfKey(key);
      if (recordClass) keys.push([key, recordClass]);
    }
    return keys;
  }
}

const livePrefix = '';
const expectedPrefix = 'expected-state:';
const sentPrefix = 'sent-state:';
/** Stands in the storage while all records are being deleted. */
const removal = 'records-removal';

/** The records as the driver has them, as the server last had them, and as they were sent to it without an answer. */
export function openStores(storage: KeyValueStorage, cipher: Cipher, random = Math.random) {
  takeBackUnfinished(storage);
  const isRecord = (key: string) => typeOfKey(key) !== null;
  const atomic = new AtomicStorage(new ReservedRoom(storage, (key) => !isRecord(key)));
  const ids = new RecordIds(storage, [livePrefix, expectedPrefix, sentPrefix], random);
  const open = (prefix: string) => new EntityStore(atomic, prefix, ids, cipher);
  const [live, expected, sent] = [open(livePrefix), open(expectedPrefix), open(sentPrefix)];

  function removeAll(): void {
    // In this order: a record that only the expected state is left of counts as deleted by the driver.
    for (const store of [sent, expected, live]) {
      try {
        storage.setItem(removal, 'begun');
      } catch (error) {
        console.error('The storage is too full to note that it is being emptied.', error);
      }
      store.removeAll();
    }
    storage.removeItem(removal);
  }
  if (storage.getItem(removal) !== null) removeAll();

  return {
    live,
    expected,
    sent,
    /** Deletes all records, those of the driver and what is known of the server's; the next start ends what is cut off. */
    removeAll,
    /** What changes meanwhile is stored as a whole, whenever the app is killed. */
    together: <T>(work: () => T) => atomic.together(work),
  };
}
