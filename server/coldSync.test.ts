/*
 * Checks coldSync by the answers it returns and by the records that are left afterwards. Each test
 * starts from a new server on which Ann and Ben are registered, and it is Ann's phone that syncs.
 * A test prepares the server's side with `put`, sends operations through `exchange` together with
 * a query from `dataSetOf`, and reads the result back with `all`. What `put` stores bypasses the
 * rights of Ann, which apply only within `exchange`.
 */
import { beforeEach, describe, expect, test } from 'vitest';
import {
  Carrier,
  classOf,
  Driver,
  DriverAuthorization,
  DriverCodriver,
  DriverContact,
  DriverLog,
  DriverSetting,
  DriverTerminal,
  DutyStatusLogEvent,
  LogEvent,
  ownDriverUuid,
  type RecordClass,
  type StoredRecord,
  Vehicle,
} from '../src/records/index.ts';
import {
  ConflictResponse,
  DeleteResponse,
  errorTypes,
  IdChangeResponse,
  type ServerError,
  SyncableDataSet,
  SyncRequestOperation,
  type SyncResponse,
} from '../src/wire/index.ts';
import { registerDriver } from './accounts.ts';
import { coldSync } from './coldSync.ts';
import { Rights } from './Rights.ts';
import { registrationOf } from './testing/accounts.ts';
import { TestServer } from './testing/TestServer.ts';

const ann = 'ann@example.com';
const ben = 'ben@example.com';
const [annUuid, benUuid] = [ownDriverUuid(ann), ownDriverUuid(ben)];
const today = 1_750_000_000_000;
/**
 * Far outside the window of the date range queries below, so an event of this time can be stored
 * and still not belong to the query.
 */
const lastYear = today - 365 * 86_400_000;

let server: TestServer;
beforeEach(() => {
  server = new TestServer();
  server.operator.change((services) => {
    for (const email of [ann, ben]) registerDriver(services, registrationOf(email));
    // A row that a carrier keeps for Ann. It is what lets her query the assets of the account
    // 'carrier'.
    services.records.put(new Driver({ assetId: ann, accountId: 'carrier', uuid: `${ann}@carrier` }));
    // The same for a carrier that has removed her: the row exists but is marked as deleted, and
    // the last group expects it to give no access.
    const removed = { accountId: 'former', uuid: `${ann}@former`, deleted: true };
    services.records.put(new Driver({ assetId: ann, ...removed }));
  });
});

/**
 * Spans one second to either side of today: events at today are found, those at lastYear are not.
 */
const window = { startDate: today - 1000, endDate: today + 1000 };
/**
 * One query for each type, with parameters that Ann may use. Tests of refusals start from these
 * and spoil a single thing, so that the error can only come from that.
 */
const dataSets = new Map<RecordClass, [query: string, parameters: Record<string, unknown>]>([
  [LogEvent, ['findAllLogEventByAssetUuidAndDateRange', { ...window, assetUuid: annUuid }]],
  [DriverLog, ['findAllDriverLogByAssetUuidAndDateRange', { ...window, assetUuid: annUuid }]],
  [DriverSetting, ['findDriverSettingByDriverAccountId', { driverAccountId: ann }]],
  [DriverTerminal, ['findDriverTerminalByDriverUuid', { driverUuid: annUuid }]],
  [Driver, ['findLatestDriverByAssetId', { assetId: ann, deleted: false }]],
  [DriverAuthorization, ['findDriverAuthorizationByDriverAccountId', { driverAccountId: ann }]],
  [Carrier, ['findCarrierAllByAccountId', { accountId: 'carrier' }]],
  [Vehicle, ['findVehicleByAccountId', { accountId: ann }]],
  [DriverContact, ['findDriverContactByDriverUuid', { driverUuid: annUuid }]],
  [
    DriverCodriver,
    ['findDriverCodriverByDriverUuidOrCodriverUuid', { driverUuid: annUuid, codriverUuid: annUuid }],
  ],
]);

/**
 * The changed parameters win over the usual ones: `{ assetUuid: benUuid }` swaps the driver and
 * keeps the dates. The cast hides that a type without an entry in dataSets would fail here.
 */
