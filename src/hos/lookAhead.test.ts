import { expect, test } from 'vitest';
import { Random } from '../platform/testing/Random.ts';
import { DutyStatusLogEvent } from '../records/DutyStatusLogEvent.ts';
import { endOfDayInZone, minuteMs, startOfDayInZone } from '../time/zones.ts';
import { breakIsDue } from './checks.ts';
import { nextViolation, timeLeft } from './lookAhead.ts';
import type { RuleSet } from './RuleSet.ts';
import { chosenRuleSet, offeredRegulations } from './ruleSets.ts';
import { changes, storedSettings } from './testing/logDays.ts';
import { someLife } from './testing/someLife.ts';
import { validate } from './validate.ts';

/** What a driver who stops there finds in his log about the drive that began at `from`. */
function violations(
  rules: RuleSet,
  history: readonly DutyStatusLogEvent[],
  zone: string,
  from: number,
  minutes: number,
): string[] {
  const to = from + minutes * minuteMs;
  const drive = new DutyStatusLogEvent({ time: from, timezone: zone, status: 'Driving' });
  const stop = new DutyStatusLogEvent({ time: to, timezone: zone, status: 'OffDuty' });
  const log = [stop, drive, ...history.filter(({ time }) => time !== from)];
  const days = new Set([from, to].map((instant) => startOfDayInZone(instant, zone)));
  return [...days].flatMap((day) => {
    const [first, last] = [Math.max(from, day), Math.min(to, endOfDayInZone(day, zone))];
    return validate(rules, day, zone, log, null, to).messages.flatMap((one) => {
      const [start, end] = [one.violation_start_time ?? 0, one.violation_end_time ?? 0];
      const isOfDrive = start < end && start < last && end > first;
      return isOfDrive && one.short_message !== breakIsDue ? [one.message ?? ''] : [];
    });
  });
}

test.each(['USA 2014', 'USA 2012', 'Alaska 2012', 'Canada 2007'] as const)(
  'who drives on for the time shown breaks no limit of %s, and who drives a minute longer does',
  (country) => {
    for (let seed = 1; seed <= 300; seed++) {
      const { events, now, settings, zone } = someLife(country, new Random(seed));
      const rules = chosenRuleSet(storedSettings(settings));
      if (!rules) throw new Error('No rule set');
      const from = Math.max(now, ...events.map(({ time }) => time ?? 0));
      const { drivingLeft } = timeLeft(rules, events, zone, now);
      const found = (minutes: number) => violations(rules, events, zone, from, minutes);
      const told = `${country}, seed ${seed}, ${drivingLeft} minutes`;
      expect(found(drivingLeft), told).toEqual([]);
      expect(found(drivingLeft + 1), told).not.toEqual([]);
    }
  },
);

test.each(offeredRegulations)('a rested driver has all the hours at the wheel that %s promises', (name) => {
  const rules = chosenRuleSet(storedSettings({ 'government.regulations': name })) as RuleSet;
  const now = Date.parse('2024-05-20T00:00Z');
  const rest = changes('OF 0:00', now - 72 * 60 * minuteMs, 'UTC');
  const { drivingLeft, drivingLimit } = timeLeft(rules, rest, 'UTC', now);
  expect(drivingLeft).toBe(drivingLimit);
});

test('a limit that is reached in the last seconds of a day is told, too', () => {
  const rules = chosenRuleSet(storedSettings({})) as RuleSet;
  // An engine device reports to the second.
  const start = Date.parse('2024-05-20T15:59:38Z');
  const history = changes('OF 10:00 DR 0:00', start - 10 * 60 * minuteMs, 'UTC');
  expect(nextViolation(rules, history, 'UTC', start)).toBe(start + 8 * 60 * minuteMs);
});
