/*
 * Runs phones against a seeded server to pin down how messages are delivered, what a driver is
 * told about changes, how positions are taken and what is served over HTTP. A new fake clock and
 * server are made before each test, so the server's time moves only when a test advances it.
 * Records are mostly changed straight through `server.operator`, and the phones then tell what
 * they heard. The tests over HTTP use real connections and a temporary folder instead.
 */
import { mkdirSync, mkdtempSync, rmSync, writeFileSync } from 'node:fs';
import { connect } from 'node:net';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterEach, beforeEach, describe, expect, test } from 'vitest';
import { FakeClock } from '../src/platform/testing/FakeClock.ts';
import {
  CargoManifest,
  Driver,
  DriverContact,
  DriverSetting,
  DutyStatusLogEvent,
  Manager,
  MessagePost,
  ownDriverUuid,
  type RecordClass,
  type StoredRecord,
  Vehicle,
} from '../src/records/index.ts';
import {
  busHeaders,
  busPath,
  callMessage,
  encodeMessage,
  errorTypes,
  message,
  SyncableDataSet,
  SyncRequestOperation,
} from '../src/wire/index.ts';
import { AppFiles } from './AppFiles.ts';
import { openDatabase } from './Database.ts';
import { OperatorServer } from './OperatorServer.ts';
import { demoDrivers, seed } from './seed.ts';
import { TestPhone } from './testing/TestPhone.ts';
import { TestServer } from './testing/TestServer.ts';

/**
 * Ann is also kept by the carrier 'northline', and the topics further down depend on that.
 */
const [ann, ben] = [demoDrivers[0].email, demoDrivers[1].email];
const [annUuid, benUuid] = [ownDriverUuid(ann), ownDriverUuid(ben)];

let clock: FakeClock;
let server: TestServer;
beforeEach(() => {
  clock = new FakeClock('2026-03-02T12:00:00Z');
  server = new TestServer({ clock, allowedOrigins: ['https://localhost'] });
  seed(server.operator, 'secret');
});
afterEach(() => server.close());

const signIn = (email: string) => TestPhone.signIn(server, email, 'secret');
/** Lets requests get to where they wait for something. */
const settled = () => new Promise((resolve) => setTimeout(resolve, 5));
/**
 * Encoded once, so that a test can put it into the text of a batch as it stands. With ReplyTo in
 * it each call leads to one reply, which makes replies a count of the calls carried out.
 */
const isAlive = encodeMessage(new Map([...callMessage('isAlive', []), ['ReplyTo', 'reply']]));
const repliesIn = async (response: Response) => JSON.parse(await response.text()).length;

