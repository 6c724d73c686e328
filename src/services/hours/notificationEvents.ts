import {
  DutyStatusLogEvent,
  DutyStatusNotification,
  IdGenerator,
  type LogEvent,
  type Long,
  type Notification,
  StateLineLogEvent,
  StateLineNotification,
} from '../../records/index.ts';
import { truncateToMinute } from '../../time/zones.ts';

/** The same on every phone of the driver, so that the server knows their events for one. */
function eventUuid({ id, time }: Notification, driverUuid: string): string {
  const hex = (number: Long | null) => (number ?? 0).toString(16).toUpperCase();
  // Of a long id there is room for the end only: `reportedTime` needs the whole time.
  return IdGenerator.idWith(driverUuid, `${hex(time)}${hex(id).slice(-9)}`.padStart(20, '0'));
}

/** When the change was noticed, to the millisecond. Null for what the driver has entered, or moved to another minute. */
export function reportedTime({ time, uuid }: LogEvent): number | null {
  const digits = uuid?.split('-').at(-1)?.replace(/^0+/, '') ?? '';
  const reported = Number.parseInt(digits.slice(0, 11), 16);
  return truncateToMinute(reported) === truncateToMinute(time ?? 0) ? reported : null;
}

export const isReported = (event: LogEvent): boolean => reportedTime(event) !== null;

/** What the driver's log says of a notification once it is accepted; null where it says nothing. */
export function toLogEvent(notification: Notification, driverUuid: string) {
  const { time, timezone } = notification;
  const identity = {
    assetUuid: driverUuid,
    uuid: eventUuid(notification, driverUuid),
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
