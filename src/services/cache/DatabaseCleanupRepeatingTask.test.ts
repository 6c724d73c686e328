import { beforeEach, expect, test, vi } from 'vitest';
import {
  CargoManifest,
  DriverCargoManifest,
  DriverVehicle,
  DutyStatusLogEvent,
  DutyStatusNotification,
  FuelLogEvent,
  LogEvent,
  MessagePost,
  type RecordBase,
  Vehicle,
} from '../../records/index.ts';
import { unsentRecords } from '../../store/unsentRecords.ts';
import { dayMs } from '../../time/zones.ts';
import { driverUuid, event, TestPhone } from '../testing/phone.ts';
import { DatabaseCleanupRepeatingTask } from './DatabaseCleanupRepeatingTask.ts';

let phone: TestPhone;
let size: number;
let syncing: boolean;
let toasts: string[];
let daysShown: number | null;

function newTask(
  { cache, clock, dates, keys, stores, toCome }: TestPhone,
  storedSize = () => size,
): DatabaseCleanupRepeatingTask {
  return new DatabaseCleanupRepeatingTask({
    clock,
    stores,
    cache,
    keys,
    toCome,
    dates: {
      ...dates,
      setMaxDaysBack(days) {
        daysShown = days;
      },
    },
    sync: { isSyncInProgress: () => syncing },
    storedSize,
    cycleDays: () => 8,
    toastError: (message) => toasts.push(message),
  });
}

beforeEach(() => {
  phone = new TestPhone();
  [size, syncing, toasts, daysShown] = [0, false, [], null];
});

/** The first instant of the day so many days ago. */
const ago = (days: number) => phone.dates.dayStartDaysAgo(days);

const cases: [name: string, record: () => RecordBase, stays: boolean][] = [
  ['an event of the last day that is kept', () => event(FuelLogEvent, { time: ago(15) }), true],
  ['an event of the day before', () => event(FuelLogEvent, { time: ago(15) - 1 }), false],
  ['a vehicle never dropped off', () => new DriverVehicle({ pickupTime: ago(365) }), true],
  ['a vehicle dropped off long ago', () => new DriverVehicle({ dropoffTime: ago(16) }), false],
  ['a load due within half a year', () => new CargoManifest({ scheduledDeliveryTime: ago(179) }), true],
  ['a load due before', () => new CargoManifest({ scheduledDeliveryTime: ago(181) }), false],
  ['a load without schedule', () => new CargoManifest(), true],
];
for (const [name, record, stays] of cases) {
  test(`${name} ${stays ? 'stays' : 'goes'}, and the server is not told`, () => {
    const { live } = phone.stores;
    const held = phone.receive(record());
    newTask(phone).execute();
    expect(live.heldFor(held) !== null).toBe(stays);
    expect(phone.cache.hasUnsentChanges()).toBe(false);
  });
}

test('a delivered load without a schedule goes with the link that names it', () => {
  const { daos } = phone;
  const kept = () => {
    newTask(phone).execute();
    return [daos.CargoManifest, daos.DriverCargoManifest].map((dao) => dao.findAll().length);
  };
  const load = phone.receive(new CargoManifest({ uuid: 'eggs', status: 'Delivered', delivered: true }));
  const haul = (deliveryTime: number) =>
    phone.receive(new DriverCargoManifest({ cargoManifestUuid: 'eggs', pickupTime: ago(20), deliveryTime }));
  haul(ago(16));
  haul(ago(15));
  expect(kept()).toEqual([1, 1]);
  phone.clock.advance(24 * 3_600_000);
  // The carrier has it hauled once more.
  phone.receive(Object.assign(load.copy(), { status: 'Assigned' }));
  expect(kept()).toEqual([1, 0]);
  haul(ago(16));
  phone.receive(Object.assign(load.copy(), { status: 'Delivered' }));
  expect(kept()).toEqual([0, 0]);
  expect(phone.cache.hasUnsentChanges()).toBe(false);
});

test('what the server lacks stays, however old: new, changed and deleted records, and waiting messages', () => {
  const { daos, stores } = phone;
  const time = ago(100);
  const [changed, deleted] = [
    phone.receive(event(FuelLogEvent, { time })),
    phone.receive(event(FuelLogEvent, { time })),
  ];
  stores.live.merge(Object.assign(changed.copy(), { comments: 'changed' }));
  stores.live.remove(deleted);
  daos.LogEvent.persist(event(FuelLogEvent, { time }));
  for (const pending of [true, false]) daos.MessagePost.persist(new MessagePost({ time, pending }));
  daos.Notification.persist(new DutyStatusNotification({ time }));
  newTask(phone).execute();
  expect(unsentRecords(stores, LogEvent)).toHaveLength(3);
  expect(daos.MessagePost.findAll()).toMatchObject([{ pending: true }]);
  expect(daos.Notification.findAll()).toEqual([]);
});

