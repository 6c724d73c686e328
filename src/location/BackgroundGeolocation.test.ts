/*
 * Drives the tracker with app events, a fake clock and a stubbed recorder, then compares the
 * commands that reached the recorder. The tracker's collaborators read a mutable `phone` object,
 * so a test first changes the state and then fires the event that makes the tracker look. Reading
 * `told()` also empties it, so each expectation covers only what happened since the one before.
 */
import { afterEach, expect, test, vi } from 'vitest';
import { FakeClock } from '../platform/testing/FakeClock.ts';
import { DriverSetting, DutyStatusLogEvent, LocalUser } from '../records/index.ts';
import { AppEvents } from '../services/events.ts';
import { BackgroundGeolocation } from './BackgroundGeolocation.ts';

function setUp() {
  const clock = new FakeClock('2026-03-01T12:00Z');
  const events = new AppEvents();
  // Changing a field tells the tracker nothing by itself; the functions below read it when they
  // are called.
  const phone = {
    isSignedIn: true,
    mayTrack: true,
    latestDutyStatus: null as DutyStatusLogEvent | null,
    isLogToCome: false,
  };
  const tracking = new BackgroundGeolocation({
    clock,
    events,
    settings: { getBoolean: () => phone.mayTrack },
    cache: { latestDutyStatus: () => phone.latestDutyStatus },
    account: {
      getLocalUser: () =>
        phone.isSignedIn ? new LocalUser({ token: 'token', email: 'driver@example.com' }) : null,
    },
    toCome: { has: () => phone.isLogToCome },
    uploadAddress: 'https://example.com/Location',
  });
  return { clock, events, phone, tracking };
}

// The test of a late recorder must begin without one, so the global may not outlive the test that
// set it.
afterEach(() => vi.unstubAllGlobals());

/** The phone's recorder, which notes what it is told. */
function stubRecorder() {
  const told: string[] = [];
  // Calls `done` at once, so a chain such as stop, sync, destroy runs to its end within one call.
  const act = (name: string) => (done: () => void) => {
    told.push(name);
    done();
  };
  const recorder = {
    configure: vi.fn(({ params }: { params: object }, done: () => void) => {
      // Without parameters the entry is plain 'configure', which is how the tests recognise that
      // the driver's details are gone.
      told.push(`configure ${Object.values(params).join(' ')}`.trim());
      done();
    }),
    onMotionChange: vi.fn(),
    onLocation: vi.fn(),
    start: vi.fn(act('start')),
    stop: vi.fn(act('stop')),
    sync: vi.fn(act('sync')),
    destroyLocations: vi.fn(act('destroy')),
    finish: vi.fn(),
  };
  vi.stubGlobal('BackgroundGeolocation', recorder);
  return { recorder, told: () => told.splice(0) };
}

/**
 * Both are off duty and differ only in `atHome`, so that field alone accounts for the different
 * outcomes.
 */
const atHome = new DutyStatusLogEvent({ status: 'OffDuty', atHome: true });
const resting = new DutyStatusLogEvent({ status: 'OffDuty', atHome: false });

