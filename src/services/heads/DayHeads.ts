import { inUnits, isSameReading } from '../../hos/odometers.ts';
import { type DriverCodriver, DriverLog, IdGenerator, isBlank, latestVersions } from '../../records/index.ts';
import type { Daos } from '../../store/daos.ts';
import type { AppEvents } from '../events.ts';
import type { StillToCome } from '../StillToCome.ts';
import type { StorageKeys } from '../StorageKeys.ts';
import { DayRecords, type DayRecordsSurroundings, namesOfLoads } from './DayRecords.ts';
import { allListed } from './nameLists.ts';
import { type Entry, TypedEntries, takeOver } from './TypedEntries.ts';

/** What it needs of the other services. */
export interface DayHeadsSurroundings extends DayRecordsSurroundings {
  readonly daos: Pick<Daos, 'DriverLog'>;
  readonly events: AppEvents;
  readonly keys: StorageKeys;
  readonly toCome: Pick<StillToCome, 'isAnything'>;
}

type Distance = Pick<DriverLog, 'driverDistance' | 'driverDistanceUnits'>;
const milesOf = (log: Distance) => inUnits(log.driverDistance, log.driverDistanceUnits, 'MILE') ?? 0;

export type Signature = Pick<DriverLog, 'driverSignature' | 'certificationTime' | 'certificationTimezone'>;
export const unsigned: Signature = {
  driverSignature: null,
  certificationTime: null,
  certificationTimezone: null,
};

/** What a head says of loads and co-drivers, whose records may go before it does. */
export const names = ['codriverName', ...namesOfLoads] as const;

/** A head with what the driver has typed in it, and what it would say without that. */
interface Head {
  readonly log: DriverLog;
  readonly typed: readonly Entry[];
  readonly recorded: DriverLog;
}

/** The heads of the days' logs, as they are stored and as they would have to read now. */
export class DayHeads {
  readonly records: DayRecords;
  readonly typed: TypedEntries;
  readonly #with: DayHeadsSurroundings;

  constructor(surroundings: DayHeadsSurroundings) {
    this.#with = surroundings;
    this.records = new DayRecords(surroundings);
    this.typed = new TypedEntries(surroundings, this.records);
    const { daos, events, toCome } = surroundings;
    const noteAll = () => {
      // A head that came before its records would seem to be typed, whatever it says.
      if (!toCome.isAnything) this.typed.noteAll(latestVersions(daos.DriverLog.findAll()));
    };
    events.on('CacheLoaded', ({ entityType }) => entityType === DriverLog.type && noteAll());
    events.on('SyncComplete', noteAll);
  }

  /** What the records of the day say and, over it, what the driver has typed. */
  asOfNow(dayStart: number, zone: string, pairings?: readonly DriverCodriver[]): Head {
    const { account, cache } = this.#with;
    const heads = cache
      .driverLogsForDay(dayStart, zone)
      .map((head) => ({ head, typed: this.typed.of(head) }));
    const assetUuid = account.driverUuid();
    const recorded =
      heads[0]?.head.copy() ?? new DriverLog({ assetUuid, uuid: IdGenerator.newId(assetUuid) });
    // The driver may work for a terminal in another zone since, where the day has other hours.
    Object.assign(recorded, { time: dayStart, timezone: zone });
    // Two phones may each have made a head of the day: what any of them has named stays named, what was typed counts.
    for (const name of names) {
      const lists = heads.map(({ head, typed }) => (typed.includes(name) ? null : head[name]));
      recorded[name] = allListed(lists) || null;
    }
    this.records.fill(recorded, { pairings });
    const log = recorded.copy();
    for (const { head, typed } of heads.toReversed()) takeOver(typed, head, log);
    return { log, recorded, typed: [...new Set(heads.flatMap(({ typed }) => typed))] };
  }

  /** Null where nobody has signed the day, or not the miles, vehicles and loads that it has by now. */
  signed(dayStart: number, zone: string): DriverLog | null {
    const { cache, toCome } = this.#with;
    const heads = cache.driverLogsForDay(dayStart, zone);
    if (!heads[0]?.driverSignature) return null;
    // No signature vouches for them, and another phone may have made a head with some.
    const comments = heads.find((head) => !isBlank(head.comments))?.comments ?? null;
    const signed = Object.assign(heads[0].copy(), { comments });
    if (toCome.isAnything) return signed;
    if (this.records.hasTakenSince(signed)) return null;
    const typed = heads.find((head) => this.typed.of(head).includes('driverDistance'));
    // On the clock by which they were signed.
    const present = typed ?? this.records.numbersOf(signed);
    return isSameReading(milesOf(signed), milesOf(present), 'MILE') ? signed : null;
  }

  /** All heads of the day say the same from then on. */
  store(log: DriverLog, typed: readonly Entry[]): void {
    const { cache } = this.#with;
    const others = cache
      .driverLogsForDay(log.time ?? 0, this.records.dayOf(log).zone)
      .filter(({ id }) => id !== log.id)
      .map((other) => {
        const { id, uuid, version } = other;
        return Object.assign(other.copy(), log, { id, uuid, version });
      });
    for (const head of [log, ...others]) {
      cache.save(head);
      this.typed.note(head, typed);
    }
  }
}
