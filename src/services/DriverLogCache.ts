import { type DistanceUnit, distanceDriven, inUnits, odometerInUnits } from '../hos/distance.ts';
import { ruleSettings } from '../hos/ruleSets.ts';
import type { Clock } from '../platform/clock.ts';
import {
  CargoManifest,
  DriverCodriver,
  DriverLog,
  fullName,
  IdGenerator,
  isBlank,
  latestVersions,
  pairingsInForce,
  Vehicle,
} from '../records/index.ts';
import { joined } from '../records/texts.ts';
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
  readonly clock: Pick<Clock, 'now'>;
  readonly daos: Pick<Daos, 'DriverLog'>;
  readonly dates: Pick<DateManager, 'dayStartDaysAgo' | 'getTerminalTimeZone'>;
  readonly events: AppEvents;
  readonly keys: StorageKeys;
  readonly settings: Pick<DriverSettingManager, 'distanceUnit' | 'getSetting'>;
  readonly toCome: Pick<StillToCome, 'isAnything'>;
}

type Signature = Pick<DriverLog, 'driverSignature' | 'certificationTime' | 'certificationTimezone'>;

const sharedSince = 'miles.shared.since';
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
    const { account, clock, daos, events, keys, toCome } = surroundings;
    // Who is signed in at the first start signed his logs with an older version, which counted the miles of a night otherwise.
    if (keys.getLong(sharedSince) === null)
      keys.putLong(sharedSince, account.getLocalUser() ? clock.now() : 0);
    const noteAll = () => {
      // A head that came before its records would seem to be typed, whatever it says.
      if (!toCome.isAnything) this.#typed.noteAll(latestVersions(daos.DriverLog.findAll()));
    };
    events.on('CacheLoaded', ({ entityType }) => entityType === DriverLog.type && noteAll());
    events.on('SyncComplete', noteAll);
    events.on('NameLeaves', ({ entity }) => this.#keepNames(entity));
  }

  /** Stores the heads of the unsigned days that name a load or co-driver whose record goes, where they lack the name. */
  #keepNames(entity: CargoManifest | DriverCodriver): void {
    const { account, cache, dates, toCome } = this.#with;
    if (toCome.isAnything || !account.getLocalUser()) return;
    const zone = dates.getTerminalTimeZone();
    // What the server has changed is changed in the cache, too, by now: the pairing stood until this record said no.
    const links = cache
      .list(DriverCodriver)
      .map((link) => (link.id === entity.id ? Object.assign(link.copy(), { accepted: null }) : link));
    for (let daysAgo = cache.minDays - 1; daysAgo >= 0; daysAgo--) {
      const dayStart = dates.dayStartDaysAgo(daysAgo);
      const dayEnd = endOfDayInZone(dayStart, zone);
      const stored = cache.driverLogForDay(dayStart, zone);
      if (stored?.driverSignature) continue;
      const log = this.#logAsOfNow(dayStart, zone);
      if (entity instanceof DriverCodriver) this.#nameCodriver(log, links, dayEnd);
      else if (!this.#haulsIn(dayStart, dayEnd).some(({ load }) => load?.uuid === entity.uuid)) continue;
      // What needs no change makes no conflict with the driver's other phone.
      const nameIn = (head: DriverLog | null) =>
        (entity instanceof DriverCodriver ? head?.codriverName : head?.manifestNumbers) || null;
      if (nameIn(stored) !== nameIn(log)) this.#store(log, this.#typed.of(log));
    }
  }

  /** Edit a copy: it may be the cache's own. A new one has no `id`. */
  getOrCreateLog(dayStart: number, zone: string): DriverLog {
    const stored = this.#with.cache.driverLogForDay(dayStart, zone);
    return stored?.driverSignature && this.#stands(stored)
      ? stored
      : Object.assign(this.#logAsOfNow(dayStart, zone), unsigned);
  }

  /** Whether the miles of a signed day are those that were signed, on the clock by which they were. */
  #stands(signed: DriverLog): boolean {
    const { keys, toCome } = this.#with;
    if (toCome.isAnything || (signed.certificationTime ?? 0) < (keys.getLong(sharedSince) ?? 0)) return true;
    const now = this.#logAsOfNow(signed.time ?? 0, this.#zoneOf(signed));
    const miles = (log: DriverLog) => inUnits(log.driverDistance, log.driverDistanceUnits, 'MILE');
    return haveSameMiles(miles(signed), miles(now));
  }

  /** Stores what the driver has changed on the form of a day, which had shown him the log as `shown`. */
  storeEntries(shown: DriverLog, entered: DriverLog): void {
    const { time, timezone } = shown;
    const zone = timezone ?? this.#with.dates.getTerminalTimeZone();
    const log = this.getOrCreateLog(time ?? 0, zone).copy();
    const changed = changedEntries(shown, entered);
    const typedBefore = this.#typed.of(log).filter((entry) => !changed.includes(entry));
    takeOver(changed, entered, log);
    // Other miles than those that were signed.
    if (changed.includes('driverDistance')) Object.assign(log, unsigned);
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
    const heads = cache.driverLogsForDay(dayStart, zone);
    const [stored] = heads;
    if (stored) {
      // The driver may work for a terminal in another zone since, where the day has other hours.
      const log = this.#fill(Object.assign(stored.copy(), { time: dayStart, timezone: zone }));
      // Another phone may have made a head of the day before it had this one: what he typed in either counts.
      for (const head of heads.toReversed()) takeOver(this.#typed.of(head), head, log);
      return log;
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
    this.#nameCodriver(log, cache.list(DriverCodriver), endOfDay);

    const links = new Map(cache.driverVehiclesInRange(start, end).map((link) => [link.vehicleUuid, link]));
    log.vehicles = [...links.values()].map(
      ({ vehicleId, vehicleType, vehicleUuid }) =>
        cache.findByUuid(Vehicle, vehicleUuid) ?? new Vehicle({ assetId: vehicleId, type: vehicleType }),
    );
    const hauls = this.#haulsIn(start, end);
    const { manifestNumbers, shipperAndProducts } = log;
    log.setManifests(hauls.flatMap(({ load }) => load ?? []));
    if (hauls.some(({ load }) => !load)) this.#keepUnknownLoads(log, manifestNumbers, shipperAndProducts);

    const distance = distanceDriven(start, end, cache.dutyStatusEvents(), unit, cache.changesOfPowerUnit());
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

  /** Nothing tells when a pairing ended: a head that is stored keeps the name, beside that of the next one. */
  #nameCodriver(log: DriverLog, links: readonly DriverCodriver[], until: number): void {
    const names = pairingsInForce(links, this.#with.account.driverUuid(), until).map(
      ({ codriverFirstName, codriverLastName }) => fullName(codriverFirstName, codriverLastName),
    );
    if (names[0]) log.codriverName = joined(', ', without(log.codriverName, names), names[0]);
  }

  /** A load that is no longer on the phone keeps the name that it had in the head. */
  #keepUnknownLoads(log: DriverLog, numbers: string | null, contents: string | null): void {
    const loads = this.#with.cache.list(CargoManifest).map((load) => {
      const alone = new DriverLog();
      alone.setManifests([load]);
      return alone;
    });
    log.manifestNumbers = joined(
      ', ',
      without(
        numbers,
        loads.map((load) => load.manifestNumbers),
      ),
      log.manifestNumbers,
    );
    log.shipperAndProducts = joined(
      ', ',
      without(
        contents,
        loads.map((load) => load.shipperAndProducts),
      ),
      log.shipperAndProducts,
    );
  }

  #zoneOf({ timezone }: DriverLog) {
    return timezone ?? this.#with.dates.getTerminalTimeZone();
  }

  #dayOf(log: DriverLog) {
    const [time, zone] = [log.time ?? 0, this.#zoneOf(log)];
    return { start: startOfDayInZone(time, zone), end: endOfDayInZone(time, zone) };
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
    const derived = this.#surelyDerived(log);
    let unsaid = some.filter((entry) => !isBlank(readingOf(log, entry)) && !derived.includes(entry));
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

  /** What tells by the head itself that nobody typed it: records may have been corrected since. */
  #surelyDerived(log: DriverLog): readonly Entry[] {
    const { tractorNumbers, trailerNumbers, vehicleNumbers } = log;
    const vehicles = joined(', ', tractorNumbers, trailerNumbers);
    const { start, end } = this.#dayOf(log);
    const numbers = (
      ['driverDistance', 'vehicleDistance', 'beginningOdometer', 'endingOdometer'] as const
    ).filter((entry) => log[entry] !== null);
    return [
      ...(sorted(vehicles) === sorted(vehicleNumbers ?? '')
        ? (['tractorNumbers', 'trailerNumbers'] as const)
        : []),
      ...(haveSameMiles(log.driverDistance, log.vehicleDistance) ? numbers : []),
      // A name that no load on the phone has may be that of the one which is missing.
      ...(this.#haulsIn(start, end).some(({ load }) => !load)
        ? (['manifestNumbers', 'shipperAndProducts'] as const)
        : []),
    ];
  }

  #haulsIn(start: number, end: number) {
    const { cache } = this.#with;
    return cache
      .driverCargoManifestsInRange(start, end)
      .map((link) => ({ link, load: cache.findByUuid(CargoManifest, link.cargoManifestUuid) }));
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
    const { dates } = this.#with;
    const zone = dates.getTerminalTimeZone();
    return [6, 5, 4, 3, 2, 1, 0]
      .map((daysAgo) => dates.dayStartDaysAgo(daysAgo))
      .filter((dayStart) => !this.getOrCreateLog(dayStart, zone).driverSignature);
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

/** A list without some of its entries, each of which may hold commas itself. */
const without = (list: string | null, gone: readonly (string | null)[]) =>
  gone.reduce<string>((left, one) => left.replace(`, ${one}, `, ', '), `, ${list ?? ''}, `).slice(2, -2);

/** To the tenth: the one may be in another unit, and the records say it in more places than a form. */
const haveSameMiles = (a: number | null, b: number | null) => Math.abs((a ?? 0) - (b ?? 0)) < 0.1;

const unsigned = { driverSignature: null, certificationTime: null, certificationTimezone: null };

/** Another phone or version may have listed vehicles and loads in another order. */
const sorted = (list: string) => list.split(', ').sort().join();
