import { reportUuid } from '../../hos/reports.ts';
import {
  DutyStatusLogEvent,
  DutyStatusNotification,
  type LogEvent,
  Notification,
  StateLineLogEvent,
  StateLineNotification,
} from '../../records/index.ts';
import { truncateToMinute } from '../../time/zones.ts';
import type { LogCache } from '../cache/LogCache.ts';

/** What the driver's log says of a notification once it is accepted; null where it says nothing. */
export function toLogEvent(notification: Notification, driverUuid: string) {
  const { time, timezone } = notification;
  const identity = {
    assetUuid: driverUuid,
    uuid: reportUuid(notification, driverUuid),
    // Hours are counted in whole minutes, so seconds would be missing in the totals.
    time: time && truncateToMinute(time),
    timezone,
  };
  if (notification instanceof DutyStatusNotification) {
    const { odometer, odometerUnits, status, city, state, latitude, longitude } = notification;
    const details = { odometer, odometerUnits, status, city, state, latitude, longitude };
    return new DutyStatusLogEvent({ ...identity, ...details });
  }
  if (notification instanceof StateLineNotification) {
    const { odometer, odometerUnits, stateEntering, stateExiting, latitude, longitude } = notification;
    const details = { odometer, odometerUnits, stateEntering, stateExiting, latitude, longitude };
    return new StateLineLogEvent({ ...identity, ...details });
  }
  return null;
}

/** What the log has, or has made something else of, is offered no longer. */
export function withdraw(cache: LogCache, { assetUuid, uuid }: LogEvent): void {
  for (const notification of cache.list(Notification)) {
    if (reportUuid(notification, assetUuid ?? '') === uuid) cache.remove(notification);
  }
}
