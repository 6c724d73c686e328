import { Carrier, Terminal, type Vehicle } from './assets.ts';
import { notNull } from './constraints.ts';
import { DutyStatus } from './DutyStatus.ts';
import { DutyStatusLogEvent } from './DutyStatusLogEvent.ts';
import { LogEvent } from './LogEvent.ts';
import type { CargoManifest } from './loads.ts';
import {
  bool,
  constant,
  double,
  goesWith,
  initially,
  instant,
  int,
  list,
  long,
  neverNull,
  one,
  partOf,
  record,
  storedAs,
  text,
  texts,
  together,
} from './record.ts';
import { distanceLabel, joined, shownNumber } from './texts.ts';

/** The header of one driver's log of one day, with the driver's certification. */
export class DriverLog extends record('com.kovrelin.transportation.assets.data.log.DriverLog', {
  id: long(),
  // The driver's signature vouches for all of it but the comments.
  ...together('head', {
    uuid: text(),
    assetUuid: text(notNull()),
    timezone: text(),
    time: instant(),
    certificationTime: instant(),
    certificationTimezone: text(),
    certificationRules: text(),
    certificationHoursOfService: text(),
    certificationRestartOption: text(),
    driverSignature: text(),
    comments: text(partOf('comments')),
    version: int(initially(0)),
    deleted: bool(initially(false)),
    beginningOdometer: double(),
    beginningOdometerUnits: text(),
    endingOdometer: double(),
    endingOdometerUnits: text(),
    driverDistance: double(),
    driverDistanceUnits: text(),
    vehicleDistance: double(),
    vehicleDistanceUnits: text(),
    vehicleNumbers: text(),
    tractorNumbers: text(),
    trailerNumbers: text(),
    manifestNumbers: text(),
    shipperAndProducts: text(storedAs('shipperProducts')),
    driverName: text(),
    codriverUuid: text(),
    codriverName: text(),
  }),
}) {
  get date() {
    return this.time;
  }
  /** Fills the texts that name the day's vehicles. */
  set vehicles(vehicles: readonly Vehicle[] | null) {
    if (vehicles === null) return;
    const numbers = (some: readonly Vehicle[]) => joined(', ', ...some.map(({ assetId }) => assetId));
    this.vehicleNumbers = numbers(vehicles);
    this.tractorNumbers = numbers(vehicles.filter(({ type }) => type !== 'Trailer'));
    this.trailerNumbers = numbers(vehicles.filter(({ type }) => type === 'Trailer'));
  }
  /** Fills the texts that name the day's loads. */
  setManifests(loads: readonly CargoManifest[] | null) {
    if (loads === null) return;
    // One that was dropped and taken again on that day is named once.
    const hauled = [...new Set(loads)];
    const contents = hauled.map(({ product, shipper }) => joined(' - ', product, shipper));
    this.manifestNumbers = joined(', ', ...new Set(hauled.map(({ billNumber }) => billNumber)));
    this.shipperAndProducts = joined(', ', ...contents);
  }
  /** Checks know this name; writing it changes nothing. */
  set codriver(_driver: unknown) {}
}

/** When the driver has signed a head; -1: not at all. */
export const signedAt = (log: DriverLog) => (log.driverSignature ? (log.certificationTime ?? 0) : -1);

/** What an officer reads of a head, on the phone and on the sheet, two to a line. */
export const headTexts = (log: DriverLog) =>
  ({
    driverName: ['Driver:', log.driverName],
    codriverName: ['Codriver:', log.codriverName],
    truckNumbers: ['Truck:', log.tractorNumbers],
    trailerNumbers: ['Trailer(s):', log.trailerNumbers],
    driverDistance: [`Driver ${distanceLabel(log.driverDistanceUnits)}`, shownNumber(log.driverDistance)],
    vehicleDistance: [`Vehicle ${distanceLabel(log.vehicleDistanceUnits)}`, shownNumber(log.vehicleDistance)],
    shippingDocument: ['Load #:', log.manifestNumbers],
    shippingProduct: ['Ship/Prod:', log.shipperAndProducts],
  }) as const;

/** One day's log as the server is asked to mail or fax it. */
export class DriverLogPost extends record('com.kovrelin.transportation.assets.data.log.DriverLogPost', {
  log: one(() => DriverLog),
  startingStatus: constant(DutyStatus),
  events: list(() => DutyStatusLogEvent),
  // The next three are read position by position.
  carriers: list(() => Carrier),
  terminals: list(() => Terminal),
  driverCarrierIds: texts(),
  format: text(),
}) {}

/** A row of the lists of duty statuses: how long one lasted and what else was recorded meanwhile. */
export class LogEventItem extends record('com.kovrelin.transportation.driver.client.LogEventItem', {
  time: instant(),
  duration: instant(),
  timezone: text(goesWith('time')),
  city: text(),
  state: text(),
  remarks: text(),
  status: constant(DutyStatus),
  remarkEvents: list(() => LogEvent),
  dutyStatusLogEvent: one(() => DutyStatusLogEvent),
  multiDay: bool(initially(false)),
  fake: bool(initially(false)),
  index: int(neverNull),
}) {}
