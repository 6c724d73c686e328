import { expect, test } from 'vitest';
import { timeLeft } from '../../hos/lookAhead.ts';
import { chosenRuleSet } from '../../hos/ruleSets.ts';
import { changes, storedSettings } from '../../hos/testing/logDays.ts';
import { validate } from '../../hos/validate.ts';
import { dayStartAfter, minuteMs, startOfDayInZone } from '../../time/zones.ts';
import { decimalHours, drivingTimeText, hoursWorked } from './hoursLeft.ts';

const zone = 'America/Chicago';
const today = startOfDayInZone(Date.UTC(2026, 9, 13, 18), zone);
const duration = (text: string) =>
  [...text.matchAll(/(\d+):(\d\d)/g)].reduce((sum, [, h, m]) => sum + Number(h) * 60 + Number(m), 0);
const clock = (minutes: number) => `${Math.trunc(minutes / 60)}:${String(minutes % 60).padStart(2, '0')}`;

/** The last status of `log` has just ended: its duration reaches to now, or `ahead` minutes further. */
function figures(daysBefore: string, log: string, ahead = 0) {
  const rules = chosenRuleSet(storedSettings({ HoursOfService: '70 Hrs / 8 Days' }));
  if (!rules) throw new Error('There are no rules.');
  const before = dayStartAfter(today, -Math.round(duration(daysBefore) / (24 * 60)), zone);
  const end = today + duration(log) * minuteMs;
  const events = [...changes(daysBefore, before, zone), ...changes(log, today, zone)];
  const now = end - ahead * minuteMs;
  const { summary } = validate(rules, today, zone, events, null, now);
  const worked = hoursWorked(summary, dayStartAfter(today, 1 - rules.cycleDays, zone), end);
  const left = timeLeft(rules, events, zone, now);
  return {
    left: `DR ${clock(left.drivingLeft)} ON ${clock(left.onDutyLeft)}`,
    totals: [worked.driven, worked.onDuty, worked.cycle].map(decimalHours).join(' '),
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
  [
    'four hours off at a dock do not stop the clock',
    night,
    'SB 6:00 DR 5:00 OF 4:00 DR 2:00',
    'DR 3:00 ON 3:00',
    '7 7 7',
  ],
  ['nor does the missing break end the day', night, 'SB 6:00 DR 8:30', 'DR 2:30 ON 5:30', '8.5 8.5 8.5'],
  ['a drive may last until tomorrow', night, 'SB 20:00 DR 1:00', 'DR 10:00 ON 13:00', '1 1 1'],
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
  ['an exceeded cycle leaves nothing', workDays(7, '10:30'), 'OF 7:00', 'DR 0:00 ON 0:00', '0 0 73.5'],
];
test.each(cases)('%s', (_name, daysBefore, log, left, totals) => {
  expect(figures(daysBefore, log)).toEqual({ left, totals });
});

test('a break counts up to the change that was recorded for the next quarter of an hour', () => {
  const log = 'DR 5:00 OF 10:00 DR 0:00';
  expect(figures(night, log, 7).left).toBe('DR 11:00 ON 14:00');
  expect(figures(night, 'DR 5:00 OF 9:53').left).toBe('DR 0:00 ON 0:00');

  const restart = `${workDays(7, '10:30')}OF 24:00`;
  expect(figures(restart, 'OF 3:30 DR 0:00', 7).left).toBe('DR 11:00 ON 14:00');
  expect(figures(restart, 'OF 3:23').left).toBe('DR 7:00 ON 7:00');
});

test.each([
  [0, 'No driving time remaining!'],
  [45, '45 mins of driving time remaining'],
  [120, '2 hrs of driving time remaining'],
  [130, '2 hrs 10 mins of driving time remaining'],
])('%i minutes are told as "%s"', (minutes, text) => {
  expect(drivingTimeText(minutes)).toBe(text);
});
