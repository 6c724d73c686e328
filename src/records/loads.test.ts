import { describe, expect, test } from 'vitest';
import {
  Address,
  CargoManifest,
  type CargoManifestStatus,
  DriverCargoManifest,
  type DriverCargoManifestDeliveryType,
  DriverVehicle,
  droppedAlong,
  type LoadProgress,
  latestHaul,
  loadAfter,
  loadProgress,
  loadProgresses,
  pickupObstacle,
  sortLoads,
  typeObstacle,
  Vehicle,
  type VehicleInUse,
  type VehicleType,
} from './index.ts';

type Link = [deliveryTime: number | null, deliveryType: DriverCargoManifestDeliveryType | null] | null;

test.each<[name: string, link: Link, loaded: boolean, delivered: boolean, CargoManifestStatus, text: string]>(
  [
    ['whose pick-up was deleted', null, false, false, 'Assigned', 'Awaiting pickup'],
    ['on the way', [null, null], true, false, 'Loaded', 'Hauling'],
    ['whose delivery was deleted', [null, 'Dropped'], true, false, 'Loaded', 'Hauling'],
    ['delivered', [9, 'Delivered'], true, true, 'Delivered', 'Delivered'],
    ['dropped with its trailer', [9, 'Dropped'], true, true, 'Dropped', 'Delivered'],
  ],
)('a load %s', (_name, times, loaded, delivered, status, text) => {
  const link = times && new DriverCargoManifest({ deliveryTime: times[0], deliveryType: times[1] });
  const load = new CargoManifest({ uuid: 'L1', comments: 'fragile', loaded: true, delivered: true });
  const changed = loadAfter(load, link);
  expect(changed).toMatchObject({ uuid: 'L1', comments: 'fragile', loaded, delivered, status });
  expect(loadProgresses[loadProgress(changed, link)].text).toBe(text);
  expect(load.status).toBeNull();
});

test.each<[CargoManifestStatus | null, LoadProgress]>([
  [null, 'waiting'],
  ['Assigned', 'waiting'],
  ['Delivered', 'delivered'],
  ['Dropped', 'delivered'],
  ['DriverRejected', 'rejected'],
  ['Cancelled', 'cancelled'],
])('without a link, a load with the status %s is %s', (status, progress) => {
  for (const delivered of [true, false]) {
    expect(loadProgress(new CargoManifest({ status, delivered }), null)).toBe(progress);
  }
  // What is on the trailer stays there until it is delivered.
  expect(loadProgress(new CargoManifest({ status }), new DriverCargoManifest())).toBe('hauling');
});

test('of several links to a load the open one counts, else the one that ended last', () => {
  const [monday, tuesday, today] = [8, 9, null].map(
    (deliveryTime) => new DriverCargoManifest({ deliveryTime }),
  ) as [DriverCargoManifest, DriverCargoManifest, DriverCargoManifest];
  expect(latestHaul([tuesday, monday])).toBe(tuesday);
  expect(latestHaul([today, tuesday, monday])).toBe(today);
  expect(latestHaul([])).toBeNull();
});

test('loads are sorted by pick-up while it lies ahead, then by delivery; without that time they stand last', () => {
  const load = (
    billNumber: string,
    scheduledPickupTime: number | null,
    scheduledDeliveryTime: number | null,
  ) => new CargoManifest({ billNumber, scheduledPickupTime, scheduledDeliveryTime });
  const loads = [
    load('A', 6, 9),
    load('none', null, 8),
    load('B', 8, null),
    load('late', 5, null),
    load('C', 10, 20),
  ];
  const bills = (sorted: CargoManifest[]) => sorted.map(({ billNumber }) => billNumber);
  expect(bills(sortLoads(loads, 7))).toEqual(['B', 'A', 'C', 'none', 'late']);
  expect(bills(sortLoads(loads, 7, 'latest first'))).toEqual(['C', 'A', 'B', 'none', 'late']);
  expect(bills(sortLoads([load('now', 7, 99), load('D', 8, null)], 7))).toEqual(['now', 'D']);
});

