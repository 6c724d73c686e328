import { beforeEach, describe, expect, test } from 'vitest';
import {
  CargoManifest,
  DriverCargoManifest,
  DriverLog,
  DriverSetting,
  DriverVehicle,
  FuelLogEvent,
  LogEvent,
  type RecordClass,
  simpleName,
  Vehicle,
} from '../records/index.ts';
import { event } from '../services/testing/phone.ts';
import { errorTypes, ServerError, type SyncableDataSet, UserImpl } from '../wire/index.ts';
import { SyncManager } from './SyncManager.ts';
import { syncTypes } from './syncTypes.ts';
import { SyncPhone } from './testing/SyncPhone.ts';

let phone: SyncPhone;
let sync: SyncManager;

/** Passes the pause between two items. */
const pause = () => phone.clock.advance(150);
const minute = () => phone.clock.advance(60_000);
const require = ({ type }: RecordClass) => phone.events.fire('SyncRequired', { entityTypeName: type });

/** Answers exchanges, the first ones with these errors, until nothing more is asked. Returns their types. */
function answerAll(...errors: (Error | null)[]): string[] {
  const types: string[] = [];
  for (pause(); phone.remote.asked.length > 0; pause()) {
    const { values, reply, fail } = phone.remote.next('coldSync');
    types.push(simpleName((values[0] as SyncableDataSet).resultTypeFqcn ?? ''));
    const error = errors.shift() ?? null;
    if (error) fail(error);
    else reply([]);
  }
  return types;
}

/** A full synchronisation with a server that breaks at these types. Returns those that were tried. */
function syncWith(...breaksAt: string[]): string[] {
  const tried: string[] = [];
  sync.syncAll();
  for (pause(); phone.remote.asked.length > 0; pause()) {
    const { values, reply, fail } = phone.remote.next('coldSync');
    const type = simpleName((values[0] as SyncableDataSet).resultTypeFqcn ?? '');
    tried.push(type);
    if (breaksAt.includes(type)) fail(new ServerError(errorTypes.RuntimeException));
    else reply([]);
  }
  return tried;
}

/** Minutes until the synchronisation is due again, asked at each full minute as the tasks are. */
function minutesToNextTry(): number {
  for (let minutes = 1; minutes <= 60; minutes++) {
    minute();
    if (sync.needsExecuted()) return minutes;
  }
  return Number.POSITIVE_INFINITY;
}

const allTypes = syncTypes.map(({ entityType }) => simpleName(entityType));
const refused = new ServerError(errorTypes.UnauthenticatedException);

function start(app: SyncPhone): void {
  phone = app;
  sync = new SyncManager({ ...phone, account: Object.assign(phone.account, { reLogin: phone.reLogin }) });
  sync.init();
  phone.listen('SyncStart', 'SyncComplete');
}

beforeEach(() => start(new SyncPhone()));

describe('a full synchronisation', () => {
  test('exchanges every type in its order, and says so', () => {
    sync.syncAll();
    expect(sync.isSyncInProgress()).toBe(true);
    expect(answerAll()).toEqual(allTypes);
    expect(phone.told).toEqual(['SyncStart', 'SyncComplete']);
    expect(phone.toasts).toEqual(['Sync complete!']);
    expect([sync.isSyncInProgress(), sync.lastSyncComplete()]).toEqual([false, phone.clock.now()]);
  });

  test('without a connection fails at once', () => {
    phone.remote.online = false;
    sync.syncAll();
    expect(phone.toasts).toEqual(['Failed to sync, no connection to server']);
    expect(phone.told).toEqual(['SyncComplete']);
  });

  test('can wait for itself twice at most', () => {
    for (let count = 0; count < 5; count++) sync.syncAll();
    expect(answerAll()).toEqual([...allTypes, ...allTypes]);
  });

  test('lets go first what the driver has just changed', () => {
    sync.syncAll();
    pause();
    require(Vehicle);
    expect(answerAll().slice(0, 3)).toEqual(['DriverSetting', 'Vehicle', 'Driver']);
  });

  test('passes over types about which nothing can be asked', () => {
    phone.account.driverUuid = () => {
      throw new Error('Nobody is signed in.');
    };
    sync.syncAll();
    expect(answerAll()).toEqual([...allTypes.slice(0, 5), 'Customer', 'Vehicle']);
  });
});

