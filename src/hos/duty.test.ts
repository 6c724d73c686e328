import { describe, expect, test } from 'vitest';
import { DutyStatusLogEvent } from '../records/DutyStatusLogEvent.ts';
import { dayMs, hourMs } from '../time/zones.ts';
import {
  breaks,
  firstLongSleeperPeriod,
  hasSleeperPeriod,
  hoursInStatus,
  inTimeOrder,
  isBerth,
  isDriving,
  isResting,
  limitPassed,
  stretches,
} from './duty.ts';
import { cycleLabel, HOSSummary } from './HOSSummary.ts';
import { changes } from './testing/logDays.ts';

const midnight = Date.UTC(2015, 5, 17);
const at = (hours: number) => midnight + hours * hourMs;
const log = (text: string) => inTimeOrder(changes(text, midnight, 'UTC'));

describe('minutes', () => {
  test('are whole ones, and 23:59:59.999 is midnight', () => {
    const events = log('OF 6:00 DR 2:00 OF 16:00');
    if (events[1]) events[1].time += 30_000;
    events.push(...inTimeOrder([new DutyStatusLogEvent({ time: midnight + dayMs - 1 })]));
    expect(hoursInStatus(isDriving, null, events)).toBe(119 / 60);
    expect(hoursInStatus(isResting, null, events)).toBe(22);
  });

  test('of a day without changes belong to the status it began with', () => {
    expect(hoursInStatus(isResting, 'OffDuty', [])).toBe(24);
    expect(hoursInStatus(isDriving, 'OffDuty', [])).toBe(0);
  });

  test('a break of 123 minutes has 123', () => expect(breaks(log('OF 2:03 DR 1:00'))[0]?.minutes).toBe(123));

  test('a limit is passed when it is exceeded', () => {
    const passed = (text: string) => limitPassed(isDriving, log(text), 11, midnight, at(24));
    expect(passed('OF 6:00 DR 11:00 OF 7:00')).toBeNull();
    expect(passed('OF 6:00 DR 13:30 OF 4:30')).toBe(at(17));
    expect(passed('OF 6:00 DR 18:00')).toBe(at(17));
  });
});

test('a break that still runs lasts until the instant asked for, whatever events it holds', () => {
  const found = breaks(log('OF 8:00 DR 4:00 OF 2:00 SB 6:00'), at(24));
  expect(found.map(({ minutes }) => minutes)).toEqual([480, 720]);
});

const nights: [name: string, night: string, minutesInBerth: number | null][] = [
  ['in the berth from the start', 'SB 8:00 OF 2:00', 480],
  ['in the berth after two hours off', 'OF 2:00 SB 8:30', 510],
  ['a minute too short', 'SB 7:59 OF 3:00', null],
  ['with a walk between', 'SB 5:00 OF 0:15 SB 5:00', null],
];
test.each(nights)('a night %s', (_name, night, minutesInBerth) => {
  const events = log(`${night} DR 1:00`);
  const rest = breaks(events)[0];
  const berths = stretches(isBerth, events);
  expect(rest && (firstLongSleeperPeriod(rest, berths)?.minutes ?? null)).toBe(minutesInBerth);
  expect(rest && hasSleeperPeriod(rest, berths, 5 * 60)).toBe(true);
});

test('of two changes at one instant the one listed first comes last', () => {
  const [first, second] = changes('DR 0:00 OF 1:00', midnight, 'UTC');
  if (first && second) expect(inTimeOrder([first, second])).toEqual([second, first]);
});

describe('the hours of a summary', () => {
  const summary = (zeroRecap = false) =>
    new HOSSummary(
      midnight,
      'UTC',
      log('OF 6:00 DR 4:00 SB 2:00 ON 3:00 DR 1:00 OF 8:00'),
      null,
      7,
      60,
      zeroRecap,
    );

  test('begin at the instant asked for', () => {
    expect(summary().drivingHours(at(8), at(24))).toBe(3);
    expect(summary().onDutyHours(at(13))).toBe(2);
    expect(summary().sleeperHours(at(0), at(11))).toBe(1);
    expect(summary().offDutyHours(at(-2), at(7))).toBe(8);
    const window = summary().windowEvents(at(8), at(11));
    expect(window.map(({ status, time }) => [status, (time - midnight) / hourMs])).toEqual([
      ['Driving', 8],
      ['SleeperBerth', 10],
      ['SleeperBerth', 11],
    ]);
  });

  test('of a day and of the duty period take driving and other work together', () => {
    const one = summary();
    one.dailyRestart = at(12);
    expect(one.onDutyHoursOfDay(at(9))).toBe(8);
    expect(one.onDutyHoursSinceDailyRestart(at(15.5))).toBe(3.5);
  });

  test('before the last restart read as none when the driver wishes so', () => {
    const one = summary(true);
    one.lastRestart = at(40);
    expect(one.drivingHours(at(0), at(23))).toBe(0);
    expect(one.offDutyHours(at(0), at(23))).toBe(13);
    one.lastRestart = at(20);
    expect(one.drivingHours(at(0), at(12))).toBe(4);
  });
});

test('cycle labels', () => {
  expect(cycleLabel('80 Hrs / 8 Days')).toBe('80h/8d');
  expect(cycleLabel('120 Hrs / 7 Days')).toBe('');
});