function dataSetOf(type: RecordClass, changed: Record<string, unknown> = {}) {
  const [queryName, parameters] = dataSets.get(type) as [string, Record<string, unknown>];
  const params = new Map(Object.entries({ ...parameters, ...changed }));
  return new SyncableDataSet({ queryName, resultTypeFqcn: type.type, params });
}

/**
 * Runs one whole request as a single change, so an error in a later operation also undoes the
 * earlier ones. The rights are built anew each time and thus see the rows stored so far.
 */
function exchange(dataSet: SyncableDataSet, ...operations: Partial<SyncRequestOperation>[]): SyncResponse[] {
  return server.operator.change(({ records }) => {
    const sent = operations.map((operation) => new SyncRequestOperation(operation));
    return coldSync(records, new Rights(records, ann), dataSet, sent);
  });
}

/**
 * Returns the record as stored, with the id that the server gave it. Tests need that id to send
 * the record back as an expected state.
 */
const put = <R extends StoredRecord>(record: R) => server.operator.put(record);
const all = <R extends StoredRecord>(type: RecordClass<R>) => server.operator.services.records.all(type);
/**
 * Changes a copy, so the record passed in can still serve as the expected state.
 */
const changed = <R extends StoredRecord>(record: R, values: Partial<R>): R =>
  Object.assign(record.copy(), values);

/** "ConflictResponse old other new": the kind of answer and the comments of the events in it. */
const inShort = (response: SyncResponse) =>
  [
    response.constructor.name.replace('Response', ''),
    ...Object.values(response).map((value) =>
      value === null ? '-' : value instanceof LogEvent ? value.comments : value,
    ),
  ].join(' ');

/**
 * The uuid is 'one' unless a test overrides it, so two events made here count as the same record
 * even when their comments differ.
 */
const event = (comments: string, values: Partial<DutyStatusLogEvent> = {}) =>
  new DutyStatusLogEvent({ assetUuid: annUuid, uuid: 'one', time: today, comments, ...values });

describe('a record that the phone knows from the server as "old"', () => {
  // Further changes for two of the names in the onServer column: 'elsewhere' moves the event out
  // of the date range, 'given' hands it to Ben. Other names only become the comments of the event.
  const states: Record<string, Partial<DutyStatusLogEvent>> = {
    elsewhere: { time: lastYear },
    given: { assetUuid: benUuid },
  };
  // The column `then` holds the comments of the one event left on the server, or null for none. An
  // update that the server already has is answered as done, so a request may be repeated. An event
  // that now belongs to Ben counts as gone: the conflict shows "-" in place of the server's state,
  // and a deletion is confirmed while Ben's event stays.
  const cases: [
    sent: 'UNCHANGED' | 'UPDATED' | 'DELETED',
    onServer: string | null,
    answer: string,
    then: string | null,
  ][] = [
    ['UNCHANGED', 'old', '', 'old'],
    ['UNCHANGED', 'other', 'Update other', 'other'],
    ['UNCHANGED', 'elsewhere', 'Delete old', 'elsewhere'],
    ['UNCHANGED', 'given', 'Delete old', 'given'],
    ['UNCHANGED', null, 'Delete old', null],
    ['UPDATED', 'old', 'Update new', 'new'],
    ['UPDATED', 'new', 'Update new', 'new'],
    ['UPDATED', 'other', 'Conflict old other new', 'other'],
    ['UPDATED', 'given', 'Conflict old - new', 'given'],
    ['UPDATED', null, 'Conflict old - new', null],
    ['DELETED', 'old', 'Delete old', null],
    ['DELETED', 'other', 'Conflict old other -', 'other'],
    ['DELETED', 'given', 'Delete old', 'given'],
    ['DELETED', null, 'Delete old', null],
  ];
  test.each(cases)('%s, while the server has "%s": %s', (type, onServer, answer, then) => {
    // Stored first in every case, so that the phone's expected state carries a real id of the
    // server. Only then is it removed or overwritten to play what happened since.
    const expectedState = put(event('old'));
    if (onServer === null) server.operator.remove(expectedState);
    else put(changed(expectedState, { comments: onServer, ...states[onServer] }));
    // Only an update sends a new state; for the other two kinds it is null.
    const newState = type === 'UPDATED' ? changed(expectedState, { comments: 'new' }) : null;
    const responses = exchange(dataSetOf(LogEvent), { type, expectedState, newState });
    // Without any response the joined string is empty, which is the answer expected where phone
    // and server agree.
    expect(responses.map(inShort).join()).toBe(answer);
    expect(all(LogEvent).map(({ comments }) => comments)).toEqual(then === null ? [] : [then]);
  });

  // The new time lies outside the window. The single answer shows that the event is not also
  // reported as deleted just because the query no longer finds it.
  test('is stored although the change takes it out of the query', () => {
    const expectedState = put(event('old'));
    const newState = changed(expectedState, { comments: 'new', time: lastYear });
    const responses = exchange(dataSetOf(LogEvent), { type: 'UPDATED', expectedState, newState });
    expect(responses.map(inShort)).toEqual(['Update new']);
    expect(all(LogEvent)).toEqual([newState]);
  });
});

