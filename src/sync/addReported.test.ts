import { expect, test } from 'vitest';
import { inTimeOrder } from '../hos/duty.ts';
import { changes } from '../hos/testing/logDays.ts';
import {
  type DutyStatus,
  DutyStatusLogEvent,
  DutyStatusNotification,
  shortStatus,
} from '../records/index.ts';
import { at, driverUuid, event, TestPhone, zone } from '../services/testing/phone.ts';
import { formatInZone } from '../time/formats.ts';
import { addReported } from './addReported.ts';
import { toLogEvent } from './notificationEvents.ts';

let id = 0;
/** A new notification each time, as a server sends it that has forgotten the first. */
function report(cache: TestPhone['cache'], status: DutyStatus, time: string): boolean | null {
  const noticed = new DutyStatusNotification({ id: ++id, time: at(`20 ${time}`), timezone: zone, status });
  const change = toLogEvent(noticed, driverUuid);
  return change && addReported(cache, change);
}

test.each<[name: string, taps: string, status: DutyStatus, time: string, log: string]>([
  ['"On Duty" comes before the drive', 'OF 2:15 ON 0:00', 'Driving', '08:08', 'OF 06:00 ON 08:07 DR 08:08'],
  ['also in its minute', 'OF 2:15 ON 0:00', 'Driving', '08:15', 'OF 06:00 ON 08:14 DR 08:15'],
  ['if that is free', 'ON 2:07 OF 0:08 ON 0:00', 'Driving', '08:08', 'ON 06:00 ON 08:06 OF 08:07 DR 08:08'],
  ['but not from further away', 'OF 2:19 ON 0:00', 'Driving', '08:08', 'OF 06:00 DR 08:08 ON 08:19'],
  ['a rest alone stays', 'DR 2:15 OF 0:00', 'Driving', '08:08', 'DR 06:00 DR 08:08 OF 08:15'],

  [
    'a rest comes after the stop',
    'DR 2:15 OF 0:00',
    'OnDutyNotDriving',
    '08:18',
    'DR 06:00 ON 08:18 OF 08:19',
  ],
  ['also one in its minute', 'DR 2:15 SB 0:00', 'OffDuty', '08:15', 'DR 06:00 OF 08:15 SB 08:16'],
  ['but not from further away', 'DR 2:15 OF 0:00', 'OnDutyNotDriving', '08:24', 'DR 06:00 OF 08:15 ON 08:24'],
  [
    'nor past the next change',
    'DR 2:15 OF 0:04 SB 0:00',
    'OnDutyNotDriving',
    '08:18',
    'DR 06:00 OF 08:15 ON 08:18 SB 08:19',
  ],
  ['work stays', 'DR 2:15 ON 0:00', 'OnDutyNotDriving', '08:18', 'DR 06:00 ON 08:15 ON 08:18'],
])('%s, whether it is reported once or twice: %s', (_name, taps, status, time, log) => {
  const { cache } = new TestPhone();
  for (const tap of inTimeOrder(changes(taps, at('20 06:00'), zone)))
    cache.add(event(DutyStatusLogEvent, { status: tap.status, time: tap.time }));
  for (const isStored of [true, false]) {
    expect(report(cache, status, time)).toBe(isStored);
    const stored = inTimeOrder(cache.dutyStatusEvents());
    expect(
      stored.map((one) => `${shortStatus(one.status)} ${formatInZone('HH:mm', one.time, zone)}`).join(' '),
    ).toBe(log);
  }
});

test('what was reported gives way to no other report', () => {
  const { cache } = new TestPhone();
  report(cache, 'OnDutyNotDriving', '08:06');
  report(cache, 'Driving', '08:02');
  expect(cache.dutyStatusEvents().map(({ status }) => status)).toEqual(['OnDutyNotDriving', 'Driving']);
});
