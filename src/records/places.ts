import { notNull } from './constraints.ts';
import { type ConstantOf, enumeration } from './enumeration.ts';
import {
  bool,
  constant,
  double,
  goesWith,
  initially,
  instant,
  long,
  neverNull,
  notStored,
  place,
  record,
  text,
  together,
} from './record.ts';

export const AddressType = enumeration(
  'com.kovrelin.transportation.assets.AddressType',
  'Customer',
  'Shipper',
  'Consignee',
  'Other',
);
export type AddressType = ConstantOf<typeof AddressType>;

/** An entry of an account's address book; also a geocoder's answer and the driver's destination. */
export class Address extends record('com.kovrelin.transportation.assets.Address', {
  id: long(),
  accountId: text(),
  uuid: text(),
  name: text(),
  type: constant(AddressType),
  ...together('place', {
    lineOne: text(),
    lineTwo: text(),
    city: text(notNull('City is required.')),
    state: text(notNull('State is required.')),
    postalCode: text(),
    country: text(goesWith('place')),
    phoneNumber: text(),
    longitude: double(),
    latitude: double(),
  }),
  destination: bool(initially(false)),
  synced: bool(initially(false)),
  time: instant(),
  arrivalTime: instant(),
  notes: text(),
  local: bool(notStored, initially(false)),
  distance: double(notStored),
  distanceUnits: text(goesWith('distance'), notStored),
  direction: text(notStored),
}) {
  override toString() {
    const { name, lineOne, city, state, postalCode } = this;
    const lines = [name || null, lineOne, city].map((line) => (line === null ? '' : `${line}, `));
    return lines.join('') + (state === null ? '' : `${state} `) + (postalCode ?? '');
  }
}

/** What is known of a postal code. */
export class Locale extends record('com.kovrelin.transportation.assets.Locale', {
  id: long(),
  ...together('place', {
    zip: text(),
    city: text(),
    state: text(),
    county: text(),
    timezone: text(),
    areaCode: text(),
    country: text(goesWith('place')),
    latitude: double(),
    longitude: double(),
  }),
}) {}

/** A position of the phone. */
export class Location extends record('com.kovrelin.transportation.driver.client.geolocation.Location', {
  id: long(),
  latitude: double(neverNull, place),
  longitude: double(neverNull, place),
  accuracy: double(neverNull),
  timestamp: instant(neverNull),
  altitude: double(neverNull),
  speed: double(neverNull),
  bearing: double(neverNull),
}) {}