test('tracking follows duty status and setting, and ends at sign-out', () => {
  const { told, recorder } = stubRecorder();
  const { events, phone, tracking } = setUp();
  // Before `init` an event may not reach the recorder.
  events.fire('CacheLoaded', { entityType: 'any' });
  expect(told()).toEqual([]);

  tracking.init();
  expect(told()).toEqual(['configure token driver@example.com', 'start']);

  // With a log still to come, the recorder is stopped although no duty status speaks against
  // tracking.
  phone.isLogToCome = true;
  events.fire('LocalUserAvailable');
  expect(told()).toEqual(['configure token driver@example.com', 'stop']);
  phone.isLogToCome = false;
  events.fire('CacheLoaded', { entityType: 'any' });
  expect(told()).toEqual(['start']);

  phone.latestDutyStatus = atHome;
  events.fire('CacheEntityAdded', { entity: atHome });
  phone.latestDutyStatus = resting;
  events.fire('CacheEntityDeleted', { entity: atHome });
  events.fire('CacheEntityUpdated', { entity: resting });
  phone.mayTrack = false;
  events.fire('CacheEntityUpdated', { entity: new DriverSetting({ key: 'tracking.location' }) });
  // Four events give three commands: the update to `resting` finds the recorder already started
  // and adds none.
  expect(told()).toEqual(['stop', 'start', 'stop']);

  tracking.signOut();
  // Sending must precede deleting, or the waiting positions would be lost.
  expect(told()).toEqual(['stop', 'sync', 'destroy', 'configure']);
  phone.mayTrack = true;
  // `isSignedIn` is still true here, so the silence comes from the sign-out itself; only
  // `LocalUserAvailable` ends it.
  events.fire('CacheLoaded', { entityType: 'any' });
  expect(told()).toEqual([]);

  events.fire('LocalUserAvailable');
  expect(told()).toEqual(['configure token driver@example.com', 'start']);
  // The recorder has been configured four times by now, but a second listener would report each
  // position twice.
  expect(recorder.onLocation).toHaveBeenCalledTimes(1);
});

test('a recorder that the phone brings up late is configured once the phone is ready', () => {
  const { events, tracking } = setUp();
  // No recorder exists yet, so this event can configure nothing and `init` has to make up for it.
  events.fire('LocalUserAvailable');
  const { told } = stubRecorder();
  tracking.init();
  expect(told()).toEqual(['configure token driver@example.com', 'start']);
});

test('a driver at home is not tracked on after a restart, and a failed start is repeated', () => {
  const { told, recorder } = stubRecorder();
  const { events, phone, tracking } = setUp();
  phone.latestDutyStatus = atHome;
  tracking.init();
  // The stop is sent although this tracker started nothing, since a recorder may still be running
  // from before the restart.
  expect(told()).toEqual(['configure token driver@example.com', 'stop']);

  phone.latestDutyStatus = resting;
  // The failing call records nothing. The second update therefore accounts for the single 'start',
  // and the third finds tracking under way.
  recorder.start.mockImplementationOnce((...[, failed]: (() => void)[]) => failed?.());
  events.fire('CacheEntityUpdated', { entity: resting });
  events.fire('CacheEntityUpdated', { entity: resting });
  events.fire('CacheEntityUpdated', { entity: resting });
  expect(told()).toEqual(['start']);
});

test('positions that wait at sign-out are never sent in the next driver’s name', () => {
  const { told, recorder } = stubRecorder();
  const { clock, events, tracking } = setUp();
  const never = () => {};
  // The upload never reports back, so the sign-out hangs after 'stop' until the clock moves.
  recorder.sync.mockImplementation(never);
  tracking.signOut();
  expect(told()).toEqual(['stop']);
  clock.advance(10_000);
  expect(told()).toEqual(['destroy', 'configure']);

  tracking.signOut();
  // The next driver arrives while the upload still waits. Deletion must then happen at once,
  // before his details are configured.
  events.fire('LocalUserAvailable');
  expect(told()).toEqual(['stop', 'destroy', 'configure', 'configure token driver@example.com', 'start']);
  // The wait of the second sign-out would have run out by now. A deletion at this point would take
  // the new driver's positions.
  clock.advance(10_000);
  expect(told()).toEqual([]);
});

test('positions left by an app that ended during a sign-out are deleted at the next start, those of the driver are not', () => {
  const { told } = stubRecorder();
  const { events, phone, tracking } = setUp();
  phone.isSignedIn = false;
  tracking.init();
  // With nobody signed in at the start, stored positions belong to no current driver.
  expect(told()).toEqual(['destroy']);
  phone.isSignedIn = true;
  events.fire('LocalUserAvailable');
  // No 'destroy' here: at sign-in the stored positions are kept.
  expect(told()).toEqual(['configure token driver@example.com', 'start']);
});