test('an app that ends during the clean-up leaves nothing that the server would hear of', () => {
  for (let changes = 0; changes < 6; changes++) {
    phone = new TestPhone();
    for (let count = 0; count < 3; count++) phone.receive(event(FuelLogEvent, { time: ago(20) }));
    phone.storage.changesLeft = changes;
    newTask(phone).execute();
    expect(unsentRecords(phone.restart().stores, LogEvent)).toEqual([]);
  }
});

test('the driver sees no day whose night before is gone', () => {
  for (const time of [ago(14) - 3_600_000, ago(15) - 3_600_000]) {
    phone.receive(event(DutyStatusLogEvent, { time, status: 'SleeperBerth' }));
  }
  newTask(phone).execute();
  expect(phone.cache.dutyStatusValueAt(ago(daysShown ?? 0))).toBe('SleeperBerth');
});

test('a full phone lets vehicles go before a day of the log, but none that the driver has had', () => {
  const vehicle = (uuid: string) => phone.receive(new Vehicle({ uuid, accountId: 'carrier' }));
  for (const uuid of ['1', '2', '3']) vehicle(uuid);
  phone.receive(new DriverVehicle({ vehicleUuid: '2', driverUuid, pickupTime: ago(1) }));
  phone.receive(event(FuelLogEvent, { time: ago(14) }));
  phone.cache.loadAll();
  const vehicles = () => phone.cache.list(Vehicle).map(({ uuid }) => uuid);
  newTask(phone).execute();
  expect(vehicles()).toHaveLength(3);
  const task = newTask(phone, () => (phone.daos.Vehicle.findAll().length > 1 ? 5_000_000 : 0));
  task.execute();
  expect([vehicles(), phone.cache.list(LogEvent).length]).toEqual([['2'], 1]);
  expect(phone.cache.hasUnsentChanges()).toBe(false);
});

test('a full phone keeps fewer days, but always those of the cycle', () => {
  const times = [14, 12, 9, 8].map(ago);
  for (const time of times) phone.receive(event(FuelLogEvent, { time }));
  phone.cache.loadAll();
  const task = newTask(phone);
  const stored = () => phone.daos.LogEvent.findAll().length;
  size = 5_000_000;
  task.execute();
  expect([phone.cache.minDays, daysShown, stored(), phone.cache.list(LogEvent).length]).toEqual([9, 8, 2, 2]);
  expect(toasts).toEqual(['Phone storage is almost full!']);
});

test('the log stays while the clock is weeks ahead, also when the driver goes on with it', () => {
  const work = (time: number) => {
    phone.receive(event(DutyStatusLogEvent, { time }));
    phone.receive(event(FuelLogEvent, { time }));
  };
  const daysLeft = () => {
    newTask(phone).execute();
    return new Set(phone.daos.LogEvent.findAll().map(({ time }) => time)).size;
  };
  for (const days of [1, 2, 5, 14]) work(ago(days));
  phone.clock.advance(30 * dayMs);
  expect(daysLeft()).toBe(4);
  work(phone.clock.now());
  expect(daysLeft()).toBe(5);
  phone.clock.advance(-30 * dayMs);
  daysLeft();
  expect(phone.cache.dutyStatusEvents()).toHaveLength(4);
  // Who drives once a week has fifteen weeks in the phone.
  for (let week = 0; week < 20; week++) {
    phone.clock.advance(7 * dayMs);
    work(phone.clock.now());
  }
  expect(daysLeft()).toBe(15);
});

test('it runs once a day, but not during a synchronisation, nor before the settings have come', () => {
  const task = newTask(phone);
  expect(task.needsExecuted()).toBe(true);
  syncing = true;
  expect(task.needsExecuted()).toBe(false);
  syncing = false;
  phone.toCome.begin(false);
  expect(task.needsExecuted()).toBe(false);
  phone.toCome.hasCome('settings');
  expect(task.needsExecuted()).toBe(true);
  task.execute();
  phone.clock.advance(24 * 3_600_000);
  expect(task.needsExecuted()).toBe(false);
  phone.clock.advance(1);
  expect(task.needsExecuted()).toBe(true);
});

test('a change that finds no room does not wait for the next day', () => {
  const task = newTask(phone);
  task.execute();
  vi.spyOn(phone.storage, 'setItem').mockImplementation(() => {
    throw new DOMException("Failed to execute 'setItem' on 'Storage'", 'QuotaExceededError');
  });
  expect(() => phone.cache.add(event(FuelLogEvent))).toThrow('The storage is full. Try again in a minute.');
  expect(task.needsExecuted()).toBe(true);
});
