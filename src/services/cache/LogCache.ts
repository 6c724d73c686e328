import { boundaryEvent, breaks, inTimeOrder, isResting, latestChangeTime } from '../../hos/duty.ts';
import {
  Address,
  CargoManifest,
  carriesLoads,
  classOf,
  DriverAuthorization,
  DriverCargoManifest,
  DriverCodriver,
  DriverLog,
  DriverSetting,
  DriverTerminal,
  DriverTrip,
  DriverVehicle,
  type DutyStatus,
  DutyStatusLogEvent,
  DutyStatusNotification,
  isPowerUnit,
  isWithin,
  type LoadProgress,
  LogEvent,
  latestFirst,
  latestHaul,
  loadAfter,
  loadProgress,
  type Notification,
  pairingsInForce,
  StateLineLogEvent,
  signedAt,
  Terminal,
  Vehicle,
  VehicleInspectionLogEvent,
  type VehicleInUse,
  VehicleIssue,
} from '../../records/index.ts';
import { compareNames, isBlank } from '../../records/texts.ts';
import {
  dateInZone,
  dayMs,
  endOfDayInZone,
  hourMs,
  isSameMinute,
  startOfDayInZone,
  type ZoneId,
} from '../../time/zones.ts';
import { EntityCache } from './EntityCache.ts';

/** What is missing equals nothing. */
const isSame = (a: string | null, b: string | null) => a !== null && a === b;

/** Whether the driver still had by then what he had taken earlier. */
const isOpenBefore = (end: number | null) => (link: DriverVehicle | DriverCargoManifest) =>
  (link instanceof DriverVehicle ? link.dropoffTime : link.deliveryTime) === null &&
  (link.pickupTime ?? 0) < (end ?? 0);

/** Whether something begun, and perhaps ended, overlaps the range. */
const overlaps = (begun: number | null, ended: number | null, start: number, end: number) =>
  begun !== null && begun <= end && (ended === null || ended >= start);

/**
 * The driver's records and what they say together. Plain lists come from `list(Vehicle)`, single records from `find` and
 * `findByUuid`. Ranges of time include both ends.
 */
export class LogCache extends EntityCache {
  // Log events, newest first. Pick-ups, drop-offs and the ends of trips are events too, made from the assignments.

  allLogEvents(): LogEvent[] {
    return this.allLogEventsUntil(this.with.clock.now());
  }