describe('a new record', () => {
  // The id is the one the phone made up, and it comes back as oldId. Events must name LogEvent as
  // their type, since dataSets has no entry for DutyStatusLogEvent.
  const add = (record: StoredRecord, type = classOf(record), id = 5) =>
    exchange(dataSetOf(type), { type: 'NEW', newState: Object.assign(record, { id }) });

  test('gets an id of the server, whatever record has the id that it was sent with', () => {
    // Dated last year so that it stays out of the query; otherwise it would be told to the phone
    // as a further response.
    const other = put(event('other', { uuid: 'two', time: lastYear }));
    const [response] = exchange(dataSetOf(LogEvent), {
      type: 'NEW',
      newState: event('new', { id: other.id }),
    }) as [IdChangeResponse];
    expect(response.oldId).toBe(other.id);
    // If the stored event has the id 7, the new one that was sent with 7 too becomes 8, and the
    // stored one is not overwritten.
    expect(all(LogEvent).map(({ id, comments }) => [id, comments])).toEqual([
      [other.id, 'other'],
      [Number(other.id) + 1, 'new'],
    ]);
  });

  // Covers a phone that repeats a request whose answer got lost. The second answer equals the
  // first, with the comments 'new' rather than 'edited'.
  test('whose uuid is there already is the same one, as the server has it', () => {
    const first = add(event('new'), LogEvent);
    expect(add(event('edited'), LogEvent)).toEqual(first);
    expect(all(LogEvent)).toHaveLength(1);
  });

  // The answer has neither an expected nor an actual state, only the requested one. The server
  // must therefore remember the uuid after the record itself is gone, or the resent event would be
  // taken for a new one.
  test('sent again does not come back when another phone has deleted it', () => {
    const [added] = add(event('new'), LogEvent) as [IdChangeResponse];
    server.operator.remove(added.entity as DutyStatusLogEvent);
    expect(add(event('new'), LogEvent).map(inShort)).toEqual(['Conflict - - new']);
    expect(all(LogEvent)).toEqual([]);
  });

  // Here the deletion comes through a sync, and the restart shows that the memory of it is not
  // lost with the process. The second phone uses the id 6, but the uuid is again 'one', and that
  // decides. An event with another uuid is still accepted afterwards.
  test('that another phone has made of the same report does not come back once it was deleted', () => {
    const [added] = add(event('drive'), LogEvent) as [IdChangeResponse];
    exchange(dataSetOf(LogEvent), { type: 'DELETED', expectedState: added.entity });
    server.restart();
    expect(add(event('drive', { comments: 'reported' }), LogEvent, 6).map(inShort)).toEqual([
      'Conflict - - reported',
    ]);
    expect(add(event('other', { uuid: 'other' }), LogEvent, 7)).toHaveLength(1);
    expect(all(LogEvent).map(({ comments }) => comments)).toEqual(['other']);
  });

  // The phone gets the edited entity under its old id 5, so it takes over the later change instead
  // of undoing it.
  test('sent again leaves alone what another phone has changed', () => {
    const [added] = add(event('new'), LogEvent) as [IdChangeResponse];
    const edited = put(changed(added.entity as DutyStatusLogEvent, { comments: 'edited' }));
    expect(add(event('new'), LogEvent)).toEqual([new IdChangeResponse({ entity: edited, oldId: 5 })]);
    expect(all(LogEvent)).toEqual([edited]);
  });

  test('may have the name of a vehicle that was deleted', () => {
    // The uuid is built from name and account, so a vehicle entered again has the same uuid as the
    // deleted one. Unlike an event, it must be accepted all the same.
    const vehicle = () => new Vehicle({ accountId: ann, assetId: '7', uuid: `7@${ann}`, version: 0 });
    const [added] = add(vehicle()) as [IdChangeResponse];
    exchange(dataSetOf(Vehicle), { type: 'DELETED', expectedState: added.entity });
    add(vehicle(), Vehicle, 6);
    expect(all(Vehicle)).toHaveLength(1);
  });

  // Driver account and key identify a setting. The phone that sends 'Standard' is given the stored
  // 'Metric' under its own id 5.
  test('is none where a setting has its key already: the stored value stays', () => {
    const setting = (value: string) => new DriverSetting({ driverAccountId: ann, key: 'units', value });
    const stored = put(setting('Metric'));
    expect(add(setting('Standard'))).toEqual([new IdChangeResponse({ entity: stored, oldId: 5 })]);
    expect(all(DriverSetting)).toEqual([stored]);
  });

  // With no uuid to go by, equal content makes two assignments the same, so sending one twice does
  // not store it twice.
  test('is none where one without a uuid has the same content', () => {
    const assignment = () =>
      new DriverTerminal({ driverUuid: annUuid, carrierUuid: 'c', dateCreated: today });
    const stored = put(assignment());
    expect(add(assignment())).toEqual([new IdChangeResponse({ entity: stored, oldId: 5 })]);
    expect(all(DriverTerminal)).toEqual([stored]);
  });

  // Both operations concern equal content in one request. Were the new record simply merged into
  // the stored one, the deletion that follows would remove both and leave the phone with a record
  // that the server lacks.
  test('survives when the phone has deleted another one like it', () => {
    const assignment = () =>
      new DriverTerminal({ driverUuid: annUuid, carrierUuid: 'c', dateCreated: today });
    const expectedState = put(assignment());
    const newState = Object.assign(assignment(), { id: 5 });
    exchange(dataSetOf(DriverTerminal), { type: 'NEW', newState }, { type: 'DELETED', expectedState });
    expect(all(DriverTerminal)).toHaveLength(1);
  });
});

