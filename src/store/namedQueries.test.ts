/*
 * Runs named queries and the finders of createDaos against a real store in memory and checks which
 * records come back and in what order. The table gives each query its own small set of records,
 * persisted into a fresh store, and compares the ids found. The tests after it cover when changes
 * become visible to queries, how wrong names and values are refused, and what the data-access
 * objects add: latest versions, choice among duplicates, and logging.
 */
import { afterEach, describe, expect, test, vi } from 'vitest';
import { MemoryStorage } from '../platform/storage.ts';
import {
  Carrier,
  CommentLogEvent,
  DriverAuthorization,
  DriverCargoManifest,
  DriverLog,
  DriverTerminal,
  DriverTrip,
  DutyStatusLogEvent,
  DutyStatusNotification,
  FuelLogEvent,
  Locale,
  LogEvent,
  MessagePost,
  Notification,
  type RecordBase,
  StateLineNotification,
  Vehicle,
  VehicleInspectionLogEvent,
} from '../records/index.ts';
import { createDaos } from './daos.ts';
import { openStores } from './EntityStore.ts';
import { namedQuery, type ParametersOf, type QueryName } from './namedQueries.ts';
import { createCipher } from './secrets.ts';

/** A store that holds these; a record is told by its id. */
function storeOf(records: readonly RecordBase[]) {
  // The random source is a constant, so runs do not differ. RecordIds, given 0.5, starts at 1 +
  // floor(0.5 * 999,999,999) = 500,000,000.
  const { live } = openStores(new MemoryStorage(), createCipher(new Uint8Array(32)), () => 0.5);
  for (const record of records) live.persist(record);
  return live;
}
/**
 * The cast serves the type checker only: id is read from whatever class the record has.
 */
const ids = (records: readonly RecordBase[]) => records.map((record) => (record as Carrier).id);

const trip = (id: number, startTime: number | null, endTime: number | null) =>
  new DriverTrip({ id, driverUuid: 'D', startTime, endTime });
/**
 * Chosen around the window from 100 to 200: trip 2 ends on its first instant, trip 3 starts on its
 * last, trip 4 covers it, and trip 7 ends one before it. Trips 5 and 6 have no end, and 6 has no
 * start either.
 */
const trips = [
  trip(1, 100, 200),
  trip(2, 50, 100),
  trip(3, 200, 250),
  trip(4, 50, 250),
  trip(5, 900, null),
  trip(6, null, null),
  trip(7, 40, 99),
];
const window = { startDateOne: 100, endDateOne: 200, startDateTwo: 100, endDateTwo: 200 };
/**
 * The row for log events overrides deleted in event 4 and still expects it in the result: this
 * query does not filter deleted events out, which latestVersions relies on.
 */
const event = { assetUuid: 'D', deleted: false };
/**
 * Post 3 has neither a time nor a pending state, so it sorts last and counts as neither new nor
 * pending. Post 4 involves D on neither side.
 */
const posts = [
  new MessagePost({ id: 1, assetUuid: 'D', recipientUuid: 'M', time: 10 }),
  new MessagePost({ id: 2, assetUuid: 'M', recipientUuid: 'D', time: 20, pending: true }),
  new MessagePost({ id: 3, assetUuid: 'X', recipientUuid: 'D', time: null, pending: null }),
  new MessagePost({ id: 4, assetUuid: 'X', recipientUuid: 'Y', time: 30 }),
];
/**
 * Equals the maximum of the box in its row, so a comparison that included the edge would find this
 * place too.
 */
const corner = { latitude: 2, longitude: 2 };

/** Each row is typed like a call of the store. */
const row = <N extends QueryName>(
  tells: string,
  records: readonly RecordBase[],
  name: N,
  parameters: ParametersOf<N>,
  found: readonly number[],
) => [tells, records, name, parameters, found] as const;

