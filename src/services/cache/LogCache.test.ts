import { beforeEach, expect, test } from 'vitest';
import { changes } from '../../hos/testing/logDays.ts';
import {
  CargoManifest,
  type CargoManifestStatus,
  DriverAuthorization,
  DriverCargoManifest,
  DriverCodriver,
  DriverLog,
  DriverTerminal,
  DriverTrip,
  DriverVehicle,
  type DutyStatus,
  DutyStatusLogEvent,
  DutyStatusNotification,
  FuelLogEvent,
  StateLineLogEvent,
  type StoredRecord,
  Vehicle,
  VehicleInspectionLogEvent,
} from '../../records/index.ts';
import { hourMs, minuteMs } from '../../time/zones.ts';
import { at, driverUuid, event, TestPhone, zone } from '../testing/phone.ts';

let phone: TestPhone;
let cache: TestPhone['cache'];

beforeEach(() => {
  phone = new TestPhone();
  cache = phone.cache;
  cache.loadAll();
});

const add = (...records: StoredRecord[]) => {
  for (const record of records) cache.add(record);
};
const status = (comments: string, time: string, name: DutyStatus = 'Driving') =>
  event(DutyStatusLogEvent, { comments, time: at(time), status: name });

test('the change of status that is in force at an instant, and the one before it', () => {
  // "b" and "c" were recorded at the same time; the one added later comes last.
  add(status('d', '20 09:00'), status('a', '20 06:00'), status('b', '20 08:00'), status('c', '20 08:00'));
  add(event(FuelLogEvent, { time: at('20 08:30') }));
  const times = ['05:59', '06:00', '07:59', '08:00', '09:00', '09:01'].map((time) => at(`20 ${time}`));
  const found = (find: (instant: number) => DutyStatusLogEvent | null) =>
    times.map((time) => find(time)?.comments ?? '-').join('');
  expect(found((time) => cache.dutyStatusAt(time))).toBe('-aabdd');
  expect(found((time) => cache.previousDutyStatus(time))).toBe('--aab-');
  add(status('for later', '20 12:16'));
  expect(cache.latestDutyStatus()?.comments).toBe('d');
  expect([cache.dutyStatusValueAt(at('20 05:00')), cache.dutyStatusValueAt(at('20 07:00'))]).toEqual([
    'OffDuty',
    'Driving',
  ]);
});

test('of two changes at one instant the same is in force on each phone, also when one was edited', () => {
  const changes = ['b', 'a'].map((uuid) => Object.assign(status(uuid, '20 08:00'), { uuid }));
  const inForce = (one: TestPhone) => one.cache.dutyStatusAt(at('20 09:00'))?.uuid;
  const phones = [changes, changes.toReversed()].map((arriving) => {
    const one = new TestPhone();
    for (const change of arriving) one.cache.add(change.copy());
    return one;
  });
  expect(phones.map(inForce)).toEqual(['a', 'a']);
  for (const { cache } of phones) {
    const edited = cache.dutyStatusAt(at('20 09:00'))?.copy();
    if (edited) cache.update(Object.assign(edited, { comments: 'Snow' }));
  }
  expect(phones.map(inForce)).toEqual(['a', 'a']);
});

test.each<[DutyStatus, DutyStatus]>([
  ['OnDutyNotDriving', 'SleeperBerth'],
  ['OnDutyNotDriving', 'Driving'],
  ['OffDuty', 'Driving'],
])('%s that one phone has noted comes before %s of that minute on another', (first, last) => {
  for (const uuids of ['ab', 'ba']) {
    const changes = [first, last].map((name, index) =>
      Object.assign(status('', '20 08:00', name), { uuid: uuids[index] }),
    );
    const { cache } = new TestPhone();
    for (const change of changes) cache.add(change);
    expect(cache.dutyStatusValueAt(at('20 09:00'))).toBe(last);
  }
});

test('the first time on duty of a day belongs to the day of the given zone', () => {
  add(...['19 23:30', '20 07:00', '20 09:00'].map((time) => status(time, time, 'OnDutyNotDriving')));
  expect(cache.firstOnDutyOfDay(at('20 12:00'), zone)?.comments).toBe('20 07:00');
  expect(cache.firstOnDutyOfDay(at('20 12:00'), 'America/New_York')?.comments).toBe('19 23:30');
  expect(cache.firstOnDutyOfDay(at('18 12:00'), zone)).toBeNull();
});

