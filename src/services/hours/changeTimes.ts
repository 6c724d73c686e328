import {
  type DutyEvent,
  inTimeOrder,
  isDriving,
  isOnDuty,
  isResting,
  latestChangeTime,
} from '../../hos/duty.ts';
import { roundedTimes } from '../../hos/recordChecks.ts';
import { isReported, reportedTime } from '../../hos/reports.ts';
import type { Clock } from '../../platform/clock.ts';
import {
  type DutyStatus,
  DutyStatusLogEvent,
  DutyStatusNotification,
  LogEvent,
  latestFirst,
} from '../../records/index.ts';
import { hourMs, minuteMs, truncateToMinute } from '../../time/zones.ts';
import type { LogCache } from '../cache/LogCache.ts';
import type { DateManager } from './DateManager.ts';
import type { HoursOfServiceManager } from './HoursOfServiceManager.ts';
import { withdraw } from './notificationEvents.ts';

/** In whole minutes: half a quarter of an hour. */
const mostRounded = 8 * minuteMs;
const halfHour = 30 * minuteMs;
/** Whose truck has stood for longer has rested, whatever the drive before that was for. */
const longestStop = 6 * hourMs;

interface Surroundings {
  readonly cache: LogCache;
  readonly clock: Clock;
  readonly dates: Pick<DateManager, 'roundTime'>;
  readonly hos: Pick<HoursOfServiceManager, 'nextViolation'>;
}

/** The changes of a rest that has not ended yet. */
const runningRest = (changes: readonly DutyEvent[]) =>
  changes.slice(changes.findLastIndex(({ status }) => !isResting(status)) + 1);

/** Whether an engine device tells of drives, of which the phone may not have heard yet. */
export const hasEngineDevice = (cache: LogCache): boolean =>
  cache.driverSetting('automatic.logging')?.value === 'Automatic' ||
  cache.list(DutyStatusNotification).length > 0 ||
  cache.dutyStatusEvents().some(isReported);

