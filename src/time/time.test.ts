import { afterEach, describe, expect, test } from 'vitest';
import { durationText, relativeText } from './durations.ts';
import { format, formatInZone, parseDateTime, zoneAbbreviation } from './formats.ts';
import {
  copyTimeOfDay,
  dayMs,
  dayOfYearInZone,
  dayStartAfter,
  endOfDayInZone,
  hourMs,
  sameDayInZone,
  sameZone,
  setTimeOfDayInZone,
  shownBetween,
  startOfDayInZone,
  zoneWallClockToZone,
} from './zones.ts';

const chicago = 'America/Chicago';
const at = (text: string) => Temporal.Instant.from(text).epochMilliseconds;

/** The phone's own zone, as it is after the driver has crossed into it. */
function phoneIn(zone: string) {
  process.env.TZ = zone;
}
const zoneBefore = process.env.TZ;
afterEach(() => {
  if (zoneBefore === undefined) delete process.env.TZ;
  else process.env.TZ = zoneBefore;
});

describe('durations', () => {
  const cases: [durationMs: number, text: string][] = [
    [0, '0'],
    [-60_000, '0'],
    [1000, '1second'],
    [30_000, '0.5m'],
    [1_800_000, '0.5h'],
    [2_700_000, '45m'],
    [5_400_000, '1.5h'],
    [7_260_000, '2h 1m'],
    [3_630_000, '1h 30seconds'],
    [36_900_000, '10h 15m'],
    [43_200_000, '0.5d'],
    [90_000_000, '1d 1h'],
    [95_400_000, '1d 2h 30m'],
    [129_600_000, '1.5d'],
    [302_400_000, '0.5weeks'],
    [604_800_000, '1week'],
    [1_209_600_000, '2weeks'],
  ];
  test.each(cases)('%i ms reads %s', (duration, text) => expect(durationText(duration)).toBe(text));

  test('the age of a message', () => {
    expect(relativeText(0, 5 * 60_000)).toBe('5 minutes ago');
    expect(relativeText(0, dayMs)).toBe('yesterday');
    expect(relativeText(0, 10)).toBe('now');
  });
});

describe('days', () => {
  const cases: [name: string, zone: string, instant: string, start: string, end: string][] = [
    ['plain', chicago, '2015-03-02T04:00Z', '2015-03-01T06:00Z', '2015-03-02T05:59:59.999Z'],
    ['23 hours', chicago, '2015-03-08T20:00Z', '2015-03-08T06:00Z', '2015-03-09T04:59:59.999Z'],
    ['25 hours', chicago, '2015-11-01T05:30Z', '2015-11-01T05:00Z', '2015-11-02T05:59:59.999Z'],
    ['no midnight', 'America/Havana', '2015-03-08T20:00Z', '2015-03-08T05:00Z', '2015-03-09T03:59:59.999Z'],
    ['half hours', 'America/St_Johns', '2015-01-01T03:29Z', '2014-12-31T03:30Z', '2015-01-01T03:29:59.999Z'],
  ];
  test.each(cases)('%s', (_name, zone, instant, start, end) => {
    expect(startOfDayInZone(at(instant), zone)).toBe(at(start));
    expect(endOfDayInZone(at(instant), zone)).toBe(at(end));
    expect(startOfDayInZone(at(end), zone)).toBe(at(start));
  });

  test('the home terminal has its next day while the phone further west still shows 23:30', () => {
    phoneIn('America/Los_Angeles');
    const late = at('2015-06-02T06:30Z');
    expect(format('M/D HH:mm', late)).toBe('6/1 23:30');
    expect(startOfDayInZone(late, chicago)).toBe(at('2015-06-02T05:00Z'));
    expect(startOfDayInZone(late, null)).toBe(at('2015-06-01T07:00Z'));
  });

  test('days are moved on the calendar, also across a clock change', () => {
    const day = startOfDayInZone(at('2015-03-07T12:00Z'), chicago);
    expect(dayStartAfter(day, 2, chicago)).toBe(day + 2 * dayMs - hourMs);
    expect(dayStartAfter(day + 2 * dayMs, -2, chicago)).toBe(day);
  });

  test('the last day of a leap year is its 366th', () =>
    expect(dayOfYearInZone(at('2016-12-31T12:00Z'), chicago)).toBe(366));

  test('two instants a whole day apart share a date only on a day of 25 hours', () => {
    const longDay = at('2015-11-01T05:00Z');
    expect(sameDayInZone(longDay, longDay + dayMs, chicago)).toBe(true);
    expect(sameDayInZone(longDay, longDay + dayMs + 1, chicago)).toBe(false);
    expect(sameDayInZone(longDay + 3 * dayMs, longDay + 4 * dayMs, chicago)).toBe(false);
  });

  test('clocks that go back show the same hour twice', () => {
    const shown = (from: string, to: string) => {
      const { min, max } = shownBetween(at(from), at(to), chicago);
      return `${min?.toPlainTime()} to ${max?.toPlainTime()}`;
    };
    expect(shown('2026-10-31T06:30Z', '2026-10-31T06:50Z')).toBe('01:30:00 to 01:50:00');
    expect(shown('2026-11-01T06:30Z', '2026-11-01T07:05Z')).toBe('01:00:00 to 01:59:00');
    expect(shown('2026-11-01T05:00Z', '2026-11-01T18:00Z')).toBe('00:00:00 to 12:00:00');
  });

  test('minute 60 is the next hour', () => {
    const day = at('2015-06-01T12:00Z');
    expect(setTimeOfDayInZone(day, chicago, 10, 60, 0, 0)).toBe(at('2015-06-01T16:00Z'));
  });
});

