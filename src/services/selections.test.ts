import { expect, test } from 'vitest';
import { DriverContact, DutyStatusLogEvent, FuelLogEvent, Manager } from '../records/index.ts';
import { SelectedContact, SelectedDutyStatusEvent, SelectedDutyStatusEvents } from './selections.ts';
import { at, event, TestPhone } from './testing/phone.ts';

test('the records of a selected status are those until the next one, or until the end of the day', () => {
  const { cache } = new TestPhone();
  const shown = new SelectedDutyStatusEvents();
  const selected = new SelectedDutyStatusEvent(shown, cache, { selectedDayEnd: () => at('20 23:59') });
  for (const time of ['20 08:00', '20 12:00']) cache.add(event(DutyStatusLogEvent, { time: at(time) }));
  for (const time of ['20 07:00', '20 08:00', '20 12:00', '20 23:59', '21 00:00']) {
    cache.add(event(FuelLogEvent, { time: at(time), comments: time }));
  }
  const [later, earlier] = cache.dutyStatusEvents() as [DutyStatusLogEvent, DutyStatusLogEvent];
  const records = (one: DutyStatusLogEvent) => {
    selected.setSelected(one.copy());
    return selected.recordsOfSelected()?.map(({ comments }) => comments);
  };
  expect(records(earlier)).toBeUndefined();
  shown.setEvents(cache.dutyStatusEvents());
  expect(records(earlier)).toEqual(['20 08:00']);
  expect(records(later)).toEqual(['20 23:59', '20 12:00']);
  expect(records(event(DutyStatusLogEvent))).toBeUndefined();
  // Its time has been changed, but not stored yet.
  expect(records(Object.assign(earlier.copy(), { time: at('20 07:00') }))).toEqual(['20 08:00', '20 07:00']);
});

test('the driver writes to whom he chose last', () => {
  const selected = new SelectedContact();
  selected.contact = new Manager({ uuid: 'manager' });
  expect(selected.uuid).toBe('manager');
  selected.contact = new DriverContact({ contactUuid: 'driver' });
  expect(selected.uuid).toBe('driver');
});