test.each([
  ['after the night, not after lunch', '19 22:00', 'OF 8:00 ON 0:30 DR 4:00 OF 1:00 ON 3:00', '20 06:00'],
  ['the same without a log of the night', '20 06:00', 'ON 0:30 DR 4:00 OF 1:00 ON 3:00', '20 06:00'],
  ['in the night, for a shift that goes on', '19 18:00', 'DR 8:30 ON 0:30 DR 3:00 OF 9:00', '20 02:30'],
  ['in the evening, for the next one', '19 18:00', 'DR 8:30 ON 0:30 DR 3:00 OF 9:00 ON 1:00', '20 15:00'],
  ['still to come, after the night', '19 18:00', 'DR 8:30 ON 0:30 DR 3:00 OF 9:00', null, '20 14:50'],
  ['in the morning, also at lunch', '19 22:00', 'OF 8:00 ON 0:30 DR 4:00 OF 1:00', '20 06:00', '20 11:00'],
  ['in the morning, also after work', '19 22:00', 'OF 8:00 ON 0:30 DR 9:00 OF 6:00', '20 06:00', '20 21:00'],
])('the work of a day begins %s', (_, start, log, begun, now = '21 12:00') => {
  phone.clock.advance(at(now) - phone.clock.now());
  add(
    ...changes(log, at(start), zone).map(({ status, time }) => event(DutyStatusLogEvent, { status, time })),
  );
  expect(cache.firstOnDutyOfDay(at('20 12:00'), zone)?.time).toBe(begun ? at(begun) : undefined);
});

test('pick-ups, deliveries and trips count among the events, with the vehicle or load they are about', () => {
  const truck = new Vehicle({ uuid: 'truck', assetId: 'T1', accountId: '77' });
  const load = new CargoManifest({ uuid: 'load', driverUuid, delivered: false });
  add(truck, load);
  add(
    new DriverVehicle({ vehicleUuid: 'truck', pickupTime: at('20 07:00'), dropoffTime: at('20 11:00') }),
    new DriverCargoManifest({ cargoManifestUuid: 'load', pickupTime: at('20 08:00') }),
    new DriverTrip({ startTime: at('20 07:00'), endTime: at('20 13:00') }),
    status('driving', '20 07:30'),
    event(FuelLogEvent, { time: at('20 10:00') }),
  );
  const kinds = (events: readonly object[]) => events.map((one) => one.constructor.name).join(' ');
  expect(kinds(cache.allLogEvents())).toBe(
    'FuelLogEvent DutyStatusLogEvent VehicleLogEvent VehicleLogEvent CargoLogEvent TripLogEvent',
  );
  expect(kinds(cache.allLogEventsUntil(at('20 23:59')))).toMatch(/TripLogEvent TripLogEvent$/);
  expect(kinds(cache.nonDutyEventsInRange(at('20 07:00'), at('20 08:00')))).toBe(
    'VehicleLogEvent CargoLogEvent TripLogEvent',
  );
  expect(cache.nonDutyEventsInRange(at('20 07:00'), at('20 08:00'))).toMatchObject([
    { vehicle: { assetId: 'T1' } },
    { manifest: { uuid: 'load' } },
    {},
  ]);
});

test('an assignment overlaps a range that touches it, and an open one all that follows', () => {
  add(
    new DriverVehicle({ vehicleUuid: 'ended', pickupTime: at('20 08:00'), dropoffTime: at('20 12:00') }),
    new DriverVehicle({ vehicleUuid: 'open', pickupTime: at('20 10:00') }),
  );
  const during = (from: number, to: number) =>
    cache.driverVehiclesInRange(from, to).map((link) => link.vehicleUuid);
  expect(during(at('20 07:00'), at('20 08:00'))).toEqual(['ended']);
  expect(during(at('20 12:00'), at('20 13:00'))).toEqual(['ended', 'open']);
  expect(during(at('20 12:00') + 1, at('20 13:00'))).toEqual(['open']);
  expect(during(at('19 07:00'), at('20 07:59'))).toEqual([]);
});

