import { DutyStatusLogEvent } from '../records/DutyStatusLogEvent.ts';
import { dayStartAfter, minuteMs, truncateToMinute, type ZoneId } from '../time/zones.ts';
import { breakIsDue } from './checks.ts';
import { minutesBetween } from './duty.ts';
import type { RuleSet } from './RuleSet.ts';
import { validate } from './validate.ts';

/**
 * What today's and tomorrow's log will say if the driver drives on from now, or from a change that is recorded for a
 * moment ahead. So whoever is told how long he may drive finds the same in his log afterwards.
 */
function driveOn(rules: RuleSet, history: readonly DutyStatusLogEvent[], zone: ZoneId, now: number) {
  const from = Math.max(truncateToMinute(now), ...history.map(({ time }) => time ?? 0));
  const drive = new DutyStatusLogEvent({ time: from, timezone: zone, status: 'Driving' });
  const events = [drive, ...history.filter(({ time }) => time !== from)];
  const violationsOn = (day: number) =>
    validate(rules, day, zone, events, null, from).messages.flatMap((one) => {
      const [start, end] = [one.violation_start_time ?? 0, one.violation_end_time ?? 0];
      // Only driving breaks a limit, and driving takes time.
      return end > start && end > from ? [{ start, code: one.short_message, type: one.violation_type }] : [];
    });
  const tomorrow = dayStartAfter(from, 1, zone);
  // Tomorrow's log gives back the hours that leave the cycle at midnight: it says nothing of the time before.
  const violations = [
    ...violationsOn(from),
    // A limit that is reached in the last seconds before it shows there first: the minute is not full.
    ...violationsOn(tomorrow).filter(({ start }) => start > tomorrow - minuteMs),
  ];
  return { from, violations };
}

/** In whole minutes. */
export interface TimeLeft {
  /** Until a limit ends the driving. The break of 30 minutes is left aside: the driver can take it on the way. */
  readonly drivingLeft: number;
  /** Until the on-duty window or the cycle does. */
  readonly onDutyLeft: number;
  /** What a rested driver has. */
  readonly drivingLimit: number;
  readonly onDutyLimit: number;
}

/** The history, in any order, reaches from before the cycle to the latest change. */
export function timeLeft(
  rules: RuleSet,
  history: readonly DutyStatusLogEvent[],
  zone: ZoneId,
  now: number,
): TimeLeft {
  const { from, violations } = driveOn(rules, history, zone, now);
  const [drivingLimit, onDutyLimit] = [rules.drivingLimitHours * 60, rules.onDutyWindowHours * 60];
  const until = (found: typeof violations, limit: number) =>
    Math.min(limit, ...found.map(({ start }) => Math.max(0, minutesBetween(from, start))));
  const ofDriving = violations.filter(({ code }) => code !== breakIsDue);
  const ofWindow = violations.filter(({ type }) => type === 'OnDutyDay' || type === 'OnDutyWeekHour');
  return {
    drivingLeft: until(ofDriving, drivingLimit),
    onDutyLeft: until(ofWindow, onDutyLimit),
    drivingLimit,
    onDutyLimit,
  };
}

/** Where a driver who stays at the wheel breaks the next rule, the one about breaks included. */
export function nextViolation(
  rules: RuleSet,
  history: readonly DutyStatusLogEvent[],
  zone: ZoneId,
  now: number,
): number | null {
  const starts = driveOn(rules, history, zone, now).violations.map(({ start }) => start);
  const ahead = starts.filter((start) => start > now);
  return ahead.length > 0 ? Math.min(...ahead) : null;
}