// Of the three events one fits; the second fails on its date and the third on its driver.
test('records that the phone has not mentioned are told, and no others', () => {
  put(event('mine'));
  put(event('old', { uuid: 'two', time: lastYear }));
  put(event('of Ben', { uuid: 'three', assetUuid: benUuid }));
  expect(exchange(dataSetOf(LogEvent)).map(inShort)).toEqual(['NewRemoteEntity mine']);
});

describe('nothing is stored in the name of others', () => {
  // Each query is one that Ann may ask, so what is refused is the record and not the request. That
  // is why a conflict is expected here rather than an error.
  const refused: [name: string, type: RecordClass, record: StoredRecord][] = [
    ['an event of another driver', LogEvent, event('forged', { assetUuid: benUuid })],
    ['a setting of another driver', DriverSetting, new DriverSetting({ driverAccountId: ben, key: 'units' })],
    ['a row of a driver', Driver, new Driver({ assetId: ann, accountId: ben })],
    ['an asset of the carrier', Carrier, new Carrier({ accountId: 'carrier', assetId: '1' })],
    ['a contact', DriverContact, new DriverContact({ driverUuid: annUuid, contactUuid: benUuid })],
    [
      'the answer of a co-driver',
      DriverCodriver,
      new DriverCodriver({ driverUuid: annUuid, codriverUuid: benUuid }),
    ],
    [
      'a grant to an account that does not keep the driver',
      DriverAuthorization,
      new DriverAuthorization({ driverAccountId: ann, accountId: 'stranger', assetId: ann }),
    ],
  ];
  test.each(refused)('%s', (_name, type, record) => {
    // Compared with the state before and not with an empty list, because the setup has already
    // stored rows of drivers.
    const before = all(classOf(record));
    const newState = Object.assign(record, { id: 5 });
    const responses = exchange(dataSetOf(type), { type: 'NEW', newState });
    expect(responses[0]).toEqual(new ConflictResponse({ requestedNew: newState }));
    expect(all(classOf(record))).toEqual(before);
  });

  // Both records are ones that Ann may read. The answer returns the server's state as actualNew,
  // from which the phone can restore what it had.
  test("nor is an own record given away, or the carrier's changed", () => {
    const expectedState = put(event('mine'));
    const newState = changed(expectedState, { assetUuid: benUuid });
    const [response] = exchange(dataSetOf(LogEvent), { type: 'UPDATED', expectedState, newState });
    expect(response).toEqual(
      new ConflictResponse({ expected: expectedState, actualNew: expectedState, requestedNew: newState }),
    );
    const carrier = put(new Carrier({ accountId: 'carrier', assetId: '1' }));
    expect(exchange(dataSetOf(Carrier), { type: 'DELETED', expectedState: carrier })).toEqual([
      new ConflictResponse({ expected: carrier, actualNew: carrier }),
    ]);
  });
});

