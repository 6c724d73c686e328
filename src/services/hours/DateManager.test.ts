import { beforeEach, describe, expect, test } from 'vitest';
import { FakeClock } from '../../platform/testing/FakeClock.ts';
import { DriverSetting, DutyStatusLogEvent } from '../../records/index.ts';
import { dayMs, hourMs, minuteMs } from '../../time/zones.ts';
import { AppEvents } from '../events.ts';
import { DateManager } from './DateManager.ts';

const at = (text: string) => Temporal.Instant.from(text).epochMilliseconds;

let settings: Record<string, string | null>;
let cycleDays: number | null;
let told: string[];

/** The phone is in Tokyo, the home terminal in Chicago. */
function started(now: string) {
  const clock = new FakeClock(now);
  const events = new AppEvents();
  const dates = new DateManager({
    clock,
    events,
    settings: {
      getSetting: (key, fallback = null) => (key in settings ? (settings[key] ?? null) : fallback),
      setSetting(key, value) {
        settings[key] = value;
        return true;
      },
    },
    hos: { activeValidator: () => (cycleDays === null ? null : { cycleDays }) },
    alert: (title) => told.push(title),
  });
  events.on('DateSelectionEnabled', ({ nextEnabled, previousEnabled, showDate }) => {
    told.push(`${showDate ? 'days' : 'no days'} ${previousEnabled ? '<' : '-'}${nextEnabled ? '>' : '-'}`);
  });
  events.on('DateChanged', ({ date }) => told.push(new Date(date).toISOString().slice(0, 16)));
  events.on('TimeChanged', () => told.push('time'));
  return { clock, dates, events };
}

const toldBy = (action: () => void) => {
  told = [];
  action();
  return told.join(' ');
};

beforeEach(() => {
  settings = { 'terminal.timezone': 'America/Chicago' };
  cycleDays = 7;
  told = [];
});

test('the log day is the terminal’s, while the phone has the next date already', () => {
  const { dates } = started('2015-06-01T20:00Z');
  expect(`${dates.getSelectedDay()}`).toBe('2015-06-01');
  expect(dates.dayStartDaysAgo(0)).toBe(at('2015-06-01T05:00Z'));
  expect(dates.dayEndDaysAhead(1)).toBe(at('2015-06-03T04:59:59.999Z'));
  expect(toldBy(() => dates.selectDay(at('2015-06-02T04:30Z')))).toBe('days <> 2015-06-01T05:00');
});

test('today is taken in the terminal’s zone as soon as that is known, and whoever shows it hears of it', () => {
  settings = {};
  const { clock, dates, events } = started('2015-06-01T20:00Z');
  const loadSettings = () => events.fire('CacheLoaded', { entityType: DriverSetting.type });
  dates.selectDay(clock.now());
  expect(`${dates.getSelectedDay()}`).toBe('2015-06-02');
  settings = { 'terminal.timezone': 'America/Chicago' };
  expect(`${dates.getSelectedDay()}`).toBe('2015-06-01');
  expect([toldBy(loadSettings), toldBy(loadSettings)]).toEqual(['days <> 2015-06-01T05:00', '']);
});

test('a selected day stays the same date when the driver moves to another terminal', () => {
  const { dates } = started('2015-06-01T20:00Z');
  dates.selectDay(at('2015-05-30T05:00Z'));
  dates.setTerminalTimeZone('America/Los_Angeles');
  expect(`${dates.getSelectedDay()}`).toBe('2015-05-30');
  expect(dates.selectedDayEnd()).toBe(at('2015-05-31T06:59:59.999Z'));
});

test('only a missing home terminal gets the phone’s zone', () => {
  settings = {};
  const { events } = started('2015-06-01T20:00Z');
  events.fire('CacheLoaded', { entityType: DutyStatusLogEvent.type });
  expect(settings).toEqual({});
  events.fire('CacheLoaded', { entityType: DriverSetting.type });
  expect(settings).toEqual({ 'terminal.timezone': 'Asia/Tokyo' });
  settings = { 'terminal.timezone': 'America/Chicago' };
  events.fire('CacheLoaded', { entityType: DriverSetting.type });
  expect(settings).toEqual({ 'terminal.timezone': 'America/Chicago' });
});

const clockChanges: [name: string, now: string, before: string, after: string][] = [
  ['23 hours', '2015-03-08T18:00Z', '2015-03-07T06:00', '2015-03-09T05:00'],
  ['25 hours', '2015-11-01T18:00Z', '2015-10-31T05:00', '2015-11-02T06:00'],
];
test.each(clockChanges)(
  'the arrows lead one day on and back over a day of %s',
  (_name, now, before, after) => {
    const { dates } = started(now);
    expect(toldBy(() => dates.nextDay())).toBe(`days <- ${after}`);
    dates.previousDay();
    expect(toldBy(() => dates.previousDay())).toBe(`days <> ${before}`);
  },
);

