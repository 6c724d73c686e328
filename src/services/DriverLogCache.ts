import { distanceDriven, odometerInUnits } from '../hos/distance.ts';
import { ruleSettings } from '../hos/ruleSets.ts';
import {
  CargoManifest,
  DriverCodriver,
  DriverLog,
  DutyStatusLogEvent,
  fullName,
  IdGenerator,
  pairingsInForce,
  shownNumber,
} from '../records/index.ts';
import { endOfDayInZone, startOfDayInZone } from '../time/zones.ts';
import type { AccountService } from './AccountService.ts';
import type { DateManager } from './DateManager.ts';
import type { DriverSettingManager, SettingKey } from './DriverSettingManager.ts';
import type { LogCache } from './LogCache.ts';

/** What it needs of the other services. */
interface DriverLogSurroundings {
  readonly account: Pick<AccountService, 'driverCreatedDate' | 'driverUuid' | 'getLocalUser'>;
  readonly cache: LogCache;
  readonly dates: Pick<DateManager, 'dayStartDaysAgo' | 'getTerminalTimeZone' | 'roundTime'>;
  readonly settings: Pick<DriverSettingManager, 'distanceUnit' | 'getSetting'>;
}

/** What a log takes from the records of its day. */
const textsFromRecords = [
  'vehicleNumbers',
  'tractorNumbers',
  'trailerNumbers',
  'manifestNumbers',
  'shipperAndProducts',
] as const;
const distancesFromRecords = [
  'driverDistance',
  'vehicleDistance',
  'beginningOdometer',
  'endingOdometer',
] as const;

/** Leaves to the records what reads as they have it. A form stores distances with fewer places. */
function leaveToRecords(log: DriverLog, records: DriverLog): void {
  for (const name of textsFromRecords) if (log[name] === records[name]) log[name] = null;
  for (const name of distancesFromRecords) {
    if (shownNumber(log[name]) === shownNumber(records[name])) log[name] = log[`${name}Units`] = null;
  }
}

/** A text that the driver has emptied is blank, and an emptied distance still has its unit: both stay as they are. */
function fillFromRecords(log: DriverLog, records: DriverLog): void {
  for (const name of textsFromRecords) log[name] ??= records[name];
  for (const name of distancesFromRecords) {
    if (log[`${name}Units`] !== null) continue;
    log[name] = records[name];
    log[`${name}Units`] = records[`${name}Units`];
  }
}

/** Finds the header of a day's log, or fills a new one, and knows which days lack the driver's signature. */
export class DriverLogCache {
  readonly #with: DriverLogSurroundings;

  constructor(surroundings: DriverLogSurroundings) {
    this.#with = surroundings;
  }

  /** Edit a copy: it may be the cache's own. A new one has no `id`. */
  getOrCreateLog(dayStart: number, zone: string): DriverLog {
    const stored = this.#with.cache.driverLogForDay(dayStart, zone);
    if (!stored) return this.#newLog(dayStart, zone);
    if (stored.driverSignature) return stored;
    const log = stored.copy();
    fillFromRecords(log, this.#recordsOf(log));
    return log;
  }

  /** Until it is signed, only what the driver wrote himself is stored: the rest goes on with the records of the day. */
  store(log: DriverLog): void {
    const stored = log.copy();
    if (!log.driverSignature) leaveToRecords(stored, this.#recordsOf(log));
    this.#with.cache.save(stored);
    log.id = stored.id;
  }

  /** A copy for the driver to sign. Work may have gone on since he signed it before, and he signs for the whole day. */
  logToSign(dayStart: number, zone: string): DriverLog {
    const log = this.getOrCreateLog(dayStart, zone).copy();
    const { certificationTime: signedAt } = log;
    if (log.driverSignature && signedAt !== null) {
      // What was recorded by then may have a time that was rounded up.
      leaveToRecords(log, this.#recordsOf(log, Math.max(signedAt, this.#with.dates.roundTime(signedAt))));
      fillFromRecords(log, this.#recordsOf(log));
    }
    return log;
  }

  /** The log's day as the records have it, or had it at that instant. */
  #recordsOf({ time, timezone }: DriverLog, until = Number.POSITIVE_INFINITY): DriverLog {
    const zone = timezone ?? this.#with.dates.getTerminalTimeZone();
    const start = startOfDayInZone(time ?? 0, zone);
    return this.#newLog(start, zone, Math.min(until, endOfDayInZone(start, zone)));
  }

  /** As the records have it up to the instant `end`. */
  #newLog(dayStart: number, zone: string, end = endOfDayInZone(dayStart, zone)): DriverLog {
    const { account, cache, settings } = this.#with;
    const driver = account.driverUuid();
    const user = account.getLocalUser();
    const codriver = pairingsInForce(cache.list(DriverCodriver), driver)[0];
    const unit = settings.distanceUnit();
    const distance = distanceDriven(dayStart, end, cache.list(DutyStatusLogEvent), unit);

    const log = new DriverLog({
      time: dayStart,
      timezone: zone,
      assetUuid: driver,
      uuid: IdGenerator.newId(driver),
      driverName: user && fullName(user.firstName, user.lastName),
      codriverName: codriver ? fullName(codriver.codriverFirstName, codriver.codriverLastName) : null,
      driverDistance: distance,
      driverDistanceUnits: unit,
      vehicleDistance: distance,
      vehicleDistanceUnits: unit,
      ...this.rulesInForce(),
    });
    const inUse = cache.vehiclesInUse(cache.driverVehiclesInRange(dayStart, end));
    log.vehicles = [...new Set(inUse.map(({ vehicle }) => vehicle))];
    const loads = cache.driverCargoManifestsInRange(dayStart, end);
    log.setManifests(loads.flatMap((link) => cache.findByUuid(CargoManifest, link.cargoManifestUuid) ?? []));
    const changes = cache.dutyStatusEventsBetween(dayStart, end);
    const [latest, earliest] = [changes[0], changes.at(-1)];
    if (latest && earliest) {
      log.beginningOdometer = odometerInUnits(earliest, unit);
      log.beginningOdometerUnits = unit;
      log.endingOdometer = odometerInUnits(latest, unit);
      log.endingOdometerUnits = unit;
    }
    return log;
  }

  /** What a log says of the rules by which the driver works now. Rules without restarts leave out that field. */
  rulesInForce() {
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