describe('the bus', () => {
  test('gives messages again until they are confirmed', async () => {
    const phone = await TestPhone.connect(server);
    // The two calls lead to messages 1 and 2. A poll names the last message that the phone has:
    // '0' gets both, '1' gets the second again, and '2', after a third call, gets number 3 alone.
    await phone.send(`[${isAlive},${isAlive}]`);
    const first = await phone.poll('0');
    expect([first.headers.get(busHeaders.last), await repliesIn(first)]).toEqual(['2', 2]);
    expect(await repliesIn(await phone.poll('1'))).toBe(1);
    await phone.send(`[${isAlive}]`);
    const last = await phone.poll('2');
    expect([last.headers.get(busHeaders.last), await repliesIn(last)]).toEqual(['3', 1]);
  });

  test('carries a batch out once, however often it arrives', async () => {
    const phone = await TestPhone.connect(server);
    // Three different numbers lead to only two replies: the repeated 1 is not carried out again,
    // and of 3 and 2, which arrive in the wrong order, one is dropped. All four sends get the same
    // 204.
    for (const batch of [1, 1, 3, 2]) expect(await phone.send(`[${isAlive}]`, batch)).toBe(204);
    expect(await repliesIn(await phone.poll('0'))).toBe(2);
  });

  test('answers a waiting request with the next messages, after 25 seconds, or when there is a newer one', async () => {
    const phone = await TestPhone.connect(server);
    const first = phone.poll('0');
    // Without this pause the clock could move before the request has begun to wait. Its 25 seconds
    // would then start afterwards and never pass.
    await settled();
    clock.advance(25_000);
    expect(await repliesIn(await first)).toBe(0);
    // The second poll takes the place of the first, which ends empty and still at '0'. The two
    // replies therefore go to the newer one and are not lost with a request that the phone has
    // given up.
    const polls = [phone.poll('0'), phone.poll('0')] as const;
    await settled();
    await phone.send(`[${isAlive},${isAlive}]`);
    const [older, newer] = await Promise.all(polls);
    expect([await repliesIn(older), older.headers.get(busHeaders.last)]).toEqual([0, '0']);
    expect([await repliesIn(newer), newer.headers.get(busHeaders.last)]).toEqual([2, '2']);
  });

  test('forgets a session that was silent for ten minutes, and all at a restart', async () => {
    const phone = await TestPhone.connect(server);
    // One second below the limit the send still succeeds, and it starts the ten minutes afresh.
    // After another 600 seconds of silence the session is gone, so the limit itself already counts
    // as too long.
    clock.advance(599_000);
    expect(await phone.send('[]')).toBe(204);
    clock.advance(600_000);
    expect(await phone.send('[]')).toBe(410);
    const other = await TestPhone.connect(server);
    // No time passes here: the restart alone ends the session, with the same 410 as the long
    // silence.
    server.restart();
    expect(await other.send('[]')).toBe(410);
  });

  // The first two bodies are not JSON at all; the other two are JSON, but no list of messages. The
  // call afterwards shows that the session still works.
  test.each(['', 'nonsense', '{}', '"text"'])('refuses the body %j, not the session', async (body) => {
    const phone = await TestPhone.connect(server);
    expect(await phone.send(body)).toBe(400);
    await expect(phone.call('isAlive')).resolves.toBe(true);
  });

  /** Short, because a list that stands twice in another is written once. As a text it would double 64 times. */
  const endless = Array.from({ length: 64 }).reduce<unknown[]>((list) => [list, list], []);
  // Names such as 'constructor' and '__proto__' exist on plain objects by inheritance, so a
  // careless lookup by name would find something under them. Each case has to end in a stated
  // error, not in silence or a broken session.
  const hostile: [name: string, parts: Record<string, unknown>][] = [
    ['an unknown service', { ToSubject: 'constructor', CommandType: '__proto__' }],
    ['a service whose name would never end', { ToSubject: endless, CommandType: 'x' }],
    [
      'an unknown method',
      { ToSubject: callMessage('isAlive', []).get('ToSubject'), CommandType: 'toString:' },
    ],
    ['no arguments', { ...Object.fromEntries(callMessage('isAlive', [])), MethodParms: null }],
    [
      'arguments of another kind',
      { ...Object.fromEntries(callMessage('login', ['a', 'b'])), MethodParms: [1, 2] },
    ],
  ];
  test.each(hostile)('states an error for a call with %s', async (_name, parts) => {
    const phone = await TestPhone.connect(server);
    // The message names a subject for the reply and one for the error, and the rejection shows
    // that the failure reached the sender. The empty stack trace keeps the inner workings of the
    // server out of the answer.
    await expect(
      phone.ask(encodeMessage(message({ ...parts, ReplyTo: 'reply', ErrorTo: 'error' }))),
    ).rejects.toMatchObject({
      type: errorTypes.IllegalArgumentException,
      stackTrace: [],
    });
  });

  test('states an error where the sender waits for the answer to a message that can not be read', async () => {
    const phone = await TestPhone.connect(server);
    // The arguments have a type that nobody knows, yet ErrorTo can still be read beside them, so
    // the error goes to 'mine'. The second message of the batch is carried out all the same, and
    // its reply follows the error.
    await phone.send(
      `[{"ErrorTo":"mine","MethodParms":{"^EncodedType":"unknown","^ObjectID":"1"}},${isAlive}]`,
    );
    const [error, reply] = JSON.parse(await (await phone.poll('0')).text());
    expect([error.ToSubject, reply.ToSubject]).toEqual(['mine', 'reply']);
  });
});

