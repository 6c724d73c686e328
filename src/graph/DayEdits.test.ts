import { describe, expect, test } from 'vitest';
import { inTimeOrder } from '../hos/duty.ts';
import { distanceDriven } from '../hos/odometers.ts';
import { speedViolations } from '../hos/recordChecks.ts';
import { changes } from '../hos/testing/logDays.ts';
import { type DutyStatus, shortStatus } from '../records/index.ts';
import { formatInZone } from '../time/formats.ts';
import { endOfDayInZone, hourMs, minuteMs, startOfDayInZone } from '../time/zones.ts';
import { DayEdits } from './DayEdits.ts';

const zone = 'America/Chicago';
const autumnDay = Date.UTC(2026, 9, 12, 18);
const springForward = Date.UTC(2026, 2, 8, 18);
const fallBack = Date.UTC(2026, 10, 1, 18);

/** The day as "OF 5:30 DR 2:00", its status changes in places called A, B, C … */
function edit(text: string, resolution: 1 | 15 = 1, instant = autumnDay, latest = Number.POSITIVE_INFINITY) {
  const start = startOfDayInZone(instant, zone);
  const events = inTimeOrder(changes(text, start, zone));
  events.forEach((event, index) => {
    event.city = String.fromCharCode(65 + index);
  });
  const day = { start, zone, end: endOfDayInZone(start, zone), statusAtStart: 'OffDuty', events } as const;
  return new DayEdits(
    day,
    () => ({ city: 'here', state: 'NM' }),
    resolution,
    () => latest,
  );
}

const hours = (time: string) => {
  const [hour = 0, minute = 0] = time.split(':').map(Number);
  return hour + minute / 60;
};
const shown = (edits: DayEdits) =>
  edits.editedEvents
    .map(({ time, status }) => `${shortStatus(status)} ${formatInZone('HH:mm:ss', time, zone)}`)
    .join(' ')
    .replaceAll(':00 ', ' ')
    .replace(/:00$/, '');

describe('dragging a change in time', () => {
  const cases: [name: string, day: string, which: number, to: string, result: string, resolution?: 1 | 15][] =
    [
      ['to any minute', 'OF 5:00 ON 19:00', 1, '7:23', 'OF 00:00 ON 07:23'],
      ['to the quarter hour before', 'OF 5:00 ON 19:00', 1, '10:52', 'OF 00:00 ON 10:45', 15],
      ['to the quarter hour after', 'OF 5:00 ON 19:00', 1, '10:53', 'OF 00:00 ON 11:00', 15],
      ['the last one past the end of the day', 'OF 5:00 ON 19:00', 1, '24:10', 'OF 00:00 ON 23:59:59'],
      ['the first one past its start', 'OF 5:00 ON 19:00', 0, '-1:00', 'OF 00:00 ON 05:00'],
      ['past a neighbour', 'OF 5:00 ON 2:00 DR 9:00', 1, '7:30', 'OF 00:00 ON 05:00 DR 07:00'],
      ['onto a neighbour', 'OF 5:00 ON 2:00 DR 9:00', 1, '7:00', 'OF 00:00 ON 06:59 DR 07:00'],
      [
        'near one that rounding would reach',
        'OF 5:00 ON 2:05 DR 9:00',
        2,
        '5:03',
        'OF 00:00 ON 05:00 DR 05:01',
        15,
      ],
      [
        'between neighbours two minutes apart',
        'OF 5:00 ON 0:01 DR 0:01 OF 9:00',
        2,
        '5:02',
        'OF 00:00 ON 05:00 DR 05:01 OF 05:02',
      ],
      [
        'between neighbours a minute apart',
        'OF 5:00 ON 0:00 ON 0:01 OF 9:00',
        2,
        '5:01',
        'OF 00:00 ON 05:00 ON 05:00 OF 05:01',
      ],
    ];
  test.each(cases)('%s', (_name, day, which, to, result, resolution) => {
    const edits = edit(day, resolution);
    edits.selectEvent(edits.editedEvents[which] ?? null);
    edits.dragTime(hours(to));
    expect(shown(edits)).toBe(result);
  });

  test('into the hour that the clocks skip does not pass the change after it', () => {
    const edits = edit('OF 1:00 ON 1:10 DR 9:00', 1, springForward);
    edits.selectEvent(edits.editedEvents[1] ?? null);
    edits.dragTime(2.5);
    expect(shown(edits)).toBe('OF 00:00 ON 01:00 DR 03:10');
  });

  test('within an hour that comes twice it stays in the same one', () => {
    const edits = edit('OF 0:30 DR 1:50 ON 3:00', 1, fallBack);
    edits.selectEvent(edits.editedEvents[2] ?? null);
    edits.dragTime(hours('1:25'));
    expect(edits.selected?.time).toBe(edits.day.start + 145 * minuteMs);
  });
});