describe('a change', () => {
  test('is exchanged with its own type, twice when it was asked for twice', () => {
    require(LogEvent);
    require(LogEvent);
    expect(answerAll()).toEqual(['LogEvent', 'LogEvent']);
  });

  test('of a load is exchanged after that of its link, which tells where the load went', () => {
    require(CargoManifest);
    require(DriverCargoManifest);
    expect(answerAll()).toEqual(['DriverCargoManifest', 'CargoManifest']);
  });

  test('waits for the next run when there is no connection', () => {
    phone.remote.online = false;
    require(LogEvent);
    expect([answerAll(), phone.told]).toEqual([[], []]);
  });

  test('of a type without anything to exchange starts nothing', () => {
    phone.cache.clear();
    require(Vehicle);
    expect(phone.told).toEqual([]);
  });

  test('that names a vehicle for which there was no room brings it', () => {
    const link = new DriverVehicle({ vehicleUuid: '418', driverUuid: '77@77', pickupTime: 1 });
    phone.cache.add(phone.receive(link), 'server');
    phone.clock.advance(100);
    expect(answerAll()).toEqual(['Vehicle']);
  });

  test('during its own exchange goes with another one', () => {
    phone.cache.add(event(FuelLogEvent));
    phone.clock.advance(250);
    phone.cache.add(event(FuelLogEvent));
    phone.clock.advance(100);
    expect(answerAll()).toEqual(['LogEvent', 'LogEvent']);
  });
});

test('a type counts as being exchanged only until the answer, or what the server announces then would go unheard', () => {
  const isExchanging = () => [LogEvent, Vehicle].map((type) => sync.isExchanging(type));
  require(LogEvent);
  pause();
  expect(isExchanging()).toEqual([true, false]);
  phone.remote.next('coldSync').reply([]);
  expect(sync.currentItem()?.entityType).toBe(LogEvent);
  expect(isExchanging()).toEqual([false, false]);
});

describe('an error', () => {
  test.each([
    [
      'of a driver whom the server forgot costs some items, and is told once',
      refused,
      17,
      ['Failed to sync Drivers'],
    ],
    ['without a meaning is passed over in silence', new ServerError(errorTypes.NullPointerException), 17, []],
    [
      'about a record that can’t be read costs its type',
      new Error('unknown fuel'),
      17,
      ['Failed to sync Drivers', 'Failed to sync DriverAuthorizations'],
    ],
    [
      'of any other kind ends the run',
      new ServerError(errorTypes.RuntimeException),
      2,
      ['Failed to sync Drivers'],
    ],
  ])('%s', (_, error, count, toasts) => {
    sync.syncAll();
    expect(answerAll(null, error, error)).toHaveLength(count);
    expect(phone.toasts).toEqual(toasts);
    expect(phone.told).toEqual(['SyncStart', 'SyncComplete']);
  });

  test('that ends each run at one type leaves all others their turn', () => {
    const run = (...breaksAt: string[]) => syncWith(...breaksAt).slice(-2);
    expect(run('Terminal', 'LogEvent')).toEqual(['Carrier', 'Terminal']);
    expect(run('Terminal', 'LogEvent')).toEqual(['DriverCargoManifest', 'LogEvent']);
    expect(run('Terminal')).toEqual(['Vehicle', 'Terminal']);
    expect(run('Terminal')).toEqual(['LogEvent', 'Terminal']);
    expect(run()).toEqual(['Vehicle', 'Terminal']);
    expect(run()).toEqual(['CargoManifest', 'Vehicle']);
  });

  test('takes the next good run its word, and that only', () => {
    require(LogEvent);
    answerAll(new ServerError(errorTypes.RuntimeException));
    for (let run = 0; run < 2; run++) {
      require(LogEvent);
      answerAll();
    }
    expect(phone.toasts).toEqual(['Failed to sync LogEvents', 'Sync complete!']);
  });

  test('of the connection ends the run that is under way', () => {
    phone.events.fire('BusError');
    require(DriverLog);
    pause();
    phone.events.fire('BusError');
    expect(phone.toasts).toEqual(['Failed to sync DriverLogs']);
  });
});