describe('what a driver hears', () => {
  // Ben's topic is asked for as well. Where a case expects to hear nothing of him, that shows a
  // refusal and not merely a missing subscription.
  const topics = [annUuid, `${ann}@northline`, '@manager@northline', `@manager@${ann}`, benUuid];
  const put = <R extends StoredRecord>(record: R) => server.operator.put(record);
  const remove = (record: StoredRecord) => server.operator.remove(record);

  const event = { assetUuid: annUuid, uuid: 'one' };
  // A setting names its driver by account id and has no uuid of the driver in it, but is heard
  // under `annUuid` like an event.
  const setting = { driverAccountId: ann, key: 'units' };
  // Each case makes a change and lists what is heard, as kind and topic. A deleted event is told
  // as one more ADDED, a deleted setting as UPDATED; both come after the ADDED of the `put` that
  // stored the record first.
  const cases: [name: string, change: () => void, heard: string[]][] = [
    ['a new event', () => put(new DutyStatusLogEvent(event)), [`DUTY_STATUS_ADDED ${annUuid}`]],
    [
      'a deleted event',
      () => remove(put(new DutyStatusLogEvent(event))),
      Array(2).fill(`DUTY_STATUS_ADDED ${annUuid}`),
    ],
    [
      'a deleted setting, as a changed one',
      () => remove(put(new DriverSetting(setting))),
      [`DRIVER_SETTING_ADDED ${annUuid}`, `DRIVER_SETTING_UPDATED ${annUuid}`],
    ],
    [
      'a vehicle of the carrier',
      () => put(new Vehicle({ accountId: 'northline' })),
      ['VEHICLE_ADDED @manager@northline'],
    ],
    [
      'a load that another driver gets',
      () => {
        const load = put(new CargoManifest({ driverUuid: annUuid }));
        // The load goes to Ben, but Ann had it before and must hear that it changed, or her phone
        // would go on showing it. A copy is altered because `Records.put` compares with the stored
        // record: if that were altered in place, the two would look alike and nothing would be
        // told.
        put(Object.assign(load.copy(), { driverUuid: benUuid }));
      },
      [`CARGO_MANIFEST_ADDED ${annUuid}`, `CARGO_MANIFEST_UPDATED ${annUuid}`],
    ],
    ['nothing of other drivers', () => put(new DutyStatusLogEvent({ assetUuid: benUuid })), []],
    ['nothing of other accounts', () => put(new Vehicle({ accountId: ben })), []],
    ['nothing where nothing changed', () => put(put(new Driver({ assetId: ben }))), []],
    [
      'several changes of one kind once',
      () =>
        server.operator.change(({ records }) => {
          // Three records change in one transaction, but kind and topic are the same for all of
          // them, so one message is enough.
          for (const assetId of ['1', '2', '3'])
            records.put(new Vehicle({ accountId: 'northline', assetId }));
        }),
      ['VEHICLE_ADDED @manager@northline'],
    ],
  ];
  test.each(cases)('%s', async (_name, change, heard) => {
    const phone = await signIn(ann);
    await phone.subscribe(...topics);
    change();
    expect(await phone.hear()).toEqual(heard);
  });

  test('a message from the manager, and not one of their own', async () => {
    const phone = await signIn(ann);
    await phone.subscribe(...topics);
    const [manager] = server.operator.services.records.all(Manager);
    // The post goes to Ann's row at the carrier, not to her own row, so it is heard under
    // `ann@northline`.
    const [from, to] = [manager?.uuid ?? null, `${ann}@northline`];
    const post = server.operator.post(
      new MessagePost({ assetUuid: from, recipientUuid: to, message: 'Hello' }),
    );
    expect(await phone.hear()).toEqual([`MESSAGE_POST_ADDED ${to}`]);
    // Both calls come from the phone that is listening, and neither may come back to it as news.
    await phone.call('markAsRead', [post]);
    await phone.call('postMessage', new MessagePost({ assetUuid: to, recipientUuid: from, message: 'Hi' }));
    expect(await phone.hear()).toEqual([]);
  });

  test('what the other phone did, but not what this one did', async () => {
    const [phone, other, stranger] = [await signIn(ann), await signIn(ann), await signIn(ben)];
    // Ben subscribes to Ann's topic too, so his empty list further down comes from the server's
    // choice and not from his own.
    for (const one of [phone, other, stranger]) await one.subscribe(annUuid, benUuid);
    const params = new Map(Object.entries({ driverAccountId: ann }));
    const dataSet = new SyncableDataSet({
      queryName: 'findDriverSettingByDriverAccountId',
      resultTypeFqcn: DriverSetting.type,
      params,
    });
    const newState = new DriverSetting({ ...setting, id: 1 });
    await phone.call('coldSync', dataSet, [new SyncRequestOperation({ type: 'NEW', newState })]);
    expect(await phone.hear()).toEqual([]);
    expect(await other.hear()).toEqual([`DRIVER_SETTING_ADDED ${annUuid}`]);
    expect(await stranger.hear()).toEqual([]);
    await phone.call('addDriverContact', ben, 'Ben', 'Carter');
    // One call stores a contact on each side. Ben hears of the one that is his, under his own
    // uuid.
    expect(server.operator.services.records.all(DriverContact)).toHaveLength(2);
    expect(await stranger.hear()).toEqual([`DRIVER_CONTACT_ADDED ${benUuid}`]);
  });

  test('nothing any more after signing out', async () => {
    const phone = await signIn(ann);
    await phone.subscribe(annUuid);
    await phone.call('logout');
    // The event comes after the sign-out, and the earlier subscription must no longer count,
    // although the phone can still ask for messages.
    put(new DutyStatusLogEvent(event));
    expect(await phone.hear()).toEqual([]);
  });
});

