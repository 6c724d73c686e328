import type { DriverLog } from '../../records/index.ts';
import { startOfDayInZone } from '../../time/zones.ts';
import type { AccountService } from '../AccountService.ts';
import type { DateManager } from '../hours/DateManager.ts';
import { DayHeads, type DayHeadsSurroundings, type Signature, unsigned } from './DayHeads.ts';
import { keepNames, type NameSurroundings } from './keepNames.ts';
import { changedEntries, takeOver } from './TypedEntries.ts';

/** What it needs of the other services. */
interface DriverLogSurroundings extends DayHeadsSurroundings, NameSurroundings {
  readonly account: DayHeadsSurroundings['account'] & Pick<AccountService, 'driverCreatedDate'>;
  readonly dates: DayHeadsSurroundings['dates'] & Pick<DateManager, 'dayStartDaysAgo'>;
  readonly toCome: DayHeadsSurroundings['toCome'] & NameSurroundings['toCome'];
}

/**
 * Knows the head of each day's log: what the records of the day say and, over it, what the driver has typed. A signed one
 * stays as it was signed for as long as its miles are true.
 */
export class DriverLogCache {
  readonly #with: DriverLogSurroundings;
  readonly #heads: DayHeads;

  constructor(surroundings: DriverLogSurroundings) {
    this.#with = surroundings;
    this.#heads = new DayHeads(surroundings);
    surroundings.events.on('RecordChanges', (change) => keepNames(surroundings, this.#heads, change));
  }

  /** Edit a copy: it may be the cache's own. A new one has no `id`. */
  getOrCreateLog(dayStart: number, zone: string): DriverLog {
    const heads = this.#heads;
    return heads.signed(dayStart, zone) ?? Object.assign(heads.asOfNow(dayStart, zone).log, unsigned);
  }

  /** Stores what the driver has changed on the form of a day, which had shown him the log as `shown`. */
  storeEntries(shown: DriverLog, entered: DriverLog): void {
    const heads = this.#heads;
    const { start, zone } = heads.records.dayOf(shown);
    const present = heads.asOfNow(start, zone);
    const signed = heads.signed(start, zone);
    const log = signed?.copy() ?? Object.assign(present.log, unsigned);
    const typedBefore = signed ? heads.typed.of(signed) : present.typed;
    const changed = changedEntries(shown, entered);
    takeOver(changed, entered, log);
    // Other miles than those that were signed.
    if (changed.includes('driverDistance')) Object.assign(log, unsigned);
    // Whoever puts back what the records say leaves it to them again.
    const typed = changedEntries(present.recorded, log).filter((entry) => changed.includes(entry));
    heads.store(log, [...typedBefore.filter((entry) => !changed.includes(entry)), ...typed]);
  }

  /** The driver signs for the whole day: work may have gone on since he signed it before. */
  sign(dayStart: number, zone: string, signature: Signature): void {
    const { log, typed } = this.#heads.asOfNow(dayStart, zone);
    this.#heads.store(Object.assign(log, signature), typed);
  }

  /** The starts of those of the last seven days that lack a signature, oldest first. */
  #unsignedDays(): number[] {
    const { dates } = this.#with;
    const zone = dates.getTerminalTimeZone();
    return [6, 5, 4, 3, 2, 1, 0]
      .map((daysAgo) => dates.dayStartDaysAgo(daysAgo))
      .filter((dayStart) => !this.#heads.signed(dayStart, zone));
  }

  /** Whether or not the driver was registered by then. */
  earliestUnsignedDay(): number | null {
    return this.#unsignedDays()[0] ?? null;
  }

  /** The unsigned days that the driver still has to sign: none lies before the driver was registered. */
  daysToSign(): number[] {
    const { account, dates } = this.#with;
    const created = account.driverCreatedDate();
    if (created === null) return [];
    const firstDay = startOfDayInZone(created, dates.getTerminalTimeZone());
    return this.#unsignedDays().filter((dayStart) => dayStart >= firstDay);
  }
}
