import { LogEventItem } from './DriverLog.ts';
import { DutyStatusLogEvent } from './DutyStatusLogEvent.ts';
import type { LogEvent } from './LogEvent.ts';
import { latestFirst } from './timeOrder.ts';

const minute = 60_000;

/**
 * One row for each duty status among these events, in time order, with what else was recorded while it lasted. The last
 * one runs until `end`. What was recorded at the time of a change belongs to the new status. Of two changes at one
 * instant the one listed first comes last, as everywhere in the log.
 */
export function logEventItems(events: readonly LogEvent[], end: number): LogEventItem[] {
  const isRemark = (event: LogEvent) => Number(!(event instanceof DutyStatusLogEvent));
  const items: LogEventItem[] = [];
  for (const event of events.toReversed().sort((a, b) => latestFirst(b, a) || isRemark(a) - isRemark(b))) {
    if (event instanceof DutyStatusLogEvent) {
      const { status, time, timezone, city, state, comments: remarks } = event;
      const shown = { status, time, timezone, city, state, remarks };
      items.push(new LogEventItem({ ...shown, dutyStatusLogEvent: event, remarkEvents: [] }));
    } else {
      items.at(-1)?.remarkEvents?.push(event);
    }
  }
  for (const [index, item] of items.entries()) {
    const duration = (items[index + 1]?.time ?? end) - (item.time ?? 0);
    item.duration = duration - (duration % minute);
  }
  return items;
}