describe('co-drivers', () => {
  // Ann asks Ben here. His address has a space and capitals, as it may be typed on a phone, and
  // the proposal already claims that he accepted.
  const proposal = new DriverCodriver({
    id: 5,
    driverUuid: ' Ben@Example.com@ Ben@Example.com',
    accountId: ' Ben@Example.com',
    codriverUuid: annUuid,
    codriverAccountId: ann,
    accepted: true,
  });

  // The proposal names Carl as the one who asks. What gets stored is Ann's own account and name,
  // so Ben cannot be misled.
  test('hear who really asks them', () => {
    const newState = changed(proposal, { codriverAccountId: 'carl@example.com', codriverFirstName: 'Carl' });
    exchange(dataSetOf(DriverCodriver), { type: 'NEW', newState });
    const asking = { codriverAccountId: ann, codriverFirstName: 'Ann', codriverLastName: 'Lee' };
    expect(all(DriverCodriver)).toMatchObject([asking]);
  });

  // The typed address is brought to the form of Ben's own uuid, and the claimed consent is reset
  // to null. Once Ben has accepted, the same proposal sent again must not reset his answer.
  test('are asked at the address that was meant, and nobody consents for them', () => {
    exchange(dataSetOf(DriverCodriver), { type: 'NEW', newState: proposal });
    expect(all(DriverCodriver)).toMatchObject([{ driverUuid: benUuid, accountId: ben, accepted: null }]);
    put(changed(all(DriverCodriver)[0] as DriverCodriver, { accepted: true }));
    exchange(dataSetOf(DriverCodriver), { type: 'NEW', newState: proposal });
    expect(all(DriverCodriver)).toMatchObject([{ accepted: true }]);
  });

  // An oversized value is refused outright. Three proposals that differ only in their date leave
  // one row, the first, so repeated asking cannot pile up records on Ben's phone.
  test('keep room on their phone for their own log, whoever asks them', () => {
    const ask = (values: Partial<DriverCodriver>) =>
      exchange(dataSetOf(DriverCodriver), { type: 'NEW', newState: changed(proposal, values) });
    ask({ accountId: 'x'.repeat(1_000_000) });
    expect(all(DriverCodriver)).toEqual([]);
    for (const dateAssigned of [1, 2, 3]) ask({ dateAssigned });
    expect(all(DriverCodriver)).toMatchObject([{ dateAssigned: 1 }]);
  });

  // In these rows driverUuid is the driver who was asked, and the last value tells whether the
  // update is stored. In the third case Ann is the one who asked, so she may not accept for Ben.
  const answers: [name: string, driverUuid: string, changes: Partial<DriverCodriver>, stored: boolean][] = [
    ['the driver who was asked answers', annUuid, { accepted: true }, true],
    ['but changes nothing else', annUuid, { accepted: true, codriverFirstName: 'X' }, false],
    ['and nobody answers for another', benUuid, { accepted: true }, false],
  ];
  test.each(answers)('%s', (_name, driverUuid, changes, stored) => {
    const codriverUuid = driverUuid === annUuid ? benUuid : annUuid;
    const expectedState = put(new DriverCodriver({ driverUuid, codriverUuid }));
    const newState = changed(expectedState, changes);
    exchange(dataSetOf(DriverCodriver), { type: 'UPDATED', expectedState, newState });
    expect(all(DriverCodriver)).toEqual([stored ? newState : expectedState]);
  });
});

