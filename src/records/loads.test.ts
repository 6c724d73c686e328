import { describe, expect, test } from 'vitest';
import {
  Address,
  CargoManifest,
  type CargoManifestStatus,
  DriverCargoManifest,
  type DriverCargoManifestDeliveryType,
  type LoadProgress,
  latestHaul,
  loadAfter,
  loadProgress,
  loadProgresses,
  sortLoads,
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

test.each(['Cancelled', 'DriverRejected'] as const)(
  'a load that is %s waits for nothing, also when its pick-up is deleted',
  (status) => {
    const load = new CargoManifest({ status, loaded: true });
    expect(loadAfter(load, null)).toMatchObject({ status, loaded: false });
  },
);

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
  const load = new CargoManifest({ status: 'Assigned', scheduledPickupTime: 9 });
  expect(latestHaul(load, [tuesday, monday])).toBe(tuesday);
  expect(latestHaul(load, [today, tuesday, monday])).toBe(today);
  expect(latestHaul(load, [])).toBeNull();
});

test.each<[status: CargoManifestStatus, scheduledPickupTime: number | null, LoadProgress]>([
  ['Assigned', 10, 'waiting'],
  ['DriverRejected', 10, 'rejected'],
  ['Assigned', 8, 'delivered'],
  ['Assigned', null, 'delivered'],
  ['Dropped', 10, 'delivered'],
  ['Cancelled', 10, 'delivered'],
])('a load that was hauled until 9, is %s and due at %s, is %s', (status, scheduledPickupTime, progress) => {
  const load = new CargoManifest({ status, scheduledPickupTime });
  const old = new DriverCargoManifest({ deliveryTime: 9, deliveryType: 'Dropped' });
  expect(loadProgress(load, latestHaul(load, [old]))).toBe(progress);
  expect(loadProgress(load, latestHaul(load, [old, new DriverCargoManifest()]))).toBe('hauling');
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
