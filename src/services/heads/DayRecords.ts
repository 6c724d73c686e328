import { isDriving } from '../../hos/duty.ts';
import { type DistanceUnit, distanceDriven, odometerInUnits } from '../../hos/odometers.ts';
import { isReported } from '../../hos/reports.ts';
import { ruleSettings } from '../../hos/ruleSets.ts';
import {
  CargoManifest,
  DriverCodriver,
  DriverLog,
  type DutyStatusLogEvent,
  fullName,
  pairingsInForce,
} from '../../records/index.ts';
import { joined } from '../../records/texts.ts';
import { endOfDayInZone, startOfDayInZone } from '../../time/zones.ts';
import type { AccountService } from '../AccountService.ts';
import type { LogCache } from '../cache/LogCache.ts';
import type { DriverSettingManager, SettingKey } from '../DriverSettingManager.ts';
import type { DateManager } from '../hours/DateManager.ts';
import { without } from './nameLists.ts';

/** What it needs of the other services. */
export interface DayRecordsSurroundings {
  readonly account: Pick<AccountService, 'driverUuid' | 'getLocalUser'>;
  readonly cache: LogCache;
  readonly dates: Pick<DateManager, 'getTerminalTimeZone'>;
  readonly settings: Pick<DriverSettingManager, 'distanceUnit' | 'getSetting'>;
}

/** As of when, and in which unit, the records are read. */
interface Reading {
  readonly until?: number;
  readonly unit?: DistanceUnit;
  readonly pairings?: readonly DriverCodriver[];
}

/** What a head says of loads. */
export const namesOfLoads = ['manifestNumbers', 'shipperAndProducts'] as const;

/**
 * The first or last change of a day with an odometer. Where an engine device has told the one of that stop, it is the one that
 * did: a tap may have the number of before the drive, or that of the dashboard.
 */
function outermost(latestFirst: readonly DutyStatusLogEvent[], end: 'first' | 'last') {
  const changes = end === 'last' ? latestFirst : latestFirst.toReversed();
  const drive = changes.findIndex(({ status }) => isDriving(status));
  const stop = changes.findIndex(({ status }, index) => index > drive && drive >= 0 && !isDriving(status));
  // A drive begins with the odometer of the stop before it, and may end on the next day.
  const until = end === 'first' || drive === 0 ? stop : drive;
  const atStop = until < 0 ? changes : changes.slice(0, until);
  const hasOdometer = ({ odometer }: DutyStatusLogEvent) => odometer !== null;
  const read = atStop.filter(hasOdometer);
  // Who corrects only the end of a drive leaves the number from before it at what follows.
  const left = end === 'last' && drive > 0 ? changes[drive]?.odometer : null;
  const atEnd = read.find(isReported) ?? read.find(({ odometer }) => odometer !== left);
  return atEnd ?? changes.find(hasOdometer) ?? changes[0];
}

/** Reads in the records of a day what the head of its log has to say. */
export class DayRecords {
  readonly #with: DayRecordsSurroundings;

  constructor(surroundings: DayRecordsSurroundings) {
    this.#with = surroundings;
  }

  /** A head's day on its own clock, perhaps only up to an instant. */
  dayOf({ time, timezone }: DriverLog, until = Number.POSITIVE_INFINITY) {
    const zone = timezone ?? this.#with.dates.getTerminalTimeZone();
    const end = Math.min(until, endOfDayInZone(time ?? 0, zone));
    return { zone, start: startOfDayInZone(time ?? 0, zone), end };
  }

