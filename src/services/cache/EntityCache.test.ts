import { beforeEach, describe, expect, test } from 'vitest';
import {
  Address,
  CargoManifest,
  classOf,
  DriverLog,
  DriverSetting,
  DriverTerminal,
  DriverTrip,
  DutyStatusLogEvent,
  FuelLogEvent,
  LogEvent,
  MessagePost,
  type StoredRecord,
} from '../../records/index.ts';
import { at, driverUuid, event, TestPhone } from '../testing/phone.ts';

let phone: TestPhone;

beforeEach(() => {
  phone = new TestPhone();
  phone.cache.loadAll();
  phone.listen('CacheEntityAdded', 'CacheEntityUpdated', 'CacheEntityDeleted', 'SyncRequired');
});

const comments = ({ cache } = phone) => cache.list(LogEvent).map((one) => one.comments);

describe('what the driver saves', () => {
  test('survives the sudden end of the app, and pages and server hear of it a moment later', () => {
    const form = event(FuelLogEvent, { comments: 'first' });
    phone.cache.add(form);
    expect(comments(phone.restart())).toEqual(['first']);
    phone.clock.advance(99);
    expect(phone.told).toEqual([]);
    phone.clock.advance(1);
    expect(phone.told).toEqual(['CacheEntityAdded FuelLogEvent', 'SyncRequired LogEvent']);

    form.comments = 'second';
    phone.cache.update(form);
    expect(comments(phone.restart())).toEqual(['second']);
    phone.cache.remove(form);
    expect(comments(phone.restart())).toEqual([]);
    phone.clock.advance(100);
    expect(phone.told.slice(2)).toEqual([
      'CacheEntityUpdated FuelLogEvent',
      'SyncRequired LogEvent',
      'CacheEntityDeleted FuelLogEvent',
      'SyncRequired LogEvent',
    ]);
  });

  test('is a copy: what a form goes on to edit shows only when it is saved', () => {
    const form = event(FuelLogEvent, { comments: 'saved' });
    phone.cache.add(form);
    form.comments = 'typed';
    expect(comments()).toEqual(['saved']);
    phone.cache.update(form);
    expect(comments()).toEqual(['typed']);
  });

  test('changes nothing when the storage is full', () => {
    const stored = event(FuelLogEvent, { comments: 'stored' });
    phone.cache.add(stored);
    phone.clock.advance(100);
    phone.told.length = 0;
    phone.storage.changesLeft = 0;
    const added = event(FuelLogEvent);
    const changed = Object.assign(stored.copy(), { comments: 'changed' });
    expect(() => phone.cache.add(added)).toThrow('full');
    expect(() => phone.cache.update(changed)).toThrow('full');
    expect(() => phone.cache.remove(stored.copy())).toThrow('full');
    expect(added.id).toBeNull();
    phone.clock.advance(100);
    expect([comments(), phone.told]).toEqual([['stored'], []]);
  });

  test('is refused where it could only be lost', () => {
    expect(() => phone.cache.add(new MessagePost())).toThrow('No log cache for type');
    phone.stores.live.removeAll();
    expect(() => phone.cache.add(event(FuelLogEvent))).toThrow('Nobody is signed in.');
  });
});

describe('what others change while a form is open', () => {
  const others = (values: Partial<CargoManifest>) => {
    phone.receive(Object.assign(open() ?? new CargoManifest({ driverUuid }), values));
    phone.cache.loadAll();
  };
  const open = () => phone.cache.list(CargoManifest)[0]?.copy() as CargoManifest;
  const load = () => {
    const { comments, pickupCity, product } = open();
    return [pickupCity, product, comments];
  };
  beforeEach(() => others({ id: 1000, pickupCity: 'Muncie', product: 'Corn' }));

  test('stays, also where the form works on a copy of its copy', () => {
    const form = open();
    const other = Object.assign(form.copy(), { comments: 'Dock 4' });
    others({ pickupCity: 'Toledo' });
    phone.cache.save(other.copy());
    expect(load()).toEqual(['Toledo', 'Corn', 'Dock 4']);
  });

  test('stays when the form is saved a second time', () => {
    const form = Object.assign(open(), { comments: 'Dock 4' });
    phone.cache.save(form);
    others({ pickupCity: 'Toledo', comments: 'Dock 5' });
    phone.cache.save(Object.assign(form, { product: 'Maize' }));
    expect(load()).toEqual(['Toledo', 'Maize', 'Dock 5']);
    others({ product: 'Wheat' });
    phone.cache.save(Object.assign(form, { comments: null }));
    expect(load()).toEqual(['Toledo', 'Wheat', null]);
  });

  test('is changed where the driver has the same', () => {
    const form = Object.assign(open(), { product: 'Maize' });
    others({ product: 'Wheat' });
    phone.cache.save(form);
    expect(load()).toEqual(['Muncie', 'Maize', null]);
  });

  test('gives way to a new record that takes its place', () => {
    const { id, uuid } = open();
    phone.cache.save(new CargoManifest({ id, uuid, product: 'Maize' }).copy());
    expect(load()).toEqual([null, 'Maize', null]);
  });
});