test('what the driver had twice leaves his hands at once, but for what he has taken since', () => {
  const [times, dropoffTime] = [['20 06:00', '20 07:00', '20 12:00'].map(at), at('20 12:00')];
  add(...times.map((pickupTime) => new DriverVehicle({ vehicleUuid: 'truck', pickupTime })));
  add(new DriverVehicle({ vehicleUuid: 'trailer', pickupTime: at('20 06:00') }));
  const [truck] = cache.activeDriverVehicles().filter(({ vehicleUuid }) => vehicleUuid === 'truck');
  if (truck) cache.dropOff(Object.assign(truck.copy(), { dropoffTime }));
  expect(cache.activeDriverVehicles()).toMatchObject([
    { vehicleUuid: 'trailer' },
    { vehicleUuid: 'truck', pickupTime: dropoffTime },
  ]);

  add(new CargoManifest({ uuid: 'eggs', driverUuid, status: 'Loaded' }));
  add(...times.map((pickupTime) => new DriverCargoManifest({ cargoManifestUuid: 'eggs', pickupTime })));
  const deliver = (deliveryTime: number) => {
    const [link] = cache.activeDriverCargoManifests();
    if (link) cache.deliver(Object.assign(link.copy(), { deliveryTime, deliveryType: 'Dropped' }));
    return [cache.activeDriverCargoManifests().length, cache.list(CargoManifest)[0]?.status];
  };
  expect(deliver(at('20 12:00'))).toEqual([1, 'Loaded']);
  expect(deliver(at('20 13:00'))).toEqual([0, 'Dropped']);
});

test('a straight truck is a power unit and carries loads; a vehicle without a type is a power unit', () => {
  const vehicles = (['SemiTruck', 'StraightTruck', 'Trailer', null] as const).map(
    (type) => new Vehicle({ uuid: `${type}`, type }),
  );
  add(...vehicles, ...vehicles.map(({ uuid }) => new DriverVehicle({ vehicleUuid: uuid, pickupTime: 1 })));
  add(new DriverVehicle({ vehicleUuid: 'unknown', pickupTime: 1 }));
  expect(cache.activePowerUnits().map(({ type }) => type)).toEqual(['SemiTruck', 'StraightTruck', null]);
  expect(cache.activeTrailersAndStraightTrucks().map(({ type }) => type)).toEqual([
    'StraightTruck',
    'Trailer',
  ]);
});

test('a truck counts also after it has left the phone', () => {
  add(
    new DriverVehicle({
      vehicleUuid: 'T2',
      vehicleId: '419',
      vehicleType: 'Bus',
      pickupTime: at('20 12:30'),
    }),
  );
  expect(cache.vehiclesInUse()).toMatchObject([{ vehicle: { uuid: 'T2', assetId: '419', type: 'Bus' } }]);
  const link = { pickupTime: at('20 08:00'), dropoffTime: at('20 12:00') };
  add(new DriverVehicle({ ...link, vehicleUuid: 'sold', vehicleId: '418', vehicleType: 'SemiTruck' }));
  add(new DriverVehicle({ ...link, vehicleUuid: 'T1', vehicleId: 'T1', vehicleType: 'Trailer' }));
  const numbers = (from: string) =>
    cache.powerUnitsInRange(at(from), at('20 23:00')).map((one) => one.assetId);
  expect(numbers('20 00:00')).toEqual(['418', '419']);
  expect(numbers('20 13:00')).toEqual(['419']);
});

test('the driver takes over a truck that others may have driven', () => {
  const pickUp = (vehicleUuid: string, pickup: string, more: Partial<DriverVehicle> = {}) =>
    new DriverVehicle({ vehicleUuid, vehicleType: 'SemiTruck', pickupTime: at(pickup), ...more });
  add(
    new Vehicle({ uuid: 'without a type' }),
    pickUp('truck', '17 07:00', { dropoffTime: at('17 17:00') }),
    pickUp('trailer', '17 08:00', { vehicleType: 'Trailer' }),
    pickUp('truck', '18 07:00', { dropoffTime: at('18 12:00') }),
    // He had dropped it by mistake.
    pickUp('truck', '18 12:10'),
    pickUp('other', '19 07:00'),
    pickUp('truck', '19 11:00'),
    pickUp('without a type', '19 12:00', { vehicleType: null }),
    pickUp('unknown', '19 13:00', { vehicleType: null }),
    status('', '20 05:00', 'SleeperBerth'),
    status('', '20 08:00'),
  );
  const taken = ['18 07:00', '19 07:00', '19 11:00', '19 12:00'].map(at);
  // He had given it back for the night.
  const givenBack = at('17 18:00');
  expect(cache.handovers()).toEqual([...taken, givenBack]);
  const dateAssigned = at('20 08:30');
  add(
    new DriverCodriver({ driverUuid, codriverUuid: 'Ben', dateAssigned }),
    new DriverCodriver({ driverUuid: 'Ben', codriverUuid: driverUuid, dateAssigned }),
    status('lunch', '20 09:00', 'OffDuty'),
    status('', '20 09:30'),
    status('', '20 10:00', 'SleeperBerth'),
    status('', '20 10:40', 'OffDuty'),
  );
  expect(cache.handovers()).toEqual([...taken, givenBack, at('20 11:00')]);
  const last = cache.list(DriverVehicle).at(-2) as DriverVehicle;
  cache.update(Object.assign(last.copy(), { dropoffTime: at('20 12:00') }));
  expect(cache.handovers()).toEqual([...taken, givenBack, at('20 13:00'), at('20 11:00')]);
});

