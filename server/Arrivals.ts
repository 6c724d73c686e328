import { classOf, LogEvent, type Long, type StoredRecord, valuesOf } from '../src/records/index.ts';
import { encodeValue } from '../src/wire/index.ts';
import type { Database } from './Database.ts';

/** All that is stored of a record, as a text. */
function contentOf(record: StoredRecord): string {
  const stored = classOf(record).fields.filter(({ storeName }) => storeName !== null);
  const values = stored.map(({ name }) => [name, valuesOf(record)[name]]);
  return encodeValue(new (classOf(record))(Object.fromEntries(values)));
}

const eventUuidOf = (record: StoredRecord) => (record instanceof LogEvent ? record.uuid : null);

/**
 * New records that have arrived. Their phone sends them again until it hears of it, and what others have changed or
 * deleted by then must not come back. What a driver records anew has another id on the phone.
 *
 * A log event that was deleted is known by its uuid, too: what an engine device has reported becomes the same event on
 * each phone of the driver, also on one that hears of it later.
 */
export class Arrivals {
  readonly #database: Database;

  constructor(database: Database) {
    this.#database = database;
  }

  add(sent: StoredRecord, id: Long | null): void {
    this.#database.run('REPLACE INTO arrivals VALUES (?, ?)', [contentOf(sent), id as number]);
  }

  /** Any record may be deleted; only that of a log event says something of those to come. */
  addDeleted(record: StoredRecord): void {
    const uuid = eventUuidOf(record);
    if (uuid !== null) this.#database.run('REPLACE INTO arrivals VALUES (?, ?)', [uuid, record.id as number]);
  }

  /** The id that the record has got here; null for one that comes for the first time. */
  idOf(sent: StoredRecord): number | null {
    const known = this.#database.get('SELECT id FROM arrivals WHERE sent IN (?, ?)', [
      contentOf(sent),
      eventUuidOf(sent),
    ]);
    return (known?.id ?? null) as number | null;
  }
}