  /** Every recorded event, and those made from assignments up to that instant. */
  allLogEventsUntil(end: number): LogEvent[] {
    return [...this.list(LogEvent), ...this.#assignmentEvents(0, end)];
  }

  nonDutyEventsInRange(start: number, end: number): LogEvent[] {
    const recorded = this.list(LogEvent).filter(isWithin(start, end));
    return [...recorded.filter(isRemark), ...this.#assignmentEvents(start, end)];
  }

  #assignmentEvents(start: number, end: number): LogEvent[] {
    const vehicleEvents = this.list(DriverVehicle).flatMap((link) => {
      const vehicle = this.findByUuid(Vehicle, link.vehicleUuid);
      return [link.toPickupEvent(), link.toDropOffEvent()].map((event) => Object.assign(event, { vehicle }));
    });
    const cargoEvents = this.list(DriverCargoManifest).flatMap((link) => {
      const manifest = this.findByUuid(CargoManifest, link.cargoManifestUuid);
      return [link.toPickupEvent(), link.toDeliveryEvent()].map((event) =>
        Object.assign(event, { manifest }),
      );
    });
    const tripEvents = this.list(DriverTrip).flatMap((trip) => [trip.toStartEvent(), trip.toEndEvent()]);
    return [...vehicleEvents, ...cargoEvents, ...tripEvents].filter(isWithin(start, end));
  }

  /** The inspections of today. */
  todaysVehicleInspections(): VehicleInspectionLogEvent[] {
    const { dates } = this.with;
    return this.list(VehicleInspectionLogEvent).filter(
      isWithin(dates.dayStartDaysAgo(0), dates.dayEndDaysAhead(0)),
    );
  }

  /** Whether the same change of status, or crossing of a state line, is recorded already in that minute. */
  isDuplicateLogEvent(event: LogEvent): boolean {
    if (!(event instanceof DutyStatusLogEvent || event instanceof StateLineLogEvent)) return false;
    const own = this.findCached(event);
    return this.list(classOf(event)).some((other) => other !== own && isSameMinute(other.time, event.time));
  }

  /** Whoever stops and drives on within a minute is told of both, and of his next stop. */
  isDuplicateNotification(notification: Notification): boolean {
    const statusOf = (one: Notification) => (one instanceof DutyStatusNotification ? one.status : null);
    const [last] = this.list(classOf(notification))
      .filter(({ time }) => isSameMinute(time, notification.time))
      .sort(latestFirst);
    return last !== undefined && statusOf(last) === statusOf(notification);
  }

  // Duty statuses, newest first.

  dutyStatusEvents(): readonly DutyStatusLogEvent[] {
    return this.list(DutyStatusLogEvent);
  }

  dutyStatusEventsBetween(start: number, end: number): DutyStatusLogEvent[] {
    return this.dutyStatusEvents().filter(isWithin(start, end));
  }

  /** Among which records stand: also those that wait to be accepted. */
  statusesBetween(start: number, end: number): DutyStatusLogEvent[] {
    const told = this.list(DutyStatusNotification).filter(isWithin(start, end));
    const waiting = told.map(({ status, time }) => new DutyStatusLogEvent({ status, time }));
    return [...waiting, ...this.dutyStatusEventsBetween(start, end)];
  }

  /** The change of status that counts now. */
  latestDutyStatus(): DutyStatusLogEvent | null {
    return this.dutyStatusAt(latestChangeTime(this.with.clock.now()));
  }

  /** The change of status that is in force at that instant. */
  dutyStatusAt(instant: number): DutyStatusLogEvent | null {
    return this.dutyStatusEvents().find(({ time }) => (time ?? 0) <= instant) ?? null;
  }

  dutyStatusValueAt(instant: number): DutyStatus | null {
    const event = this.dutyStatusAt(instant);
    return event ? event.status : 'OffDuty';
  }

  /** The one before the first at that instant or later. After the last change there is none: ask `dutyStatusAt`. */
  previousDutyStatus(instant: number): DutyStatusLogEvent | null {
    const events = this.dutyStatusEvents();
    const following = events.findLastIndex(({ time }) => (time ?? 0) >= instant);
    return following < 0 ? null : (events[following + 1] ?? null);
  }

  /**
   * The first one after the longest rest that ended that day: a night shift goes on past midnight. The rest in which the
   * driver looks today may be that one; then the work of the day is still to come.
   */
  firstOnDutyOfDay(instant: number, zone: ZoneId): DutyStatusLogEvent | null {
    const now = this.with.clock.now();
    const [start, end] = [startOfDayInZone(instant, zone), endOfDayInZone(instant, zone)];
    const isOver = end < now;
    const changes = inTimeOrder(this.dutyStatusEventsBetween(0, end));
    const [longest] = breaks([boundaryEvent(0, zone, 'OffDuty'), ...changes], isOver ? null : now)
      .filter((rest) => rest.end >= start && !(isOver && isResting(rest.closing.status)))
      .sort((a, b) => b.minutes - a.minutes);
    const begun = longest?.end ?? start;
    return changes.find(({ status, time }) => status === 'OnDutyNotDriving' && time >= begun) ?? null;
  }

  // Daily logs

  /**
   * Each of the two instants counts in its own zone: the log may have been written in another one. Where two phones have
   * made a head of the day, all take the same.
   */
  driverLogForDay(instant: number, zone: ZoneId): DriverLog | null {
    return this.driverLogsForDay(instant, zone)[0] ?? null;
  }

  /** The one that counts comes first. */
  driverLogsForDay(instant: number, zone: ZoneId): DriverLog[] {
    const date = dateInZone(instant, zone);
    const isOfDay = ({ time, timezone }: DriverLog) =>
      time !== null && dateInZone(time, timezone).equals(date);
    return this.list(DriverLog).filter(isOfDay).sort(lastSignedFirst);
  }

  // Vehicles. An assignment is active until the driver drops the vehicle off.

  activeDriverVehicles(): DriverVehicle[] {
    return this.list(DriverVehicle).filter(({ dropoffTime }) => dropoffTime === null);
  }

  driverVehiclesInRange(start: number, end: number): DriverVehicle[] {
    return this.list(DriverVehicle).filter((link) => overlaps(link.pickupTime, link.dropoffTime, start, end));
  }

  driverVehiclesOfVehicle(vehicleUuid: string | null): DriverVehicle[] {
    return this.list(DriverVehicle).filter((link) => isSame(link.vehicleUuid, vehicleUuid));
  }

  /**
   * What the driver can pick up, or could at an earlier instant: what he has taken since may be what he had then. His logs also
   * keep vehicles of accounts that he no longer has.
   */
  availableVehicles(instant = Number.POSITIVE_INFINITY): Vehicle[] {
    const had = this.activeDriverVehicles().filter(({ pickupTime }) => (pickupTime ?? 0) <= instant);
    const taken = new Set(had.map(({ vehicleUuid }) => vehicleUuid));
    return this.list(Vehicle).filter(
      ({ accountId, uuid }) => !taken.has(uuid) && this.isAuthorised(accountId),
    );
  }

  /** Whether the vehicle is the driver's own, or one that he has or has had. */
  isOfDriver({ accountId, uuid }: Vehicle): boolean {
    const own = this.with.account.getLocalUser()?.accountId ?? null;
    return isSame(own, accountId) || this.driverVehiclesOfVehicle(uuid).length > 0;
  }

  activeDriverVehicleOfVehicle(vehicleUuid: string | null): DriverVehicle | null {
    return this.activeDriverVehicles().find((link) => isSame(link.vehicleUuid, vehicleUuid)) ?? null;
  }

  /** The vehicles of some assignments; by default, of those that the driver has now. */
  vehiclesInUse(links: readonly DriverVehicle[] = this.activeDriverVehicles()): VehicleInUse[] {
    const inUse = links.map((link) => ({ link, vehicle: this.vehicleOf(link) }));
    // A carrier may give its truck no type. Without one, nothing is known of a truck that isn't on the phone.
    return inUse.filter(({ vehicle }) => vehicle.id !== null || vehicle.type !== null);
  }

  /** One that is not on the phone, or no longer, is as it was when the driver took it. */
  vehicleOf(link: DriverVehicle): Vehicle {
    const { accountId, vehicleId, vehicleLicensePlate, vehicleType, vehicleUuid } = link;
    const taken = { uuid: vehicleUuid, assetId: vehicleId, licensePlate: vehicleLicensePlate };
    return this.findByUuid(Vehicle, vehicleUuid) ?? new Vehicle({ ...taken, accountId, type: vehicleType });
  }

  activePowerUnits(): Vehicle[] {
    return powerUnits(this.vehiclesInUse());
  }

  powerUnitsInRange(start: number, end: number): Vehicle[] {
    return powerUnits(this.vehiclesInUse(this.driverVehiclesInRange(start, end)));
  }

  /**
   * When the driver took over a power unit with an odometer that he hasn't read: another one, one that he had given back, or his
   * own, which a co-driver may have driven while he rested. An hour after he has given one back, the next may be any.
   */
  handovers(): number[] {
    const trucks = this.list(DriverVehicle).filter(({ vehicleType, vehicleUuid }) => {
      // A carrier may have thousands of vehicles to look through.
      const vehicle = vehicleType ? { type: vehicleType } : this.findByUuid(Vehicle, vehicleUuid);
      return vehicle !== null && isPowerUnit(vehicle.type);
    });
    const taken = trucks.flatMap(({ pickupTime, vehicleUuid }, index) => {
      const before = trucks[index - 1];
      const time = pickupTime ?? 0;
      const isKept = vehicleUuid === before?.vehicleUuid && time - (before.dropoffTime ?? time) <= hourMs;
      return before && !isKept ? [time] : [];
    });
    // Who gives it back goes off duty only then, with its last odometer.
    const givenBack = trucks.flatMap(({ dropoffTime }, index) => {
      if (dropoffTime === null) return [];
      const time = dropoffTime + hourMs;
      return time < (trucks[index + 1]?.pickupTime ?? Number.POSITIVE_INFINITY) ? [time] : [];
    });
    return [...taken, ...givenBack, ...this.#restsBesideCodriver()];
  }

  /** An hour into each, as in a shorter one nobody takes the wheel. */
  #restsBesideCodriver(): number[] {
    const pairings = this.list(DriverCodriver);
    // A pairing that has ended is known only from the heads of its days.
    const daysWithCodriver = this.list(DriverLog).flatMap(({ codriverName, time }) =>
      isBlank(codriverName) || time === null ? [] : [time],
    );
    if (pairings.length === 0 && daysWithCodriver.length === 0) return [];
    const driver = this.with.account.driverUuid();
    return breaks(inTimeOrder(this.dutyStatusEvents()), this.with.clock.now())
      .filter(({ minutes }) => minutes > 60)
      .map(({ start }) => start + hourMs)
      .filter(
        (handover) =>
          pairingsInForce(pairings, driver, handover).length > 0 ||
          daysWithCodriver.some((day) => day <= handover && handover < day + dayMs),
      );
  }

  activeTrailersAndStraightTrucks(): Vehicle[] {
    return this.vehiclesInUse().flatMap(({ vehicle }) => (carriesLoads(vehicle.type) ? [vehicle] : []));
  }

  vehicleIssuesOfInspection(inspectionUuid: string | null): VehicleIssue[] {
    return this.list(VehicleIssue).filter((issue) =>
      isSame(issue.vehicleInspectionLogEventUuid, inspectionUuid),
    );
  }

  /**
   * Stores that the driver has given a vehicle back. Two phones without a connection, or a deleted drop-off, can have left
   * it in his hands twice: what he had taken before ends, too.
   */
  dropOff(link: DriverVehicle): void {
    const { dropoffTime, dropoffTimezone, vehicleUuid } = link;
    this.update(link);
    for (const double of this.driverVehiclesOfVehicle(vehicleUuid).filter(isOpenBefore(dropoffTime))) {
      this.update(Object.assign(double.copy(), { dropoffTime, dropoffTimezone }));
    }
  }

  // Loads. An assignment is active until the load is delivered.

  activeDriverCargoManifests(): DriverCargoManifest[] {
    return this.list(DriverCargoManifest).filter(({ deliveryTime }) => deliveryTime === null);
  }

  driverCargoManifestsInRange(start: number, end: number): DriverCargoManifest[] {
    return this.list(DriverCargoManifest).filter((link) =>
      overlaps(link.pickupTime, link.deliveryTime, start, end),
    );
  }

  driverCargoManifestsOfManifest(manifestUuid: string | null): DriverCargoManifest[] {
    return this.list(DriverCargoManifest).filter((link) => isSame(link.cargoManifestUuid, manifestUuid));
  }

  /** The one that says where the load stands. */
  driverCargoManifestOfManifest(manifestUuid: string | null): DriverCargoManifest | null {
    const load = this.findByUuid(CargoManifest, manifestUuid);
    return latestHaul(load, this.driverCargoManifestsOfManifest(manifestUuid));
  }

  /** Stores that a load has left the driver. One that he has twice leaves him once, like a vehicle. */
  deliver(link: DriverCargoManifest): void {
    const { cargoManifestUuid, deliveryTime, deliveryTimezone, deliveryType } = link;
    const own = this.findCached(link);
    const others = this.driverCargoManifestsOfManifest(cargoManifestUuid).filter((other) => other !== own);
    const doubles = others.filter(isOpenBefore(deliveryTime));
    const load = this.findByUuid(CargoManifest, cargoManifestUuid);
    if (load) {
      // One that is on the trailer was not assigned again, also if it is delivered before it was due.
      const isHauled = this.loadProgress(load) === 'hauling';
      const left = [...others.filter((other) => !doubles.includes(other)), link];
      // The load first: while its link is open, the next try can still put both right.
      this.update(loadAfter(load, latestHaul(isHauled ? null : load, left)));
    }
    this.update(link);
    for (const double of doubles) {
      this.update(Object.assign(double.copy(), { deliveryTime, deliveryTimezone, deliveryType }));
    }
  }

  activeDriverCargoManifestsOfVehicle(vehicleUuid: string | null): DriverCargoManifest[] {
    return this.activeDriverCargoManifests().filter((link) => isSame(link.vehicleUuid, vehicleUuid));
  }

  loadProgress(load: CargoManifest): LoadProgress {
    return loadProgress(load, this.driverCargoManifestOfManifest(load.uuid));
  }

  /** By their numbers: which of two is due first must not change with a restart. */
  #loads(...progresses: LoadProgress[]): CargoManifest[] {
    return this.list(CargoManifest)
      .filter((load) => progresses.includes(this.loadProgress(load)))
      .sort((a, b) => compareNames(a.billNumber ?? '', b.billNumber ?? ''));
  }