test('the next load is the open one that is due first, and only what waits can be picked up', () => {
  const load = (uuid: string, pickup: string, delivery: string, status: CargoManifestStatus = 'Assigned') =>
    new CargoManifest({
      uuid,
      driverUuid,
      status,
      scheduledPickupTime: at(pickup),
      scheduledDeliveryTime: at(delivery),
    });
  const haul = (cargoManifestUuid: string, pickupTime: number, deliveryTime: number | null) =>
    new DriverCargoManifest({ cargoManifestUuid, pickupTime, deliveryTime });
  add(
    load('delivered', '20 13:00', '20 14:00', 'Delivered'),
    load('delivered long ago', '01 13:00', '21 07:00', 'Delivered'),
    load('dropped long ago', '01 13:00', '21 07:00', 'Dropped'),
    load('rejected', '18 08:00', '19 08:00', 'DriverRejected'),
    load('cancelled', '18 08:00', '19 08:00', 'Cancelled'),
    load('hauling', '19 08:00', '20 20:00', 'Cancelled'),
    load('waiting', '21 08:00', '21 09:00'),
    new CargoManifest({ uuid: 'without times', driverUuid }),
    haul('hauling', at('20 08:00'), null),
    haul('hauling', at('19 08:00'), at('19 18:00')),
    haul('delivered', at('20 08:00'), at('20 11:00')),
  );
  expect(cache.nextCargoManifest(false)?.uuid).toBe('hauling');
  expect(cache.nextCargoManifest(true)?.uuid).toBe('hauling');
  cache.remove(cache.findByUuid(CargoManifest, 'hauling') as CargoManifest);
  expect(cache.nextCargoManifest(false)?.uuid).toBe('waiting');
  const twins = ['10', '9'].map((billNumber) =>
    Object.assign(load(billNumber, '20 08:00', '20 09:00'), { billNumber }),
  );
  add(...twins);
  expect(cache.nextCargoManifest(false)?.uuid).toBe('9');
  for (const twin of twins) cache.remove(twin);
  const offered = cache.unassignedCargoManifests().map(({ uuid }) => uuid);
  expect(offered).toEqual(['rejected', 'waiting', 'without times']);
});

test('a load without a schedule is still there after a restart, as the driver has hauled it', () => {
  add(
    new CargoManifest({ uuid: '4711', driverUuid, status: 'Delivered', delivered: true }),
    new DriverCargoManifest({ cargoManifestUuid: '4711', pickupTime: at('20 08:00') }),
  );
  cache.loadAll();
  expect(cache.list(CargoManifest)).toMatchObject([{ uuid: '4711' }]);
});

test('a load that is delivered before it was due is not offered again', () => {
  // The carrier has stored it once more while it was on its way.
  const load = { uuid: '4711', driverUuid, scheduledPickupTime: at('21 08:00') };
  const haul = new DriverCargoManifest({ cargoManifestUuid: '4711', pickupTime: at('20 08:00') });
  add(new CargoManifest({ ...load, status: 'Assigned' }), haul);
  cache.deliver(Object.assign(haul.copy(), { deliveryTime: at('20 11:00'), deliveryType: 'Delivered' }));
  expect(cache.list(CargoManifest)).toMatchObject([{ status: 'Delivered' }]);
});