test.each([
  row(
    'what began, ended or is still open, but not what covers the window',
    trips,
    'findDriverTripByDateRange',
    window,
    [6, 2, 1, 3, 5],
  ),
  row(
    'what was under way at any time of the window',
    trips,
    'findActiveDriverTripByDriverUuidAndDateRange',
    { startDate: 100, endDateOne: 200, endDateTwo: 200, driverUuid: 'D' },
    [1, 2, 3, 4],
  ),
  row(
    'both ends of a range, earliest first, in all kinds of log event',
    [
      new FuelLogEvent({ ...event, id: 1, time: 20 }),
      new DutyStatusLogEvent({ ...event, id: 2, time: 10 }),
      new LogEvent({ ...event, id: 3, time: 21 }),
      new CommentLogEvent({ ...event, id: 4, time: 15, deleted: true }),
      new CommentLogEvent({ ...event, id: 5, time: null }),
    ],
    'findAllLogEventByAssetUuidAndDateRange',
    { assetUuid: 'D', startDate: 10, endDate: 20 },
    [2, 4, 1],
  ),
  row(
    'deleted must be false, not merely absent',
    [
      new Carrier({ id: 1, accountId: 'A' }),
      new Carrier({ id: 2, accountId: 'A', deleted: true }),
      new Carrier({ id: 3, accountId: 'A', deleted: null }),
    ],
    'findCarrierByAccountId',
    { accountId: 'A' },
    [1],
  ),
  row(
    'null equals nothing, not even null',
    [new Carrier({ id: 1, accountId: null })],
    'findCarrierAllByAccountId',
    { accountId: null },
    [],
  ),
  row(
    'latest first, without a time last',
    posts,
    'findMessagePostByAssetUuidOrRecipientUuid',
    { assetUuid: 'D', recipientUuid: 'D' },
    [2, 1, 3],
  ),
  row(
    'only what is newer than the last one seen',
    posts,
    'findNewMessagePostByAssetUuidOrRecipientUuid',
    { assetUuid: 'D', recipientUuid: 'D', lastUpdate: 10 },
    [2],
  ),
  row('only what is pending', posts, 'findMessagePostByPending', {}, [2]),
  row(
    'all kinds of notification',
    [
      new Notification({ id: 1 }),
      new DutyStatusNotification({ id: 2 }),
      new StateLineNotification({ id: 3 }),
    ],
    'findNotificationAll',
    {},
    [1, 2, 3],
  ),
  row(
    'any of the four vehicles of an inspection, each in its own place',
    [
      new VehicleInspectionLogEvent({ id: 1, vehicleOneUuid: 'V' }),
      new VehicleInspectionLogEvent({ id: 2, vehicleTwoUuid: 'V' }),
    ],
    'findVehicleInspectionLogEventByVehicleUuid',
    { uuidOne: 'V', uuidTwo: null, uuidThree: null, uuidFour: 'V' },
    [1],
  ),
  row(
    'a place inside the box, not on its edge',
    [new Locale({ id: 1, ...corner }), new Locale({ id: 2, latitude: 1, longitude: 1 })],
    'findLocaleByBoundingBox',
    { minLatitude: 0, minLongitude: 0, maxLatitude: 2, maxLongitude: 2 },
    [2],
  ),
  row(
    'a constant by its name',
    [
      new Vehicle({ id: 1, accountId: 'A', type: 'Trailer' }),
      new Vehicle({ id: 2, accountId: 'A', type: 'Bus' }),
    ],
    'findVehicleByAccountIdAndType',
    { accountId: 'A', type: 'Bus' },
    [2],
  ),
])('a query finds %s', (_tells, records, name, parameters, found) => {
  // toEqual compares the order as well, so a row also fixes the sorting. The trips found by date
  // range come by start time with null first: 6, then 2 (50), 1 (100), 3 (200) and 5 (900).
  expect(ids(storeOf(records).run(namedQuery(name), parameters))).toEqual(found);
});

test('a query judges what is stored and hands out what is held', () => {
  const carrier = new Carrier({ accountId: 'A' });
  const store = storeOf([carrier]);
  // Changes only the object in memory. Until flush the stored entry still says A, so a query for A
  // finds this very object although it already reads B, and a query for B finds nothing.
  carrier.accountId = 'B';
  expect(store.query('findCarrierAllByAccountId', { accountId: 'B' })).toEqual([]);
  expect(store.query('findCarrierAllByAccountId', { accountId: 'A' })[0]).toBe(carrier);
  store.flush();
  expect(store.query('findCarrierAllByAccountId', { accountId: 'B' })).toEqual([carrier]);
});

test('names from outside that nobody knows are errors', () => {
  const store = storeOf([]);
  // Every plain object inherits a property of this name, so a bare property look-up would find
  // something instead of failing.
  expect(() => namedQuery('constructor')).toThrow(new Error('No named query "constructor"'));
  expect(() => store.run(namedQuery('findDriverLogAll'), { uuid: '1' })).toThrow(
    new Error('Unknown query parameter "uuid"'),
  );
  // The text '2' is not converted to a number. The store is empty, so the error does not depend on
  // a record being compared.
  expect(() => store.run(namedQuery('findLocaleByBoundingBox'), { maxLatitude: '2' })).toThrow(
    "Can't compare an instance of number to an instance of string",
  );
  // Leaving a parameter out is no error, unlike giving an unknown one.
  expect(store.run(namedQuery('findCarrierAllByUUID'), {})).toEqual([]);
});

