import { expect, test, vi } from 'vitest';
import { changes, storedSettings } from '../../hos/testing/logDays.ts';
import { FakeClock } from '../../platform/testing/FakeClock.ts';
import { FuelLogEvent, isWithin, type LogEvent } from '../../records/index.ts';
import {
  dayMs,
  dayStartAfter,
  endOfDayInZone,
  hourMs,
  minuteMs,
  startOfDayInZone,
} from '../../time/zones.ts';
import { HoursOfServiceManager } from './HoursOfServiceManager.ts';

const zone = 'America/New_York';
const day = startOfDayInZone(Date.UTC(2015, 5, 17, 12), zone);
const log = changes('OF 8:00 DR 9:00 OF 7:00 OF 8:00 DR 9:00 OF 7:00', day - dayMs, 'America/Los_Angeles');

let isLogToCome = false;

function manager(
  stored: Record<string, string> = {},
  records: LogEvent[] = [],
  changesOfDuty = log,
  now = day + 5 * dayMs,
) {
  const changesBetween = (start: number, end: number) => changesOfDuty.filter(isWithin(start, end)).reverse();
  return new HoursOfServiceManager({
    clock: new FakeClock(now),
    settings: { ...storedSettings(stored), isMetricUnits: () => false },
    dates: { getTerminalTimeZone: () => zone },
    toCome: { has: () => isLogToCome },
    cache: {
      minDays: 15,
      handovers: () => [],
      nonDutyEventsInRange: (start, end) => records.filter(isWithin(start, end)),
      dutyStatusEventsBetween: changesBetween,
      statusesBetween: changesBetween,
    },
  });
}

test('a day’s violations and records are those of the terminal’s day', () => {
  const fuelAt = (hours: number) => new FuelLogEvent({ time: day + hours * hourMs });
  const hos = manager({}, [fuelAt(-1), fuelAt(1), fuelAt(25)]);
  const found = hos.violationsOfDay(day + hourMs, endOfDayInZone(day, zone));
  expect(found.map((one) => [one.short_message, ((one.violation_start_time ?? 0) - day) / hourMs])).toEqual([
    ['8', 16],
    ['R', 1],
  ]);
  expect(hos.eventsOfDay(day + hourMs, log)).toEqual(log.slice(3));
});

test('a record before midnight may belong to the status that was rounded up to it', () => {
  const night = changes('OF 24:00 ON 1:00', day, zone);
  const found = (minutesBefore: number) => {
    const record = new FuelLogEvent({ time: dayStartAfter(day, 1, zone) - minutesBefore * minuteMs });
    return manager({}, [record], night).violationsOfDay(day, endOfDayInZone(day, zone)).length;
  };
  expect([found(7), found(8)]).toEqual([0, 1]);
});

test('a drive until midnight breaks the rules of its own day only', () => {
  const hos = manager();
  const drive = changes('OF 12:00 DR 12:00 OF 24:00', day - dayMs, zone);
  const violations = (from: number) => {
    const result = hos.validate(day, zone, drive, 'Driving');
    return result && hos.violationsInRange(result, from, endOfDayInZone(from, zone)).length;
  };
  expect(violations(day - dayMs)).toBe(2);
  expect(violations(day)).toBe(0);
});

test('a drive that is recorded for the next quarter of an hour breaks no rule before', () => {
  const hos = manager();
  const drive = changes('OF 10:00 DR 7:00 OF 0:30 DR 4:00 OF 0:30 DR 2:00', day, zone);
  const result = hos.validate(day, zone, drive, 'OffDuty');
  const violationsUntil = (minutes: number) =>
    result && hos.violationsInRange(result, day, day + 22 * hourMs + minutes * minuteMs).length;
  expect([violationsUntil(0), violationsUntil(1)]).toEqual([0, 1]);
});

test('nobody has driven too fast once the next odometer tells that the last one of the day was mistyped', () => {
  const drives = changes('OF 8:00 DR 2:00 OF 22:00 DR 2:00 OF 1:00', day, zone);
  for (const [index, odometer] of [null, 1000, 9120, 1120, 1240].entries())
    Object.assign(drives[index] ?? {}, { odometer });
  const foundOn = (now: number) => manager({}, [], drives, now).violationsOfDay(day, day + dayMs).length;
  expect([foundOn(day + 12 * hourMs), foundOn(day + 2 * dayMs)]).toEqual([1, 0]);
});

