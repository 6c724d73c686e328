import { formatDateTime } from '../../time/formats.ts';
import { startOfDate } from '../../time/zones.ts';
import type { AppServices } from '../../ui/AppServices.ts';
import type { DayRange } from '../../ui/fields/datePickers.ts';

export function datesOf({ start, end }: DayRange): Temporal.PlainDate[] {
  return Array.from({ length: start.until(end).days + 1 }, (_, days) => start.add({ days }));
}

export const formatDate = (pattern: string, date: Temporal.PlainDate) =>
  formatDateTime(pattern, date.toPlainDateTime());

/** The log of a day at the home terminal. */
export function logOn(
  { dates, driverLogs }: Pick<AppServices, 'dates' | 'driverLogs'>,
  date: Temporal.PlainDate,
) {
  const zone = dates.getTerminalTimeZone();
  return driverLogs.getOrCreateLog(startOfDate(date, zone), zone);
}