describe('a tap', () => {
  const cases: [name: string, day: string, at: string, status: DutyStatus, place: string | null][] = [
    ['a drive takes the place of the stop after it', 'ON 6:00 OF 6:00', '5:00', 'Driving', 'B'],
    ['a stop takes that of the stop before', 'ON 6:00 OF 6:00', '5:00', 'OffDuty', 'A'],
    ['or after, if it was a drive', 'DR 6:00 OF 6:00', '5:00', 'OffDuty', 'B'],
    ['without neighbours it lies where the driver is', '', '5:00', 'OffDuty', 'here'],
    ['a minute has one change', 'ON 6:00 OF 6:00', '6:00', 'Driving', null],
  ];
  test.each(cases)('%s', (_name, day, at, status, place) => {
    const edits = edit(day);
    edits.addEventAt(hours(at), status);
    expect(edits.selected?.city ?? null).toBe(place);
    expect([...edits.addedEvents]).toEqual(edits.selected ? [edits.selected] : []);
  });
});

test('a change in another truck has no odometer of the one before', () => {
  const start = startOfDayInZone(autumnDay, zone);
  const events = inTimeOrder(changes('OF 7:00 ON 12:00', start, zone));
  for (const event of events) event.odometer = 1000;
  const day = { start, zone, end: endOfDayInZone(start, zone), statusAtStart: 'OffDuty', events } as const;
  const edits = new DayEdits(day, () => null, 15, undefined, [start + hours('8:02') * hourMs]);
  const added = ['7:45', '8:00', '8:15'].map((at) => {
    edits.addEventAt(hours(at), 'Driving');
    const odometer = edits.selected?.odometer;
    edits.deleteSelected();
    return odometer;
  });
  expect(added).toEqual([1000, null, null]);
});

test('a break that was forgotten leaves the miles on both sides of it', () => {
  const start = startOfDayInZone(autumnDay, zone);
  const log = inTimeOrder(changes('DR 8:00 OF 16:00', start - 4 * hourMs, zone));
  for (const [index, event] of log.entries()) event.odometer = 1000 + 480 * index;
  const [evening, ...events] = log;
  const day = { start, zone, end: endOfDayInZone(start, zone), statusAtStart: 'Driving', events } as const;
  const edits = new DayEdits(day, () => null, 15, undefined, [], evening && [evening]);
  edits.addEventAt(1, 'OffDuty');
  edits.addEventAt(1.5, 'Driving');
  const all = [...log, ...edits.addedEvents];
  expect(distanceDriven(start, day.end, all, 'MILE')).toBeCloseTo((480 * 3.5) / 7.5);
  expect(speedViolations(all, 75, false)).toEqual([]);
});

test('nothing is moved or added ahead of time, but what lies there already can come forward', () => {
  const noon = startOfDayInZone(autumnDay, zone) + 12 * hourMs;
  const edits = edit('OF 9:00 DR 9:00 ON 0:00', 15, autumnDay, noon);
  edits.addEventAt(12.25, 'OffDuty');
  edits.selectEvent(edits.editedEvents[2] ?? null);
  edits.dragTime(12.25);
  expect(shown(edits)).toBe('OF 00:00 DR 09:00 ON 18:00');
  edits.dragTime(12);
  edits.addEventAt(11.75, 'OffDuty');
  expect(shown(edits)).toBe('OF 00:00 DR 09:00 OF 11:45 ON 12:00');
});

test('deleting goes on with the change after, then with the one before, then with none', () => {
  const edits = edit('ON 6:00 DR 6:00 OF 6:00');
  const selections: (string | null)[] = [];
  edits.onSelection(() => selections.push(edits.selected?.city ?? null));
  edits.selectEvent(edits.editedEvents[1] ?? null);
  for (let count = 0; count < 4; count++) edits.deleteSelected();
  expect(selections).toEqual(['B', 'C', 'A', null]);
  expect(edits.removedEvents.size).toBe(3);
});

test('a change that was added and deleted again is not stored', () => {
  const edits = edit('ON 6:00');
  edits.addEventAt(3, 'Driving');
  edits.deleteSelected();
  expect(edits.addedEvents.size).toBe(0);
  expect(shown(edits)).toBe('ON 00:00');
});
