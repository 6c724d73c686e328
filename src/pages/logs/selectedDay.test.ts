import { expect, test } from 'vitest';
import { storedSettings } from '../../hos/testing/logDays.ts';
import { DriverLog, DutyStatusLogEvent, FuelLogEvent } from '../../records/index.ts';
import { DateManager } from '../../services/hours/DateManager.ts';
import { HoursOfServiceManager } from '../../services/hours/HoursOfServiceManager.ts';
import { SelectedDutyStatusEvent, SelectedDutyStatusEvents } from '../../services/selections.ts';
import { at, event, TestPhone, zone } from '../../services/testing/phone.ts';
import type { AppServices } from '../../ui/AppServices.ts';
import { judgeLog } from './selectedDay.ts';

test('line, rows, totals and form agree on which of two changes at one instant is in force', () => {
  const { cache, clock, events, toCome } = new TestPhone();
  const settings = {
    ...storedSettings({ 'terminal.timezone': zone }),
    setSetting: () => true,
    isMetricUnits: () => false,
  };
  const dates = new DateManager({
    clock,
    events,
    settings,
    hos: { activeValidator: () => null },
    alert() {},
  });
  const hos = new HoursOfServiceManager({ clock, settings, dates, cache, toCome });
  for (const [time, status] of [
    ['20 06:00', 'OnDutyNotDriving'],
    ['20 06:00', 'Driving'],
    ['20 10:00', 'OffDuty'],
  ] as const) {
    cache.add(event(DutyStatusLogEvent, { time: at(time), status }));
  }
  cache.add(event(FuelLogEvent, { time: at('20 08:00') }));
  const selectedDutyStatusEvents = new SelectedDutyStatusEvents();
  const app = { cache, dates, hos, selectedDutyStatusEvents } as unknown as AppServices;

  const { day, periods, summary } = judgeLog(app, new DriverLog({ time: at('20 00:00'), timezone: zone }));
  const inForce = day.events[1]?.status;
  expect(periods[1]?.status).toBe(inForce);
  expect(summary?.drivingHours(day.start)).toBe(inForce === 'Driving' ? 4 : 0);

  const selected = new SelectedDutyStatusEvent(selectedDutyStatusEvents, cache, dates);
  const recordsOnForms = periods.map(({ dutyStatusLogEvent }) => {
    selected.setSelected(dutyStatusLogEvent);
    return selected.recordsOfSelected()?.length;
  });
  expect(recordsOnForms).toEqual(periods.map(({ remarkEvents }) => remarkEvents?.length));
});
