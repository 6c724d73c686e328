import { inUnits } from '../hos/distance.ts';
import {
  CargoManifest,
  DriverCargoManifest,
  DriverCodriver,
  DriverLog,
  fullName,
  IdGenerator,
  latestVersions,
  pairingsInForce,
} from '../records/index.ts';
import type { Daos } from '../store/daos.ts';
import { hourMs, startOfDayInZone } from '../time/zones.ts';
import type { AccountService } from './AccountService.ts';
import type { DateManager } from './DateManager.ts';
import { DayRecords, type DayRecordsSurroundings, namesOfLoad } from './DayRecords.ts';
import type { AppEventDetails, AppEvents } from './events.ts';
import { allListed, isListed } from './nameLists.ts';
import type { StillToCome } from './StillToCome.ts';
import type { StorageKeys } from './StorageKeys.ts';
import { changedEntries, type Entry, haveSameMiles, TypedEntries, takeOver } from './TypedEntries.ts';

/** What it needs of the other services. */
interface DriverLogSurroundings extends DayRecordsSurroundings {
  readonly account: DayRecordsSurroundings['account'] & Pick<AccountService, 'driverCreatedDate'>;
  readonly daos: Pick<Daos, 'DriverLog'>;
  readonly dates: DayRecordsSurroundings['dates'] & Pick<DateManager, 'dayStartDaysAgo'>;
  readonly events: AppEvents;
  readonly keys: StorageKeys;
  readonly toCome: Pick<StillToCome, 'has' | 'isAnything'>;
}

type Distance = Pick<DriverLog, 'driverDistance' | 'driverDistanceUnits'>;
const milesOf = (log: Distance) => inUnits(log.driverDistance, log.driverDistanceUnits, 'MILE');

type Signature = Pick<DriverLog, 'driverSignature' | 'certificationTime' | 'certificationTimezone'>;
const unsigned: Signature = { driverSignature: null, certificationTime: null, certificationTimezone: null };

/** What a head says of loads and co-drivers, whose records may go before it does. */
const names = ['codriverName', 'manifestNumbers', 'shipperAndProducts'] as const;
type Names = Partial<Pick<DriverLog, (typeof names)[number]>>;

/** How the records stood that are about to name something no longer. */
interface NamesThen {
  readonly isDriver?: boolean;
  readonly pairings?: readonly DriverCodriver[];
  readonly until?: number;
}

/** A head with what the driver has typed in it, and what it would say without that. */
interface Head {
  readonly log: DriverLog;
  readonly typed: readonly Entry[];
  readonly recorded: DriverLog;
}

/**
 * Knows the head of each day's log: what the records of the day say and, over it, what the driver has typed. A signed one
 * stays as it was signed for as long as its miles are true.
 */
export class DriverLogCache {
  readonly #with: DriverLogSurroundings;
  readonly #records: DayRecords;
  readonly #typed: TypedEntries;