test("a day's log is found though it was written in another zone", () => {
  const time =
    Temporal.PlainDateTime.from('2024-05-20').toZonedDateTime('America/New_York').epochMilliseconds;
  add(new DriverLog({ uuid: 'a', assetUuid: driverUuid, time, timezone: 'America/New_York' }));
  expect(cache.driverLogForDay(at('20 00:00'), zone)?.uuid).toBe('a');
  expect(cache.driverLogForDay(at('19 00:00'), zone)).toBeNull();
});

test('the last hour of a day of 25 belongs to its log, too', () => {
  const midnight = Temporal.ZonedDateTime.from(`2024-11-03T00:00[${zone}]`).epochMilliseconds;
  add(new DriverLog({ uuid: 'a', assetUuid: driverUuid, time: midnight, timezone: zone }));
  expect(cache.driverLogForDay(midnight + 24.5 * hourMs, zone)?.uuid).toBe('a');
  expect(cache.driverLogForDay(midnight + 25 * hourMs, zone)).toBeNull();
});

test('of the heads that two phones have made of one day, all phones take the same', () => {
  const log = (uuid: string, signed: Partial<DriverLog> = {}) =>
    new DriverLog({ uuid, time: at('20 00:00'), timezone: zone, ...signed });
  const signedAt = (certificationTime: number) => ({ driverSignature: 'data:', certificationTime });
  const taken = () => cache.driverLogForDay(at('20 00:00'), zone)?.uuid;
  add(log('c'), log('b'));
  expect(taken()).toBe('c');
  add(log('a', signedAt(2)), log('d', signedAt(1)), log('e'));
  expect(taken()).toBe('a');
});

test('only a second status change or state line in one minute is a duplicate', () => {
  const recorded = status('', '20 08:00');
  add(recorded, event(FuelLogEvent), event(StateLineLogEvent, { time: at('20 09:00') }));
  const change = (time: number) => event(DutyStatusLogEvent, { time });
  expect(cache.isDuplicateLogEvent(change(at('20 08:00') + minuteMs - 1))).toBe(true);
  expect(cache.isDuplicateLogEvent(change(at('20 08:01')))).toBe(false);
  expect(cache.isDuplicateLogEvent(change(at('20 09:00')))).toBe(false);
  expect(cache.isDuplicateLogEvent(recorded.copy())).toBe(false);
  expect(cache.isDuplicateLogEvent(event(FuelLogEvent))).toBe(false);
  add(new DutyStatusNotification({ time: at('20 08:00') }));
  expect(cache.isDuplicateNotification(new DutyStatusNotification({ time: at('20 08:00') }))).toBe(true);
});

test('assignments, authorisations and inspections that count today', () => {
  const terminated = [null, at('20 00:00'), at('20 00:00') - 1, at('25 00:00')];
  add(...terminated.map((dateTerminated) => new DriverTerminal({ dateTerminated })));
  expect(cache.currentDriverTerminals().map((link) => link.dateTerminated)).toEqual([
    null,
    at('20 00:00'),
    at('25 00:00'),
  ]);
  add(
    new DriverAuthorization({ accountId: 'open', driverAccountId: '77' }),
    new DriverAuthorization({ accountId: 'ended', driverAccountId: '77', endDate: at('19 00:00') }),
  );
  expect(['77', 'open', 'ended', null].map((id) => cache.isAuthorised(id))).toEqual([
    true,
    true,
    false,
    false,
  ]);
  add(...['77', 'open', 'ended'].map((accountId) => new Vehicle({ accountId, uuid: accountId })));
  add(new DriverVehicle({ vehicleUuid: 'open', pickupTime: at('20 08:00') }));
  expect(cache.availableVehicles()).toMatchObject([{ accountId: '77' }]);
  add(...['19 23:59', '20 23:59'].map((time) => event(VehicleInspectionLogEvent, { time: at(time) })));
  expect(cache.todaysVehicleInspections()).toMatchObject([{ time: at('20 23:59') }]);
});

test('whether the server lacks something that the driver changed', () => {
  const fuel = phone.receive(event(FuelLogEvent));
  expect(cache.hasUnsentChanges()).toBe(false);
  add(new DutyStatusNotification());
  expect(cache.hasUnsentChanges()).toBe(false);
  cache.remove(fuel);
  expect(cache.hasUnsentChanges()).toBe(true);
});