describe('an item that gets no answer', () => {
  test('is given up when it is still there a minute after it was seen', () => {
    require(LogEvent);
    pause();
    minute();
    expect(phone.toasts).toEqual([]);
    minute();
    expect(phone.toasts).toEqual(['Failed to sync LogEvents']);
  });

  test('is left alone as long as anything is on its way', () => {
    sync.syncAll();
    pause();
    phone.remote.isTransferring = true;
    for (let count = 0; count < 10; count++) minute();
    phone.remote.isTransferring = false;
    minute();
    expect(phone.toasts).toEqual([]);
    minute();
    expect(phone.toasts).toEqual(['Failed to sync DriverSettings']);
  });

  test('gets a minute more when the phone has slept meanwhile', () => {
    require(LogEvent);
    pause();
    minute();
    phone.clock.sleep(600_000);
    expect(phone.toasts).toEqual([]);
    minute();
    expect(phone.toasts).toEqual(['Failed to sync LogEvents']);
  });
});

describe('a run that was cancelled', () => {
  test('tells its end once', () => {
    sync.cancel();
    sync.syncAll();
    pause();
    sync.cancel();
    sync.cancel();
    expect(phone.told).toEqual(['SyncStart', 'SyncComplete']);
    expect(phone.toasts).toEqual([]);
  });

  test.each<[string, (late: ReturnType<SyncPhone['remote']['next']>) => void]>([
    ['answer', ({ reply }) => reply([])],
    ['error', ({ fail }) => fail(new Error('late'))],
  ])('moves no later one on with its late %s', (_, come) => {
    require(DriverLog);
    pause();
    const late = phone.remote.next('coldSync');
    sync.cancel();
    pause();
    require(LogEvent);
    pause();
    const present = phone.remote.next('coldSync');
    come(late);
    pause();
    expect(sync.currentItem()?.entityType).toBe(LogEvent);
    expect(phone.told).toEqual(['SyncStart', 'SyncComplete', 'SyncStart']);
    expect(phone.toasts).toEqual([]);
    present.reply([]);
    pause();
    expect(phone.told.at(-1)).toBe('SyncComplete');
  });
});

test('the driver signs in again when the server knows nobody, and the records wait for him', () => {
  phone.remote.user = UserImpl.anonymous();
  sync.execute();
  expect(phone.reLogin).toHaveBeenCalledOnce();
  expect(answerAll()).toEqual([]);
  phone.remote.user = new UserImpl({ name: '77' });
  sync.execute();
  expect(answerAll()).toEqual(allTypes);
});

test('it goes on by itself every half hour, but not without a connection', () => {
  expect(sync.needsExecuted()).toBe(true);
  phone.remote.online = false;
  sync.execute();
  expect(phone.toasts).toEqual([]);
  phone.remote.online = true;
  sync.execute();
  expect(sync.needsExecuted()).toBe(false);
  phone.clock.advance(1_799_999);
  expect(sync.needsExecuted()).toBe(false);
  phone.clock.advance(1);
  expect(sync.needsExecuted()).toBe(true);

  sync.execute();
  answerAll();
  // The phone's clock was a day ahead, and is set right.
  phone.clock.advance(-86_400_000);
  expect(sync.needsExecuted()).toBe(true);
});

