import type { KeyValueStorage } from '../platform/storage.ts';

/** Milliseconds since 1970. */
type TimeKey =
  | 'SyncManager.lastSyncAll'
  | 'SyncManager.lastSyncComplete'
  | 'last.db.cleanup'
  | 'last.message.time'
  // The dashboard has looked once for an assigned carrier or vehicle.
  | 'carrier.prompt'
  | 'vehicle.prompt';

/** Unread messages: all, and those of one sender by the sender's id. */
type CounterKey = 'new.message.posts.count' | `new.message.posts.count.${string}`;

/** What belongs to some records and has no place in them. */
type NoteKey = 'typed.entries';

/** The account that was registered on this phone and whose first set-up has not come to its end. */
const setupAccount = 'setup.account';

/** What belongs to the driver who signs out. The rest stays on the phone. */
export const keysOfSession = [
  'carrier.prompt',
  'vehicle.prompt',
  'last.message.time',
  'new.message.posts.count',
  'typed.entries',
  setupAccount,
] as const satisfies readonly (TimeKey | CounterKey | NoteKey | typeof setupAccount)[];

/** Single values that the app keeps beside its records. Losing one is a nuisance, never a failure. */
export class StorageKeys {
  constructor(private readonly storage: KeyValueStorage) {}

  getInteger(key: CounterKey): number | null {
    return this.#read(key, /^-?\d+$/);
  }
  putInteger(key: CounterKey, value: number): void {
    this.#write(key, String(value));
  }
  addToInteger(key: CounterKey, amount: number): void {
    this.putInteger(key, (this.getInteger(key) ?? 0) + amount);
  }

  getLong(key: TimeKey): number | null {
    return this.#read(key, /^-?\d+$/);
  }
  putLong(key: TimeKey, value: number): void {
    this.#write(key, String(value));
  }

  /** By the uuid of the record; empty where nothing can be read. */
  getNotes(key: NoteKey): Readonly<Record<string, unknown>> {
    try {
      return JSON.parse(this.storage.getItem(key) ?? '{}');
    } catch {
      // The error quotes what is stored, which belongs in no log.
      console.error(`Could not parse the notes of ${key}.`);
      return {};
    }
  }
  putNotes(key: NoteKey, notes: Readonly<Record<string, unknown>>): void {
    const text = JSON.stringify(notes);
    if (text !== this.storage.getItem(key)) this.#write(key, text);
  }

  remove(key: TimeKey | CounterKey | NoteKey | typeof setupAccount): void {
    this.storage.removeItem(key);
  }

  isInSetup(accountId: string | null): boolean {
    return accountId !== null && this.storage.getItem(setupAccount) === accountId;
  }
  beginSetup(accountId: string | null): void {
    if (accountId !== null) this.#write(setupAccount, accountId);
  }

  /** The rate of the last saved yard work, for the next one. */
  getHourlyRate(): number | null {
    return this.#read('hourly.rate', /^-?(\d+\.?\d*|\.\d+)(e[-+]?\d+)?$/i);
  }
  putHourlyRate(rate: number): void {
    this.#write('hourly.rate', String(rate));
  }

  /** The type of the last saved revenue, for the next one. */
  getLastRevenueType(): string | null {
    return this.storage.getItem('revenue.last.type');
  }
  putLastRevenueType(type: string): void {
    this.#write('revenue.last.type', type);
  }

  #read(key: string, form: RegExp): number | null {
    const text = this.storage.getItem(key);
    if (text === null) return null;
    if (form.test(text)) return Number(text);
    console.error(`Could not parse value ${text} as integer.`);
    return null;
  }

  #write(key: string, text: string): void {
    try {
      this.storage.setItem(key, text);
    } catch (error) {
      console.error(`Could not store ${key}.`, error);
    }
  }
}
