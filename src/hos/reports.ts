import { IdGenerator, type LogEvent, type Long, type Notification } from '../records/index.ts';
import { truncateToMinute } from '../time/zones.ts';

/** The same on every phone of the driver, so that the server knows their events for one. */
export function reportUuid({ id, time }: Notification, driverUuid: string): string {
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
