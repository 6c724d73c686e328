import { Vehicle, VehicleType } from './assets.ts';
import { notNull } from './constraints.ts';
import { type ConstantOf, enumeration } from './enumeration.ts';
import { LogEvent } from './LogEvent.ts';
import {
  bool,
  constant,
  goesWith,
  initially,
  instant,
  int,
  long,
  one,
  partOf,
  record,
  text,
  together,
} from './record.ts';

const TripEventType = enumeration(
  'com.kovrelin.transportation.assets.data.log.TripEventType',
  'Start',
  'End',
);

export const VehicleEventType = enumeration(
  'com.kovrelin.transportation.assets.data.log.VehicleEventType',
  'Pickup',
  'DropOff',
  'Breakdown',
  'Maintenance',
  'Inspection',
);
export type VehicleEventType = ConstantOf<typeof VehicleEventType>;

// The next two are derived from a driver's trips and vehicles whenever a day is shown. They carry the id of the
// record they come from and no uuid, so they are never stored or looked up.

export class TripLogEvent extends record(
  'com.kovrelin.transportation.assets.data.log.TripLogEvent',
  {
    tripNumber: text(notNull()),
    eventType: constant(TripEventType, notNull()),
  },
  LogEvent,
) {
  static override readonly identifier = null;
}

export class VehicleLogEvent extends record(
  'com.kovrelin.transportation.assets.data.log.VehicleLogEvent',
  {
    vehicleUuid: text(notNull()),
    vehicleType: constant(VehicleType, notNull()),
    eventType: constant(VehicleEventType, notNull()),
    vehicle: one(() => Vehicle),
    vehicleId: text(),
    vehicleLicensePlate: text(),
    vehicleVIN: text(),
  },
  LogEvent,
) {
  static override readonly identifier = null;

  override toString() {
    return `VEHICLE ${this.eventType?.toUpperCase()}${this.vehicleType ? ` - ${this.vehicleType}` : ''}`;
  }
}

/** A vehicle in a driver's hands, open until it is dropped off; it keeps the vehicle's data of the pick-up. */
export class DriverVehicle extends record('com.kovrelin.transportation.assets.data.DriverVehicle', {
  id: long(),
  vehicleUuid: text(partOf('vehicle'), notNull()),
  driverUuid: text(notNull()),
  accountId: text(),
  pickupTime: instant(),
  pickupTimezone: text(goesWith('pickupTime')),
  dropoffTime: instant(),
  dropoffTimezone: text(goesWith('dropoffTime')),
  uuid: text(),
  deleted: bool(initially(false)),
  version: int(),
  pickupComments: text(),
  dropoffComments: text(),
  ...together('vehicle', {
    vehicleLicensePlate: text(),
    vehicleId: text(),
    vehicleType: constant(VehicleType),
    vehicleVIN: text(),
  }),
}) {
  /** A new link gets its uuid when it is first stored. */
  assignUuid(now: number) {
    this.uuid = `${this.vehicleUuid}-${this.driverUuid}-${now}`;
  }
  /** When the driver noted the pick-up, which may have been long after it. */
  get entered(): number | null {
    return Number(this.uuid?.split('-').at(-1)) || this.pickupTime;
  }
  toPickupEvent() {
    return this.#event('Pickup', this.pickupTime, this.pickupTimezone, this.pickupComments);
  }
  toDropOffEvent() {
    return this.#event('DropOff', this.dropoffTime, this.dropoffTimezone, this.dropoffComments);
  }
  #event(eventType: VehicleEventType, time: number | null, timezone: string | null, comments: string | null) {
    const { id, vehicleUuid, vehicleType, vehicleVIN, vehicleId, vehicleLicensePlate } = this;
    const vehicle = { vehicleUuid, vehicleType, vehicleVIN, vehicleId, vehicleLicensePlate };
    return new VehicleLogEvent({ eventType, id, time, timezone, comments, ...vehicle });
  }
}

/** A vehicle that the driver has picked up and not dropped off yet. */
export interface VehicleInUse {
  readonly link: DriverVehicle;
  readonly vehicle: Vehicle;
}

/** A trip under its number, open until it has an end. */
export class DriverTrip extends record('com.kovrelin.transportation.assets.data.DriverTrip', {
  id: long(),
  tripNumber: text(notNull('Trip number is required.')),
  driverUuid: text(notNull()),
  accountId: text(),
  startTime: instant(),
  startTimezone: text(goesWith('startTime')),
  endTime: instant(),
  endTimezone: text(goesWith('endTime')),
  uuid: text(),
  deleted: bool(initially(false)),
  version: int(),
  startComments: text(),
  endComments: text(),
}) {
  /** A new trip gets its uuid when it is first stored. */
  assignUuid(now: number) {
    this.uuid = `${this.tripNumber}-${this.driverUuid}-${now}`;
  }
  toStartEvent() {
    return new TripLogEvent({
      eventType: 'Start',
      id: this.id,
      tripNumber: this.tripNumber,
      time: this.startTime,
      timezone: this.startTimezone,
      comments: this.startComments,
    });
  }
  toEndEvent() {
    return new TripLogEvent({
      eventType: 'End',
      id: this.id,
      tripNumber: this.tripNumber,
      time: this.endTime,
      timezone: this.endTimezone,
      comments: this.endComments,
    });
  }
}

/** A driver's work for a carrier out of one of its terminals, from hiring to termination. */
export class DriverTerminal extends record('com.kovrelin.transportation.assets.data.DriverTerminal', {
  id: long(),
  terminalUuid: text(notNull()),
  carrierUuid: text(partOf('terminalUuid'), notNull()),
  driverUuid: text(notNull()),
  accountId: text(),
  driverCarrierId: text(),
  dateCreated: instant(),
  dateTerminated: instant(),
}) {
  /** Whether any of it falls between two instants. Who was let go at the first one no longer worked then. */
  isInForce(from: number, to: number) {
    return (this.dateCreated ?? from) <= to && (this.dateTerminated ?? Number.POSITIVE_INFINITY) > from;
  }
}

/** A pairing as one of the two drivers sees it; `accepted` is null until it is answered. */
export class DriverCodriver extends record('com.kovrelin.transportation.assets.data.DriverCodriver', {
  id: long(),
  codriverUuid: text(notNull()),
  driverUuid: text(notNull()),
  accountId: text(notNull()),
  codriverAccountId: text(notNull()),
  codriverFirstName: text(notNull('Codriver first name required.')),
  codriverLastName: text(notNull('Codriver last name required.')),
  accepted: bool(),
  dateAssigned: instant(),
}) {}

/**
 * The driver's pairings that both drivers had agreed to by an instant, the latest first: each has a record of it, and
 * neither has said no.
 */
export function pairingsInForce(
  links: readonly DriverCodriver[],
  driverUuid: string,
  until = Number.POSITIVE_INFINITY,
): DriverCodriver[] {
  const standing = links.filter(({ accepted }) => accepted !== false);
  return standing
    .filter((own) => own.driverUuid === driverUuid)
    .flatMap((own) => {
      const theirs = standing.find(
        (other) => other.driverUuid === own.codriverUuid && other.codriverUuid === driverUuid,
      );
      const agreed = Math.max(own.dateAssigned ?? 0, theirs?.dateAssigned ?? 0);
      return theirs && agreed <= until ? [{ own, agreed }] : [];
    })
    .sort((a, b) => b.agreed - a.agreed)
    .map(({ own }) => own);
}
