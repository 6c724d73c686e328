import { LogEventItem } from './DriverLog.ts';
import { DutyStatusLogEvent } from './DutyStatusLogEvent.ts';
import type { LogEvent } from './LogEvent.ts';
import { recordKind } from './recordKinds.ts';
import { latestFirst } from './timeOrder.ts';

const minute = 60_000;
/** Half a quarter of an hour: changes of status may have been rounded by that much. */
export const halfStep = 7.5 * minute;

/**
 * One row for each duty status among these events, in time order, with what else was recorded while it lasted. The last
 * one runs until `end`. What was recorded at the time of a change belongs to the new status. Of two changes at one
 * instant the one listed first comes last, as everywhere in the log.
 */
export function logEventItems(events: readonly LogEvent[], end: number): LogEventItem[] {
  const items: LogEventItem[] = [];
  const records: LogEvent[] = [];
  for (const event of events.toReversed().sort((a, b) => latestFirst(b, a))) {
    if (event instanceof DutyStatusLogEvent) {
      const { status, time, timezone, city, state, comments: remarks } = event;
      const shown = { status, time, timezone, city, state, remarks };
      items.push(new LogEventItem({ ...shown, dutyStatusLogEvent: event, remarkEvents: [] }));
    } else {
      records.push(event);
    }
  }
  for (const record of records) periodOfRecord(record, items)?.remarkEvents?.push(record);
  for (const [index, item] of items.entries()) {
    const duration = (items[index + 1]?.time ?? end) - (item.time ?? 0);
    item.duration = duration - (duration % minute);
  }
  return items;
}

/**
 * Under which of these, in time order, a record stands: the one in force when it was made, or one near enough in which it
 * belongs.
 */
export function periodOfRecord<Period extends Pick<LogEventItem, 'status' | 'time'>>(
  record: LogEvent,
  periods: readonly Period[],
): Period | undefined {
  const time = record.time ?? 0;
  const { listedIn } = recordKind(record);
  const begunBy = (instant: number) => periods.findLastIndex((period) => (period.time ?? 0) <= instant);
  const present = periods[begunBy(time)];
  if (listedIn === null || present?.status === listedIn) return present;
  const near = periods.slice(Math.max(0, begunBy(time - halfStep)), begunBy(time + halfStep) + 1);
  return near.find(({ status }) => status === listedIn) ?? present;
}
