import type { DefaultViolationMessage } from '../records/DefaultViolationMessage.ts';
import { hourMs } from '../time/zones.ts';
import { type Belongs, isDriving, isOnDuty, limitPassed, minutesBetween, stretches } from './duty.ts';
import { type Finding, message } from './messages.ts';
import type { JudgedDay, Period, PeriodCheck } from './RuleSet.ts';

/** The sentence behind nearly every violation: the driving after the instant at which a limit was passed. */
export function drivingAfter(
  day: JudgedDay,
  finding: Finding,
  passedAt: number | null,
  until: number = day.end,
): DefaultViolationMessage[] {
  const found: DefaultViolationMessage[] = [];
  if (passedAt === null) return found;
  for (const { start, end, opening, closing } of day.drives) {
    if (end <= passedAt || start >= until) continue;
    const from = Math.max(start, passedAt);
    const to = Math.min(end, until);
    if (minutesBetween(from, to) > 0)
      found.push(message(finding, from, to, opening.timezone, closing.timezone));
  }
  return found;
}

const timeLimit =
  (belongs: Belongs, type: Finding['type']) =>
  (hours: number, text: string): PeriodCheck =>
  (day, { start, end }) =>
    drivingAfter(
      day,
      { code: String(hours), type, text },
      limitPassed(belongs, day.events, hours, start, end),
      end,
    );

/** So many hours of driving, or of any work, in a duty period. */
export const drivingLimit = timeLimit(isDriving, 'Driving');
export const onDutyLimit = timeLimit(isOnDuty, 'OnDutyDay');

/** So many hours by the clock from the start of a duty period, plus what doesn't count of them. */
export const elapsedLimit =
  (
    hours: number,
    text: string,
    uncountedMs: (day: JudgedDay, period: Period, windowEnd: number) => number = () => 0,
  ): PeriodCheck =>
  (day, period) => {
    const windowEnd = period.start + hours * hourMs;
    return drivingAfter(
      day,
      { code: String(hours), type: 'OnDutyDay', text },
      windowEnd + uncountedMs(day, period, windowEnd),
      period.end,
    );
  };

/** The code of the one violation that a break of 30 minutes would have prevented. */
export const breakIsDue = '8';

/**
 * No driving later than 8 hours after the start of work, by the clock, unless a break of 30 minutes came in between.
 * Shorter breaks join work into one run.
 */
export const eightHourRule =
  (finding: Omit<Finding, 'code'>): PeriodCheck =>
  (day, period) => {
    const runs: { start: number; end: number }[] = [];
    for (const { start, end } of stretches(isOnDuty, day.events)) {
      if (start < period.start || start >= period.end) continue;
      const run = runs.at(-1);
      if (run && minutesBetween(run.end, start) < 30) run.end = end;
      else runs.push({ start, end });
    }
    return runs
      .map(({ start, end }) => ({ passedAt: start + 8 * hourMs, end }))
      .filter(({ passedAt, end }) => passedAt < end)
      .flatMap(({ passedAt, end }) => drivingAfter(day, { ...finding, code: breakIsDue }, passedAt, end));
  };
