import type { DefaultViolationMessage } from '../records/DefaultViolationMessage.ts';
import { dayOfYearInZone, dayStartAfter, hourMs } from '../time/zones.ts';
import { drivingAfter } from './checks.ts';
import { isOnDuty, limitPassed, minutesBetween, type Stretch } from './duty.ts';
import type { HOSSummary } from './HOSSummary.ts';
import { notice } from './messages.ts';
import type { CycleRule, JudgedDay, RestartRule } from './RuleSet.ts';

/** The first day of the cycle that ends with the judged day. */
export const cycleStart = (day: JudgedDay, cycleDays: number): number =>
  dayStartAfter(day.start, 1 - cycleDays, day.zone);

const isEarned = ({ hours, extraMinutes }: RestartRule, rest: Stretch, minutes: number, day: JudgedDay) =>
  minutes >= hours * 60 + extraMinutes(rest, day);

/** The breaks that are restarts by the end of the day. */
export const restarts = (restart: RestartRule, day: JudgedDay): Stretch[] =>
  day.breaks.filter((rest) => isEarned(restart, rest, rest.minutes, day));

function isEarnedByNow(restart: RestartRule, rest: Stretch, day: JudgedDay): boolean {
  const isRunning =
    restart.inRealTime &&
    rest.end > day.now &&
    dayOfYearInZone(day.now, day.zone) === dayOfYearInZone(day.start, day.zone);
  return !isRunning || isEarned(restart, rest, minutesBetween(rest.start, day.now), day);
}

/** The restart with the latest end. */
export const latestRestart = (earned: readonly Stretch[]): Stretch | null => earned.at(-1) ?? null;

function restartNotice({ hours, notice: { text, hasZone } }: RestartRule, rest: Stretch, day: JudgedDay) {
  return notice(String(hours), text, rest.start + hours * hourMs, hasZone ? day.zone : null);
}

/** The work of the last days, counted from the last restart among them. Notes that restart in the summary. */
export function checkCycle(
  { text, restart, windowIsRestart, checks }: CycleRule,
  day: JudgedDay,
  summary: HOSSummary,
): DefaultViolationMessage[] {
  const { cycleDays, cycleHours } = summary;
  const code = String(cycleHours);
  const windowStart = cycleStart(day, cycleDays);
  const found: DefaultViolationMessage[] = [];

  let counted: Stretch | null = null;
  if (restart) {
    const earned = restarts(restart, day);
    const latest = restart.choose(earned);
    if (latest) found.push(restartNotice(restart, latest, day));
    // An earlier restart stays valid until the running one is earned.
    counted = restart.choose(earned.filter((rest) => isEarnedByNow(restart, rest, day)));
  }
  for (const check of checks) found.push(...check(day));

  const isInWindow = counted !== null && counted.end >= windowStart;
  const from = counted && isInWindow ? counted.end : windowStart;
  const passedAt = limitPassed(isOnDuty, day.events, cycleHours, from, day.end);
  const isOutdated = passedAt !== null && !isInWindow;
  summary.lastRestart = windowIsRestart ? windowStart : isOutdated ? null : (counted?.end ?? null);
  if (passedAt === null) return found;

  found.push(...drivingAfter(day, { code, type: 'OnDutyWeekHour', text }, passedAt));
  if (day.events.some(({ time, status }) => time > from && status === 'OnDutyNotDriving'))
    found.push(notice(code, text, passedAt, day.zone));
  return found;
}