describe('positions', () => {
  // A string is sent as it stands, which lets a test send something that is not JSON; an object is
  // encoded first. Only the status comes back.
  const upload = async (query: string, body: object | string) => {
    const url = `http://localhost/transportation-management-service/Location${query}`;
    const text = typeof body === 'string' ? body : JSON.stringify(body);
    return (await server.http(url, { method: 'POST', body: text })).status;
  };
  const stored = () => server.operator.services.database.all('SELECT accountId, value FROM positions');

  test('are taken with the token of the account that sends them', async () => {
    const auth_token = server.operator.services.credentials.tokenOf(ann);
    const position = { location: { coords: { latitude: 41.5 } } };
    // Token and address may come in the body or in the query, and capitals in the address make no
    // difference. Either way the stored value is the bare position, without the token or the
    // address, so both uploads leave equal rows.
    expect(await upload('', { ...position, auth_token, email: 'Ann@example.com' })).toBe(200);
    expect(await upload(`?auth_token=${auth_token}&email=${ann}`, position)).toBe(200);
    const row = { accountId: ann, value: JSON.stringify(position) };
    expect(stored()).toEqual([row, row]);
  });

  // The wrong token has 64 characters like a real one, and the object has a `length` of 64, so a
  // look at the length alone would let both through.
  test.each([
    ['no token', 401, { email: ann }],
    ['a wrong token', 401, { email: ann, auth_token: 'x'.repeat(64) }],
    ['a token that is no text', 401, { email: ann, auth_token: { length: 64 } }],
    ['no JSON', 400, 'nonsense'],
  ])('are refused with %s', async (_name, status, body) => {
    expect(await upload('', body)).toBe(status);
    expect(stored()).toEqual([]);
  });
});