  /** Loads that the driver can pick up, also those that he has rejected: a swipe may have been a mistake. */
  unassignedCargoManifests(): CargoManifest[] {
    return this.#loads('waiting', 'rejected');
  }

  /** Loads that wait for the driver, or that he is hauling. */
  openCargoManifests(): CargoManifest[] {
    return this.#loads('waiting', 'hauling');
  }

  /** The open load that is due first, by its pick-up or, where that doesn't count, its delivery. */
  nextCargoManifest(onlyFuture: boolean): CargoManifest | null {
    const earliest = onlyFuture ? this.with.clock.now() : Number.NEGATIVE_INFINITY;
    let next: CargoManifest | null = null;
    let nextTime = Number.POSITIVE_INFINITY;
    for (const load of this.openCargoManifests()) {
      const times = [load.scheduledPickupTime, load.scheduledDeliveryTime];
      const time = times.find((one) => one !== null && one > earliest && one < nextTime) ?? null;
      if (time === null) continue;
      next = load;
      nextTime = time;
    }
    return next;
  }

  // Trips, carriers and the rest

  activeDriverTrips(): DriverTrip[] {
    return this.list(DriverTrip).filter(({ endTime }) => endTime === null);
  }

  terminalByAssetId(assetId: string | null): Terminal | null {
    return this.list(Terminal).find((terminal) => isSame(terminal.assetId, assetId)) ?? null;
  }

