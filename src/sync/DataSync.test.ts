/*
 * Plays both the driver and the server around a `DataSync`, to pin down what is told to the server
 * and what its answers do to the records on the phone. `begin` starts an exchange and holds its
 * answer back, so a test can edit, delete, restart or give up before it replies. Afterwards the
 * cache, the live store and the expected store are compared, mostly by the `comments` of the
 * records. The phone, the `DataSync` and the list of ends are shared variables, set up anew before
 * each test with one fuel event that both sides agree on.
 */
import { beforeEach, describe, expect, test } from 'vitest';
import {
  DriverVehicle,
  FuelLogEvent,
  LogEvent,
  type RecordClass,
  ScaleLogEvent,
  Vehicle,
} from '../records/index.ts';
import { at, event } from '../services/testing/phone.ts';
import type { EntityStore } from '../store/EntityStore.ts';
import {
  ConflictResponse,
  DeleteResponse,
  errorTypes,
  IdChangeResponse,
  NewRemoteEntityResponse,
  ServerError,
  type SyncRequestOperation,
  type SyncResponse,
  UpdateResponse,
} from '../wire/index.ts';
import { DataSync, type ExchangeEnd } from './DataSync.ts';
import { syncTypes } from './syncTypes.ts';
import { SyncPhone } from './testing/SyncPhone.ts';

/**
 * Replaced by `restart` in the middle of a test, so the helpers read the variable at each call. A
 * test that keeps something of the phone across a restart holds on to the old one.
 */
let phone: SyncPhone;
/**
 * Bound to one phone, so it has to be created anew whenever `phone` is replaced.
 */
let dataSync: DataSync;
/**
 * Collects how exchanges ended, over all exchanges of a test and across restarts.
 */
const ends: ExchangeEnd[] = [];

/** The record in question, as the phone or the server has it. */
const fuel = (comments: string, id: number | null = 1000) =>
  event(FuelLogEvent, { id, uuid: 'one', comments });

/**
 * Asks for nothing from the remote, unlike `begin`, so it also suits cases in which no request may
 * go out. Fuel and scale events are kinds of `LogEvent`, which is why the default covers them.
 * Without a queue item it does nothing.
 */
function start(exchanged: RecordClass = LogEvent): void {
  const type = syncTypes.find(({ entityType }) => entityType === exchanged);
  const [item] = type?.createQueueItems(phone) ?? [];
  if (item) dataSync.start(item, (end) => ends.push(end));
}

/** Begins an exchange, mostly of the log events. Returns what answers it. */
function begin(exchanged?: RecordClass) {
  start(exchanged);
  // Takes the request that `start` has just caused, so it fails to serve when none went out. Its
  // second value is the list of operations.
  const { values, reply, fail } = phone.remote.next('coldSync');
  return {
    operations: values[1] as SyncRequestOperation[],
    // Called without arguments it answers with an empty list, which ends the exchange without
    // changing a record.
    reply: (...all: SyncResponse[]) => reply(all),
    fail,
  };
}

/** "NEW new": the operations with the comments of their states. */
const inShort = ({ type, newState, expectedState }: SyncRequestOperation) =>
  [type, ...[newState, expectedState].flatMap((state) => (state ? [(state as LogEvent).comments] : []))].join(
    ' ',
  );
/**
 * Runs a whole exchange of its own. The empty reply matters: without it the exchange would stay
 * under way and the next `begin` would throw.
 */
const told = () => {
  const { operations, reply } = begin();
  reply();
  return operations.map(inShort);
};
const inStore = (store: EntityStore) => store.query('findLogEventAll', {}).map(({ comments }) => comments);
/**
 * First what the driver has, then what the phone takes the server to have. The store of what was
 * sent isn't included.
 */
const states = () => [inStore(phone.stores.live), inStore(phone.stores.expected)];

