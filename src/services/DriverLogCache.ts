import { type DistanceUnit, distanceDriven, odometerInUnits } from '../hos/distance.ts';
import { ruleSettings } from '../hos/ruleSets.ts';
import {
  CargoManifest,
  DriverCodriver,
  DriverLog,
  DutyStatusLogEvent,
  fullName,
  IdGenerator,
  isBlank,
  latestVersions,
  pairingsInForce,
} from '../records/index.ts';
import type { Daos } from '../store/daos.ts';
import { endOfDayInZone, startOfDayInZone } from '../time/zones.ts';
import type { AccountService } from './AccountService.ts';
import type { DateManager } from './DateManager.ts';
import type { DriverSettingManager, SettingKey } from './DriverSettingManager.ts';
import type { AppEvents } from './events.ts';
import type { LogCache } from './LogCache.ts';
import type { StillToCome } from './StillToCome.ts';
import type { StorageKeys } from './StorageKeys.ts';
import { changedEntries, type Entry, readingOf, TypedEntries, takeOver } from './TypedEntries.ts';

/** What it needs of the other services. */
interface DriverLogSurroundings {
  readonly account: Pick<AccountService, 'driverCreatedDate' | 'driverUuid' | 'getLocalUser'>;
  readonly cache: LogCache;
  readonly daos: Pick<Daos, 'DriverLog'>;
  readonly dates: Pick<DateManager, 'dayStartDaysAgo' | 'getTerminalTimeZone'>;
  readonly events: AppEvents;
  readonly keys: StorageKeys;
  readonly settings: Pick<DriverSettingManager, 'distanceUnit' | 'getSetting'>;
  readonly toCome: Pick<StillToCome, 'isAnything'>;
}

type Signature = Pick<DriverLog, 'driverSignature' | 'certificationTime' | 'certificationTimezone'>;

const units: readonly DistanceUnit[] = ['MILE', 'KM'];

/**
 * Knows the head of each day's log: what the records of the day say and, over it, what the driver has typed. A signed one
 * stays as it was signed until he signs again.
 */
export class DriverLogCache {
  readonly #with: DriverLogSurroundings;
  readonly #typed: TypedEntries;

  constructor(surroundings: DriverLogSurroundings) {
    this.#with = surroundings;
    this.#typed = new TypedEntries(surroundings.keys, (log, some) => this.#neverSaid(log, some));
    const { daos, events, toCome } = surroundings;
    const noteAll = () => {
      // A head that came before its records would seem to be typed, whatever it says.
      if (!toCome.isAnything) this.#typed.noteAll(latestVersions(daos.DriverLog.findAll()));
    };
    events.on('CacheLoaded', ({ entityType }) => entityType === DriverLog.type && noteAll());
    events.on('SyncComplete', noteAll);
  }

  /** Edit a copy: it may be the cache's own. A new one has no `id`. */
  getOrCreateLog(dayStart: number, zone: string): DriverLog {
    const stored = this.#with.cache.driverLogForDay(dayStart, zone);
    return stored?.driverSignature ? stored : this.#logAsOfNow(dayStart, zone);
  }

  /** Stores what the driver has changed on the form of a day, which had shown him the log as `shown`. */
  storeEntries(shown: DriverLog, entered: DriverLog): void {
    const { time, timezone } = shown;
    const zone = timezone ?? this.#with.dates.getTerminalTimeZone();
    const log = this.getOrCreateLog(time ?? 0, zone).copy();
    const changed = changedEntries(shown, entered);
    const typedBefore = this.#typed.of(log).filter((entry) => !changed.includes(entry));
    takeOver(changed, entered, log);
    // Whoever puts back what the records say leaves it to them again.
    const records = this.#fill(new DriverLog({ time, timezone }));
    const typed = changedEntries(records, log).filter((entry) => changed.includes(entry));
    this.#store(log, [...typedBefore, ...typed]);
  }

  /** The driver signs for the whole day: work may have gone on since he signed it before. */
  sign(dayStart: number, zone: string, signature: Signature): void {
    const log = Object.assign(this.#logAsOfNow(dayStart, zone), signature);
    this.#store(log, this.#typed.of(log));
  }

  #store(log: DriverLog, typed: readonly Entry[]): void {
    this.#with.cache.save(log);
    this.#typed.note(log, typed);
  }

  #logAsOfNow(dayStart: number, zone: string): DriverLog {
    const { account, cache } = this.#with;
    const stored = cache.driverLogForDay(dayStart, zone);
    if (stored) {
      // The driver may work for a terminal in another zone since, where the day has other hours.
      const log = Object.assign(stored.copy(), { time: dayStart, timezone: zone });
      return takeOver(this.#typed.of(stored), stored, this.#fill(log));
    }
    const assetUuid = account.driverUuid();
    const uuid = IdGenerator.newId(assetUuid);
    return this.#fill(new DriverLog({ time: dayStart, timezone: zone, assetUuid, uuid }));
  }

