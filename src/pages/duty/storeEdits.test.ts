import { expect, test, vi } from 'vitest';
import { DayEdits } from '../../graph/DayEdits.ts';
import { type DutyEvent, inTimeOrder } from '../../hos/duty.ts';
import { DutyStatusLogEvent, shortStatus } from '../../records/index.ts';
import { at, event, TestPhone, zone } from '../../services/testing/phone.ts';
import { formatInZone } from '../../time/formats.ts';
import { findDuplicate, findIncomplete, forgetStored, storeEdits } from './storeEdits.ts';

const complete = { city: 'Joliet', state: 'IL', odometer: 100, odometerUnits: 'KM' };

function editsOf({ cache }: TestPhone): DayEdits {
  const events = inTimeOrder(cache.dutyStatusEvents()).map((one) => one.copy() as DutyEvent);
  const day = { start: at('20 00:00'), zone, end: at('20 12:00'), statusAtStart: 'OffDuty', events } as const;
  return new DayEdits(day, () => null, 1);
}

/** May 20 with a change at 6, 8 and 10 o'clock, opened in the graph editor. */
function openDay() {
  const phone = new TestPhone();
  for (const [time, status] of [
    ['20 06:00', 'OnDutyNotDriving'],
    ['20 08:00', 'Driving'],
    ['20 10:00', 'OffDuty'],
  ] as const) {
    phone.cache.add(event(DutyStatusLogEvent, { ...complete, time: at(time), status }));
  }
  const edits = editsOf(phone);
  const app = { ...phone, cache: phone.cache, settings: { distanceUnit: () => 'MILE' as const } };
  const stored = () =>
    inTimeOrder(phone.cache.dutyStatusEvents())
      .map(({ status, time }) => `${shortStatus(status)} ${formatInZone('HH:mm:ss', time, zone)}`)
      .join(', ');
  const edit = (index: number, change: (selected: DutyEvent) => void) => {
    edits.selectEvent(edits.editedEvents[index] ?? null);
    change(edits.selected as DutyEvent);
    if (edits.selected) edits.markChanged(edits.selected);
  };
  return { phone, edits, edit, stored, store: (which = edits) => storeEdits(app, which) };
}

test('nothing is stored before "Done", and then every edit once', () => {
  const { phone, edits, edit, stored, store } = openDay();
  edit(0, () => edits.dragTime(5.5));
  edit(1, () => edits.dragStatus('SleeperBerth'));
  edits.deleteSelected();
  edits.addEventAt(9, 'OnDutyNotDriving');
  edits.deleteSelected();
  edits.addEventAt(9.25, 'Driving');
  expect(stored()).toBe('ON 06:00:00, DR 08:00:00, OF 10:00:00');

  store();
  const result = 'ON 05:30:00, DR 09:15:00, OF 10:00:00';
  expect(stored()).toBe(result);
  expect(phone.restart().cache.dutyStatusEvents()).toHaveLength(3);
  const changes = [
    vi.spyOn(phone.cache, 'add'),
    vi.spyOn(phone.cache, 'update'),
    vi.spyOn(phone.cache, 'remove'),
  ];
  store();
  expect(stored()).toBe(result);
  for (const change of changes) expect(change).not.toHaveBeenCalled();
});

test('a change that lacks something waits, and the others are stored', () => {
  const { edits, edit, stored, store } = openDay();
  edit(0, (selected) => {
    selected.city = ' ';
    edits.dragTime(5);
  });
  edit(2, () => edits.dragTime(11));
  expect(findIncomplete(edits)).toBe(edits.editedEvents[0]);
  store();
  expect(stored()).toBe('ON 06:00:00, DR 08:00:00, OF 11:00:00');
  edit(0, (selected) => {
    selected.city = 'Joliet';
  });
  expect(findIncomplete(edits)).toBeNull();
  store();
  expect(stored()).toBe('ON 05:00:00, DR 08:00:00, OF 11:00:00');
});

