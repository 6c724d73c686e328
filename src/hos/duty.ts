import type { DutyStatus } from '../records/DutyStatus.ts';
import { DutyStatusLogEvent } from '../records/DutyStatusLogEvent.ts';
import { minuteMs, quarterHour, type ZoneId } from '../time/zones.ts';

/** A change of duty status with its time known. */
export type DutyEvent = DutyStatusLogEvent & { time: number };

/**
 * No change of status begins later than that: it may have been rounded up, or entered a little early. It counts at once.
 * One that is stored for a later time counts from then on.
 */
export const latestChangeTime = (now: number): number => now + quarterHour;

/** Opens or closes a span of time with the status in force. */
export const boundaryEvent = (time: number, timezone: ZoneId, status: DutyStatus | null): DutyEvent =>
  new DutyStatusLogEvent({ time, timezone, status }) as DutyEvent;

/** Tells which statuses a count or a stretch is about. */
export type Belongs = (status: DutyStatus | null) => boolean;

export const isDriving: Belongs = (status) => status === 'Driving';
export const isBerth: Belongs = (status) => status === 'SleeperBerth';
export const isOnDuty: Belongs = (status) => status === 'Driving' || status === 'OnDutyNotDriving';
export const isResting: Belongs = (status) => status === 'OffDuty' || status === 'SleeperBerth';

/** A new list, oldest first. Events of one instant come out in the reverse of their order, as everywhere in the log. */
export function inTimeOrder(events: readonly DutyStatusLogEvent[]): DutyEvent[] {
  const timed = events.filter((event): event is DutyEvent => event.time !== null);
  return timed.reverse().sort((a, b) => a.time - b.time);
}

/** A day's last instant is stored as 23:59:59.999 and counts as the midnight that follows. */
export const asCounted = (instant: number) => (instant % 1000 === 999 ? instant + 1 : instant);

/** The one count behind hours, lengths of breaks and limits. */
export const minutesBetween = (start: number, end: number): number =>
  Math.trunc((asCounted(end) - start) / minuteMs);

interface Count {
  minutes: number;
  /** When the count passed the limit, or null. */
  passedAt: number | null;
}

/** Counts up to `end`, to which the last status runs on; stops where the limit is passed. */
function count(
  belongs: Belongs,
  events: readonly DutyEvent[],
  start: number,
  end: number,
  limitMinutes: number,
): Count {
  let minutes = 0;
  for (let index = 0; index < events.length; index++) {
    const { time, status } = events[index] as DutyEvent;
    if (time >= end) break;
    if (!belongs(status)) continue;
    const next = events[index + 1]?.time ?? end;
    const until = Math.min(next, end);
    if (until <= start) continue;
    minutes += minutesBetween(Math.max(time, start), until);
    if (minutes > limitMinutes)
      return { minutes, passedAt: asCounted(until) - (minutes - limitMinutes) * minuteMs };
  }
  return { minutes, passedAt: null };
}

export const minutesIn = (
  belongs: Belongs,
  events: readonly DutyEvent[],
  start: number,
  end: number,
): number => count(belongs, events, start, end, Number.POSITIVE_INFINITY).minutes;

/** Hours from the first event to the last. A day without events was spent in the status it began with. */
export function hoursInStatus(
  belongs: Belongs,
  statusAtStart: DutyStatus | null,
  events: readonly DutyEvent[],
): number {
  const [first, last] = [events[0], events.at(-1)];
  if (!first || !last) return belongs(statusAtStart) ? 24 : 0;
  return minutesIn(belongs, events, first.time, last.time) / 60;
}

/** The instant at which the time spent so between start and end passes the limit; null when it stays within. */
export const limitPassed = (
  belongs: Belongs,
  events: readonly DutyEvent[],
  hours: number,
  start: number,
  end: number,
): number | null => count(belongs, events, start, end, hours * 60).passedAt;

/** An unbroken run of events whose statuses belong together: a break, a drive, a time in the berth. */
export interface Stretch {
  start: number;
  end: number;
  minutes: number;
  opening: DutyEvent;
  /** The event that ended it, or the last one known. */
  closing: DutyEvent;
}

const stretch = (opening: DutyEvent, closing: DutyEvent, end = closing.time): Stretch => ({
  start: opening.time,
  end,
  minutes: minutesBetween(opening.time, end),
  opening,
  closing,
});

/** One that still runs at the last event lasts until then, or until `end`. */
export function stretches(
  belongs: Belongs,
  events: readonly DutyEvent[],
  end: number | null = null,
): Stretch[] {
  const found: Stretch[] = [];
  let opening: DutyEvent | null = null;
  for (const event of events) {
    if (belongs(event.status)) {
      opening ??= event;
    } else if (opening) {
      found.push(stretch(opening, event));
      opening = null;
    }
  }
  const last = events.at(-1);
  const until = end ?? last?.time ?? 0;
  if (opening && last && opening.time < until) found.push(stretch(opening, last, until));
  return found;
}

/** Time off duty and in the berth, which make one break together. */
export const breaks = (events: readonly DutyEvent[], end: number | null = null): Stretch[] =>
  stretches(isResting, events, end);

/** In minutes: the time in the berth that can take the place of a whole night off. */
export const longBerth = 8 * 60;

/** The first unbroken time in the berth, of that length at least, within a break. It counts once an event ended it. */
function sleeperPeriod(rest: Stretch, berths: readonly Stretch[], minutes: number): Stretch | null {
  if (rest.minutes < minutes) return null;
  const isInside = (berth: Stretch) => berth.start >= rest.start && berth.end <= rest.end;
  return berths.find((berth) => berth.minutes >= minutes && isInside(berth)) ?? null;
}

export const firstLongSleeperPeriod = (rest: Stretch, berths: readonly Stretch[]): Stretch | null =>
  sleeperPeriod(rest, berths, longBerth);

export const hasSleeperPeriod = (rest: Stretch, berths: readonly Stretch[], minutes: number): boolean =>
  sleeperPeriod(rest, berths, minutes) !== null;

export const lastEventBefore = (instant: number, events: readonly DutyStatusLogEvent[]): DutyEvent | null =>
  inTimeOrder(events).findLast(({ time }) => time < instant) ?? null;
