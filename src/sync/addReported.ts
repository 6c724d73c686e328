import { type DutyEvent, inTimeOrder, isResting } from '../hos/duty.ts';
import { DutyStatusLogEvent, LogEvent } from '../records/index.ts';
import type { LogCache } from '../services/LogCache.ts';
import { minuteMs, truncateToMinute } from '../time/zones.ts';
import { isReported } from './notificationEvents.ts';

/** Stores what an engine device has noticed. False: another change has its minute. */
export function addReported(cache: LogCache, event: LogEvent): boolean {
  if (cache.findByUuid(LogEvent, event.uuid)) return true;
  if (event instanceof DutyStatusLogEvent) makeRoom(cache, event);
  if (cache.isDuplicateLogEvent(event)) return false;
  cache.add(event);
  return true;
}

/**
 * A reported change keeps its minute. What the driver tapped beside it may be stored some minutes off, so the statuses say
 * what came first: "On Duty" comes before a drive, and a rest after a stop. Nothing else moves.
 */
export function makeRoom(cache: LogCache, { status, time }: DutyStatusLogEvent): void {
  const minute = truncateToMinute(time ?? 0);
  const changes = inTimeOrder(cache.dutyStatusEvents());
  const isTaken = (instant: number) => changes.some((change) => truncateToMinute(change.time) === instant);
  const move = (tap: DutyEvent, to: number) => cache.update(Object.assign(tap.copy(), { time: to }));

  if (status === 'Driving') {
    const next = changes.find((change) => change.time >= minute);
    if (next?.status !== 'OnDutyNotDriving' || next.time >= minute + 11 * minuteMs || isReported(next))
      return;
    let before = minute - minuteMs;
    while (isTaken(before)) before -= minuteMs;
    move(next, before);
  } else {
    const after = minute + minuteMs;
    const last = changes.findLast((change) => change.time < after);
    if (!last || !isResting(last.status) || last.time < minute - 8 * minuteMs || isReported(last)) return;
    // What says the same in the same minute stands for the report.
    const isSame = last.time >= minute && last.status === status;
    // What follows at once has ended this rest, and must stay the later one.
    if (!isSame && !isTaken(after)) move(last, after);
  }
}