describe('what the server sends', () => {
  test('is told to pages, but asks for no synchronisation', () => {
    const fuel = phone.receive(event(FuelLogEvent));
    phone.cache.add(fuel, 'server');
    phone.cache.update(fuel, 'server');
    phone.stores.live.remove(fuel);
    phone.cache.remove(fuel, 'server');
    phone.clock.advance(100);
    expect(phone.told.map((one) => one.split(' ')[0])).toEqual([
      'CacheEntityAdded',
      'CacheEntityUpdated',
      'CacheEntityDeleted',
    ]);
  });

  test('is not told one by one while the first synchronisation runs, though changes of the driver still go out', () => {
    phone.cache.setEventsEnabled(false);
    phone.cache.add(phone.receive(event(FuelLogEvent)), 'server');
    phone.cache.add(event(FuelLogEvent));
    phone.clock.advance(100);
    expect(phone.told).toEqual(['SyncRequired LogEvent']);
  });

  test('takes the place of a setting that was made here meanwhile', () => {
    phone.cache.add(new DriverSetting({ key: 'units.of.measure', value: 'Standard' }));
    const received = phone.receive(new DriverSetting({ id: 1e9, key: 'units.of.measure', value: 'Metric' }));
    phone.cache.add(received, 'server');
    expect(phone.cache.list(DriverSetting)).toEqual([received]);
    expect(phone.restart().cache.driverSetting('units.of.measure')?.value).toBe('Metric');
    expect(() => phone.cache.add(new DriverSetting({ key: 'units.of.measure' }))).toThrow('already exists');
  });
});

test('nobody hears of the records of a driver who has signed out', () => {
  phone.cache.add(event(FuelLogEvent));
  phone.cache.clear();
  phone.clock.advance(1000);
  expect([comments(), phone.told]).toEqual([[], []]);
});

const versions: [name: string, versions: [version: number, deleted: boolean][], shown: number[]][] = [
  [
    'the newest version counts',
    [
      [0, false],
      [2, false],
      [1, false],
    ],
    [2],
  ],
  [
    'a deletion hides the older ones',
    [
      [1, false],
      [2, true],
    ],
    [],
  ],
  [
    'of equal versions the first stays',
    [
      [1, false],
      [1, true],
    ],
    [1],
  ],
];
describe.each([
  ['events', (values: object) => event(DutyStatusLogEvent, values), LogEvent],
  [
    'daily logs',
    (values: object) => new DriverLog({ assetUuid: driverUuid, time: at('20 00:00'), ...values }),
    DriverLog,
  ],
] as const)('versions of %s', (_, make, type) => {
  test.each(versions)('%s', (_name, received, shown) => {
    for (const [version, deleted] of received) {
      phone.cache.add(phone.receive(make({ uuid: 'one', version, deleted })), 'server');
    }
    const listed = ({ cache }: TestPhone) =>
      cache.list<LogEvent | DriverLog>(type).map(({ version }) => version);
    expect(listed(phone)).toEqual(shown);
    expect(listed(phone.restart())).toEqual(shown);
  });

  test('are deleted together, and an interrupted deletion brings no older one up', () => {
    for (const version of [1, 0, 2]) {
      phone.cache.add(phone.receive(make({ uuid: 'one', version })), 'server');
    }
    const [newest] = phone.cache.list<LogEvent | DriverLog>(type);
    for (const changesLeft of [0, 1]) {
      phone.storage.changesLeft = changesLeft;
      expect(() => phone.cache.remove((newest as LogEvent).copy())).toThrow('full');
      expect(phone.restart().cache.list<LogEvent | DriverLog>(type)).toMatchObject([{ version: 2 }]);
    }
    phone.storage.changesLeft = 5;
    phone.cache.remove((newest as LogEvent).copy());
    expect(phone.cache.list<LogEvent | DriverLog>(type)).toEqual([]);
    expect(phone.restart().cache.list<LogEvent | DriverLog>(type)).toEqual([]);
  });
});