test('a moved wall clock takes the offset of its own date', () => {
  phoneIn('America/Denver');
  const winter = at('2015-01-10T15:00Z');
  expect(zoneWallClockToZone(winter, null, chicago)).toBe(at('2015-01-10T14:00Z'));
  expect(zoneWallClockToZone(at('2015-07-10T14:00Z'), chicago, 'America/Phoenix')).toBe(
    at('2015-07-10T16:00Z'),
  );
  expect(copyTimeOfDay(winter, at('2015-07-10T12:00Z'))).toBe(at('2015-07-10T14:00Z'));
});

test('an empty or unknown zone is the phone’s', () => {
  phoneIn('America/Denver');
  for (const zone of [null, '', 'Mars/Olympus'])
    expect(formatInZone('HH:mm', at('2015-01-10T15:00Z'), zone)).toBe('08:00');
  expect(sameZone('US/Mountain', null)).toBe(true);
  expect(sameZone('US/Mountain', chicago)).toBe(false);
});

describe('formats', () => {
  const noon = at('2015-03-01T18:05:09Z');
  const cases: [pattern: string, text: string][] = [
    ['ddd MMM D', 'Sun Mar 1'],
    ['[TODAY] MM/DD', 'TODAY 03/01'],
    ['MM/DD HH:mm:ss', '03/01 12:05:09'],
    ['MMM Do, YYYY', 'Mar 1st, 2015'],
    ['h:mm A', '12:05 PM'],
    ['hh:mm a', '12:05 pm'],
    ['MMM-DD-YYYY', 'Mar-01-2015'],
  ];
  test.each(cases)('%s', (pattern, text) => expect(formatInZone(pattern, noon, chicago)).toBe(text));

  test('ordinals', () => {
    const days = [2, 3, 4, 11, 12, 13, 21, 22, 23, 30].map((day) =>
      formatInZone('Do', at('2015-03-01T12:00Z') + (day - 1) * dayMs, 'UTC'),
    );
    expect(days.join(' ')).toBe('2nd 3rd 4th 11th 12th 13th 21st 22nd 23rd 30th');
  });

  test.each([
    ['Sun, Mar 1, 2015 12:05 AM', 'ddd, MMM D, YYYY hh:mm A', '2015-03-01T00:05:00'],
    ['sun, mar 1, 2015 1:30 pm', 'ddd, MMM D, YYYY hh:mm A', '2015-03-01T13:30:00'],
    [' 03/01/2015 ', 'MM/DD/YYYY', '2015-03-01T00:00:00'],
    ['02/30/2015', 'MM/DD/YYYY', null],
    ['tomorrow', 'MM/DD/YYYY', null],
    ['', 'MM/DD/YYYY', null],
  ])('"%s" is read by %s', (text, pattern, time) => {
    expect(parseDateTime(text, pattern)?.toString() ?? null).toBe(time);
  });

  test('zone names follow the season', () => {
    const names = [chicago, 'America/Phoenix', 'America/Anchorage', 'America/St_Johns'].map((zone) =>
      [at('2015-01-01T12:00Z'), at('2015-07-01T12:00Z')]
        .map((time) => zoneAbbreviation(time, zone))
        .join(' '),
    );
    expect(names).toEqual(['CST CDT', 'MST MST', 'AKST AKDT', 'NST NDT']);
  });
});
