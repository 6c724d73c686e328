import { isResting } from '../hos/duty.ts';
import { DutyStatusLogEvent, type LogEvent } from '../records/index.ts';
import { minuteMs, truncateToMinute } from '../time/zones.ts';
import type { LogCache } from './LogCache.ts';

const minutesApart = (a: number, b: number) => Math.abs(a - b) / minuteMs;

/**
 * Stores what an engine device has noticed, in its own minute. What the driver tapped beside it may have been rounded:
 * "On Duty" comes before a drive, and a rest after a stop.
 */
export function addReported(cache: LogCache, event: LogEvent): void {
  if (event instanceof DutyStatusLogEvent) giveWay(cache, truncateToMinute(event.time ?? 0), event);
  if (!cache.isDuplicateLogEvent(event)) cache.add(event);
}

function giveWay(cache: LogCache, minute: number, { status }: DutyStatusLogEvent): void {
  const events = cache.dutyStatusEvents();
  const isDrive = status === 'Driving';
  const beside = isDrive
    ? events.findLast(({ time }) => (time ?? 0) >= minute)
    : events.find(({ time }) => (time ?? 0) < minute + minuteMs);
  if (!beside || minutesApart(beside.time ?? 0, minute) > (isDrive ? 10 : 8)) return;
  if (isDrive ? beside.status !== 'OnDutyNotDriving' : !isResting(beside.status)) return;
  const moved = beside.copy();
  const step = isDrive ? -minuteMs : minuteMs;
  moved.time = minute + step;
  while (cache.isDuplicateLogEvent(moved)) moved.time += step;
  cache.update(moved);
}