/** What the engine device has last told, where a drive that waits to be accepted has ended the rest in the log; else null. */
export function statusAfterRest(cache: LogCache, now: number): DutyStatus | null {
  const logged = cache.latestDutyStatus();
  if (logged && !isResting(logged.status)) return null;
  const restIsOver = ({ time }: DutyStatusNotification) => (time ?? 0) >= (logged?.time ?? 0) + minuteMs;
  const told = cache.list(DutyStatusNotification).filter(restIsOver).sort(latestFirst);
  const hasDriven = told.some(({ status }) => isDriving(status));
  const [latest] = told;
  return latest && hasDriven && now - (latest.time ?? 0) < longestStop ? latest.status : null;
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
function roundedTime(
  { cache, dates, hos }: Surroundings,
  minute: number,
  changes: readonly DutyEvent[],
): number {
  // Beside what an engine device reports to the minute, a rest that is rounded would come out too short.
  const hasDevice = hasEngineDevice(cache);
  const round = (time: number) => (hasDevice ? time : dates.roundTime(time));
  const rounded = round(minute);

  const rest = runningRest(changes);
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

/**
 * Stores a new change as its form proposed it. What an engine device has reported while the form was open meets the tap in the
 * log, as it does when it comes a moment later.
 */
export function addProposed(cache: LogCache, change: DutyStatusLogEvent): void {
  if (isReported(change)) {
    addReported(cache, change);
    return;
  }
  const proposed = change.time ?? Number.POSITIVE_INFINITY;
  const since = inTimeOrder(cache.dutyStatusEvents()).filter(
    (one) => isReported(one) && one.time >= proposed,
  );
  cache.save(change);
  for (const report of since) makeRoom(cache, report.copy());
}

/** Stores what an engine device has noticed. False: the log has something else in its place, and it is still offered. */
export function addReported(cache: LogCache, event: LogEvent): boolean {
  const isTold =
    cache.findByUuid(LogEvent, event.uuid) !== null ||
    (event instanceof DutyStatusLogEvent && !makeRoom(cache, event));
  if (isTold) withdraw(cache, event);
  else if (cache.isDuplicateLogEvent(event)) return false;
  else cache.add(event);
  return true;
}

/**
 * A reported change keeps its minute, and the tap that has it moves by one. Where there is no room for both, or they say the
 * same, the report takes the place of the tap. False: another report has told what came of it.
 */
function makeRoom(cache: LogCache, report: DutyStatusLogEvent, mostEarly = mostRounded): boolean {
  const isStart = isDriving(report.status);
  const minute = truncateToMinute(report.time ?? 0);
  const changes = inTimeOrder(cache.dutyStatusEvents()).filter(({ uuid }) => uuid !== report.uuid);
  const tap = isStart ? tapOfStart(changes, minute) : tapOfStop(changes, minute, mostEarly);
  if (!tap) return true;
  const told = reportedTime(tap);
  if (told !== null && told >= (reportedTime(report) ?? 0)) {
    // What the driver has typed at an alert stays in his log.
    const { comments } = report;
    if (comments !== null && tap.comments === null) cache.update(Object.assign(tap.copy(), { comments }));
    return false;
  }

  const beside = minute + (isStart ? -minuteMs : minuteMs);
  const there = changes.find(({ time }) => truncateToMinute(time) === beside);
  // Who stops at the gate, moves his truck and goes to bed within a minute or two has his rest all the same.
  const isFree = !there || (isStart && isResting(tap.status));
  const isOther = isStart ? isBeforeDrive(changes, tap, minute) : isAfterStop(tap, report);
  if (isFree && isOther && told === null) {
    const moved = Object.assign(tap.copy(), { time: beside });
    if (there) replace(cache, there, moved);
    else cache.update(moved);
  } else replace(cache, tap, report);
  if (told === null) return makeRoom(cache, report);
  // What was reported has made room already. But a rest in the minute of a move of some yards was tapped after it.
  return isStart || makeRoom(cache, report, minuteMs);
}

/** What the driver has typed there stays in his log. */
function replace(cache: LogCache, tap: DutyStatusLogEvent, report: DutyStatusLogEvent): void {
  const { city, comments, country, odometer, odometerUnits, state } = tap;
  report.comments ??= comments;
  if (report.city === null) Object.assign(report, { city, country, state });
  if (report.odometer === null) Object.assign(report, { odometer, odometerUnits });
  cache.remove(tap);
  if (report.id !== null) cache.update(report);
}

/** What the driver has tapped before he drove off. It may have been rounded, or had to wait for its minute. */
function tapOfStart(changes: readonly DutyEvent[], minute: number): DutyEvent | null {
  const next = changes.find(({ time }) => time >= minute);
  if (!next || next.time < minute + minuteMs) return next ?? null;
  if (!isOnDuty(next.status) || isReported(next)) return null;
  const mostAhead = roundedTimes(changes).has(next.time) ? mostRounded : minuteMs;
  return next.time <= minute + mostAhead ? next : null;
}

/** What the driver has tapped after he stopped. A rest may have been rounded to before that, or the clock be slow. */
function tapOfStop(changes: readonly DutyEvent[], minute: number, mostEarly: number): DutyEvent | null {
  const next = changes.find(({ time }) => time === minute + minuteMs);
  // "Driving" had to wait for its minute, and the drive is over. The next one will be reported.
  if (next && isDriving(next.status) && !isReported(next)) return next;
  const last = changes.findLast(({ time }) => time < minute + minuteMs);
  if (!last || last.time >= minute) return last ?? null;
  return isResting(last.status) && !isReported(last) && last.time >= minute - mostEarly ? last : null;
}

/** No other drive loses its last minute to what was tapped, nor a rest of whole half hours, as rules count it. */
function isBeforeDrive(changes: readonly DutyEvent[], tap: DutyEvent, minute: number): boolean {
  const earlier = changes.filter(({ time }) => time < tap.time);
  if (isDriving(tap.status) || isDriving(earlier.at(-1)?.status ?? null)) return false;
  return isResting(tap.status) || !runningRest(earlier).some(({ time }) => (minute - time) % halfHour === 0);
}

/** "On Duty" may have been tapped for the stop itself. */
const isAfterStop = ({ status }: DutyEvent, report: DutyStatusLogEvent): boolean =>
  isResting(status) || (!isDriving(status) && status !== report.status);