  constructor(surroundings: DriverLogSurroundings) {
    this.#with = surroundings;
    this.#records = new DayRecords(surroundings);
    this.#typed = new TypedEntries(surroundings, this.#records);
    const { daos, events, toCome } = surroundings;
    const noteAll = () => {
      // A head that came before its records would seem to be typed, whatever it says.
      if (!toCome.isAnything) this.#typed.noteAll(latestVersions(daos.DriverLog.findAll()));
    };
    events.on('CacheLoaded', ({ entityType }) => entityType === DriverLog.type && noteAll());
    events.on('SyncComplete', noteAll);
    events.on('RecordChanges', (change) => this.#keepNames(change));
  }

  /** Edit a copy: it may be the cache's own. A new one has no `id`. */
  getOrCreateLog(dayStart: number, zone: string): DriverLog {
    return this.#signedLog(dayStart, zone) ?? Object.assign(this.#asOfNow(dayStart, zone).log, unsigned);
  }

  /** Stores what the driver has changed on the form of a day, which had shown him the log as `shown`. */
  storeEntries(shown: DriverLog, entered: DriverLog): void {
    const { start, zone } = this.#records.dayOf(shown);
    const present = this.#asOfNow(start, zone);
    const signed = this.#signedLog(start, zone);
    const log = signed?.copy() ?? Object.assign(present.log, unsigned);
    const typedBefore = signed ? this.#typed.of(signed) : present.typed;
    const changed = changedEntries(shown, entered);
    takeOver(changed, entered, log);
    // Other miles than those that were signed.
    if (changed.includes('driverDistance')) Object.assign(log, unsigned);
    // Whoever puts back what the records say leaves it to them again.
    const typed = changedEntries(present.recorded, log).filter((entry) => changed.includes(entry));
    this.#store(log, [...typedBefore.filter((entry) => !changed.includes(entry)), ...typed]);
  }

  /** The driver signs for the whole day: work may have gone on since he signed it before. */
  sign(dayStart: number, zone: string, signature: Signature): void {
    const { log, typed } = this.#asOfNow(dayStart, zone);
    this.#store(Object.assign(log, signature), typed);
  }

  /** Another phone may have made a head of the day before it had this one: from now on they say the same. */
  #store(log: DriverLog, typed: readonly Entry[]): void {
    const { cache } = this.#with;
    const others = cache
      .driverLogsForDay(log.time ?? 0, this.#records.dayOf(log).zone)
      .filter(({ id }) => id !== log.id)
      .map((other) => {
        const { id, uuid, version } = other;
        return Object.assign(other.copy(), log, { id, uuid, version });
      });
    for (const head of [log, ...others]) {
      cache.save(head);
      this.#typed.note(head, typed);
    }
  }

  #asOfNow(dayStart: number, zone: string, pairings?: readonly DriverCodriver[]): Head {
    const { account, cache } = this.#with;
    const heads = cache
      .driverLogsForDay(dayStart, zone)
      .map((head) => ({ head, typed: this.#typed.of(head) }));
    const assetUuid = account.driverUuid();
    const recorded =
      heads[0]?.head.copy() ?? new DriverLog({ assetUuid, uuid: IdGenerator.newId(assetUuid) });
    // The driver may work for a terminal in another zone since, where the day has other hours.
    Object.assign(recorded, { time: dayStart, timezone: zone });
    // What was typed in any of them counts, and what any has named stays named.
    for (const entry of names)
      recorded[entry] =
        allListed(heads.map(({ head, typed }) => (typed.includes(entry) ? null : head[entry]))) || null;
    this.#records.fill(recorded, { pairings });
    const log = recorded.copy();
    for (const { head, typed } of heads.toReversed()) takeOver(typed, head, log);
    return { log, recorded, typed: [...new Set(heads.flatMap(({ typed }) => typed))] };
  }

  // The signature

  /** Null where nobody has signed the day, or not the miles that it has by now. */
  #signedLog(dayStart: number, zone: string): DriverLog | null {
    const { cache, toCome } = this.#with;
    const heads = cache.driverLogsForDay(dayStart, zone);
    const [signed] = heads;
    if (!signed?.driverSignature) return null;
    if (toCome.isAnything) return signed;
    const typed = heads.find((head) => this.#typed.of(head).includes('driverDistance'));
    // On the clock by which they were signed.
    const present = typed ?? this.#records.numbersOf(signed);
    return haveSameMiles(milesOf(signed), milesOf(present)) ? signed : null;
  }

  /** The starts of those of the last seven days that lack a signature, oldest first. */
  #unsignedDays(): number[] {
    const { dates } = this.#with;
    const zone = dates.getTerminalTimeZone();
    return [6, 5, 4, 3, 2, 1, 0]
      .map((daysAgo) => dates.dayStartDaysAgo(daysAgo))
      .filter((dayStart) => !this.#signedLog(dayStart, zone));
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

  // Names whose records go

  /**
   * Whatever a phone has no record of any more, it can name only from the head. A load that was delivered may go at any
   * time, and a new phone never hears of it.
   */
  #keepNames({ changedBy, entity, isGone }: AppEventDetails['RecordChanges']): void {
    const { account, cache, toCome } = this.#with;
    if (toCome.has('log') || !account.getLocalUser()) return;
    const isDriver = changedBy === 'driver';
    if (entity instanceof CargoManifest && isGone) this.#storeNames(namesOfLoad(entity), { isDriver });
    if (entity instanceof DriverCargoManifest && !isGone && isDriver && entity.deliveryTime !== null) {
      const load = cache.findByUuid(CargoManifest, entity.cargoManifestUuid);
      if (load) this.#storeNames(namesOfLoad(load), { isDriver });
    }
    if (entity instanceof DriverCodriver && (isGone || entity.accepted === false))
      this.#keepCodriver(entity, isGone, isDriver);
  }

  #keepCodriver(link: DriverCodriver, isGone: boolean, isDriver: boolean): void {
    const { account, cache, keys } = this.#with;
    const others = cache.list(DriverCodriver).filter(({ id }) => id !== link.id);
    // It may say no already: the pairing stood until then.
    const standing = [...others, isGone ? link : Object.assign(link.copy(), { accepted: null })];
    const [before, after] = [standing, others].map((links) => pairingsInForce(links, account.driverUuid()));
    const [ended] =
      before?.filter(({ codriverUuid }) => after?.every((one) => one.codriverUuid !== codriverUuid)) ?? [];
    if (!ended) return;
    const codriverName = fullName(ended.codriverFirstName, ended.codriverLastName);
    // A phone that was off learns late of it: it answers for the time until it was last in use.
    const lastContact = isDriver ? null : keys.getLong('SyncManager.lastSyncComplete');
    const until = lastContact && Math.max(lastContact + hourMs, cache.latestDutyStatus()?.time ?? 0);
    this.#storeNames({ codriverName }, { pairings: standing, until: until ?? undefined });
  }

  /**
   * Stores the heads that don't say yet what they have to say of a load or co-driver; or still do, though the driver has
   * deleted his record of it.
   */
  #storeNames(
    gone: Names,
    { isDriver = false, pairings, until = Number.POSITIVE_INFINITY }: NamesThen,
  ): void {
    const { cache, dates } = this.#with;
    const zone = dates.getTerminalTimeZone();
    for (let daysAgo = cache.minDays - 1; daysAgo >= 0; daysAgo--) {
      const dayStart = dates.dayStartDaysAgo(daysAgo);
      if (dayStart > until || (daysAgo > 0 && this.#signedLog(dayStart, zone))) continue;
      const { log, typed } = this.#asOfNow(dayStart, zone, pairings);
      const heads = cache.driverLogsForDay(dayStart, zone);
      // What needs no change overrules no signature that another phone has not sent yet.
      const isLate = names.some((entry) => {
        const name = gone[entry];
        const isStored = heads.some((head) => isListed(name ?? null, head[entry]));
        return !!name && (isListed(name, log[entry]) ? !isStored : isStored && isDriver);
      });
      if (isLate) this.#store(Object.assign(log, unsigned), typed);
    }
  }
}