describe('the days that may be shown', () => {
  const noon = '2015-06-15T17:00Z';
  const select = ({ dates }: ReturnType<typeof started>, daysAgo: number) =>
    toldBy(() => dates.selectDay(dates.dayStartDaysAgo(daysAgo)));

  test('reach from two weeks ago to tomorrow', () => {
    const app = started(noon);
    expect(select(app, 15)).toBe('days -> Outside date range!');
    expect(select(app, 14)).toBe('days -> 2015-06-01T05:00');
    expect(select(app, -1)).toBe('days <- 2015-06-16T05:00');
    expect(select(app, -2)).toBe('days <- Outside date range!');
    expect(`${app.dates.getSelectedDay()}`).toBe('2015-06-16');
  });

  test('are the last seven, or those of a longer cycle, while an officer looks', () => {
    const app = started(noon);
    app.events.fire('EnforcementViewEnabled', { enabled: true });
    app.dates.setMaxDaysBack(10);
    expect(select(app, 0)).toBe('days <- 2015-06-15T05:00');
    expect(select(app, 7)).toBe('days -> 2015-06-08T05:00');
    expect(select(app, 8)).toBe('days -> Outside date range!');
    cycleDays = 14;
    app.events.fire('EnforcementViewEnabled', { enabled: true });
    expect(select(app, 13)).toBe('days -> 2015-06-02T05:00');
    expect(select(app, 14)).toBe('days -> Outside date range!');
    app.events.fire('EnforcementViewEnabled', { enabled: false });
    expect([`${app.dates.firstAllowedDay()}`, `${app.dates.lastAllowedDay()}`]).toEqual([
      '2015-06-05',
      '2015-06-16',
    ]);
  });

  test('stay as they are when no rules are in force', () => {
    cycleDays = null;
    const app = started(noon);
    app.events.fire('EnforcementViewEnabled', { enabled: true });
    expect(select(app, 14)).toBe('days -> 2015-06-01T05:00');
  });
});

const picked: [name: string, day: string, time: string, result: string][] = [
  [
    'an evening that the phone calls the next day',
    '2015-10-30T12:00Z',
    '2015-11-05T01:30Z',
    '2015-10-31T00:30Z',
  ],
  [
    'half past one in the hour that comes again',
    '2015-11-01T07:30Z',
    '2015-11-01T07:30Z',
    '2015-11-01T07:30Z',
  ],
];
test.each(picked)('a picked time goes to the selected day: %s', (_name, day, time, result) => {
  const { dates } = started('2015-11-05T18:00Z');
  dates.selectDay(at(day));
  expect(toldBy(() => dates.setSelectedTime(at(time)))).toBe('time');
  expect(dates.selectedTimeToTerminalZone()).toBe(at(result));
  expect(toldBy(() => dates.setSelectedTime(at(time) + 20_000))).toBe('');
});

test('the phone’s wall clock can be moved to the terminal', () => {
  const { dates } = started('2015-06-01T20:00Z');
  expect(dates.nowToTerminalZone()).toBe(at('2015-06-02T10:00Z'));
  expect(dates.selectedDayToTerminalZone()).toBe(at('2015-06-01T19:00Z'));
});

const rounded: [resolution: string | null, time: string, result: string][] = [
  [null, '10:07:29.999', '10:00:00.000'],
  ['15 Minute', '10:07:30.000', '10:15:00.000'],
  ['1 Minute', '10:07:59.999', '10:07:00.000'],
];
test.each(rounded)('with "%s", %s is entered as %s', (resolution, time, result) => {
  settings['time.resolution'] = resolution;
  const { dates } = started('2015-06-01T20:00Z');
  expect(dates.roundTime(at(`2015-06-01T${time}Z`))).toBe(at(`2015-06-01T${result}Z`));
});

test('a day is judged to its end, today to now or to what is recorded ahead', () => {
  // The last hour of a day of 25 hours
  const { clock, dates } = started('2015-11-02T05:30Z');
  const now = clock.now();
  const today = dates.dayStartDaysAgo(0);
  const ahead = new DutyStatusLogEvent({ time: now + 5 * minuteMs });
  expect(now - today).toBe(dayMs + hourMs / 2);
  expect(dates.validationEndInTerminalZone(today, [])).toBe(now);
  expect(dates.validationEndInTerminalZone(today, [ahead])).toBe(ahead.time);
  expect(dates.validationEndInTerminalZone(dates.dayStartDaysAgo(1), [ahead])).toBe(today - 1);
});