  /** Gives a head what the records of its day say, or said up to an instant. */
  #fill(log: DriverLog, until = Number.POSITIVE_INFINITY, unit = this.#with.settings.distanceUnit()) {
    const { account, cache } = this.#with;
    const { start, end: endOfDay } = this.#dayOf(log);
    const end = Math.min(until, endOfDay);
    const user = account.getLocalUser();
    log.driverName = user && fullName(user.firstName, user.lastName);
    // Nothing tells when a pairing ended: a head that is stored keeps the name.
    const [codriver] = pairingsInForce(cache.list(DriverCodriver), account.driverUuid(), endOfDay);
    if (codriver) log.codriverName = fullName(codriver.codriverFirstName, codriver.codriverLastName);

    const inUse = cache.vehiclesInUse(cache.driverVehiclesInRange(start, end));
    log.vehicles = [...new Set(inUse.map(({ vehicle }) => vehicle))];
    const loads = cache.driverCargoManifestsInRange(start, end);
    log.setManifests(loads.flatMap((link) => cache.findByUuid(CargoManifest, link.cargoManifestUuid) ?? []));

    const distance = distanceDriven(start, end, cache.list(DutyStatusLogEvent), unit);
    const changes = cache.dutyStatusEventsBetween(start, end);
    const [latest, earliest] = [changes[0], changes.at(-1)];
    return Object.assign(log, this.#rulesInForce(), {
      driverDistance: distance,
      driverDistanceUnits: unit,
      vehicleDistance: distance,
      vehicleDistanceUnits: unit,
      beginningOdometer: earliest ? odometerInUnits(earliest, unit) : null,
      beginningOdometerUnits: earliest ? unit : null,
      endingOdometer: latest ? odometerInUnits(latest, unit) : null,
      endingOdometerUnits: latest ? unit : null,
    });
  }

  #dayOf({ time, timezone }: DriverLog) {
    const zone = timezone ?? this.#with.dates.getTerminalTimeZone();
    return { start: startOfDayInZone(time ?? 0, zone), end: endOfDayInZone(time ?? 0, zone) };
  }

  /**
   * Those entries that the records say at no moment of the day. An empty one is left to them; a distance that somebody has
   * emptied still has its unit.
   */
  #neverSaid(log: DriverLog, some: readonly Entry[]): readonly Entry[] {
    const { cache } = this.#with;
    const { start, end } = this.#dayOf(log);
    const changes = [
      ...cache.dutyStatusEventsBetween(start, end).map(({ time }) => time),
      ...cache.driverVehiclesInRange(start, end).map(({ pickupTime }) => pickupTime),
      ...cache.driverCargoManifestsInRange(start, end).map(({ pickupTime }) => pickupTime),
    ];
    let unsaid = some.filter((entry) => !isBlank(readingOf(log, entry)));
    const moments = new Set([end, ...changes.map((time) => Math.max(time ?? 0, start)), start]);
    for (const until of moments) {
      for (const unit of units) {
        if (unsaid.length === 0) return [];
        const { time, timezone } = log;
        const said = this.#fill(new DriverLog({ time, timezone }), until, unit);
        unsaid = unsaid.filter((entry) => sorted(readingOf(said, entry)) !== sorted(readingOf(log, entry)));
      }
    }
    return unsaid;
  }

  /** What a log says of the rules by which the driver works now. Rules without restarts leave out that field. */
  #rulesInForce() {
    const { settings } = this.#with;
    const current = ({ key, byDefault }: { key: SettingKey; byDefault: string }) =>
      settings.getSetting(key) ?? byDefault;
    const rules = current({ key: 'government.regulations', byDefault: 'USA 2014' });
    const { limits, restart } = ruleSettings(rules);
    return {
      certificationRules: rules,
      certificationHoursOfService: current(limits),
      ...(restart && { certificationRestartOption: current(restart) }),
    };
  }

  /** The starts of those of the last seven days that lack a signature, oldest first. */
  #unsignedDays(): number[] {
    const { cache, dates } = this.#with;
    const zone = dates.getTerminalTimeZone();
    return [6, 5, 4, 3, 2, 1, 0]
      .map((daysAgo) => dates.dayStartDaysAgo(daysAgo))
      .filter((dayStart) => !cache.driverLogForDay(dayStart, zone)?.driverSignature);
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

/** Another phone or version may have listed vehicles and loads in another order. */
const sorted = (list: string) => list.split(', ').sort().join();
