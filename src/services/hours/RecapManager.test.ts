import { describe, expect, test } from 'vitest';
import type { DutyEvent } from '../../hos/duty.ts';
import { changes } from '../../hos/testing/logDays.ts';
import { FakeClock } from '../../platform/testing/FakeClock.ts';
import {
  DriverCargoManifest,
  DriverSetting,
  DriverVehicle,
  DutyStatusLogEvent,
  FuelLogEvent,
  isWithin,
  LogEvent,
} from '../../records/index.ts';
import { dayStartAfter, endOfDayInZone, hourMs, minuteMs } from '../../time/zones.ts';
import { type AppEventDetails, AppEvents } from '../events.ts';
import type { RepeatingTask } from '../TaskManager.ts';
import { HoursOfServiceManager } from './HoursOfServiceManager.ts';
import { RecapManager } from './RecapManager.ts';

const zone = 'America/Chicago';
const at = (text: string) => Temporal.Instant.from(text).epochMilliseconds;

/** A day at the home terminal, on which the driver's changes begin at midnight. */
const midnight = at('2015-06-01T05:00Z');

function phone(now: string, history: string, start = midnight) {
  const clock = new FakeClock(now);
  const events = new AppEvents();
  const recaps: AppEventDetails['RecapUpdateEvent'][] = [];
  events.on('RecapUpdateEvent', (recap) => recaps.push(recap));
  const tasks: RepeatingTask[] = [];
  /** What the phone will show, and what it shows. */
  const reminders = new Map<string, { time: number; text: string }>();
  const shown: string[] = [];
  const settings: Record<string, string> = {};
  const newestFirst = changes(history, start, zone).reverse();
  const records: LogEvent[] = [];
  const day = (days: number) => dayStartAfter(clock.now(), days, zone);
  const dates = {
    getTerminalTimeZone: () => zone,
    dayStartDaysAgo: (days: number) => day(-days),
    dayEndDaysAhead: (days: number) => endOfDayInZone(day(days), zone),
    validationEndInTerminalZone: () => clock.now(),
  };
  const changesBetween = (from: number, to: number) => newestFirst.filter(isWithin(from, to));
  const cache = {
    minDays: 15,
    latestDutyStatus: () => newestFirst[0] ?? null,
    dutyStatusEventsBetween: changesBetween,
    statusesBetween: changesBetween,
    handovers: () => [],
    nonDutyEventsInRange: (from: number, to: number) => records.filter(isWithin(from, to)),
  };
  const hos = new HoursOfServiceManager({
    clock,
    cache,
    dates,
    toCome: { has: () => false },
    settings: {
      getSetting: (key, fallback = null) => settings[key] ?? fallback,
      isMetricUnits: () => false,
    },
  });
  const recap = new RecapManager({
    clock,
    events,
    cache,
    dates,
    hos,
    tasks: { addTask: (task) => tasks.push(task) },
    notifications: {
      async withdraw(except = []) {
        for (const id of reminders.keys()) if (!except.includes(id)) reminders.delete(id);
      },
      async cancelAll() {
        reminders.clear();
        shown.length = 0;
      },
      async schedule(time, id, title, text) {
        if (shown.includes(id)) throw new Error('It would take away what is shown.');
        reminders.set(id, { time, text: `${title}. ${text}` });
      },
    },
  });
  recap.init();
  return {
    clock,
    events,
    recap,
    recaps,
    records,
    settings,
    task: tasks[0] as RepeatingTask,
    shown,
    reminders: () => [...reminders.values()].map(({ text }) => text),
    stop: () =>
      newestFirst.unshift(new DutyStatusLogEvent({ time: clock.now(), status: 'OffDuty' }) as DutyEvent),
    /** Lets the phone show what is due. */
    ring() {
      for (const [id, { time }] of reminders) if (time <= clock.now() && reminders.delete(id)) shown.push(id);
    },
    /** Answers in how many minutes the phone will ring. */
    recompute() {
      recap.scheduleRecompute();
      clock.advance(1000);
      return [...reminders.values()].map(({ time }) => (time - clock.now()) / minuteMs);
    },
  };
}

