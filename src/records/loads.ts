import { notNull } from './constraints.ts';
import { type ConstantOf, enumeration } from './enumeration.ts';
import { LogEvent } from './LogEvent.ts';
import { Address, type AddressType } from './places.ts';
import {
  bool,
  constant,
  double,
  goesWith,
  instant,
  long,
  notCopied,
  one,
  parseLong,
  partOf,
  record,
  text,
  together,
} from './record.ts';

export const CargoManifestStatus = enumeration(
  'com.kovrelin.transportation.assets.data.CargoManifestStatus',
  'Unassigned',
  'Assigned',
  'DriverRejected',
  'Loaded',
  'Delivered',
  'Dropped',
  'Cancelled',
);
export type CargoManifestStatus = ConstantOf<typeof CargoManifestStatus>;

export const DriverCargoManifestDeliveryType = enumeration(
  'com.kovrelin.transportation.assets.data.DriverCargoManifestDeliveryType',
  'Delivered',
  'Dropped',
);
export type DriverCargoManifestDeliveryType = ConstantOf<typeof DriverCargoManifestDeliveryType>;

/** A load: the freight under one bill of lading, with its two stops. */
export class CargoManifest extends record('com.kovrelin.transportation.assets.data.CargoManifest', {
  id: long(),
  uuid: text(notNull()),
  accountId: text(notNull()),
  billNumber: text(notNull('Bill number is required.')),
  driverUuid: text(),
  carrierDriverUuid: text(),
  driverTwoUuid: text(),
  carrierDriverTwoUuid: text(),
  vehicleUuid: text(),
  vehicleTwoUuid: text(notCopied),
  loaded: bool(partOf('status')),
  carrierUuid: text(notNull()),
  customerUuid: text(),
  // A form that is saved makes an empty one "Assigned".
  status: constant(CargoManifestStatus, goesWith('status')),
  scheduledPickupTime: instant(),
  scheduledPickupTimezone: text(goesWith('scheduledPickupTime')),
  scheduledDeliveryTime: instant(),
  scheduledDeliveryTimezone: text(goesWith('scheduledDeliveryTime')),
  shipper: text(notNull('Shipper is required.')),
  product: text(notNull('Product is required.')),
  consignee: text(),
  consigneeTwo: text(),
  consigneeThree: text(),
  grossWeight: double(),
  netProductWeight: double(),
  palletCount: double(),
  routedDistance: double(),
  routedDistanceUnits: text(goesWith('routedDistance')),
  hazmat: bool(),
  comments: text(notCopied),
  dispatcherUuid: text(),
  dispatcherName: text(partOf('dispatcherUuid')),
  dispatcherNotes: text(),
  ...together('pickup', {
    pickupAddressId: text(),
    pickupLineOne: text(),
    pickupLineTwo: text(),
    pickupCity: text(),
    pickupState: text(),
    pickupPostalCode: text(),
    pickupName: text(),
    pickupPhoneNumber: text(),
    pickupCountry: text(goesWith('pickup')),
    pickupLatitude: double(),
    pickupLongitude: double(),
    pickupNotes: text(),
  }),
  ...together('delivery', {
    deliveryAddressId: text(),
    deliveryLineOne: text(),
    deliveryLineTwo: text(),
    deliveryState: text(),
    deliveryCity: text(),
    deliveryPostalCode: text(),
    deliveryCountry: text(goesWith('delivery')),
    deliveryName: text(),
    deliveryPhoneNumber: text(),
    deliveryLatitude: double(),
    deliveryLongitude: double(),
    deliveryNotes: text(),
  }),
  delivered: bool(partOf('status')),
}) {
  /** The pick-up stop as an address of its own; writing it fills the stop. */
  get pickupAddress() {
    return readStop(this, 'pickup', 'Shipper');
  }
  set pickupAddress(address) {
    writeStop(this, 'pickup', address);
  }
  get deliveryAddress() {
    return readStop(this, 'delivery', 'Consignee');
  }
  set deliveryAddress(address) {
    writeStop(this, 'delivery', address);
  }
  override toString() {
    return this.product === null ? `${this.billNumber}` : `${this.billNumber} (${this.product})`;
  }
}

const CargoEventType = enumeration(
  'com.kovrelin.transportation.assets.data.log.CargoEventType',
  'Pickup',
  'Delivery',
);

/**
 * The pick-up or delivery of a load. It is derived from the driver's link to the load whenever a day is shown
 * and carries that link's id but no uuid, so it is never stored or looked up.
 */
export class CargoLogEvent extends record(
  'com.kovrelin.transportation.assets.data.log.CargoLogEvent',
  {
    driverCargoManifestId: long(notNull()),
    type: constant(CargoEventType, notNull()),
    manifest: one(() => CargoManifest),
  },
  LogEvent,
) {
  static override readonly identifier = null;

  override toString() {
    return `CARGO ${this.type?.toUpperCase()}`;
  }
}