test('a day is judged by the two weeks before it', () => {
  const weeks = `${'OF 8:00 ON 9:30 OF 6:30 '.repeat(13)}OF 8:00 DR 1:00 OF 15:00`;
  const worked = changes(weeks, dayStartAfter(day, -13, zone), zone);
  const hos = manager({ 'government.regulations': 'Canada 2007' }, [], worked, day + 9 * hourMs);
  const found = hos.violationsOfDay(day, day + dayMs);
  // 70 hours without a day off, and 120 in fourteen days
  expect(found.map(({ short_message }) => short_message)).toEqual(['24', '120']);
  expect(hos.timeLeft()?.onDutyLeft).toBe(0);
});

test('who came back from some days off fourteen days ago owes no other one yet', () => {
  const rules = { 'government.regulations': 'Canada 2007', CanadaHoursOfService: '70 Hrs / 7 Days' };
  const violationsAfter = (workDays: number) => {
    const log = `OF 72:00 ${'DR 8:00 OF 16:00 '.repeat(workDays)}DR 8:00 OF 16:00`;
    const worked = changes(log, dayStartAfter(day, -workDays - 3, zone), zone);
    return manager(rules, [], worked).violationsOfDay(day, day + dayMs).length;
  };
  expect([violationsAfter(14), violationsAfter(15)]).toEqual([0, 1]);
});

test('a night counts up to the change that was rounded up to midnight', () => {
  const night = changes('OF 3:00 DR 11:00 OF 10:00 ON 0:15', day - dayMs, zone);
  expect(manager({}, [], night, day - 7 * minuteMs).timeLeft()?.drivingLeft).toBe(11 * 60);
});

test('a change that is stored for later counts a quarter of an hour before its time', () => {
  const stored = changes('OF 6:00 DR 3:00 OF 11:00 DR 4:00', day, zone);
  const seenAt = (hours: number) => {
    const hos = manager({}, [], stored, day + hours * hourMs);
    return [hos.timeLeft()?.drivingLeft, hos.today().events.length, hos.today().end - day];
  };
  expect(seenAt(12)).toEqual([8 * 60, 3, 12 * hourMs]);
  expect(seenAt(19.75)).toEqual([11 * 60, 4, 20 * hourMs]);
});

test('a limit that is switched off brings no reminder, and no more hours either', () => {
  const bus = { RestartOption: '395.5 - Passenger Carrying Vehicle', DrivingValidationEnabled: 'false' };
  const hoursUntil = (instant: number | null) => instant && (instant - day) / hourMs - 5 * 24;
  expect(hoursUntil(manager(bus).nextViolation())).toBe(15);
  expect(manager({ ...bus, OnDutyValidationEnabled: 'false' }).nextViolation()).toBeNull();
  expect(manager(bus).timeLeft()?.drivingLeft).toBe(10 * 60);
});

test('nothing is said of a log that is still to come', () => {
  const hos = manager();
  isLogToCome = true;
  expect([hos.validate(day, zone, log, 'OffDuty'), hos.timeLeft(), hos.nextViolation()]).toEqual([
    null,
    null,
    null,
  ]);
  expect([hos.statusAtDayStart(0, log), hos.statusAtDayStart(day, log)]).toEqual([null, 'OffDuty']);
  isLogToCome = false;
});

test('a day begins with the status before any change at midnight', () => {
  expect(manager().statusAtDayStart(log[1]?.time ?? 0, log)).toBe('OffDuty');
  expect(manager().statusAtDayStart((log[1]?.time ?? 0) + 1, log)).toBe('Driving');
  expect(manager().statusAtDayStart(0, log)).toBe('OffDuty');
});

test('without known rules there is no judgement, and the reason is told', () => {
  const told = vi.spyOn(console, 'error').mockImplementation(() => {});
  const hos = manager({ 'government.regulations': 'canada 2007' });
  expect(hos.activeValidator()).toBeNull();
  expect([hos.validate(day, zone, log, 'OffDuty'), hos.timeLeft(), hos.nextViolation()]).toEqual([
    null,
    null,
    null,
  ]);
  expect(hos.violationsOfDay(day, day + dayMs)).toEqual([]);
  expect(hos.timeLeft()).toBeNull();
  expect(told.mock.calls[0]?.[0]).toMatch(/^All or nothing, and we have nothing\.\. \[.+\]\.$/);
  told.mockRestore();
  expect(manager({ 'government.regulations': 'Canada 2007' }).activeValidator()?.cycleDays).toBe(14);
});
