import type { Clock } from '../src/platform/clock.ts';
import { email } from '../src/records/index.ts';
import { invalid } from './answers.ts';
import type { Database } from './Database.ts';

export interface Outgoing {
  readonly time: number;
  readonly kind: 'mail' | 'fax';
  /** An e-mail address or a fax number. */
  readonly recipient: string;
  readonly subject: string;
  readonly text: string;
}

const { constraint: wellFormed } = email();

/** An e-mail address as it names a person; null when nothing is left of it. */
export const emailOf = (typed: string | null) => typed?.trim().toLowerCase() || null;

/** The address that somebody typed, if it can be one. */
export function checkedEmail(typed: string | null): string {
  const address = emailOf(typed);
  if (address === null || !wellFormed.accepts(address)) throw invalid(wellFormed.message);
  return address;
}

/** Where mails and faxes end up: this server sends nothing out. */
export class Outbox {
  readonly #database: Database;
  readonly #clock: Clock;

  constructor(database: Database, clock: Clock) {
    this.#database = database;
    this.#clock = clock;
  }

  mail(address: string, subject: string, text: string): void {
    this.#add('mail', address, subject, text);
  }

  fax(number: string, subject: string, text: string): void {
    this.#add('fax', number, subject, text);
  }

  /** Oldest first. */
  all(): Outgoing[] {
    return this.#database.all('SELECT * FROM outbox ORDER BY rowid') as unknown as Outgoing[];
  }

  #add(kind: Outgoing['kind'], recipient: string, subject: string, text: string): void {
    this.#database.run('INSERT INTO outbox (time, kind, recipient, subject, text) VALUES (?, ?, ?, ?, ?)', [
      this.#clock.now(),
      kind,
      recipient,
      subject,
      text,
    ]);
  }
}