/** What one driver did with one load; open while it has no `deliveryTime`. */
export class DriverCargoManifest extends record(
  'com.kovrelin.transportation.assets.data.DriverCargoManifest',
  {
    id: long(),
    cargoManifestUuid: text(notNull()),
    driverUuid: text(notNull()),
    vehicleUuid: text(notNull()),
    pickupTime: instant(notNull()),
    deliveryType: constant(DriverCargoManifestDeliveryType, partOf('deliveryTime')),
    accountId: text(notCopied),
    pickupTimezone: text(goesWith('pickupTime')),
    deliveryTime: instant(),
    deliveryTimezone: text(goesWith('deliveryTime')),
    pickupComments: text(),
    deliveryComments: text(),
    pictureBase64: text(),
    deliveryPictureBase64: text(),
  },
) {
  toPickupEvent() {
    return new CargoLogEvent({
      type: 'Pickup',
      id: this.id,
      driverCargoManifestId: this.id,
      time: this.pickupTime,
      timezone: this.pickupTimezone,
      comments: this.pickupComments,
    });
  }
  toDeliveryEvent() {
    return new CargoLogEvent({
      type: 'Delivery',
      id: this.id,
      driverCargoManifestId: this.id,
      time: this.deliveryTime,
      timezone: this.deliveryTimezone,
      comments: this.deliveryComments,
    });
  }
}

type Stop = 'pickup' | 'delivery';
const stopFields = {
  Name: 'name',
  LineOne: 'lineOne',
  LineTwo: 'lineTwo',
  City: 'city',
  State: 'state',
  PostalCode: 'postalCode',
  Country: 'country',
  PhoneNumber: 'phoneNumber',
  Latitude: 'latitude',
  Longitude: 'longitude',
  Notes: 'notes',
} as const;

function readStop(load: CargoManifest, stop: Stop, type: AddressType): Address {
  const values = Object.entries(stopFields).map(([suffix, name]) => [
    name,
    load[`${stop}${suffix}` as keyof CargoManifest],
  ]);
  const id = load[`${stop}AddressId`];
  return new Address({ ...Object.fromEntries(values), type, id: id === null ? null : parseLong(id) });
}

function writeStop(load: CargoManifest, stop: Stop, address: Address): void {
  const values = Object.entries(stopFields).map(([suffix, name]) => [`${stop}${suffix}`, address[name]]);
  Object.assign(load, Object.fromEntries(values));
  if (address.id !== null) load[`${stop}AddressId`] = `${address.id}`;
}

/** The time by which loads are sorted: the pick-up while it lies ahead, then the delivery. */
const nextTimeOf = (load: CargoManifest, now: number) =>
  load.scheduledPickupTime !== null && load.scheduledPickupTime < now
    ? load.scheduledDeliveryTime
    : load.scheduledPickupTime;

/** A new list by next time; loads without that time stand last in either order. */
export function sortLoads(
  loads: readonly CargoManifest[],
  now: number,
  order: 'earliest first' | 'latest first' = 'earliest first',
): CargoManifest[] {
  const sign = order === 'earliest first' ? 1 : -1;
  const keyed = loads.map((load) => ({ load, time: nextTimeOf(load, now) }));
  keyed.sort((a, b) =>
    a.time === null || b.time === null
      ? Number(a.time === null) - Number(b.time === null)
      : sign * (a.time - b.time),
  );
  return keyed.map(({ load }) => load);
}

const waiting = { text: 'Awaiting pickup', icon: 'alarm' };
/**
 * Where a load stands, with its text and icon in lists. One that the driver has rejected waits for a change of mind, a
 * cancelled one for nothing.
 */
export const loadProgresses = {
  waiting,
  rejected: waiting,
  cancelled: waiting,
  hauling: { text: 'Hauling', icon: 'forklift' },
  delivered: { text: 'Delivered', icon: 'package-export' },
};
export type LoadProgress = keyof typeof loadProgresses;

/**
 * Told from the driver's latest link to the load. Without one, from its status: a phone forgets the links of the past, and
 * keeps the loads longer.
 */
export function loadProgress(load: CargoManifest, link: DriverCargoManifest | null): LoadProgress {
  if (link !== null) return link.deliveryTime === null ? 'hauling' : 'delivered';
  if (load.status === 'Delivered' || load.status === 'Dropped') return 'delivered';
  if (load.status === 'DriverRejected') return 'rejected';
  return load.status === 'Cancelled' ? 'cancelled' : 'waiting';
}

const endOf = ({ deliveryTime }: DriverCargoManifest) => deliveryTime ?? Number.POSITIVE_INFINITY;

/**
 * The link that says where a load stands, of all that the driver has to it: he may have dropped it and taken it again. None
 * does once the carrier has the load hauled anew.
 */
export function latestHaul(
  load: CargoManifest | null,
  links: readonly DriverCargoManifest[],
): DriverCargoManifest | null {
  const isOffered = load?.status === 'Assigned' || load?.status === 'DriverRejected';
  const nextPickup = isOffered ? (load.scheduledPickupTime ?? 0) : 0;
  return links.reduce<DriverCargoManifest | null>(
    (latest, link) =>
      endOf(link) < nextPickup || (latest !== null && endOf(link) < endOf(latest)) ? latest : link,
    null,
  );
}

/**
 * The load as it is to be stored after a link was stored or deleted; `link` is its latest now. When none is left, it waits
 * for its pick-up, unless the carrier has cancelled it or the driver rejected it.
 */
export function loadAfter(load: CargoManifest, link: DriverCargoManifest | null): CargoManifest {
  const isDelivered = link !== null && link.deliveryTime !== null;
  const ended = link?.deliveryType === 'Dropped' ? 'Dropped' : 'Delivered';
  const changed = load.copy();
  changed.loaded = link !== null;
  changed.delivered = isDelivered;
  if (link) changed.status = isDelivered ? ended : 'Loaded';
  else if (load.status !== 'Cancelled' && load.status !== 'DriverRejected') changed.status = 'Assigned';
  return changed;
}
