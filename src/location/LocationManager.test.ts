/*
 * Runs a LocationManager against a fake phone and clock, and judges it mainly by the addresses it
 * announces. The phone's position, connection, settings and answers can change between steps,
 * because the surroundings read them at each call. A drive moves the clock, asks for a position,
 * lets the street address arrive, and hands over what was announced meanwhile. Tests of late or
 * missing answers replace single mock results with promises they control.
 */
import { afterEach, expect, test, vi } from 'vitest';
import { PositionError, type PositionRequest } from '../platform/geolocation.ts';
import { FakeClock } from '../platform/testing/FakeClock.ts';
import { Address } from '../records/index.ts';
import type { SettingKey } from '../services/DriverSettingManager.ts';
import { AppEvents } from '../services/events.ts';
import type { RepeatingTask } from '../services/TaskManager.ts';
import type { Coordinates } from './distance.ts';
import { LocationManager, type LocationSurroundings } from './LocationManager.ts';
import type { MapsPlace } from './MapsService.ts';

const minute = 60_000;
/**
 * An immediate runs after the promise callbacks already queued, so an answered geocoding request
 * has gone through its whole chain by then.
 */
const settled = () => new Promise((resolve) => setImmediate(resolve));

/** A phone in Toronto. Places are named after their latitude, with and without a connection. */
function setUp(changed: { online?: boolean; maps?: boolean } = {}) {
  const clock = new FakeClock('2026-03-01T12:00Z');
  const events = new AppEvents();
  const phone = {
    latitude: 43.7,
    online: changed.online ?? true,
    hasPlaces: true,
    settings: { 'tracking.location': true, 'google.geocode': true } as Partial<Record<SettingKey, boolean>>,
    findPosition: vi.fn(async (_: PositionRequest) => ({
      timestamp: clock.now(),
      coords: {
        latitude: phone.latitude,
        longitude: -79.4,
        accuracy: 5,
        altitude: null,
        speed: null,
        heading: null,
      },
    })),
    namePosition: vi.fn(async ({ latitude, longitude }: Coordinates) => street(latitude, longitude)),
    toastError: vi.fn(),
    // Does nothing until init() passes the manager's own listener to watchBattery, which takes
    // this place.
    battery: (_percent: number, _pluggedIn: boolean) => {},
    tasks: [] as RepeatingTask[],
  };
  const surroundings: LocationSurroundings = {
    clock,
    events,
    tasks: { addTask: (task) => phone.tasks.push(task) },
    settings: { getBoolean: (key) => phone.settings[key] ?? null, distanceUnit: () => 'KM' },
    cache: { latestDutyStatus: () => null },
    account: { getLocalUser: () => null },
    toCome: { has: () => false },
    findPosition: phone.findPosition,
    watchBattery: (report) => {
      phone.battery = report;
    },
    places: {
      // The `local` mark makes the manager look the name up again at every position, whereas a
      // street address is repeated until the place counts as new.
      lookup: ({ latitude }: Coordinates) =>
        phone.hasPlaces ? new Address({ city: `near ${latitude}`, state: 'ON', local: true }) : null,
    },
    maps:
      changed.maps === false
        ? null
        : { namePosition: phone.namePosition, suggestPlaces: vi.fn(), placeDetails: vi.fn() },
    isOnline: () => phone.online,
    uploadAddress: 'https://example.com/Location',
    toastError: phone.toastError,
  };
  const manager = new LocationManager(surroundings);
  const announced: string[] = [];
  events.on('AddressChanged', ({ address }) => {
    const { city } = address as Address;
    // The getter is read while the event fires. A street address clears the pending request before
    // it is announced, so only the offline name before it carries the addition.
    announced.push(`${city}${manager.isOnlineAddressExpected ? ', more to come' : ''}`);
  });
  async function driveTo(latitude: number, minutesLater: number) {
    // The clock moves first, since the age of the last street address request is measured when the
    // position arrives.
    clock.advance(minutesLater * minute);
    phone.latitude = latitude;
    await manager.requestPosition(0);
    // requestPosition() returns without waiting for the street address, so its answer needs this
    // extra turn.
    await settled();
    // Emptying the list leaves the next drive with its own announcements only.
    return announced.splice(0);
  }
  return { clock, events, phone, manager, announced, driveTo };
}

const street = (latitude: number, longitude: number): MapsPlace => ({
  latitude,
  longitude,
  name: null,
  phoneNumber: null,
  components: [
    { type: 'locality', shortName: `street at ${latitude}` },
    { type: 'administrative_area_level_1', shortName: 'ON' },
  ],
});

afterEach(() => vi.restoreAllMocks());

test('a position has the name of the nearest place first, then its street address', async () => {
  const { driveTo } = setUp();
  expect(await driveTo(43.7, 0)).toEqual(['near 43.7, more to come', 'street at 43.7']);
  // Three kilometres on, the street address is good for five minutes.
  expect(await driveTo(43.73, 2)).toEqual(['street at 43.7']);
  // From 43.73 to 43.79 is about 6.7 km, over the limit of 5000 m, so a new request goes out after
  // only three minutes.
  expect(await driveTo(43.79, 1)).toEqual(['near 43.79, more to come', 'street at 43.79']);
  // The truck has not moved, but five minutes since the last request are enough for another.
  expect(await driveTo(43.79, 5)).toEqual(['near 43.79, more to come', 'street at 43.79']);
});