// A contact is a pair of rows, one for each driver. The phone sends the deletion of its own row
// only and is answered for that one, yet Ben's row must go as well.
test('a deleted contact is gone on both sides', () => {
  const expectedState = put(new DriverContact({ driverUuid: annUuid, contactUuid: benUuid }));
  put(new DriverContact({ driverUuid: benUuid, contactUuid: annUuid }));
  expect(exchange(dataSetOf(DriverContact), { type: 'DELETED', expectedState })).toEqual([
    new DeleteResponse({ entity: expectedState }),
  ]);
  expect(all(DriverContact)).toEqual([]);
});

// A phone is told to delete known records that the server does not find. A wrong query that just
// found nothing would therefore empty the phone, so it has to fail as a whole.
describe('a request that would make a phone delete its records is an error instead', () => {
  const { IllegalArgumentException, UnauthorizedException } = errorTypes;
  // The fields are overwritten afterwards because dataSetOf itself pairs each type with its
  // matching query.
  const wrongType = dataSetOf(LogEvent);
  wrongType.resultTypeFqcn = DriverLog.type;
  const otherQuery = dataSetOf(LogEvent);
  otherQuery.queryName = 'findLogEventAll';
  const cases: [name: string, SyncableDataSet, error: object, operation?: object][] = [
    ["another driver's uuid", dataSetOf(LogEvent, { assetUuid: benUuid }), UnauthorizedException],
    ['one of two uuids', dataSetOf(DriverCodriver, { codriverUuid: benUuid }), UnauthorizedException],
    ["another driver's settings", dataSetOf(DriverSetting, { driverAccountId: ben }), UnauthorizedException],
    [
      "the account of a carrier as one's own",
      dataSetOf(DriverSetting, { driverAccountId: 'carrier' }),
      UnauthorizedException,
    ],
    [
      'the assets of a carrier that has removed the driver',
      dataSetOf(Carrier, { accountId: 'former' }),
      UnauthorizedException,
    ],
    ['a missing parameter', dataSetOf(LogEvent, { startDate: null }), IllegalArgumentException],
    ['a parameter of another kind', dataSetOf(LogEvent, { startDate: 'x' }), IllegalArgumentException],
    ['a query of another type', wrongType, IllegalArgumentException],
    ['a query that phones do not use', otherQuery, IllegalArgumentException],
    [
      'a state of another type',
      dataSetOf(LogEvent),
      IllegalArgumentException,
      { newState: new Vehicle({ id: 1 }) },
    ],
    ['no record at all', dataSetOf(LogEvent), IllegalArgumentException, { newState: 'x' }],
  ];
  // A valid new event goes ahead of the faulty operation, if there is one. Only 'stays' may
  // remain, which shows that the error also takes back what had been accepted before it.
  test.each(cases)('%s', (_name, dataSet, type, operation) => {
    put(event('stays'));
    const operations = operation ? [{ type: 'NEW' as const, ...operation }] : [];
    // Caught by hand so that the stored events can be checked after the error. If nothing is
    // thrown, this stays undefined and reading its type fails the test.
    let thrown: unknown;
    try {
      exchange(dataSet, { type: 'NEW', newState: event('undone', { id: 5, uuid: 'two' }) }, ...operations);
    } catch (error) {
      thrown = error;
    }
    expect((thrown as ServerError).type).toBe(type);
    expect(all(LogEvent).map(({ comments }) => comments)).toEqual(['stays']);
  });
});