  /** Gives a head what they say. Names that it has already stay where the records may have forgotten them. */
  fill(log: DriverLog, reading: Reading = {}): DriverLog {
    const { account, cache } = this.#with;
    const { start, end } = this.dayOf(log, reading.until);
    const user = account.getLocalUser();
    log.driverName = user && fullName(user.firstName, user.lastName);
    this.#nameCodriver(log, reading.pairings ?? cache.list(DriverCodriver), end);
    const links = new Map(cache.driverVehiclesInRange(start, end).map((link) => [link.vehicleUuid, link]));
    log.vehicles = [...links.values()].map((link) => cache.vehicleOf(link));
    this.#nameLoads(log, start, end);
    return Object.assign(log, this.#rulesInForce(), this.numbersOf(log, reading));
  }

  /** Nothing tells when a pairing ended: who is named already stays, beside the next one. */
  #nameCodriver(log: DriverLog, pairings: readonly DriverCodriver[], until: number): void {
    const names = pairingsInForce(pairings, this.#with.account.driverUuid(), until).map(
      ({ codriverFirstName, codriverLastName }) => fullName(codriverFirstName, codriverLastName),
    );
    if (names[0]) log.codriverName = joined(', ', without(log.codriverName, names), names[0]);
  }

  /** Where one is no longer on the phone, its name is among those that none of the others has. */
  #nameLoads(log: DriverLog, start: number, end: number): void {
    const named = log.copy();
    log.setManifests(this.#loadsIn(start, end).filter((load) => load !== null));
    if (!this.lacksLoad(start, end)) return;
    for (const entry of namesOfLoads) log[entry] = joined(', ', this.unknownLoads(named, entry), log[entry]);
  }

  /** Which of these names in a head no load on the phone has. */
  unknownLoads(log: DriverLog, entry: (typeof namesOfLoads)[number]): string {
    const known = this.#with.cache.list(CargoManifest).map((load) => {
      const head = new DriverLog();
      head.setManifests([load]);
      return head[entry];
    });
    return without(log[entry], known);
  }

  #loadsIn(start: number, end: number): (CargoManifest | null)[] {
    const { cache } = this.#with;
    return cache
      .driverCargoManifestsInRange(start, end)
      .map(({ cargoManifestUuid }) => cache.findByUuid(CargoManifest, cargoManifestUuid));
  }

  /** Whether a load that was hauled then is no longer on the phone. */
  lacksLoad(start: number, end: number): boolean {
    return this.#loadsIn(start, end).includes(null);
  }

  /** Whether the driver has entered a vehicle or load for that day only after he signed it: his signature doesn't know it. */
  hasTakenSince(log: DriverLog): boolean {
    const { start, end } = this.dayOf(log);
    const { cache } = this.#with;
    const taken = [
      ...cache.driverVehiclesInRange(start, end).map((link) => [link.vehicleUuid, link.entered] as const),
      ...cache
        .driverCargoManifestsInRange(start, end)
        .map((link) => [link.cargoManifestUuid, link.pickupTime] as const),
    ];
    const signedAt = log.certificationTime ?? Number.POSITIVE_INFINITY;
    const signed = new Set(taken.flatMap(([uuid, entered]) => ((entered ?? 0) <= signedAt ? [uuid] : [])));
    // One that was dropped and taken again is named already.
    return taken.some(([uuid]) => !signed.has(uuid));
  }

  /** What the odometers say. */
  numbersOf(log: DriverLog, { until, unit = this.#with.settings.distanceUnit() }: Reading = {}) {
    const { cache } = this.#with;
    const { start, end } = this.dayOf(log, until);
    const distance = distanceDriven(start, end, cache.dutyStatusEvents(), unit, cache.handovers());
    const changes = cache.dutyStatusEventsBetween(start, end);
    const [latest, earliest] = [outermost(changes, 'last'), outermost(changes, 'first')];
    return {
      driverDistance: distance,
      driverDistanceUnits: unit,
      vehicleDistance: distance,
      vehicleDistanceUnits: unit,
      beginningOdometer: earliest ? odometerInUnits(earliest, unit) : null,
      beginningOdometerUnits: earliest ? unit : null,
      endingOdometer: latest ? odometerInUnits(latest, unit) : null,
      endingOdometerUnits: latest ? unit : null,
    };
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
}