describe('the recap', () => {
  const setting = (key: string) => new DriverSetting({ key, value: 'x' });

  test('is made once, a second after the last of several changes', () => {
    const { clock, events, recaps } = phone('2015-06-01T17:00Z', 'OF 10:00 ON 2:00');
    for (let change = 0; change < 3; change++) {
      events.fire('CacheEntityAdded', { entity: new DutyStatusLogEvent() });
      clock.advance(300);
    }
    clock.advance(699);
    expect(recaps).toHaveLength(0);
    clock.advance(1);
    expect(recaps).toHaveLength(1);
  });

  const triggers: [name: string, counts: boolean, happen: (events: AppEvents) => void][] = [
    ['a deleted change', true, (e) => e.fire('CacheEntityDeleted', { entity: new DutyStatusLogEvent() })],
    ['loaded log events', true, (e) => e.fire('CacheLoaded', { entityType: LogEvent.type })],
    ['other rules', true, (e) => e.fire('CacheEntityUpdated', { entity: setting('RestartOption') })],
    ['other units', false, (e) => e.fire('CacheEntityUpdated', { entity: setting('units.of.measure') })],
    ['fueling', true, (e) => e.fire('CacheEntityAdded', { entity: new FuelLogEvent() })],
    ['a load', true, (e) => e.fire('CacheEntityUpdated', { entity: new DriverCargoManifest() })],
    ['a vehicle', false, (e) => e.fire('CacheEntityAdded', { entity: new DriverVehicle() })],
    ['loaded settings', false, (e) => e.fire('CacheLoaded', { entityType: DriverSetting.type })],
  ];
  test.each(triggers)('is made anew after %s: %s', (_name, counts, happen) => {
    const { clock, events, recaps } = phone('2015-06-01T17:00Z', 'OF 12:00');
    happen(events);
    clock.advance(1000);
    expect(recaps).toHaveLength(counts ? 1 : 0);
  });

  test('is repeated every five minutes and when the day changes at the terminal', () => {
    const { clock, task } = phone('2015-06-02T04:52Z', 'OF 12:00');
    const due: number[] = [];
    for (let minute = 1; minute <= 14; minute++) {
      clock.advance(minuteMs);
      if (task.needsExecuted()) due.push(minute);
    }
    expect(due).toEqual([5, 8, 13]);
  });

  test('tells today’s hours and violations without the notices of the rules', () => {
    const { recaps, recompute, records, settings } = phone('2015-06-01T23:00Z', 'OF 4:00 DR 12:00 OF 8:00');
    settings.RestartOption = '395.1(o) - Short haul driver';
    records.push(new FuelLogEvent({ time: midnight }));
    recompute();
    const [recap] = recaps;
    expect(recap?.dayStart).toBe(midnight);
    expect(recap?.dutyStatusEvents.map(({ status }) => status)).toEqual(['OffDuty', 'Driving', 'OffDuty']);
    expect(recap?.summary.drivingHours(midnight)).toBe(12);
    expect(recap?.violations.map(({ short_message }) => short_message)).toEqual(['8', '11', 'R']);
  });
});

describe('a driver at the wheel', () => {
  // Driving since 6:00 at the terminal, so that the eighth hour ends at 14:00
  const history = 'OF 6:00 DR 0:01';

  test('is warned before the next violation and when it begins', () => {
    const app = phone('2015-06-01T18:39:59Z', history);
    expect(app.recompute()).toEqual([5, 15, 20]);
    expect(app.reminders()).toEqual([
      'Required break in 15 mins. Your next required break is at 4:00 AM',
      'Violation in 5 minutes. Your next required break is at 4:00 AM',
      'Driving violation. You are required to take a break at 4:00 AM',
    ]);
  });

  test('keeps what the phone shows, and what it rings a moment late, until he stops', () => {
    const app = phone('2015-06-01T18:24:59Z', history);
    app.recompute();
    for (let minutes = 30; minutes >= 0; minutes -= 5) {
      app.clock.advance(5 * minuteMs - 1000);
      app.recompute();
      app.ring();
    }
    expect(app.shown).toHaveLength(4);
    // The eleventh hour at the wheel ends three hours after the eighth.
    expect(app.recompute().at(-1)).toBeCloseTo(180, 0);
    expect(app.shown).toHaveLength(4);
    app.stop();
    expect([app.recompute(), app.shown]).toEqual([[], []]);
  });

  test('is not warned of a record that lies ahead', () => {
    const app = phone('2015-06-01T12:59:59Z', history);
    app.records.push(new FuelLogEvent({ time: at('2015-06-01T14:00Z') }));
    expect(app.recompute()).toEqual([330, 345, 355, 360]);
  });

  const nights: [name: string, drivingSince: string][] = [
    ['tomorrow', '2015-06-02T01:00Z'],
    ['the day after one of 25 hours', '2015-11-02T02:00Z'],
  ];
  test.each(nights)('is warned in the evening of a violation that only %s brings', (_name, drivingSince) => {
    const start = at(drivingSince);
    const app = phone(
      new Date(start + 2 * hourMs - 1000).toISOString(),
      'OF 10:00 DR 0:01',
      start - 10 * hourMs,
    );
    expect(app.recompute().at(-1)).toBe(360);
  });

  test('is not told of hours left that only tomorrow’s shorter past would give back', () => {
    // At five in the evening the sixty hours of the week are used up. Tomorrow five of them no longer count.
    const week = `OF 6:00 ON 5:00 OF 13:00 ${'OF 6:00 ON 11:00 OF 7:00 '.repeat(5)}OF 17:00 DR 0:01`;
    const app = phone('2015-06-07T22:59:59Z', week);
    expect(app.recompute().at(-1)).toBe(420);
    expect(app.recaps[0]?.violations.at(-1)?.short_message).toBe('60');
  });

  test('is no longer warned after a stop, nor after signing out', () => {
    const app = phone('2015-06-01T12:59:59Z', history);
    expect(app.recompute()).toHaveLength(4);
    app.recap.scheduleRecompute();
    app.recap.clear();
    app.clock.advance(1000);
    expect(app.reminders()).toEqual([]);
    expect(app.recaps).toHaveLength(1);

    const resting = phone('2015-06-01T12:59:59Z', 'OF 6:00 DR 1:00 OF 0:01');
    expect(resting.recompute()).toEqual([]);
  });

  test('keeps the reminders while the day can’t be judged', () => {
    const app = phone('2015-06-01T12:59:59Z', history);
    app.recompute();
    app.settings['government.regulations'] = 'Atlantis 1999';
    expect(app.recompute()).toHaveLength(4);
    expect(app.recaps).toHaveLength(1);
  });
});
