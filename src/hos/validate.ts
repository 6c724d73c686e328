import type { DutyStatus } from '../records/DutyStatus.ts';
import type { DutyStatusLogEvent } from '../records/DutyStatusLogEvent.ts';
import { dayStartAfter, endOfDayInZone, minuteMs, sameDateInZone, startOfDayInZone } from '../time/zones.ts';
import { checkCycle } from './cycle.ts';
import { boundaryEvent, breaks, inTimeOrder, isBerth, isDriving, stretches } from './duty.ts';
import { HOSSummary, HOSValidationResult } from './HOSSummary.ts';
import { message } from './messages.ts';
import { findResets, judgedPeriods, resetNotices, windowNotices } from './periods.ts';
import type { JudgedDay, RuleSet } from './RuleSet.ts';

/**
 * The instant up to which a day is judged: a past day to its end, today to now or to a later event that is
 * already recorded. The events are in time order.
 */
export function validationEnd(
  day: number,
  zone: string | null,
  events: readonly DutyStatusLogEvent[],
  now: number,
): number {
  const isToday = sameDateInZone(day, now, zone);
  if (!isToday && day <= now) return endOfDayInZone(day, zone);
  const last = events.at(-1)?.time ?? now;
  if (last > now) return last;
  return isToday ? now : startOfDayInZone(day, zone);
}

/**
 * Judges the day that holds the instant `date` in the zone whose calendar the log keeps. The events, in any
 * order, reach back over the days before it as far as they are known. The current status counts as going on
 * to midnight, so that violations still ahead are found too.
 */
export function validate(
  rules: RuleSet,
  date: number,
  zone: string | null,
  knownEvents: readonly DutyStatusLogEvent[],
  statusAtDayStart: DutyStatus | null,
  now: number,
): HOSValidationResult {
  const start = startOfDayInZone(date, zone);
  const end = endOfDayInZone(date, zone);
  const known = inTimeOrder(knownEvents);
  // What the driver did on later days says nothing about this one.
  const events = known.filter(({ time }) => time <= end);
  const judgedUntil = validationEnd(date, zone, events, now);
  const firstKnown = known[0]?.time ?? start;
  const statusAtStart = statusAtDayStart ?? (known.length > 0 ? 'OffDuty' : null);
  if (firstKnown > start) events.unshift(boundaryEvent(start, zone, statusAtStart));
  events.push(boundaryEvent(end, zone, events.at(-1)?.status ?? 'OffDuty'));

  const day: JudgedDay = {
    start,
    end,
    zone,
    now,
    judgedUntil,
    events,
    firstKnown,
    drives: stretches(isDriving, events),
    berths: stretches(isBerth, events),
    breaks: breaks(events),
    breaksTaken: breaks(
      events.filter(({ time }) => time < judgedUntil),
      judgedUntil,
    ),
  };
  const { cycleDays, cycleHours, zeroRecap, notices } = rules;
  const summary = new HOSSummary(date, zone, events, statusAtStart, cycleDays, cycleHours, zeroRecap);
  const result = new HOSValidationResult(summary);

  if (notices.exception) {
    const halfPastMidnight = start + 30 * minuteMs;
    const finding = { code: 'EX', type: 'Rule', text: notices.exception } as const;
    result.add([message(finding, halfPastMidnight, halfPastMidnight, zone)]);
  }
  const resets = findResets(rules, day);
  summary.dailyRestart = resets.at(-1)?.periodStart ?? dayStartAfter(start, -cycleDays, zone);
  result.add(resetNotices(rules, day, resets));
  for (const period of judgedPeriods(day, resets)) {
    for (const check of rules.periodChecks) result.add(check(day, period));
  }
  for (const check of rules.dayChecks) result.add(check(day));
  result.add(windowNotices(rules, day, resets));
  if (rules.cycle) result.add(checkCycle(rules.cycle, day, summary));
  return result;
}
