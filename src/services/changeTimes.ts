import { lastRead, odometerInUnits } from '../hos/distance.ts';
import { type DutyEvent, inTimeOrder, isResting, latestChangeTime } from '../hos/duty.ts';
import { roundedTimes } from '../hos/recordChecks.ts';
import type { Clock } from '../platform/clock.ts';
import { DutyStatusLogEvent, LogEvent } from '../records/index.ts';
import { minuteMs, truncateToMinute } from '../time/zones.ts';
import type { DateManager } from './DateManager.ts';
import type { HoursOfServiceManager } from './HoursOfServiceManager.ts';
import type { LogCache } from './LogCache.ts';
import { isReported } from './notificationEvents.ts';

/** In whole minutes: half a quarter of an hour. */
const mostRounded = 8 * minuteMs;

interface Surroundings {
  readonly cache: LogCache;
  readonly clock: Clock;
  readonly dates: Pick<DateManager, 'roundTime'>;
  readonly hos: Pick<HoursOfServiceManager, 'nextViolation'>;
}

/** When a change of status happens that is entered now: always after the latest one. */
export function timeOfNewStatus(app: Surroundings): number {
  const minute = truncateToMinute(app.clock.now());
  const changes = inTimeOrder(app.cache.dutyStatusEventsBetween(0, latestChangeTime(minute)));
  const earliest = truncateToMinute(changes.at(-1)?.time ?? 0) + minuteMs;
  const time = roundedTime(app, minute, changes);
  return time >= earliest ? time : Math.max(minute, earliest);
}

/** A log in quarter hours takes the nearest one, unless that costs the driver his hours. */
function roundedTime({ dates, hos }: Surroundings, minute: number, changes: readonly DutyEvent[]): number {
  // Beside what an engine device reports to the minute, a rest that is rounded would come out too short.
  const hasDevice = changes.some(isReported);
  const round = (time: number) => (hasDevice ? time : dates.roundTime(time));
  const rounded = round(minute);

  const rest = changes.slice(changes.findLastIndex(({ status }) => !isResting(status)) + 1);
  if (rest.length === 0) {
    // Who stops, or moves his truck, in the last minutes of his time has done so in time.
    const limit = hos.nextViolation(minute - 1);
    return limit !== null && limit <= rounded ? minute : rounded;
  }

  // A rest lasts whole quarters of an hour wherever it began, and so does its part in the berth.
  const ends = rest.map(({ time }) => {
    // Two changes never share a minute. What had to wait for its own gets it back.
    const hasWaited = changes.some((other) => truncateToMinute(other.time) === time - minuteMs);
    return time + round(minute - time + (hasWaited ? minuteMs : 0));
  });
  return Math.max(...ends);
}

/** Stores what an engine device has noticed. False: another change has its minute. */
export function addReported(cache: LogCache, event: LogEvent): boolean {
  if (cache.findByUuid(LogEvent, event.uuid)) return true;
  if (event instanceof DutyStatusLogEvent) makeRoom(cache, event);
  if (!cache.isDuplicateLogEvent(event)) {
    cache.add(event);
    return true;
  }
  if (event instanceof DutyStatusLogEvent) tellReading(cache, event);
  return false;
}

/**
 * The tap that stands for a report was made before that came. Where the driver has read nothing, it still has the odometer of
 * before the drive.
 */
function tellReading(cache: LogCache, report: DutyStatusLogEvent): void {
  const { odometer, odometerUnits, time } = report;
  const tap = cache.dutyStatusAt(time ?? 0);
  if (!tap || odometer === null) return;
  const before = lastRead((tap.time ?? 0) - 1, cache.dutyStatusEvents(), cache.changesOfPowerUnit());
  const miles = (change: DutyStatusLogEvent | null) => (change && odometerInUnits(change, 'MILE')) ?? 0;
  const isUnread = miles(tap) < miles(before) + 1 && miles(tap) + 1 <= miles(report);
  if (isUnread) cache.update(Object.assign(tap.copy(), { odometer, odometerUnits }));
}

/**
 * A reported change keeps its minute, and the tap that has it gives way. One that was rounded may lie some minutes off, so
 * the statuses say what came first: "On Duty" comes before a drive, and a rest after a stop. Nothing else moves.
 */
export function makeRoom(cache: LogCache, { status, time }: DutyStatusLogEvent): void {
  const minute = truncateToMinute(time ?? 0);
  const changes = inTimeOrder(cache.dutyStatusEvents());
  const isTaken = (instant: number) => changes.some((change) => truncateToMinute(change.time) === instant);
  const move = (tap: DutyEvent, to: number) => cache.update(Object.assign(tap.copy(), { time: to }));

  if (status === 'Driving') {
    const next = changes.find((change) => change.time >= minute);
    if (!next || next.status === 'Driving' || isReported(next)) return;
    // At the end of a rest that had to wait for its minute, "On Duty" lies one ahead.
    const mostAhead = roundedTimes(changes).has(next.time) ? mostRounded : minuteMs;
    if (next.time > minute + (next.status === 'OnDutyNotDriving' ? mostAhead : 0)) return;
    let before = minute - minuteMs;
    while (isTaken(before)) before -= minuteMs;
    move(next, before);
  } else {
    const after = minute + minuteMs;
    const last = changes.findLast((change) => change.time < after);
    if (!last || !isResting(last.status) || last.time < minute - mostRounded || isReported(last)) return;
    // What follows at once has ended this rest, and must stay the later one.
    if (!isTaken(after)) move(last, after);
  }
}
