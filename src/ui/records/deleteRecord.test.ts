import { beforeEach, expect, test } from 'vitest';
import {
  CargoManifest,
  DriverCargoManifest,
  DriverTrip,
  DriverVehicle,
  FuelLogEvent,
  LogEvent,
  type RecordBase,
  type RecordClass,
} from '../../records/index.ts';
import { at, driverUuid, event, TestPhone, zone } from '../../services/testing/phone.ts';
import { deleteRecord } from './deleteRecord.ts';

const morning = { pickupTime: at('20 08:00'), pickupTimezone: zone };
let phone: TestPhone;
let vehicles: DriverVehicle[];
let trip: DriverTrip;
let haul: DriverCargoManifest;

/** The driver has used one truck twice, and has ended a trip with its load. */
beforeEach(() => {
  phone = new TestPhone();
  const noon = at('20 12:00');
  const truck = { driverUuid, vehicleUuid: '101', dropoffTime: noon, dropoffTimezone: zone };
  vehicles = [new DriverVehicle({ ...truck, ...morning }), new DriverVehicle({ ...truck, pickupTime: noon })];
  trip = new DriverTrip({ driverUuid, startTime: at('20 08:00'), endTime: noon, endTimezone: zone });
  const load = new CargoManifest({
    uuid: 'eggs',
    driverUuid,
    status: 'Delivered',
    loaded: true,
    delivered: true,
  });
  const delivery = { deliveryType: 'Dropped', deliveryTime: noon, deliveryTimezone: zone } as const;
  haul = new DriverCargoManifest({ driverUuid, cargoManifestUuid: 'eggs', ...morning, ...delivery });
  for (const record of [...vehicles, trip, load, haul]) phone.cache.add(record);
});

const stored = <R extends RecordBase>(type: RecordClass<R>) => phone.restart().cache.list(type);
const load = () => stored(CargoManifest)[0];

test('a drop-off deleted by mistake can be made again: the vehicle is only in use once more', () => {
  deleteRecord(phone.cache, (vehicles[0] as DriverVehicle).toDropOffEvent());
  expect(stored(DriverVehicle).map(({ dropoffTime }) => dropoffTime)).toEqual([null, at('20 12:00')]);
  deleteRecord(phone.cache, (vehicles[0] as DriverVehicle).toPickupEvent());
  expect(stored(DriverVehicle).map(({ pickupTime }) => pickupTime)).toEqual([at('20 12:00')]);
});

test('a trip goes with its start and goes on without its end', () => {
  deleteRecord(phone.cache, trip.toEndEvent());
  expect(stored(DriverTrip)).toMatchObject([{ endTime: null, endTimezone: null }]);
  deleteRecord(phone.cache, trip.toStartEvent());
  expect(stored(DriverTrip)).toEqual([]);
});

test('a load is on the truck again without its delivery, and waits without its pick-up', () => {
  deleteRecord(phone.cache, haul.toDeliveryEvent());
  expect(load()).toMatchObject({ status: 'Loaded', loaded: true, delivered: false });
  // How it will end, nobody knows.
  expect(stored(DriverCargoManifest)).toMatchObject([{ deliveryTime: null, deliveryType: null }]);
  deleteRecord(phone.cache, haul.toPickupEvent());
  expect(load()).toMatchObject({ status: 'Assigned', loaded: false, delivered: false });
  expect(stored(DriverCargoManifest)).toEqual([]);
});

test('a load that was dropped and taken again is dropped still without the second pick-up', () => {
  phone.cache.update(Object.assign(haul.copy(), { deliveryType: 'Dropped' }));
  const again = new DriverCargoManifest({
    driverUuid,
    cargoManifestUuid: 'eggs',
    pickupTime: at('20 13:00'),
  });
  phone.cache.add(again);
  deleteRecord(phone.cache, again.toPickupEvent());
  expect(phone.cache.list(CargoManifest)).toMatchObject([{ status: 'Dropped', delivered: true }]);
});

test('what a full storage kept half done is finished by deleting once more', () => {
  for (let changes = 0; ; changes++) {
    phone.storage.changesLeft = changes;
    deleteRecord(phone.cache, haul.toPickupEvent());
    const isDone = phone.cache.list(DriverCargoManifest).length === 0;
    phone.storage.changesLeft = Number.POSITIVE_INFINITY;
    if (isDone) break;
  }
  expect(load()).toMatchObject({ status: 'Assigned' });
});

test('another record goes by itself', () => {
  const fuel = event(FuelLogEvent);
  phone.cache.add(fuel);
  phone.cache.add(event(FuelLogEvent));
  deleteRecord(phone.cache, fuel);
  expect(stored(LogEvent)).toHaveLength(1);
});

test('a record stays that has by now the id of the one that is deleted', () => {
  phone.cache.add(event(FuelLogEvent, { comments: 'wrong' }));
  const [fueling] = phone.cache.list(FuelLogEvent);
  if (fueling) phone.receiveWithIdOf(fueling, event(FuelLogEvent, { comments: 'right' }));
  if (fueling) deleteRecord(phone.cache, fueling);
  expect(stored(FuelLogEvent)).toMatchObject([{ comments: 'right' }]);
});
