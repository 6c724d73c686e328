import { beforeEach, expect, test } from 'vitest';
import { DriverCodriver, DriverSetting, DriverVehicle, DutyStatusLogEvent } from '../../records/index.ts';
import { at, driverUuid, event, TestPhone } from '../../services/testing/phone.ts';
import { neighbours, odometerQuestion } from './neighbours.ts';

const less = /less than the odometer from your previous/;
const notDriving = /previous status was not driving/;

const cases: [name: string, time: string, odometer: number | null, question: RegExp | null, unit?: string][] =
  [
    ['a new last change is held against the latest one', '20 11:00', 90, less],
    ['on the way the odometer goes up', '20 11:00', 150, null],
    ['while standing it does not', '20 09:00', 150, notDriving],
    ['the same reading is fine', '20 09:00', 100, null],
    ['and one that an engine device has told in tenths, where nobody types them', '20 09:00', 101, null],
    ['so is none', '20 09:00', null, null],
    ['and a first change', '20 07:00', 5, null],
    ['and the same one in kilometres', '20 09:00', 161, null, 'KM'],
    ['what was left as it stood after a drive has nobody read', '20 13:00', 150, null],
    ['but the reading before it counts', '20 13:00', 90, less],
  ];
let phone: TestPhone;
let onDuty: DutyStatusLogEvent;
let driving: DutyStatusLogEvent;
let stop: DutyStatusLogEvent;
beforeEach(() => {
  phone = new TestPhone();
  const reading = { odometer: 100, odometerUnits: 'MILE' };
  onDuty = event(DutyStatusLogEvent, { time: at('20 08:00'), status: 'OnDutyNotDriving', ...reading });
  driving = event(DutyStatusLogEvent, { time: at('20 10:00'), status: 'Driving', ...reading });
  stop = event(DutyStatusLogEvent, { time: at('20 12:00'), status: 'OffDuty', ...reading });
  for (const change of [onDuty, driving, stop]) phone.cache.add(change);
});

test.each(cases)('%s', (_name, time, odometer, question, odometerUnits = 'MILE') => {
  const entered = event(DutyStatusLogEvent, { time: at(time), odometer, odometerUnits });
  const asked = odometerQuestion(phone.cache, entered, driverUuid);
  if (question === null) expect(asked).toBeNull();
  else expect(asked).toMatch(question);
});

test('a co-driver may have driven on while the driver rested, but never backwards', () => {
  const dateAssigned = at('20 08:30');
  for (const [one, other] of [
    [driverUuid, 'Ben'],
    ['Ben', driverUuid],
  ])
    phone.cache.add(new DriverCodriver({ driverUuid: one, codriverUuid: other, dateAssigned }));
  const read = (time: string, odometer: number) =>
    odometerQuestion(
      phone.cache,
      event(DutyStatusLogEvent, { time: at(time), odometer, odometerUnits: 'MILE' }),
      driverUuid,
    );
  expect(read('20 08:15', 150)).toMatch(notDriving);
  expect(read('20 09:00', 150)).toBeNull();
  expect(read('20 09:00', 50)).toMatch(less);
});

test('an engine device may still have to tell of the drive', () => {
  phone.cache.add(new DriverSetting({ key: 'automatic.logging', value: 'Automatic' }));
  const read = event(DutyStatusLogEvent, { time: at('20 09:00'), odometer: 150, odometerUnits: 'MILE' });
  expect(odometerQuestion(phone.cache, read, driverUuid)).toBeNull();
});

test('another truck has another odometer, also where the change is rounded to before it was taken', () => {
  for (const [vehicleUuid, time] of [
    ['101', '20 06:00'],
    ['102', '20 08:50'],
  ] as const)
    phone.cache.add(new DriverVehicle({ vehicleUuid, vehicleType: 'SemiTruck', pickupTime: at(time) }));
  const read = (time: string, odometer: number) =>
    odometerQuestion(
      phone.cache,
      event(DutyStatusLogEvent, { time: at(time), odometer, odometerUnits: 'MILE' }),
      driverUuid,
    );
  expect(read('20 08:30', 90)).toMatch(less);
  expect(read('20 08:45', 90)).toBeNull();
  expect(read('20 09:00', 72_830)).toBeNull();
});

test('a reading that is put right is not held against itself', () => {
  phone.cache.update(Object.assign(driving.copy(), { odometer: 1000 }));
  const corrected = Object.assign(driving.copy(), { time: at('20 10:30'), odometer: 100 });
  expect(odometerQuestion(phone.cache, corrected, driverUuid)).toBeNull();
});

test('a change that is moved is not its own neighbour', () => {
  const moved = Object.assign(driving.copy(), { time: at('20 10:30') });
  expect(neighbours(phone.cache, moved)).toEqual({ previous: onDuty, next: stop });
});
