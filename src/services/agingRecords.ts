import {
  CargoManifest,
  DriverCargoManifest,
  DriverLog,
  DriverTrip,
  DriverVehicle,
  LogEvent,
  MessagePost,
  Notification,
  type RecordBase,
  type RecordClass,
  VehicleIssue,
} from '../records/index.ts';
import { type Stores, unsentRecords } from './unsentRecords.ts';

/** Records of which the phone keeps only the last days. */
export interface AgingType {
  readonly type: RecordClass;
  /** From here on the days are counted; a record without this instant is never too old. */
  ended(record: RecordBase): number | null;
  /** How many times the usual days such a record is kept. */
  readonly patience: number;
  /** The instant by which an exchange with the server finds the record; null where it always does. */
  soughtBy(record: RecordBase): number | null;
  /** Whether there are such exchanges. */
  readonly exchanged: boolean;
}

interface Special<R> {
  readonly patience?: number;
  soughtBy?(record: R): number | null;
  readonly exchanged?: boolean;
}

const aging = <R extends RecordBase>(
  type: RecordClass<R>,
  ended: (record: R) => number | null,
  special: Special<R> = {},
): AgingType => ({ type, ended, patience: 1, soughtBy: ended, exchanged: true, ...special });

export const agingTypes: readonly AgingType[] = [
  aging(LogEvent, (event) => event.time),
  aging(DriverLog, (log) => log.time),
  aging(CargoManifest, (load) => load.scheduledDeliveryTime, {
    patience: 12,
    soughtBy: (load) => (load.delivered ? (load.scheduledDeliveryTime ?? load.scheduledPickupTime) : null),
  }),
  aging(VehicleIssue, (issue) => issue.time),
  aging(DriverVehicle, (link) => link.dropoffTime),
  aging(DriverTrip, (trip) => trip.endTime),
  aging(DriverCargoManifest, (link) => link.deliveryTime),
  aging(Notification, (notification) => notification.time, { exchanged: false }),
  // A message that waits for a connection stays.
  aging(MessagePost, (post) => (post.pending ? null : post.time), { exchanged: false }),
];

/** The instant back to which the server has to be asked, so that nothing is forgotten after a long time offline. */
export function oldestUnsent(stores: Stores): number {
  const instants = agingTypes
    .filter(({ exchanged }) => exchanged)
    .flatMap(({ type, soughtBy }) => unsentRecords(stores, type).map(soughtBy));
  return Math.min(...instants.filter((instant) => instant !== null));
}