describe('over HTTP', () => {
  let folder: string;
  beforeEach(() => {
    folder = mkdtempSync(join(tmpdir(), 'server-'));
  });
  afterEach(() => rmSync(folder, { recursive: true, force: true }));

  test('too much is refused in a way that the app hears, wherever it comes from', async () => {
    const origin = { Origin: 'https://localhost' };
    const home = await server.listen();
    const opened = await fetch(home + busPath, { headers: origin });
    const session = opened.headers.get(busHeaders.session) ?? '';
    // A browser lets a page of another origin read such a header only if it is listed here.
    // Without that the app could not learn the name of its session.
    expect(opened.headers.get('Access-Control-Expose-Headers')).toContain(busHeaders.session);
    const headers = { ...origin, [busHeaders.session]: session, [busHeaders.batch]: '1' };
    const refused = await fetch(home + busPath, {
      method: 'POST',
      headers,
      body: `["${'x'.repeat(20_000_000)}"]`,
    });
    expect(refused.status).toBe(413);
    // The refusal needs this header just as a success does; otherwise the browser would show the
    // app a failed request and hide the 413.
    expect(refused.headers.get('Access-Control-Allow-Origin')).toBe('https://localhost');
    // A foreign origin still gets an answer, but without the header a browser does not let the
    // page there read it.
    const foreign = await fetch(home + busPath, { headers: { Origin: 'https://example.com' } });
    expect(foreign.headers.get('Access-Control-Allow-Origin')).toBeNull();
  });

  test('the files of the app are served, and no others', async () => {
    mkdirSync(join(folder, 'app', 'assets'), { recursive: true });
    writeFileSync(join(folder, 'app', 'index.html'), 'start');
    writeFileSync(join(folder, 'app', 'assets', 'a.js'), 'script');
    // This lies beside the served folder, not in it, so a path that climbs out by one step would
    // reach it.
    writeFileSync(join(folder, 'secret.txt'), 'secret');
    const served = new TestServer({ appFiles: new AppFiles(join(folder, 'app')) });
    const { port } = new URL(await served.listen());
    // Not with `fetch`, which tidies addresses up.
    const get = (path: string) =>
      new Promise<string>((resolve, reject) => {
        let answer = '';
        // 'Connection: close' makes the server end the connection after its answer, and that end
        // is what resolves the promise. With a connection kept open the test would wait on.
        const socket = connect(Number(port), '127.0.0.1', () =>
          socket.write(`GET ${path} HTTP/1.1\r\nHost: localhost\r\nConnection: close\r\n\r\n`),
        );
        socket.on('data', (data) => {
          answer += data;
        });
        socket.on('end', () => resolve(answer));
        socket.on('error', reject);
      });
    expect(await get('/')).toMatch(/^HTTP\/1.1 200 [\s\S]*text\/html[\s\S]*start$/);
    expect(await get('/assets/a.js')).toMatch(/^HTTP\/1.1 200 [\s\S]*script$/);
    // These are plain and encoded ways out of the folder, a folder in place of a file, a doubled
    // slash and a target with no slash at all. Either 400 or 404 will do.
    for (const path of [
      '/../secret.txt',
      '/%2e%2e/secret.txt',
      '/..%2fsecret.txt',
      '/assets',
      '//secret.txt',
      'x',
    ])
      expect(await get(path)).toMatch(/^HTTP\/1.1 40[04] /);
    served.close();
  });

  test('a file outlives a server that was killed', () => {
    const file = join(folder, 'server.sqlite');
    // This server is never closed, so the next one finds the file as it was left, without any
    // tidying up at the end.
    const killed = new OperatorServer(openDatabase(file), { passwordCost: 2 });
    seed(killed, 'secret');
    // The last id goes to a vehicle that is then removed, so no stored record has it any more. The
    // next vehicle must still get the number after it, which shows that the counter is kept in the
    // file and not derived from the records.
    const last = killed.put(new Vehicle({ assetId: '7' }));
    killed.remove(last);
    // Left behind as if in the middle of a write.
    mkdirSync(`${file}.lock`, { recursive: true });
    const next = new OperatorServer(openDatabase(file), { passwordCost: 2 });
    const types: RecordClass<StoredRecord>[] = [Driver, CargoManifest, MessagePost, Vehicle];
    for (const type of types)
      expect(next.services.records.all(type)).toEqual(killed.services.records.all(type));
    expect(next.services.credentials.check(ann, 'secret')).toBe(true);
    expect(next.services.credentials.tokenOf(ann)).toBe(killed.services.credentials.tokenOf(ann));
    expect(next.put(new Vehicle({ assetId: '8' })).id).toBe(Number(last.id) + 1);
    // The file already holds the demo data, so seeding it again reports false.
    expect(seed(next, 'other')).toBe(false);
  });
});