describe('a record that gets another id', () => {
  /** As the synchronisation does it: the store first. */
  function move<R extends StoredRecord>(record: R, newId: number): R {
    const moved = record.copy();
    moved.id = newId;
    const oldId = record.id as number;
    const held = phone.stores.live.heldFor(record) as R;
    phone.stores.live.persist(moved);
    phone.stores.live.remove(held);
    phone.stores.live.detach(held);
    phone.cache.idChanged(classOf(record), oldId, newId);
    return moved;
  }
  const numbers = () => phone.cache.list(DriverTrip).map(({ id, tripNumber }) => [id, tripNumber]);

  test('is still the one that a form has open', () => {
    const form = new DriverTrip({ uuid: 'a', tripNumber: '1' });
    phone.cache.add(form);
    const oldId = form.id;
    move(move(form, 1e9), 2e9);
    expect(phone.cache.find(DriverTrip, oldId)?.id).toBe(2e9);
    expect(phone.cache.findCached(form)?.id).toBe(2e9);
    form.tripNumber = '2';
    phone.cache.update(form);
    expect(numbers()).toEqual([[2e9, '2']]);
    phone.cache.remove(Object.assign(form, { id: oldId }));
    expect(numbers()).toEqual([]);
    expect(phone.restart().cache.list(DriverTrip)).toEqual([]);
  });

  test('is told from the one that has its old id by now', () => {
    const form = new DriverTrip({ id: 5, uuid: 'a', tripNumber: '1' });
    phone.cache.add(form);
    move(form, 6);
    const other = phone.receive(new DriverTrip({ id: 5, uuid: 'b', tripNumber: 'other' }));
    phone.cache.add(other, 'server');
    const otherForm = other.copy();
    expect(phone.cache.find(DriverTrip, 5)).toBe(other);
    form.tripNumber = '2';
    phone.cache.update(form);
    expect(numbers()).toEqual([
      [5, 'other'],
      [6, '2'],
    ]);

    // The other one is gone, and a form that still has it open must not write into the first.
    phone.stores.live.remove(other);
    phone.cache.remove(other, 'server');
    expect(() => phone.cache.update(otherForm)).toThrow('This record has been deleted.');
    expect(numbers()).toEqual([[6, '2']]);
  });

  test('and no uuid is found by its old id until another one has it', () => {
    const form = new DriverTerminal({ id: 5, driverCarrierId: 'A' });
    phone.cache.add(form);
    move(form, 6);
    phone.cache.update(Object.assign(form.copy(), { driverCarrierId: 'B' }));
    expect(phone.cache.list(DriverTerminal)).toMatchObject([{ id: 6, driverCarrierId: 'B' }]);
    phone.cache.add(phone.receive(new DriverTerminal({ id: 5 })), 'server');
    expect(phone.cache.findCached(form)?.id).toBe(5);
  });
});

test('a list that cannot be read stays as it was, and the others are loaded', () => {
  phone.cache.add(new DriverTrip({ uuid: 'a' }));
  phone.cache.add(new Address({ city: 'Dallas' }));
  phone.told.length = 0;
  phone.listen('CacheLoaded');
  phone.daos.DriverTrip.findByDateRange = () => {
    throw new Error('broken');
  };
  phone.cache.loadAll();
  expect(phone.cache.list(DriverTrip)).toHaveLength(1);
  expect(phone.told).toContain('CacheLoaded Address');
  expect(phone.told).not.toContain('CacheLoaded DriverTrip');
});
