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

/** Records of which the phone keeps only the last days. */
export interface AgingType {
  readonly type: RecordClass;
  /** From here on the days are counted; a record without this instant is never too old. */
  ended(record: RecordBase): number | null;
  /** How many times the usual days such a record is kept. */
  readonly patience: number;
}

const aging = <R extends RecordBase>(
  type: RecordClass<R>,
  ended: (record: R) => number | null,
  patience = 1,
): AgingType => ({ type, ended, patience });

export const agingTypes: readonly AgingType[] = [
  aging(LogEvent, (event) => event.time),
  aging(DriverLog, (log) => log.time),
  aging(CargoManifest, (load) => load.scheduledDeliveryTime, 12),
  aging(VehicleIssue, (issue) => issue.time),
  aging(DriverVehicle, (link) => link.dropoffTime),
  aging(DriverTrip, (trip) => trip.endTime),
  aging(DriverCargoManifest, (link) => link.deliveryTime),
  aging(Notification, (notification) => notification.time),
  // A message that waits for a connection stays.
  aging(MessagePost, (post) => (post.pending ? null : post.time)),
];
