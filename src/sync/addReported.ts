import { inTimeOrder, isResting } from '../hos/duty.ts';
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
 * what came first: "On Duty" comes before a drive, and a rest after a stop.
 */
export function makeRoom(cache: LogCache, { status, time }: DutyStatusLogEvent): void {
  const minute = truncateToMinute(time ?? 0);
  const changes = inTimeOrder(cache.dutyStatusEvents()).map((change) => ({
    change,
    minutesLater: (truncateToMinute(change.time) - minute) / minuteMs,
  }));
  const isTaken = (distance: number) => changes.some(({ minutesLater }) => minutesLater === distance);
  const move = ({ change }: (typeof changes)[number], distance: number) =>
    cache.update(Object.assign(change.copy(), { time: minute + distance * minuteMs }));

  if (status === 'Driving') {
    const next = changes.filter(({ minutesLater }) => minutesLater >= 0 && minutesLater <= 10);
    // With a short rest that it has ended.
    const taps = next.slice(0, next.findLastIndex(({ change }) => change.status === 'OnDutyNotDriving') + 1);
    if (taps.some(({ change }) => change.status === 'Driving' || isReported(change))) return;
    let room = -1;
    for (const tap of taps.reverse()) {
      while (isTaken(room)) room--;
      move(tap, room--);
    }
  } else {
    const rest = changes.findLast(({ minutesLater }) => minutesLater <= 0);
    if (!rest || !isResting(rest.change.status) || rest.minutesLater < -8 || isReported(rest.change)) return;
    // What says the same in the same minute stands for the report.
    const isSame = rest.minutesLater === 0 && rest.change.status === status;
    // What follows at once has ended this rest, and must stay the later one.
    if (!isSame && !isTaken(1)) move(rest, 1);
  }
}