test('a change that was deleted elsewhere meanwhile keeps no other from being stored', () => {
  const { phone, edits, edit, stored, store } = openDay();
  edit(0, () => edits.dragTime(5));
  edit(1, () => edits.dragTime(9));
  edit(2, () => edits.dragTime(11));
  const [, drive] = phone.cache.dutyStatusEvents();
  if (drive) phone.cache.remove(drive, 'server');
  phone.stores.live.remove(drive as DutyEvent);
  expect(store()).toBe(false);
  expect(stored()).toBe('ON 05:00:00, OF 11:00:00');
  expect([store(), findIncomplete(edits)]).toEqual([true, null]);
});

test('what is deleted is the same change, also if another one has its old id by now', () => {
  const { phone, edits, edit, stored, store } = openDay();
  edit(1, () => edits.deleteSelected());
  const drive = phone.cache.dutyStatusEvents()[1] as DutyEvent;
  phone.receiveWithIdOf(drive, event(DutyStatusLogEvent, { time: at('20 11:00'), status: 'SleeperBerth' }));
  store();
  expect(stored()).toBe('ON 06:00:00, OF 10:00:00, SB 11:00:00');
});

test('only what the driver touched can be a duplicate, and seconds make no difference', () => {
  const { edits, edit } = openDay();
  edit(1, (selected) => {
    selected.time = at('20 06:00') + 59_000;
  });
  expect(findDuplicate(edits)).toBe(edits.editedEvents[1]);
  edits.deleteSelected();
  expect(findDuplicate(edits)).toBeNull();
});

test('after a failure the next "Done" stores what is left, nothing twice', () => {
  const { phone, edits, edit, stored, store } = openDay();
  edit(0, () => edits.dragTime(5));
  edits.addEventAt(9, 'OnDutyNotDriving');
  edits.addEventAt(11, 'OnDutyNotDriving');
  const { add } = phone.cache;
  vi.spyOn(phone.cache, 'add')
    .mockImplementationOnce((record) => add.call(phone.cache, record))
    .mockImplementationOnce(() => {
      throw new Error('The storage is full.');
    });
  expect(store).toThrow('The storage is full.');
  store();
  expect(stored()).toBe('ON 05:00:00, DR 08:00:00, ON 09:00:00, OF 10:00:00, ON 11:00:00');
});

test('a typed odometer and one that was left alone keep their units', () => {
  const { phone, edits, edit, store } = openDay();
  edit(0, (selected) => {
    selected.comments = 'Inspected';
  });
  edit(1, (selected) => Object.assign(selected, { odometer: 70, odometerUnits: 'MILE' }));
  store();
  const units = inTimeOrder(phone.cache.dutyStatusEvents()).map(({ odometerUnits }) => odometerUnits);
  expect(units).toEqual(['KM', 'MILE', 'KM']);
  expect(edits.changedEvents.size).toBe(0);
});

test('corrections wait while the form of a change is open, on a log that goes on', () => {
  const { phone, edits, edit, stored, store } = openDay();
  const { cache } = phone;
  edits.addEventAt(7, 'SleeperBerth');
  Object.assign(edits.selected ?? {}, complete);
  edit(0, (selected) => Object.assign(selected, { comments: 'Fog' }));
  const inForm = edits.selected?.copy() as DutyEvent;
  const [last, , first] = cache.dutyStatusEvents().map((change) => change.copy());
  cache.update(phone.receive(Object.assign(first as DutyEvent, { odometer: 101 })), 'server');
  cache.update(phone.receive(Object.assign(last as DutyEvent, { time: at('20 11:00') })), 'server');

  const goOn = () => {
    forgetStored(edits, inForm);
    const again = editsOf(phone);
    again.goOnWith(edits);
    return again;
  };
  const shown = () =>
    goOn().editedEvents.map(({ comments, time }) => `${formatInZone('HH:mm', time, zone)} ${comments ?? ''}`);
  expect(shown()).toEqual(['06:00 Fog', '07:00 ', '08:00 ', '11:00 ']);
  cache.save(Object.assign(inForm, { comments: 'Thick fog', time: at('20 06:30') }));
  expect(shown()).toEqual(['06:30 Thick fog', '07:00 ', '08:00 ', '11:00 ']);
  store(goOn());
  expect(stored()).toBe('ON 06:30:00, SB 07:00:00, DR 08:00:00, OF 11:00:00');
  expect(cache.dutyStatusEvents().at(-1)).toMatchObject({ comments: 'Thick fog', odometer: 101 });
});
