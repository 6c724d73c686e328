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

/** What parts of a record say, each by the name of its first field. */
export type Said = Readonly<Record<string, string>>;

/** A record type as the simulation uses it. Two texts of a record never change: who owns it, and which one it is. */
export interface Kind {
  readonly type: RecordClass<StoredRecord>;
  readonly key: string;
  /** What people edit, one thing at a time: a field, or several that say something only together. */
  readonly parts: readonly (readonly string[])[];
  readonly owner: string;
  readonly ownedBy: 'account' | 'driver';
  readonly others: (now: number) => object;
  /** The phone keeps only the last days of such records. */
  readonly ages: boolean;
}

type Name<R> = keyof R & string;

function kind<R extends StoredRecord>(
  type: RecordClass<R>,
  owner: Name<R>,
  key: Name<R>,
  parts: readonly (Name<NoInfer<R>> | readonly Name<NoInfer<R>>[])[],
  others: (now: number) => Partial<NoInfer<R>> = () => ({}),
): Kind {
  const ownedBy = owner === 'accountId' ? 'account' : 'driver';
  const ages = 'time' in others(0);
  return { type, owner, ownedBy, key, parts: parts.map((part) => [part].flat()), others, ages };
}

export const kinds: readonly Kind[] = [
  kind(DutyStatusLogEvent, 'assetUuid', 'uuid', ['comments', ['city', 'state', 'position']], (time) => ({
    time,
    status: 'Driving' as const,
  })),
  kind(
    FuelLogEvent,
    'assetUuid',
    'uuid',
    ['comments', 'receiptNumber', ['fuelFacility', 'state']],
    (time) => ({
      time,
    }),
  ),
  kind(DriverLog, 'assetUuid', 'uuid', ['comments', ['trailerNumbers', 'codriverName']], (time) => ({
    time,
  })),
  kind(DriverTrip, 'driverUuid', 'uuid', ['startComments', 'tripNumber'], (startTime) => ({ startTime })),
  kind(
    DriverVehicle,
    'driverUuid',
    'uuid',
    ['pickupComments', ['vehicleUuid', 'vehicleId']],
    (pickupTime) => ({
      pickupTime,
    }),
  ),
  kind(
    CargoManifest,
    'driverUuid',
    'uuid',
    ['dispatcherNotes', 'comments', ['pickupCity', 'pickupNotes'], ['deliveryLineOne', 'deliveryCity']],
    (scheduledPickupTime) => ({ scheduledPickupTime }),
  ),
  kind(Vehicle, 'accountId', 'uuid', ['description', 'licensePlate', 'vin']),
  kind(Carrier, 'accountId', 'uuid', ['description', 'phone', ['address1', 'city']]),
  kind(Terminal, 'accountId', 'uuid', ['description', 'phone', ['address1', 'city']]),
  kind(Customer, 'accountId', 'uuid', ['description', 'phone']),
  // These have no uuid.
  kind(DriverTerminal, 'driverUuid', 'driverCarrierId', [['terminalUuid', 'carrierUuid']]),
  kind(
    DriverCargoManifest,
    'driverUuid',
    'cargoManifestUuid',
    ['deliveryComments', 'vehicleUuid'],
    (pickupTime) => ({
      pickupTime,
    }),
  ),
  kind(VehicleIssue, 'driverUuid', 'vehicleInspectionLogEventUuid', ['comments', 'issue'], (time) => ({
    time,
  })),
];

export const kindOf = (record: RecordBase) => kinds.find(({ type }) => record.constructor === type) ?? null;
const partsOf = (record: RecordBase) => kindOf(record)?.parts ?? [];

export const recordsOnServer = (records: Records): StoredRecord[] =>
  kinds.flatMap(({ type }) => records.all(type)).filter((record) => kindOf(record) !== null);

export const keyOf = (record: StoredRecord) => Reflect.get(record, kindOf(record)?.key ?? '') as string;
/** Fields that belong together say the same; where they don't, what they say is nobody's. */
export const saidBy = (record: StoredRecord): Said =>
  Object.fromEntries(
    partsOf(record).map((names) => [
      names[0],
      [...new Set(names.map((name) => `${Reflect.get(record, name)}`))].join(' and '),
    ]),
  );
/** Has some parts of a record say something else. */
export const say = (record: StoredRecord, said: Said) =>
  Object.assign(
    record,
    ...partsOf(record)
      .filter(([first = '']) => first in said)
      .map((names) => Object.fromEntries(names.map((name) => [name, said[names[0] ?? '']]))),
  ) as StoredRecord;
export const accountOf = (record: StoredRecord) =>
  `${Reflect.get(record, kindOf(record)?.owner ?? '')}`.replace(/^(.+)@\1$/, '$1');
export const ownerValue = ({ ownedBy }: Kind, accountId: string) =>
  ownedBy === 'account' ? accountId : `${accountId}@${accountId}`;
