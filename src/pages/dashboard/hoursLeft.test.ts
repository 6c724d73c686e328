import { expect, test } from 'vitest';
import { chosenRuleSet } from '../../hos/ruleSets.ts';
import { changes, storedSettings } from '../../hos/testing/logDays.ts';
import { validate } from '../../hos/validate.ts';
import { dayStartAfter, minuteMs, startOfDayInZone } from '../../time/zones.ts';
import { decimalHours, drivingTimeText, hoursLeft } from './hoursLeft.ts';

const zone = 'America/Chicago';
const today = startOfDayInZone(Date.UTC(2026, 9, 13, 18), zone);
const duration = (text: string) =>
  [...text.matchAll(/(\d+):(\d\d)/g)].reduce((sum, [, h, m]) => sum + Number(h) * 60 + Number(m), 0);
const clock = (minutes: number) => `${Math.trunc(minutes / 60)}:${String(minutes % 60).padStart(2, '0')}`;

/** The last status of `log` has just ended: its duration reaches to now. */
function figures(daysBefore: string, log: string) {
  const rules = chosenRuleSet(storedSettings({ HoursOfService: '70 Hrs / 8 Days' }));
  if (!rules) throw new Error('There are no rules.');
  const before = dayStartAfter(today, -Math.round(duration(daysBefore) / (24 * 60)), zone);
  const now = today + duration(log) * minuteMs;
  const events = [...changes(daysBefore, before, zone), ...changes(log, today, zone)];
  const { summary } = validate(rules, today, zone, events, null, now);
  const windowStart = dayStartAfter(today, 1 - rules.cycleDays, zone);
  const left = hoursLeft(summary, rules, windowStart, now);
  return {
    left: `DR ${clock(left.drivingLeft)} ON ${clock(left.onDutyLeft)}`,
    totals: [left.driven, left.onDuty, left.cycle].map(decimalHours).join(' '),
    isExceeded: left.onDutyMaximum < 0,
  };
}

const night = 'SB 24:00';
const workDay = (hours: string) => `OF 7:00 ON ${hours} OF ${clock(17 * 60 - duration(hours))}`;
const workDays = (count: number, hours: string) => workDay(hours).repeat(count);

const cases: [name: string, daysBefore: string, today: string, left: string, totals: string][] = [
  ['a rested driver has a full day', night, 'SB 6:00', 'DR 11:00 ON 14:00', '0 0 0'],
  ['every minute counts', night, 'SB 6:00 DR 2:29', 'DR 8:31 ON 11:31', '2.48 2.48 2.48'],
  [
    'other work takes nothing off the driving limit',
    night,
    'SB 6:00 ON 2:00 DR 1:00',
    'DR 10:00 ON 11:00',
    '1 3 3',
  ],
  [
    'the window ends driving before its own limit',
    night,
    'SB 4:00 ON 10:00 DR 1:00',
    'DR 3:00 ON 3:00',
    '1 11 11',
  ],
  ['a break within the day gives nothing back', night, 'SB 6:00 DR 5:00 OF 3:00', 'DR 6:00 ON 9:00', '5 5 5'],
  ['ten hours off give it all back', night, 'DR 5:00 OF 10:00 DR 1:00', 'DR 10:00 ON 13:00', '1 1 6'],
  ['after eleven hours at the wheel none are left', night, 'SB 4:00 DR 11:00', 'DR 0:00 ON 3:00', '11 11 11'],
  ['after fourteen hours of work neither', night, 'SB 4:00 ON 14:30', 'DR 0:00 ON 0:00', '0 14.5 14.5'],
  [
    'eight hours every day leave fourteen for today',
    workDays(9, '8:00'),
    'OF 7:00',
    'DR 11:00 ON 14:00',
    '0 0 56',
  ],
  [
    'what the cycle has left is driven once',
    workDays(7, '8:52'),
    'OF 7:00 DR 4:00',
    'DR 3:56 ON 3:56',
    '4 4 66.07',
  ],
  [
    'other work is taken off the cycle',
    workDays(7, '9:00'),
    'OF 7:00 ON 2:00 DR 1:00',
    'DR 4:00 ON 4:00',
    '1 3 66',
  ],
];
test.each(cases)('%s', (_name, daysBefore, log, left, totals) => {
  expect(figures(daysBefore, log)).toEqual({ left, totals, isExceeded: false });
});

test('a cycle that was exceeded before today is told apart from a day that is used up', () => {
  expect(figures(workDays(7, '10:30'), 'OF 7:00')).toEqual({
    left: 'DR 0:00 ON 0:00',
    totals: '0 0 73.5',
    isExceeded: true,
  });
});

test.each([
  [0, 'No driving time remaining!'],
  [45, '45 mins of driving time remaining'],
  [120, '2 hrs of driving time remaining'],
  [130, '2 hrs 10 mins of driving time remaining'],
])('%i minutes are told as "%s"', (minutes, text) => {
  expect(drivingTimeText(minutes)).toBe(text);
});
