import type { Clock } from '../src/platform/clock.ts';
import { classOf, type Long, type StoredRecord, valuesOf } from '../src/records/index.ts';
import { decodeValue, encodeValue } from '../src/wire/index.ts';
import type { Database } from './Database.ts';

/** All that is stored of a record, as a text. */
function contentOf(record: StoredRecord): string {
  const stored = classOf(record).fields.filter(({ storeName }) => storeName !== null);
  const values = stored.map(({ name }) => [name, valuesOf(record)[name]]);
  return encodeValue(new (classOf(record))(Object.fromEntries(values)));
}

/** As long as a request may be under way that a phone has sent, also after the end of its app. */
const longestWay = 600_000;

/** One connection of an app. */
export interface Sender {
  readonly openedAt: number;
}

interface Arrival {
  /** Who has sent the record last. */
  readonly sender: Sender;
  /** Since when its phone knows that it has arrived. */
  knownSince: number | null;
}

/**
 * New records that have arrived while their phone may not know it. It sends them again until it hears of it, and what
 * others have changed or deleted by then must not come back.
 */
export class Arrivals {
  readonly #database: Database;
  readonly #clock: Clock;
  readonly #arrivals = new Map<string, Arrival>();

  constructor(database: Database, clock: Clock) {
    this.#database = database;
    this.#clock = clock;
  }

  add(sent: StoredRecord, id: Long | null, sender: Sender): void {
    const content = contentOf(sent);
    this.#database.run('REPLACE INTO arrivals VALUES (?, ?)', [content, id as number]);
    this.#arrivals.set(content, { sender, knownSince: null });
  }

  /** The id that the record has got here; null for one that comes for the first time. */
  idOf(sent: StoredRecord, sender: Sender): number | null {
    const content = contentOf(sent);
    const knownSince = this.#arrivals.get(content)?.knownSince ?? null;
    // Whoever has connected since then means another record, though it looks the same.
    if (knownSince !== null && sender.openedAt >= knownSince) return null;
    const known = this.#database.get('SELECT id FROM arrivals WHERE sent = ?', [content]);
    if (!known) return null;
    if (knownSince === null) this.#arrivals.set(content, { sender, knownSince });
    return known.id as number;
  }

  /** An app that has ceased to send a record as new, though it belongs there, knows that it has arrived. */
  forget(
    sender: Sender,
    sent: readonly StoredRecord[],
    belongsThere: (record: StoredRecord) => boolean,
  ): void {
    const now = this.#clock.now();
    const repeated = new Set(sent.map(contentOf));
    for (const [content, arrival] of this.#arrivals) {
      if (arrival.knownSince !== null) {
        if (arrival.knownSince + longestWay > now) continue;
        this.#arrivals.delete(content);
        this.#database.run('DELETE FROM arrivals WHERE sent = ?', [content]);
      } else if (arrival.sender === sender && !repeated.has(content)) {
        if (belongsThere(decodeValue(content) as StoredRecord)) arrival.knownSince = now;
      }
    }
  }
}