  terminalsOfCarrier(carrierUuid: string | null): Terminal[] {
    return this.list(Terminal).filter((terminal) => isSame(terminal.carrierUuid, carrierUuid));
  }

  driverTerminalOfCarrier(carrierUuid: string | null): DriverTerminal | null {
    return this.list(DriverTerminal).find((link) => isSame(link.carrierUuid, carrierUuid)) ?? null;
  }

  /** The driver's work for carriers that falls, in part at least, into the range. */
  driverTerminalsInRange(start: number, end: number): DriverTerminal[] {
    return this.list(DriverTerminal).filter((link) => link.isInForce(start, end));
  }

  /** The carriers and terminals for which the driver works today. */
  currentDriverTerminals(): DriverTerminal[] {
    const today = this.with.dates.dayStartDaysAgo(0);
    return this.list(DriverTerminal).filter(
      ({ dateTerminated }) => dateTerminated === null || dateTerminated >= today,
    );
  }

  driverSetting(key: string): DriverSetting | null {
    return this.list(DriverSetting).findLast((setting) => setting.key === key) ?? null;
  }

  /** The driver's destination. */
  currentAddress(): Address | null {
    return this.list(Address)[0] ?? null;
  }

  /** Whether the account is the driver's own, or one that the driver has authorised. */
  isAuthorised(accountId: string | null): boolean {
    return (
      isSame(this.with.account.getLocalUser()?.accountId ?? null, accountId) ||
      this.list(DriverAuthorization).some((one) => isSame(one.accountId, accountId) && one.endDate === null)
    );
  }
}

const lastSignedFirst = (a: DriverLog, b: DriverLog) =>
  signedAt(b) - signedAt(a) || (`${a.uuid}` > `${b.uuid}` ? -1 : 1);

const isRemark = (event: LogEvent) => !(event instanceof DutyStatusLogEvent);

const powerUnits = (inUse: readonly VehicleInUse[]) =>
  inUse.flatMap(({ vehicle }) => (isPowerUnit(vehicle.type) ? [vehicle] : []));