beforeEach(() => {
  phone = new SyncPhone();
  dataSync = new DataSync(phone);
  // Puts the same state into the live and the expected store. The cache finds it only after
  // `loadAll`, so that has to follow.
  phone.receive(fuel('old'));
  phone.cache.loadAll();
  // The array is a constant that `start` pushes to, so it is emptied and not replaced.
  ends.length = 0;
});

const shown = () => phone.cache.findByUuid(FuelLogEvent, 'one');
/**
 * Without an id, so that the phone has to assign one of its own until the server gives another.
 */
const add = (comments: string) => phone.cache.add(fuel(comments, null));
/**
 * Changes a copy, as a form would, and leaves the cached record as it was for the cache to compare
 * with. Does nothing if the record is gone.
 */
const edit = (values: Partial<FuelLogEvent>) => {
  const record = shown();
  if (record) phone.cache.update(Object.assign(record.copy(), values));
};
const write = (comments: string) => edit({ comments });
const remove = () => {
  const record = shown();
  if (record) phone.cache.remove(record);
};
/**
 * Keeps what is in storage and drops what was in memory, including an exchange under way.
 */
const restart = () => {
  phone = phone.restart();
  dataSync = new DataSync(phone);
};
const nothing = () => {};

describe('what the server is told of a record', () => {
  // The changes are functions because this table is built before `beforeEach` has created a phone.
  // The shared record shows up in the expected operations, too. An edit of the time alone reads
  // 'UPDATED old old', since `inShort` shows just the comments; it is told although the record has
  // left the date range of the query.
  const cases: [name: string, before: () => void, operations: string[]][] = [
    ['that is as it was', nothing, ['UNCHANGED old']],
    ['that the driver has edited', () => write('new'), ['UPDATED new old']],
    [
      'that the driver has edited out of the query',
      () => edit({ time: at('01 08:00') }),
      ['UPDATED old old'],
    ],
    ['that the driver has deleted', remove, ['DELETED old']],
    [
      'that is new',
      () => phone.cache.add(event(ScaleLogEvent, { comments: 'own' })),
      ['NEW own', 'UNCHANGED old'],
    ],
    [
      'that is new and dated ahead',
      () => phone.cache.add(event(ScaleLogEvent, { comments: 'own', time: at('29 08:00') })),
      ['UNCHANGED old', 'NEW own'],
    ],
    [
      'that is too old for the query, and known to be as it was sent',
      () => {
        const old = phone.receive(event(ScaleLogEvent, { comments: 'sent', time: at('01 08:00') }));
        // Leaves a note of a sending whose state equals the expected one. `isSent` would still
        // count the record as unsettled, but there is no difference to tell the server.
        phone.stores.sent.merge(old.copy());
      },
      ['UNCHANGED old'],
    ],
    [
      'whose entry is damaged',
      () => {
        const { storage } = phone;
        const keys = Array.from({ length: storage.length }, (_, index) => storage.key(index) ?? '');
        // Overwrites the first entry of a fuel event with text that isn't valid JSON. The restart
        // makes the phone read it from storage. The record must then be told as unchanged: an
        // unreadable entry taken for a deletion would delete it on the server.
        storage.setItem(keys.find((key) => /^{.*FuelLogEvent/.test(key)) ?? '', '{');
        restart();
      },
      ['UNCHANGED old'],
    ],
  ];
  test.each(cases)('%s', (_, change, operations) => {
    change();
    expect(begin().operations.map(inShort)).toEqual(operations);
  });
});

describe('an answer', () => {
  const update = (comments: string) => new UpdateResponse({ entity: fuel(comments) });
  // `before` runs ahead of the request and `meanwhile` between request and answer. `driver` is
  // what the phone shows in the end, `agreed` what it takes the server to have; null means no
  // record. For example, 'new' is sent, 'newer' is written meanwhile and 'new' is confirmed: the
  // driver keeps 'newer', the agreed state is 'new', and the difference is left for the next
  // exchange.
  const cases: [
    name: string,
    before: () => void,
    meanwhile: () => void,
    answer: SyncResponse,
    driver: string | null,
    agreed: string | null,
  ][] = [
    ['brings what others have changed', nothing, nothing, update('theirs'), 'theirs', 'theirs'],
    [
      'leaves alone what the driver has changed since',
      nothing,
      () => write('new'),
      update('theirs'),
      'new',
      'old',
    ],
    ['confirms a change', () => write('new'), nothing, update('new'), 'new', 'new'],
    [
      'confirms a change, and the next one follows',
      () => write('new'),
      () => write('newer'),
      update('new'),
      'newer',
      'new',
    ],
    [
      'brings back nothing that the driver has deleted since',
      () => write('new'),
      remove,
      update('new'),
      null,
      'new',
    ],
    [
      'takes away what others have deleted',
      nothing,
      nothing,
      new DeleteResponse({ entity: fuel('old') }),
      null,
      null,
    ],
    [
      'takes away nothing that the driver has changed since',
      nothing,
      () => write('new'),
      new DeleteResponse({ entity: fuel('old') }),
      'new',
      'old',
    ],
    ['confirms a deletion', remove, nothing, new DeleteResponse({ entity: fuel('old') }), null, null],
    [
      "ends a conflict with the server's copy",
      () => write('new'),
      () => write('newer'),
      new ConflictResponse({ expected: fuel('old'), actualNew: fuel('theirs'), requestedNew: fuel('new') }),
      'theirs',
      'theirs',
    ],
    [
      'ends a conflict about a deletion with the copy of the server',
      remove,
      nothing,
      new ConflictResponse({ expected: fuel('old'), actualNew: fuel('theirs') }),
      'theirs',
      'theirs',
    ],
    [
      'ends a conflict with nothing when the server has no copy',
      () => write('new'),
      nothing,
      new ConflictResponse({ expected: fuel('old'), requestedNew: fuel('new') }),
      null,
      null,
    ],
  ];
  test.each(cases)('%s', (_, before, meanwhile, answer, driver, agreed) => {
    before();
    const { reply } = begin();
    meanwhile();
    reply(answer);
    const state = () => [shown()?.comments ?? null, ...states().map(([comments]) => comments ?? null)];
    expect(state()).toEqual([driver, driver, agreed]);
    // An exchange is unsettled exactly when the two states differ, which tells the caller that
    // another one is needed.
    expect(ends).toEqual([{ error: null, isIncomplete: false, isUnsettled: driver !== agreed }]);
    // Fills the cache from the stores again, so the second check shows that the result was stored
    // and not merely held in memory.
    phone.cache.loadAll();
    expect(state()).toEqual([driver, driver, agreed]);
  });

  test('tells the pages of the change, and asks for no exchange', () => {
    // `SyncRequired` is listened for so that its absence counts: if taking in an answer asked for
    // an exchange, each exchange could set off another.
    phone.listen('CacheEntityAdded', 'CacheEntityUpdated', 'CacheEntityDeleted', 'SyncRequired');
    begin().reply(
      update('theirs'),
      new NewRemoteEntityResponse({ entity: event(ScaleLogEvent, { id: 1001 }) }),
    );
    phone.clock.advance(100);
    expect(phone.told).toEqual(['CacheEntityUpdated FuelLogEvent', 'CacheEntityAdded ScaleLogEvent']);
  });

  test('is taken in as far as it can be stored', () => {
    const { reply } = begin();
    // Kept before the method is replaced, since the replacement calls it; bound, because it would
    // otherwise lose its storage.
    const setItem = phone.storage.setItem.bind(phone.storage);
    phone.storage.setItem = (key, value) => {
      if (value.includes('too much')) throw new Error('The storage is full.');
      setItem(key, value);
    };
    const entity = event(ScaleLogEvent, { id: 1001, comments: 'too much' });
    // The record that can't be stored comes first, to show that the failure doesn't stop the
    // update behind it. The end reports no error but is incomplete.
    reply(new NewRemoteEntityResponse({ entity }), update('theirs'));
    expect(states()).toEqual([['theirs'], ['theirs']]);
    expect(ends).toEqual([{ error: null, isIncomplete: true, isUnsettled: false }]);
  });
});

describe('what driver and others have changed at the same time', () => {
  // A conflict in which the server's copy differs from the agreed one just in `theirs`. With an
  // empty object it is a refusal: the server has stayed with the old state.
  const conflict = (theirs: Partial<FuelLogEvent>, before = fuel('old')) =>
    new ConflictResponse({ expected: before, actualNew: Object.assign(before.copy(), theirs) });
  const both = () => [shown()?.comments, shown()?.totalCost, shown()?.receiptNumber];

  test('stays, and what the server lacks goes out next', () => {
    edit({ totalCost: 50 });
    const { reply } = begin();
    // Changed after the request, so the server's answer knows nothing of it. The merge has to join
    // three sources: the comments of others, the cost that was sent and this number.
    edit({ receiptNumber: '7' });
    reply(conflict({ comments: 'theirs' }));
    expect(both()).toEqual(['theirs', 50, '7']);
    expect(ends).toEqual([{ error: null, isIncomplete: false, isUnsettled: true }]);
    expect(begin().operations).toMatchObject([
      { type: 'UPDATED', newState: { comments: 'theirs', totalCost: 50, receiptNumber: '7' } },
    ]);
  });

  test('stays, though others have gone on from what was sent without an answer', () => {
    edit({ totalCost: 50 });
    begin();
    dataSync.giveUp();
    edit({ totalCost: 60 });
    // The server's cost of 50 is the phone's own, from the request that was given up. It therefore
    // doesn't count as a change by others, and the later 60 stands.
    begin().reply(conflict({ comments: 'theirs', totalCost: 50 }));
    expect(both()).toEqual(['theirs', 60, null]);
  });

  test('is as the server has it after a refusal, and only what follows goes out', () => {
    edit({ totalCost: 50 });
    begin().reply(conflict({}));
    expect([both(), told()]).toEqual([['old', null, null], ['UNCHANGED old']]);
    edit({ totalCost: 50 });
    const { reply } = begin();
    edit({ receiptNumber: '7' });
    reply(conflict({}));
    // The cost was sent and refused, so it falls back to null. The receipt number was not part of
    // the request and survives.
    expect(both()).toEqual(['old', null, '7']);
  });

  test('stays in a record whose first answer was lost', () => {
    phone.cache.add(event(ScaleLogEvent, { uuid: 'two', comments: 'mine' }));
    const { operations, reply } = begin();
    const sent = operations[0]?.newState as ScaleLogEvent;
    phone.cache.update(Object.assign(phone.cache.list(ScaleLogEvent)[0]?.copy() ?? sent, { axleOne: 5 }));
    // The server's record as it is after an earlier try arrived and somebody added a location. The
    // answer must link it to the phone's record by `oldId` and still keep the axle weight entered
    // since.
    const entity = Object.assign(sent.copy(), { id: 1001, location: 'theirs' });
    reply(new IdChangeResponse({ entity, oldId: sent.id }));
    expect(phone.cache.list(ScaleLogEvent)).toMatchObject([
      { id: 1001, comments: 'mine', axleOne: 5, location: 'theirs' },
    ]);
  });
});

describe('a new record', () => {
  // Runs after the outer setup and clears away its record, deletion confirmed, so that a record
  // unknown to the server is the only one left.
  beforeEach(() => {
    remove();
    begin().reply(new DeleteResponse({ entity: fuel('old') }));
    add('new');
  });
  // The phone's own id. It has to be read before the answer comes, as the record has the id 1000
  // from then on.
  const sentId = () => shown()?.id as number;
  const arrived = (oldId: number, comments = 'new') =>
    new IdChangeResponse({ entity: fuel(comments), oldId });

  test('gets the id of the server, and a form that was open before saves the same record', () => {
    const form = shown()?.copy() as FuelLogEvent;
    const id = sentId();
    begin().reply(arrived(id));
    // The form still holds the phone's old id. The update must reach the record that now has the
    // id 1000 and not create a second one.
    phone.cache.update(Object.assign(form, { comments: 'from the form' }));
    expect(states()).toEqual([['from the form'], ['new']]);
    expect([shown()?.id, told()]).toEqual([1000, ['UPDATED from the form new']]);
  });

  test('that the driver deletes meanwhile is deleted on the server, too', () => {
    const id = sentId();
    const { reply } = begin();
    remove();
    reply(arrived(id));
    // The answer shows that the record did reach the server, so removing it on the phone alone
    // isn't enough.
    expect(told()).toEqual(['DELETED new']);
  });

  test('leaves its id to a record of the server, and is still found when its answer comes', () => {
    const id = sentId();
    const { reply } = begin();
    // The server's record happens to have the id that the phone chose. It comes ahead of the
    // answer to the new record, which must then be found although its id now belongs to another.
    const entity = event(ScaleLogEvent, { id, comments: 'theirs' });
    reply(new NewRemoteEntityResponse({ entity }), arrived(id));
    expect(states()[0]?.toSorted()).toEqual(['new', 'theirs']);
    expect(phone.cache.find(ScaleLogEvent, id)?.comments).toBe('theirs');
    expect(shown()?.id).toBe(1000);
  });

  test('that an older exchange brings back as one of the server is still the same', () => {
    const id = sentId();
    const { reply } = begin();
    write('newer');
    reply(new NewRemoteEntityResponse({ entity: fuel('new') }));
    // The phone can't tell yet that both are one record, so it has two for a while. The id change
    // in the next answer joins them, with the driver's later text kept.
    expect(states()).toEqual([['newer', 'new'], ['new']]);
    begin().reply(arrived(id));
    expect([states(), phone.cache.list(FuelLogEvent).length]).toEqual([[['newer'], ['new']], 1]);
  });

  test('is sent again as it was until there is an answer, whatever happens to the app and the record', () => {
    const id = sentId();
    begin();
    restart();
    write('newer');
    const { operations, reply } = begin();
    // The first request may have arrived, so the same state is repeated and the edit waits. Once
    // the answer confirms 'new', the edit follows as an update.
    expect(operations.map(inShort)).toEqual(['NEW new']);
    reply(arrived(id));
    expect(told()).toEqual(['UPDATED newer new']);
  });

  test('is sent again as it was by a phone that was full then, too', () => {
    const { storage } = phone;
    storage.roomLeft = 0;
    // Shows that the storage really is full before the request goes out. What is sent must be
    // remembered nevertheless, or the edit after the restart would go out as the new record.
    expect(() => write('a longer one')).toThrow('The storage is full.');
    begin();
    restart();
    storage.roomLeft = Number.POSITIVE_INFINITY;
    write('newer');
    expect(told()).toEqual(['NEW new']);
  });

  const { IllegalArgumentException, RuntimeException, ServiceException } = errorTypes;
  const { TerminalTimezoneConflictException, UnauthenticatedException, UnauthorizedException } = errorTypes;
  // A missing sign-in can also come inside the message of a more general exception, so the type of
  // the error alone doesn't decide.
  const noSignIn = `${UnauthenticatedException.name}: Nobody is signed in.`;
  test.each([
    ['better', new ServerError(TerminalTimezoneConflictException, 'No.')],
    ['better', new ServerError(IllegalArgumentException)],
    ['better', new ServerError(UnauthorizedException)],
    // It may have arrived by an earlier try.
    ['new', new ServerError(RuntimeException, 'Server error')],
    ['new', new ServerError(UnauthenticatedException)],
    ['new', new ServerError(ServiceException, noSignIn)],
    ['new', new Error("The reply to coldSync can't be read.")],
  ])('is sent as "%s" after %s', (comments, error) => {
    begin();
    // Leaves an earlier try without an answer. After it, 'better' goes out only if the error
    // settles that the server won't take 'new'; otherwise 'new' may have arrived and is repeated.
    dataSync.giveUp();
    begin().fail(error);
    write('better');
    expect(told()).toEqual([`NEW ${comments}`]);
  });

  const broken = new ServerError(RuntimeException, 'Server error');
  const knowsNobody = new ServerError(RuntimeException, noSignIn);
  // The keys are hours, and null is an answer without an error. The row with 0, 12 and 24 gives
  // the record up as sent; 0, 12 and 23 fall short of a day, an answer at 12 breaks the series,
  // and two failures 60 hours apart don't make one.
  test.each<[comments: string, name: string, answersByHour: Record<number, Error | null>]>([
    ['better', 'has broken at every try for a day', { 0: broken, 12: broken, 24: broken }],
    ['new', 'has not broken for a day', { 0: broken, 12: broken, 23: broken }],
    ['new', 'has answered meanwhile', { 0: broken, 12: null, 24: broken }],
    ['new', 'was not asked for days', { 0: broken, 60: broken }],
    ['new', 'did not know the driver', { 0: knowsNobody, 12: knowsNobody, 24: knowsNobody }],
  ])('is sent as "%s" when the server %s', (comments, _, answersByHour) => {
    for (const [hour, error] of Object.entries(answersByHour)) {
      // A restart before each try means that the earlier failures must be remembered in storage.
      restart();
      phone.clock.advance(Number(hour) * 3_600_000);
      const { fail, reply } = begin();
      if (error) fail(error);
      else reply();
    }
    write('better');
    expect(told()).toEqual([`NEW ${comments}`]);
  });

  test('that belongs to somebody else leaves the phone', () => {
    // Neither an expected nor an actual state comes with this conflict, so there is nothing to
    // fall back to and the record goes from both stores.
    begin().reply(new ConflictResponse({ requestedNew: fuel('new', sentId()) }));
    expect([shown(), states()]).toEqual([null, [[], []]]);
  });
});

test('what was asked over a lost line is not asked again, unless the driver has changed more since', () => {
  const loseLine = () => {
    // The session is gone just while the exchange is given up. That marks a lost line, unlike a
    // server that stays silent with the session intact, and decides whether the same request is
    // repeated.
    phone.remote.session = null;
    dataSync.giveUp();
    phone.remote.session = 'morning';
  };
  write('new');
  const { reply } = begin();
  loseLine();
  start();
  loseLine();
  start();
  // The first request still counts as asked, so `start` waits for its answer and sends nothing.
  // Nor do the given-up exchanges report an end; the late reply brings the single one.
  expect([phone.remote.asked, ends]).toEqual([[], []]);
  reply(new UpdateResponse({ entity: fuel('new') }));
  expect([ends.length, dataSync.isInProgress]).toEqual([1, false]);

  begin();
  loseLine();
  write('better');
  expect(told()).toEqual(['UPDATED better new']);
  // The server itself says nothing.
  begin();
  dataSync.giveUp();
  expect(told()).toEqual(['UPDATED better new']);
});

test('the late answer to an exchange that was given up counts, and the next one overrules nothing that follows it', () => {
  write('new');
  const first = begin();
  dataSync.giveUp();
  const second = begin();
  const conflict = new ConflictResponse({
    expected: fuel('old'),
    actualNew: fuel('theirs'),
    requestedNew: fuel('new'),
  });
  first.reply(conflict);
  expect(shown()?.comments).toBe('theirs');
  write('mine again');
  expect(dataSync.isInProgress).toBe(true);
  // This request went out before 'theirs' was known, and its conflict is the one already settled.
  // Applied again, it would wipe out what the driver has written since.
  second.reply(conflict);
  expect(shown()?.comments).toBe('mine again');
  expect(told()).toEqual(['UPDATED mine again theirs']);
});

test.each([
  ['changed', fuel('theirs'), ['UNCHANGED theirs']],
  ['deleted', null, []],
])(
  'what others have %s is not overruled by what was sent before the conflict was known',
  (_, actualNew, then) => {
    write('new');
    const first = begin();
    dataSync.giveUp();
    const second = begin();
    first.reply(new UpdateResponse({ entity: fuel('new') }));
    dataSync.giveUp();
    write('newer');
    // Carries 'newer' on the basis of 'new', before the conflict is known. Once that arrives, the
    // change of the others wins and 'newer' isn't sent again; if they deleted the record, nothing
    // is left to tell.
    begin();
    second.reply(new ConflictResponse({ expected: fuel('old'), actualNew, requestedNew: fuel('new') }));
    dataSync.giveUp();
    expect(told()).toEqual(then);
  },
);

test('a record that a late answer has brought back goes when the next one says that it is deleted', () => {
  remove();
  const first = begin();
  dataSync.giveUp();
  const second = begin();
  first.reply(new ConflictResponse({ expected: fuel('old'), actualNew: fuel('theirs') }));
  expect(states()).toEqual([['theirs'], ['theirs']]);
  // The driver hasn't touched the record since it came back, so the deletion applies to both
  // stores.
  second.reply(new DeleteResponse({ entity: fuel('old') }));
  expect([shown(), states()]).toEqual([null, [[], []]]);
});

test('only one exchange is under way at a time', () => {
  begin();
  // The error comes from `start`, before `begin` looks for a request.
  expect(begin).toThrow('A data sync operation is already in progress');
});

describe('a carrier with more vehicles than the phone has room for', () => {
  /** The server offers what the phone lacks. Returns what the phone then has. */
  function offer(...uuids: string[]): (string | null)[] {
    const { reply } = begin(Vehicle);
    // Leaves out what the phone has, so a second offer of the same vehicles brings those that were
    // left out before.
    const lacks = uuids.filter((uuid) => !phone.cache.findByUuid(Vehicle, uuid));
    const vehicles = lacks.map(
      (uuid) => new Vehicle({ id: 2000 + Number(uuid), uuid, accountId: 'carrier' }),
    );
    reply(...vehicles.map((entity) => new NewRemoteEntityResponse({ entity })));
    return phone.cache.list(Vehicle).map(({ uuid }) => uuid);
  }
  // The notes are kept across a restart, so the phone still knows afterwards that its list is
  // incomplete.
  const areMissing = () => Object.keys(phone.keys.getNotes('vehicles.left.out')).length > 0;

  test('leaves them out, but for those of the driver, until there is room again', () => {
    // One above the limit; the 4,000,000 set further down is still within it. Vehicle 2 is taken
    // in spite of this because the driver has it in use.
    phone.size = 4_000_001;
    phone.receive(new DriverVehicle({ vehicleUuid: '2', driverUuid: '77@77', pickupTime: at('19 08:00') }));
    phone.cache.loadAll();
    expect([offer('1', '2', '3'), areMissing()]).toEqual([['2'], true]);
    restart();
    expect(areMissing()).toBe(true);
    phone.size = 4_000_000;
    expect([offer('1', '2', '3'), areMissing()]).toEqual([['2', '1', '3'], false]);
  });

  test('is measured now and then while they come', () => {
    let measured = 0;
    // Grows by 60,000 with each measurement: 3,900,000, then 3,960,000, then 4,020,000, the first
    // above the limit. Three measurements and 200 vehicles taken fit one measurement before each
    // hundred; measuring for every vehicle would give a higher count.
    Object.assign(phone, { storedSize: () => 3_900_000 + 60_000 * measured++ });
    dataSync = new DataSync(phone);
    const uuids = Array.from({ length: 1000 }, (_, index) => `${index}`);
    expect([offer(...uuids).length, measured]).toEqual([200, 3]);
  });
});