test('a parameter is of the kind of what it is compared with', () => {
  expect(namedQuery('findDriverLogByUuidAndVersion').fieldOf('version').kind).toBe('int');
  // The parameter and the field may differ in name: fieldOf leads from zipcode to zip.
  expect(namedQuery('findLocaleByZip').fieldOf('zipcode').name).toBe('zip');
});

describe('data-access objects', () => {
  // Without this, a silenced console.error would stay silent in later tests and keep its recorded
  // calls.
  afterEach(() => vi.restoreAllMocks());

  test('every type has its records listed', () => {
    // Walks over whatever createDaos returns, so a type added there is covered without a change
    // here.
    for (const dao of Object.values(createDaos(storeOf([])))) expect(dao.findAll()).toEqual([]);
  });

  test('a log or event whose newest version is deleted does not come back in an older one', () => {
    const versions = [
      { uuid: 'kept', version: 1, time: 10, assetUuid: 'D' },
      { uuid: 'kept', version: 2, time: 11, assetUuid: 'D' },
      { uuid: 'gone', version: 1, time: 12, assetUuid: 'D' },
      { uuid: 'gone', version: 2, time: 13, assetUuid: 'D', deleted: true },
    ];
    const { DriverLog: logs, LogEvent: events } = createDaos(
      storeOf(versions.flatMap((version) => [new DriverLog(version), new FuelLogEvent(version)])),
    );
    // Of "kept" the second version remains, with time 11. Of "gone" nothing does: if its deleted
    // version were filtered out before the comparison, the first one, with time 12, would show up
    // here.
    expect(logs.findByDateRange('D', 0, 20).map(({ time }) => time)).toEqual([11]);
    expect(events.findAllByAssetUuidAndDateRange('D', 0, 20).map(({ time }) => time)).toEqual([11]);
  });

  // In both lists the expected end stands in the middle, so simply taking the first or the last
  // record would fail.
  test.each([
    ['the open one', [5, null, 9], null],
    ['else the one that ended last', [5, 9, 7], 9],
  ])('of several assignments to a carrier it is %s', (_which, ends, expected) => {
    const log = vi.spyOn(console, 'error').mockImplementation(() => {});
    const { DriverTerminal: assignments } = createDaos(
      storeOf(
        ends.map(
          (dateTerminated) => new DriverTerminal({ driverUuid: 'D', carrierUuid: 'C', dateTerminated }),
        ),
      ),
    );
    expect(assignments.findByDriverUuidAndCarrierUuid('D', 'C')?.dateTerminated).toBe(expected);
    expect(log).toHaveBeenCalledWith(
      'More than one DriverTerminal with driverUuid [D] and carrierUuid [C] is assigned.',
    );
    expect(assignments.findByDriverUuidAndCarrierUuid('D', 'other')).toBeNull();
  });

  test('two open authorisations are reported, and the first one counts', () => {
    const log = vi.spyOn(console, 'error').mockImplementation(() => {});
    const authorisation = { accountId: 'A', assetId: 'D' };
    const { DriverAuthorization: authorisations } = createDaos(
      storeOf([1, 2].map((id) => new DriverAuthorization({ ...authorisation, id }))),
    );
    expect(authorisations.findOpenByAccountIdAndAssetId('A', 'D')?.id).toBe(1);
    expect(log).toHaveBeenCalledWith(
      'More than one driver authorization exists for accountId [A] with asset id [D] this should be resolved immediately.',
    );
  });

  test('a failure is logged and reaches the caller instead of an empty list', () => {
    const log = vi.spyOn(console, 'error').mockImplementation(() => {});
    const store = storeOf([new DriverCargoManifest()]);
    // Replaces query on this one store, so the finder fails inside its logging wrapper. Both the
    // rethrown error and the logged line are then checked.
    vi.spyOn(store, 'query').mockImplementation(() => {
      throw new Error('unreadable');
    });
    expect(() => createDaos(store).DriverCargoManifest.findByDateRange(0, 1)).toThrow('unreadable');
    expect(log).toHaveBeenCalledWith('Failed to find assigned cargo by driver uuid.', expect.any(Error));
  });
});
