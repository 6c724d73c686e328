import { expect, test } from 'vitest';
import { reportUuid } from '../../hos/reports.ts';
import { DriverVehicle, DutyStatusLogEvent, DutyStatusNotification } from '../../records/index.ts';
import { at, event, TestPhone } from '../../services/testing/phone.ts';
import type { AppServices } from '../AppServices.ts';
import { latestReading, stateAt } from './hereAndNow.ts';

/**
 * What is proposed at 12:10. "DR 8:00 1000" is a change of status with its reading, "DR 8:00 1000r" one that an engine device
 * has reported, "T2 11:00" takes another truck.
 */
function proposed(log: string, instant?: string, unit = 'MILE') {
  const { cache, clock } = new TestPhone();
  clock.advance(at('20 12:10') - clock.now());
  for (const [, what, time, odometer, isReported] of log.matchAll(/(\w+) (\d+:\d+) ?(\d+)?(r?)/g)) {
    const instant = at(`20 ${time?.padStart(5, '0')}`);
    if (what?.startsWith('T')) {
      cache.add(new DriverVehicle({ vehicleUuid: what, vehicleType: 'SemiTruck', pickupTime: instant }));
    } else {
      const status = ({ DR: 'Driving', OF: 'OffDuty', ON: 'OnDutyNotDriving' } as const)[what as 'DR'];
      const reading = odometer ? Number(odometer) : null;
      const change = event(DutyStatusLogEvent, {
        time: instant,
        status,
        odometer: reading,
        odometerUnits: 'MILE',
      });
      if (isReported) change.uuid = reportUuid(new DutyStatusNotification({ id: 1, time: instant }), 'Ann');
      cache.add(change);
    }
  }
  const settings = { distanceUnit: () => unit };
  const app = { cache, clock, settings } as unknown as AppServices;
  return latestReading(app, instant === undefined ? undefined : at(`20 ${instant}`)).odometer;
}

test.each<[name: string, log: string, reading: number | null, at?: string]>([
  ['is the latest', 'T1 5:00, DR 8:00 1000, ON 10:00 1120', 1120],
  ['is that of a change that was rounded up', 'DR 8:00 1000, ON 12:15 1250', 1250],
  [
    'is that of the engine device, not the old one of a tap after it',
    'DR 8:00 1000r, ON 10:00 1120r, OF 10:01 1000',
    1120,
  ],
  [
    'is that of the dashboard, which has another one than the device',
    'DR 8:00 1150r, ON 10:00 1270r, OF 10:01 1120',
    1120,
  ],
  [
    'is that of a truck to which the driver has come back',
    'T1 5:00, OF 6:00 1000, T2 6:05, DR 7:00 5000r, ON 9:00 5120r, T1 10:00, ON 10:05 1000',
    1000,
  ],
  [
    'is none in a truck that was taken right after such a tap',
    'T1 5:00, DR 8:00 1000r, ON 10:00 1120r, ON 12:00 1000, T2 12:05',
    null,
  ],
  [
    'is that of a stop that was entered or corrected late, not the older one that was left after it',
    'DR 8:00 1000, ON 10:00 1120, OF 10:30 1000',
    1120,
  ],
  ['is the one that was put right after a mistake', 'DR 8:00 1000, ON 10:00 9120, OF 10:30 1000', 1000],
  ['is none from later on', 'DR 8:00 1000, ON 14:00 1250', 1000],
  ['is that before a change without one', 'DR 8:00 1000, ON 10:00', 1000],
  ['is that of its time for a record of the past', 'DR 8:00 1000, ON 9:05 1060', 1000, '09:00'],
  ['is none in another truck', 'T1 5:00, ON 10:00 1120, T2 11:00', null],
  [
    'is that of a truck in which the driver drove off',
    'T1 5:00, ON 10:00 1120, T2 12:04, DR 12:00 72830',
    72_830,
  ],
  ['is not that of the truck which he left', 'T1 5:00, DR 8:00 1000, T2 12:09, ON 12:15 1250', null],
  [
    'is that of a truck that was taken right before work',
    'OF 10:00 1120, T1 5:00, T2 11:58, ON 12:00 72830',
    72_830,
  ],
  [
    'is that of a truck that was taken right after',
    'OF 10:00 1120, T1 5:00, ON 11:30 72830, T2 11:34',
    72_830,
  ],
  ['is not what was left as it stood there', 'OF 10:00 1120, T1 5:00, T2 11:58, ON 12:00 1120', null],
  ['is the same if it was typed there', 'OF 10:00 1120, T1 5:00, T2 11:45, ON 12:00 1120', 1120],
  ['is that of the truck which he had by then', 'T1 5:00, DR 8:00 1000, T2 11:00', 1000, '09:00'],
])('the odometer that is proposed %s', (_name, log, reading, at) => expect(proposed(log, at)).toBe(reading));

test('an odometer that is converted has no more digits than it shows', () =>
  expect(proposed('ON 10:00 1000', undefined, 'KM')).toBe(1609));

test('what is entered afterwards happened in the state where the driver was by then', () => {
  const { cache, clock } = new TestPhone();
  cache.add(event(DutyStatusLogEvent, { time: clock.now() - 60 * 60_000, state: 'NM' }));
  const app = { cache, clock, location: { currentAddress: { state: 'Arizona' } } } as unknown as AppServices;
  const states = [0, 30, 90].map((minutesAgo) => stateAt(app, clock.now() - minutesAgo * 60_000));
  expect(states).toEqual(['AZ', 'NM', null]);
});
