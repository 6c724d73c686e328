import type { Records } from '../../server/Records.ts';
import {
  CargoManifest,
  Carrier,
  Customer,
  DriverCargoManifest,
  DriverLog,
  DriverTerminal,
  DriverTrip,
  DriverVehicle,
  DutyStatusLogEvent,
  FuelLogEvent,
  type RecordBase,
  type RecordClass,
  type StoredRecord,
  Terminal,
  Vehicle,
  VehicleIssue,
} from '../../src/records/index.ts';

/** A record type as the simulation uses it. Two texts of a record never change: who owns it, and which one it is. */
export interface Kind {
  readonly type: RecordClass<StoredRecord>;
  readonly key: string;
  /** What the driver edits. */
  readonly text: string;
  readonly owner: string;
  readonly ownedBy: 'account' | 'driver';
  readonly others: (now: number) => object;
  /** The phone keeps only the last days of such records. */
  readonly ages: boolean;
}

function kind<R extends StoredRecord>(
  type: RecordClass<R>,
  owner: keyof R & string,
  key: keyof R & string,
  text: keyof R & string,
  others: (now: number) => Partial<NoInfer<R>> = () => ({}),
): Kind {
  const ownedBy = owner === 'accountId' ? 'account' : 'driver';
  const ages = 'time' in others(0);
  return { type, owner, ownedBy, key, text, others, ages };
}

export const kinds: readonly Kind[] = [
  kind(DutyStatusLogEvent, 'assetUuid', 'uuid', 'comments', (time) => ({ time, status: 'Driving' as const })),
  kind(FuelLogEvent, 'assetUuid', 'uuid', 'comments', (time) => ({ time })),
  kind(DriverLog, 'assetUuid', 'uuid', 'comments', (time) => ({ time })),
  kind(DriverTrip, 'driverUuid', 'uuid', 'startComments', (startTime) => ({ startTime })),
  kind(DriverVehicle, 'driverUuid', 'uuid', 'pickupComments', (pickupTime) => ({ pickupTime })),
  kind(CargoManifest, 'driverUuid', 'uuid', 'dispatcherNotes', (scheduledPickupTime) => ({
    scheduledPickupTime,
  })),
  kind(Vehicle, 'accountId', 'uuid', 'description'),
  kind(Carrier, 'accountId', 'uuid', 'description'),
  kind(Terminal, 'accountId', 'uuid', 'description'),
  kind(Customer, 'accountId', 'uuid', 'description'),
  // These have no uuid.
  kind(DriverTerminal, 'driverUuid', 'driverCarrierId', 'terminalUuid'),
  kind(DriverCargoManifest, 'driverUuid', 'cargoManifestUuid', 'deliveryComments', (pickupTime) => ({
    pickupTime,
  })),
  kind(VehicleIssue, 'driverUuid', 'vehicleInspectionLogEventUuid', 'comments', (time) => ({ time })),
];

export const kindOf = (record: RecordBase) => kinds.find(({ type }) => record.constructor === type) ?? null;

export const recordsOnServer = (records: Records): StoredRecord[] =>
  kinds.flatMap(({ type }) => records.all(type)).filter((record) => kindOf(record) !== null);

export const keyOf = (record: StoredRecord) => Reflect.get(record, kindOf(record)?.key ?? '') as string;
export const textOf = (record: StoredRecord) => Reflect.get(record, kindOf(record)?.text ?? '') as string;
export const accountOf = (record: StoredRecord) =>
  `${Reflect.get(record, kindOf(record)?.owner ?? '')}`.replace(/^(.+)@\1$/, '$1');
export const ownerValue = ({ ownedBy }: Kind, accountId: string) =>
  ownedBy === 'account' ? accountId : `${accountId}@${accountId}`;
