import type { Clock } from '../../platform/clock.ts';
import {
  DutyStatusLogEvent,
  type RecordBase,
  simpleName,
  toDisplayWords,
  Vehicle,
} from '../../records/index.ts';
import { EntityDao } from '../../store/EntityDao.ts';
import type { EntityStore } from '../../store/EntityStore.ts';
import { isSent, type Stores } from '../../store/unsentRecords.ts';
import { dayMs, startOfDayInZone } from '../../time/zones.ts';
import type { DateManager } from '../hours/DateManager.ts';
import type { StillToCome } from '../StillToCome.ts';
import type { StorageKeys } from '../StorageKeys.ts';
import type { RepeatingTask } from '../TaskManager.ts';
import { type AgingType, agingTypes } from './agingRecords.ts';
import type { LogCache } from './LogCache.ts';

/** What it needs of the other services. */
interface CleanupSurroundings {
  readonly clock: Clock;
  readonly keys: StorageKeys;
  readonly stores: Stores;
  readonly cache: Pick<LogCache, 'exchangedTypes' | 'isOfDriver' | 'loadAll' | 'minDays'>;
  readonly dates: Pick<DateManager, 'dayStartDaysAgo' | 'getTerminalTimeZone' | 'setMaxDaysBack'>;
  readonly sync: { isSyncInProgress(): boolean };
  readonly toCome: Pick<StillToCome, 'has'>;
  /** Of everything that the app keeps in the key-value storage, in bytes. */
  readonly storedSize: () => number;
  /** The days that the rules in force look back on. */
  readonly cycleDays: () => number;
  readonly toastError: (message: string) => void;
}

/** What web views hold is little more. */
export const sizeLimit = 5_000_000;

/** Once a day, drops the records that the phone no longer needs. The server keeps them. */
export class DatabaseCleanupRepeatingTask implements RepeatingTask {
  readonly name = 'DatabaseCleanupRepeatingTask';

  readonly #with: CleanupSurroundings;

  constructor(surroundings: CleanupSurroundings) {
    this.#with = surroundings;
  }

  needsExecuted(): boolean {
    const { clock, keys, sync, toCome } = this.#with;
    // Nobody knows yet how many days the driver's rules look back on.
    if (toCome.has('settings')) return false;
    const last = keys.getLong('last.db.cleanup');
    return (last === null || Math.abs(clock.now() - last) > dayMs) && !sync.isSyncInProgress();
  }

  execute(): void {
    const { cache, clock, cycleDays, dates, keys, storedSize, toastError } = this.#with;
    this.#cleanUp();
    // None is worth a day of the driver's log.
    if (storedSize() >= sizeLimit) this.#letGoOfVehicles();
    while (storedSize() >= sizeLimit) {
      if (cache.minDays <= cycleDays() + 1) {
        console.error(`The storage is almost full with only ${cache.minDays} days in it.`);
        toastError('Phone storage is almost full!');
        break;
      }
      cache.minDays--;
      this.#cleanUp();
      console.info(`Reduced min days downto ${cache.minDays} because database was low on space.`);
    }
    // Nobody knows in which status the first day of all began.
    dates.setMaxDaysBack(cache.minDays - 1);
    cache.loadAll();
    keys.putLong('last.db.cleanup', clock.now());
  }

  #cleanUp(): void {
    const startOfLog = this.#startOfLog();
    for (const aging of agingTypes) {
      const name = toDisplayWords(simpleName(aging.type))?.toLowerCase();
      try {
        this.#purge(aging, startOfLog, `Deleting ${name} with date`);
      } catch (error) {
        console.error(`Failed to delete old ${name}s [${(error as Error).message}]`, error);
      }
    }
  }

  /**
   * The start of the last days with a change of status, however far apart they are. A clock that is weeks ahead must not cost
   * the driver the log that he has to show.
   */
  #startOfLog(): number {
    const { cache, dates, stores } = this.#with;
    const zone = dates.getTerminalTimeZone();
    const changes = new EntityDao(stores.live, DutyStatusLogEvent).findAll();
    const days = new Set(changes.flatMap(({ time }) => (time === null ? [] : startOfDayInZone(time, zone))));
    const latestFirst = [...days].sort((a, b) => b - a);
    return latestFirst.slice(0, cache.minDays).at(-1) ?? Number.POSITIVE_INFINITY;
  }

  #purge({ type, ended, patience }: AgingType, startOfLog: number, message: string): void {
    const { cache, dates, stores } = this.#with;
    // Messages and suggestions, which only the phone has, are no part of the log.
    const isExchanged = cache.exchangedTypes.includes(type);
    const windowStart = dates.dayStartDaysAgo(cache.minDays * patience);
    const limit = isExchanged ? Math.min(windowStart, startOfLog) : windowStart;
    for (const record of new EntityDao(stores.live, type).findAll()) {
      const time = ended(record, stores.live);
      if (time === null || time >= limit) continue;
      // What the server lacks stays, however old it is.
      if (isExchanged && !isSent(stores, record)) continue;
      console.info(`${message} [${new Date(time).toISOString()}]`);
      this.#letGo(record);
    }
  }

  /** The next exchange brings as many again as there is room for beside the log, which has grown. */
  #letGoOfVehicles(): void {
    const { cache, keys, stores } = this.#with;
    const others = new EntityDao(stores.live, Vehicle)
      .findAll()
      .filter((vehicle) => !cache.isOfDriver(vehicle) && isSent(stores, vehicle));
    for (const vehicle of others) this.#letGo(vehicle);
    const accounts = Object.fromEntries(others.map(({ accountId }) => [accountId, true]));
    keys.putNotes('vehicles.left.out', { ...keys.getNotes('vehicles.left.out'), ...accounts });
  }

  /** A record that only one of them has left would pass for one that the driver has made or deleted. */
  #letGo(record: RecordBase): void {
    const { stores } = this.#with;
    stores.together(() => {
      forget(stores.expected, record);
      forget(stores.live, record);
    });
  }
}

/** Removes a record without a trace. */
function forget(store: EntityStore, record: RecordBase): void {
  const held = store.heldFor(record);
  if (!held) return;
  store.remove(held);
  store.detach(held);
}