describe('a stop and its address', () => {
  test('pass everything on to each other', () => {
    const load = new CargoManifest();
    load.deliveryAddress = new Address({
      id: 812,
      name: 'Depot',
      city: 'Dallas',
      latitude: 32.8,
      type: 'Other',
    });
    expect(load).toMatchObject({ deliveryAddressId: '812', deliveryName: 'Depot', deliveryLatitude: 32.8 });
    expect(load.deliveryAddress).toMatchObject({ id: 812, name: 'Depot', city: 'Dallas', type: 'Consignee' });
    expect(load.pickupAddress).toMatchObject({ id: null, name: null, type: 'Shipper' });
  });
  test('an address without id leaves the stop its old one but clears what it lacks', () => {
    const load = new CargoManifest({ pickupAddressId: '5', pickupName: 'Old' });
    load.pickupAddress = new Address({ city: 'Dallas' });
    expect(load).toMatchObject({ pickupAddressId: '5', pickupName: null, pickupCity: 'Dallas' });
  });
  test('an id that is no number still opens the load', () => {
    expect(new CargoManifest({ pickupAddressId: 'A-1', pickupCity: 'Dallas' }).pickupAddress.id).toBeNull();
  });
});

const vehicle = (type: VehicleType, assetId: string = type) => new Vehicle({ uuid: assetId, assetId, type });
/** "SemiTruck@10 Trailer@12": the vehicles in use and when they were picked up. */
const inUse = (notation: string): VehicleInUse[] =>
  notation
    .split(' ')
    .filter(Boolean)
    .map((entry) => {
      const [type, time] = entry.split('@');
      return {
        link: new DriverVehicle({ pickupTime: Number(time) }),
        vehicle: vehicle(type as VehicleType),
      };
    });

test.each<[picked: VehicleType, using: string, title: string | undefined, dropFirst?: string]>([
  ['SemiTruck', '', undefined],
  ['SemiTruck', 'Trailer@1', undefined],
  ['SemiTruck', 'Trailer@1 Bus@2', 'Already Operating Vehicle', 'Bus'],
  ['Trailer', 'SemiTruck@1', undefined],
  ['Trailer', 'Bus@1', undefined],
  ['Trailer', 'SemiTruck@1 Trailer@2', 'Already Operating'],
  ['Trailer', 'StraightTruck@1', 'Already Operating'],
  ['Trailer', '', 'No Semi-Truck'],
])('picking up a %s while using "%s": %s', (picked, using, title, dropFirst) => {
  const obstacle = pickupObstacle(vehicle(picked), inUse(using));
  expect(obstacle?.title).toBe(title);
  expect(obstacle?.dropFirst?.vehicle.type).toBe(dropFirst);
});

test.each<[type: VehicleType, using: string, change: number | null, dropFirst: string | undefined]>([
  ['SemiTruck', 'Trailer@1 Bus@10', null, 'Bus'],
  ['SemiTruck', 'SemiTruck@10', 9, undefined],
  ['SemiTruck', 'SemiTruck@10', 10, 'SemiTruck'],
  ['Trailer', 'SemiTruck@10', null, undefined],
])('choosing a %s while using "%s", for a change at %s', (type, using, change, dropFirst) => {
  const obstacle = typeObstacle(type, inUse(using), change);
  expect(obstacle?.dropFirst?.vehicle.type).toBe(dropFirst);
  if (dropFirst)
    expect(obstacle?.message).toContain(`currently operating a ${dropFirst} with id ${dropFirst}, please`);
});

test.each<[dropped: string, along: string, loadedAt: number | null, question: string | undefined]>([
  ['SemiTruck@1', 'Trailer@2', 3, 'Dropoff Trailer & Load?'],
  ['SemiTruck@1', 'Trailer@2', null, 'Dropoff Trailer?'],
  ['SemiTruck@1', 'Trailer@2', 11, 'Dropoff Trailer?'],
  ['SemiTruck@1', 'Trailer@11', 11, undefined],
  ['SemiTruck@10', 'Trailer@10', 10, 'Dropoff Trailer & Load?'],
  ['SemiTruck@1', '', null, undefined],
  ['Trailer@2', 'SemiTruck@1', 3, 'Dropoff Load?'],
  ['Trailer@2', 'SemiTruck@1', null, undefined],
  ['Bus@1', 'Trailer@2', 3, undefined],
])('dropping %s at 10 with "%s" and a load picked up at %s asks %s', (dropped, along, loadedAt, question) => {
  const [item] = inUse(dropped) as [VehicleInUse];
  const loads = [new DriverCargoManifest({ vehicleUuid: 'Trailer', pickupTime: loadedAt })].filter(
    () => loadedAt,
  );
  const all = [item, ...inUse(along)];
  expect(droppedAlong(item, 10, all, loads)?.question.title).toBe(question);

  item.link.dropoffTime = 8;
  expect(droppedAlong(item, 10, all, loads)).toBeNull();
});
