import {
  CargoManifest,
  DriverCargoManifest,
  DriverLog,
  DriverTrip,
  DriverVehicle,
  LogEvent,
  latestHaul,
  loadProgress,
  MessagePost,
  Notification,
  type RecordBase,
  type RecordClass,
  VehicleIssue,
} from '../../records/index.ts';
import type { EntityStore } from '../../store/EntityStore.ts';

/** Records of which the phone keeps only the last days. */
export interface AgingType {
  readonly type: RecordClass;
  /** From here on the days are counted; a record without this instant is never too old. */
  ended(record: RecordBase, stored: EntityStore): number | null;
  /** How many times the usual days such a record is kept. */
  readonly patience: number;
}

const aging = <R extends RecordBase>(
  type: RecordClass<R>,
  ended: (record: R, stored: EntityStore) => number | null,
  patience = 1,
): AgingType => ({ type, ended, patience });

/** When a load that nobody had scheduled was delivered: its links tell. */
function unscheduledDelivery(load: CargoManifest, stored: EntityStore): number | null {
  const { scheduledDeliveryTime, uuid: cargoManifestUuid } = load;
  if (scheduledDeliveryTime !== null || loadProgress(load, null) !== 'delivered') return null;
  const links = stored.query('findDriverCargoManifestByCargoManifestUuid', { cargoManifestUuid });
  return latestHaul(load, links)?.deliveryTime ?? null;
}

export const agingTypes: readonly AgingType[] = [
  aging(LogEvent, (event) => event.time),
  aging(DriverLog, (log) => log.time),
  aging(CargoManifest, (load) => load.scheduledDeliveryTime, 12),
  // Before its links, with which it goes
  aging(CargoManifest, unscheduledDelivery),
  aging(VehicleIssue, (issue) => issue.time),
  aging(DriverVehicle, (link) => link.dropoffTime),
  aging(DriverTrip, (trip) => trip.endTime),
  aging(DriverCargoManifest, (link) => link.deliveryTime),
  aging(Notification, (notification) => notification.time),
  // A message that waits for a connection stays.
  aging(MessagePost, (post) => (post.pending ? null : post.time)),
];
