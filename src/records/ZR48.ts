import { type ConstantOf, enumeration } from './enumeration.ts';
import { bool, constant, date, double, int, neverNull, place, record, text } from './record.ts';

// What the engine device reports.

export const ZR48EventType = enumeration(
  'com.kovrelin.transportation.assets.data.zr48.ZR48EventType',
  'PW1',
  'PW0',
  'IG1',
  'IG0',
  'EN1',
  'EN0',
  'TR1',
  'TR0',
  'PER',
  'BL1',
  'BL0',
  'BU1',
  'BU0',
);
export type ZR48EventType = ConstantOf<typeof ZR48EventType>;

export class ZR48Event extends record('com.kovrelin.transportation.assets.data.zr48.ZR48Event', {
  sequenceNumber: int(neverNull),
  eventType: constant(ZR48EventType),
  dateTime: date(),
  GPSLocked: bool(neverNull),
  satCount: int(neverNull),
  latitude: double(neverNull, place),
  longitude: double(neverNull, place),
  speed: int(neverNull),
  heading: int(neverNull),
  dop: double(neverNull),
  odometer: double(neverNull),
  velocity: int(neverNull),
  engineHours: double(neverNull),
  rpm: int(neverNull),
  live: bool(neverNull),
  response: bool(neverNull),
}) {}

export class ZR48Information extends record('com.kovrelin.transportation.assets.data.zr48.ZR48Information', {
  status: bool(neverNull),
  product: text(),
  version: text(),
  bleVersion: text(),
  vin: text(),
  serialNumber: text(),
}) {}

/** An engine parameter. */
export class ZR48SPN extends record('com.kovrelin.transportation.assets.data.zr48.ZR48SPN', {
  eventNumber: int(neverNull),
  spn: int(neverNull),
  address: int(neverNull),
  value: text(),
}) {}

export class ZR48Variable extends record('com.kovrelin.transportation.assets.data.zr48.ZR48Variable', {
  status: bool(neverNull),
  name: text(),
  value: text(),
}) {}