test.each([
  ['without a connection', { online: false }, true],
  ['without a maps service', { maps: false }, true],
  ['where the driver wants no street addresses', {}, false],
])('%s every position is named by the nearest place', async (_, changed, geocode) => {
  const { driveTo, phone } = setUp(changed);
  phone.settings['google.geocode'] = geocode;
  expect(await driveTo(43.7, 0)).toEqual(['near 43.7']);
  expect(await driveTo(43.71, 1)).toEqual(['near 43.71']);
});

test('a position from before the list of places gets its name with the list', async () => {
  const { announced, driveTo, manager, phone } = setUp({ maps: false });
  phone.hasPlaces = false;
  // Without a name currentAddress stays null while lastLocation is kept, which is the state
  // nameLastLocation() acts on.
  expect(await driveTo(43.7, 0)).toEqual([]);
  phone.hasPlaces = true;
  manager.nameLastLocation();
  expect(announced).toEqual(['near 43.7']);
});

test('when the street address fails or takes too long, the nearest place stays and follows the truck', async () => {
  const { driveTo, phone, manager, clock } = setUp();
  phone.namePosition.mockRejectedValueOnce(new Error('OVER_QUERY_LIMIT'));
  expect(await driveTo(43.7, 0)).toEqual(['near 43.7, more to come']);
  // No second request follows a minute later, because the time is noted when a request starts,
  // even if it fails. The name still changes, as the current address is a local one.
  expect(await driveTo(43.71, 1)).toEqual(['near 43.71']);

  // Without components the address has neither city nor state, and reverseGeocode() rejects it.
  phone.namePosition.mockResolvedValueOnce({ ...street(43.72, -79.4), components: [] });
  expect(await driveTo(43.72, 5)).toEqual(['near 43.72, more to come']);
  expect(manager.currentAddress?.city).toBe('near 43.72');

  // This promise never settles, so only the geocoder's limit of 10,000 ms can end the request.
  phone.namePosition.mockReturnValueOnce(new Promise(() => {}));
  await driveTo(43.72, 5);
  clock.advance(10_000);
  await settled();
  expect(manager.isOnlineAddressExpected).toBe(false);
});

test('a street address that comes late does not replace a later one, nor what a refresh looks for', async () => {
  const { driveTo, phone, manager, announced } = setUp();
  // Collects the resolvers in the order of the requests, so that the test can answer them in
  // another order.
  const answers: ((place: MapsPlace) => void)[] = [];
  phone.namePosition.mockImplementation(() => new Promise((resolve) => answers.push(resolve)));
  await driveTo(43.7, 0);
  await driveTo(43.8, 0);
  // The second request has replaced the first as the one that counts, so the answer for 43.7 is
  // dropped although it comes last.
  answers[1]?.(street(43.8, -79.4));
  answers[0]?.(street(43.7, -79.4));
  await settled();
  expect(announced.splice(0)).toEqual(['street at 43.8']);

  await driveTo(43.9, 0);
  // The refresh gets no position, so an announcement could only come from the request for 43.9,
  // which refreshLocation() has disowned.
  phone.findPosition.mockReturnValueOnce(new Promise(() => {}));
  manager.refreshLocation();
  answers[2]?.(street(43.9, -79.4));
  await settled();
  expect([announced, manager.currentAddress]).toEqual([[], null]);
});

test('whoever hears an address measures from the position that it names', async () => {
  const { events, manager, driveTo } = setUp();
  const latitudes: unknown[] = [];
  events.on('AddressChanged', () => latitudes.push(manager.lastLocation?.latitude));
  await driveTo(43.7, 0);
  await driveTo(44.7, 1);
  // Each drive announces twice, offline name then street address, and lastLocation is already the
  // new one at the first of them.
  expect(latitudes).toEqual([43.7, 43.7, 44.7, 44.7]);
});

test('a weak battery is spared, and asked for a position only every five minutes', async () => {
  const { manager, phone, clock } = setUp();
  manager.init();
  await settled();
  const [task] = phone.tasks;
  // Until a report comes the battery counts as full and plugged in, so the task is due at once,
  // right after init() has asked for a position.
  expect(task?.needsExecuted()).toBe(true);
  // Unplugged, the task waits five minutes whatever the percentage; 20 is also not above the limit
  // of 20, so the next request goes without high accuracy.
  phone.battery(20, false);
  expect(task?.needsExecuted()).toBe(false);
  clock.advance(5 * minute);
  expect(task?.needsExecuted()).toBe(true);
  await task?.execute();
  phone.battery(21, false);
  await task?.execute();
  // The three requests come from init(), from the task at 20 percent and from the task at 21
  // percent.
  expect(phone.findPosition.mock.calls.map(([{ highAccuracy }]) => highAccuracy)).toEqual([
    true,
    false,
    true,
  ]);
});

test('the driver hears of every sixth failure', async () => {
  const { manager, phone } = setUp();
  const fail = async () => {
    phone.findPosition.mockRejectedValueOnce(new PositionError(3, 'late'));
    await manager.requestPosition(0);
  };
  for (let failure = 0; failure < 5; failure++) await fail();
  // A success does not reset the count: five failures before it and one after make six, which
  // shows the message. The count then restarts, so the seventh failure stays silent.
  await manager.requestPosition(0);
  expect(phone.toastError).not.toHaveBeenCalled();
  await fail();
  await fail();
  expect(phone.toastError.mock.calls).toEqual([['Failed to determine current location']]);
});