describe('after a full synchronisation the next one is due', () => {
  const cases: [minutes: number, when: string, happens: () => void][] = [
    [30, 'the server could tell of all changes', () => {}],
    [5, 'it has forgotten the phone meanwhile', () => Object.assign(phone.remote, { session: 'evening' })],
    [
      30,
      'it had forgotten the phone before',
      () => {
        sync.syncAll();
        pause();
        phone.remote.session = 'evening';
        answerAll();
      },
    ],
    [
      5,
      'it forgot the phone on the way, in its sleep',
      () => {
        sync.syncAll();
        pause();
        phone.remote.next('coldSync').reply([]);
        phone.remote.session = 'evening';
        answerAll();
      },
    ],
    [30, 'it can’t be reached', () => Object.assign(phone.remote, { session: null })],
    [
      5,
      'the line broke before the end',
      () => {
        sync.syncAll();
        pause();
        phone.remote.session = null;
        phone.events.fire('BusError');
        phone.remote.session = 'morning';
      },
    ],
    [
      5,
      'an announced change could not be fetched',
      () => {
        require(LogEvent);
        answerAll(new ServerError(errorTypes.RuntimeException));
      },
    ],
    [
      5,
      'it didn’t know the driver',
      () => {
        require(LogEvent);
        answerAll(refused);
      },
    ],
    [
      30,
      'it is in trouble itself',
      () => {
        phone.remote.session = 'evening';
        sync.syncAll();
        answerAll(new ServerError(errorTypes.RuntimeException));
      },
    ],
  ];
  test.each(cases)('in %i minutes, where %s', (minutes, _when, happens) => {
    sync.syncAll();
    answerAll();
    happens();
    expect(minutesToNextTry()).toBe(minutes);
    // Nothing is answered any more.
    sync.syncAll();
    expect(minutesToNextTry()).toBe(30);
  });
});

describe('what a lost line has kept from its turn has it soon, without all that has been exchanged,', () => {
  function loseLine(): void {
    phone.remote.session = null;
    phone.events.fire('BusError');
    phone.remote.asked = [];
    phone.remote.session = 'morning';
  }
  test.each([
    ['on any day', 5, () => {}],
    ['after a sign-in', 1, () => phone.toCome.begin(false)],
  ])('%s', (_, minutes, begin) => {
    begin();
    sync.syncAll();
    for (let count = 0; count < 14; count++) {
      pause();
      phone.remote.next('coldSync').reply([]);
    }
    pause();
    const late = phone.remote.next('coldSync');
    loseLine();
    late.reply([]);
    expect(minutesToNextTry()).toBe(minutes);
    sync.execute();
    pause();
    loseLine();
    minute();
    // The phone may be earlier than the line.
    phone.remote.session = null;
    sync.execute();
    phone.remote.session = 'morning';
    expect(answerAll().sort()).toEqual(allTypes.slice(15).sort());
    expect(phone.toCome.isAnything).toBe(false);
    expect(minutesToNextTry()).toBe(29 - minutes);
  });

  test('and once, however often it has changed meanwhile', () => {
    sync.syncAll();
    answerAll();
    for (let change = 0; change < 3; change++) {
      for (const type of [LogEvent, DriverLog]) require(type);
      pause();
      loseLine();
    }
    sync.execute();
    expect(answerAll().sort()).toEqual(['DriverLog', 'LogEvent']);
  });
});

test('a type about which the server says nothing leaves all others their turn', () => {
  const tried = new Set<string>();
  for (let run = 0; run < 2; run++) {
    sync.syncAll();
    for (pause(); sync.isSyncInProgress(); pause()) {
      if (phone.remote.asked.length === 0) {
        minute();
        continue;
      }
      const { values, reply } = phone.remote.next('coldSync');
      const type = simpleName((values[0] as SyncableDataSet).resultTypeFqcn ?? '');
      if (type !== 'Terminal') reply([]);
      tried.add(type);
    }
  }
  expect([...tried].sort()).toEqual([...allTypes].sort());
});

test('once the app is taken down, it no longer goes on by itself', () => {
  phone.tasks.held = false;
  sync.removeSyncTask();
  phone.tasks.start();
  expect(phone.told).toEqual([]);
  phone.tasks.stop();
  sync.init();
  phone.tasks.start();
  expect(phone.told).toEqual(['SyncStart']);
});

