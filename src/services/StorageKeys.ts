import type { KeyValueStorage } from '../platform/storage.ts';

/** Milliseconds since 1970. */
type TimeKey =
  | 'SyncManager.lastSyncAll'
  | 'SyncManager.lastSyncComplete'
  | 'last.db.cleanup'
  | 'last.message.time'
  // The driver has changed his duty status on this phone.
  | 'last.own.change'
  // The dashboard has looked once for an assigned carrier or vehicle.
  | 'carrier.prompt'
  | 'vehicle.prompt';

/** Unread messages: all, and those of one sender by the sender's id. */
type CounterKey = 'new.message.posts.count' | `new.message.posts.count.${string}`;

type NoteKey =
  // What belongs to some records and has no place in them, by their uuid.
  | 'typed.entries'
  // What a form held when the camera opened.
  | 'photographed.record'
  // What the server has noticed of the driver and may tell again, each with its time.
  | 'heard.notifications'
  // The accounts that have more vehicles than this phone has room for.
  | 'vehicles.left.out';

/** The account that was registered on this phone and whose first-time set-up has not come to its end. */
type AccountKey = 'setup.account';

type Key = TimeKey | CounterKey | NoteKey | AccountKey;

/** What belongs to the driver who signs out, with the counters of single senders. The rest stays on the phone. */
const keysOfSession: readonly Key[] = [
  'carrier.prompt',
  'vehicle.prompt',
  'last.message.time',
  'last.own.change',
  'new.message.posts.count',
  'heard.notifications',
  'typed.entries',
  'photographed.record',
  'vehicles.left.out',
  'setup.account',
];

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
  limitInteger(key: CounterKey, most: number): void {
    this.putInteger(key, Math.min(this.getInteger(key) ?? 0, most));
  }

  getLong(key: TimeKey): number | null {
    return this.#read(key, /^-?\d+$/);
  }
  putLong(key: TimeKey, value: number): void {
    this.#write(key, String(value));
  }

  /** Empty where nothing can be read. */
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

  getAccount(key: AccountKey): string | null {
    return this.storage.getItem(key);
  }
  putAccount(key: AccountKey, accountId: string): void {
    this.#write(key, accountId);
  }

  remove(key: Key): void {
    this.storage.removeItem(key);
  }

  /** At sign-out. */
  clear(): void {
    const { storage } = this;
    const stored = Array.from({ length: storage.length }, (_, index) => storage.key(index) ?? '');
    for (const key of stored) {
      if (keysOfSession.some((own) => key === own || key.startsWith(`${own}.`))) storage.removeItem(key);
    }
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