test('what the end of the app has cut off goes on at the next start', () => {
  sync.syncAll();
  pause();
  start(phone.restart());
  expect(sync.needsExecuted()).toBe(true);
  sync.syncAll();
  answerAll();
  start(phone.restart());
  expect(sync.needsExecuted()).toBe(false);
});

describe('after a sign-in', () => {
  const whole = ['settings', 'log'] as const;
  const missing = () => whole.filter((part) => phone.toCome.has(part));
  function exchange(type: RecordClass, ...errors: Error[]): void {
    require(type);
    answerAll(...errors);
  }
  const unreadable = new Error('Enum constant undefined: Hydrogen');
  /** Answers a full synchronisation, with this error for one type. */
  function tryWith(type: RecordClass, error: Error): void {
    sync.syncAll();
    const before = allTypes.indexOf(simpleName(type));
    answerAll(...(Array(before).fill(null) as Error[]), error);
  }

  beforeEach(() => phone.toCome.begin(false));

  test('log and settings are there with the first answer about them, whatever else is exchanged', () => {
    exchange(Vehicle);
    exchange(DriverSetting, refused);
    expect(missing()).toEqual(['settings', 'log']);
    exchange(LogEvent);
    // Days and rules are still unknown.
    expect(missing()).toEqual(['settings', 'log']);
    phone.listen('CacheLoaded');
    exchange(DriverSetting);
    expect(missing()).toEqual([]);
    // The driver's hours are told at once.
    expect(phone.told).toContain('CacheLoaded LogEvent');
    phone = phone.restart();
    expect(missing()).toEqual([]);
    // Only a full synchronisation has asked for everything.
    expect(phone.toCome.has('rest')).toBe(true);
  });

  const ends: [name: string, end: () => void][] = [
    ['a lost connection', () => phone.events.fire('BusError')],
    ['"Cancel Sync"', () => sync.cancel()],
    ['the end of the app', () => start(phone.restart())],
  ];
  test.each(ends)('the next try comes within a minute after %s', (_, end) => {
    sync.syncAll();
    pause();
    end();
    // Whoever has just cancelled isn't asked at once.
    expect(minutesToNextTry()).toBe(1);
    phone.remote.asked = [];
    sync.cancel();
    sync.syncAll();
    answerAll();
    expect(minutesToNextTry()).toBe(30);
  });

  test('a log that the server refuses or nobody can read is asked for ever more rarely, any other type at its turn', () => {
    tryWith(LogEvent, new ServerError(errorTypes.NullPointerException));
    expect(minutesToNextTry()).toBe(1);
    const pauses = [1, 2, 3, 4, 5, 6, 7].map(() => {
      tryWith(LogEvent, unreadable);
      return minutesToNextTry();
    });
    expect(pauses).toEqual([1, 2, 4, 8, 16, 30, 30]);
    expect(missing()).toEqual(['log']);
    tryWith(Vehicle, unreadable);
    expect([missing(), minutesToNextTry()]).toEqual([[], 30]);
  });

  test('nobody waits for what the server breaks at each time', () => {
    const isWaitingAfter = (...breaksAt: string[]) => {
      syncWith(...breaksAt);
      return phone.toCome.has('rest');
    };
    expect(isWaitingAfter('Vehicle')).toBe(true);
    // Once may be bad luck.
    expect(isWaitingAfter('DriverLog')).toBe(true);
    expect(sync.lastSyncComplete()).toBeNull();
    expect(isWaitingAfter('DriverLog')).toBe(false);
    expect(sync.lastSyncComplete()).not.toBeNull();
    expect(minutesToNextTry()).toBe(30);

    phone.toCome.begin(false);
    const waits = [1, 2, 3].map(() => isWaitingAfter('LogEvent', 'Vehicle'));
    expect([waits, missing()]).toEqual([[true, true, false], ['log']]);
  });
});
