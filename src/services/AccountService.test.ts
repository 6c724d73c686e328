import { beforeEach, describe, expect, test, vi } from 'vitest';
import { Driver, FuelLogEvent, LocalUser, LogEvent, MessagePost } from '../records/index.ts';
import { entryKey } from '../store/entries.ts';
import { UserImpl } from '../wire/payloads.ts';
import { errorTypes, ServerError } from '../wire/ServerError.ts';
import { AccountService, type AccountSurroundings } from './AccountService.ts';
import { StorageKeys } from './StorageKeys.ts';
import { TaskManager } from './TaskManager.ts';
import { event, TestPhone } from './testing/phone.ts';

let phone: TestPhone;
let account: AccountService;
let tasks: TaskManager;
let online: boolean;
let hasUnsentImages: boolean;
/** What the server answers, by the name of the call. */
let answers: Record<string, () => Promise<unknown>>;
let password: Promise<string | null>;
/** What happened outside, in its order. */
let happened: string[];

const note = (what: string) => () => void happened.push(what);
const settled = () => new Promise((resolve) => setTimeout(resolve));

function newAccount(): AccountService {
  const { cache, clock, events, storage, stores, toCome } = phone;
  tasks = new TaskManager(clock);
  const surroundings: AccountSurroundings = {
    clock,
    events,
    stores,
    toCome,
    cache,
    tasks,
    keys: new StorageKeys(storage),
    remote: {
      ask: ((name: string, ...values: string[]) => {
        happened.push([name, ...values].join(' '));
        return answers[name]?.() ?? Promise.resolve(null);
      }) as unknown as AccountSurroundings['remote']['ask'],
      endSignIn: note('session ended'),
      isOnline: () => online,
    },
    signInNamePrefix: 'PREFIX@',
    askPassword: (title) => {
      happened.push(title);
      return password;
    },
    navigation: { show: async (page) => void happened.push(page) },
    images: { hasUnsentImages: () => hasUnsentImages },
    activities: [
      () => events.fire('SyncComplete'),
      () => {
        throw new Error('broken');
      },
      note('tracking stopped'),
    ],
    traces: [toCome, cache, { clear: note('traces cleared') }],
  };
  return new AccountService(surroundings);
}

beforeEach(() => {
  for (const level of ['info', 'error'] as const) vi.spyOn(console, level).mockImplementation(() => {});
  [online, hasUnsentImages, answers, happened, password] = [true, false, {}, [], Promise.resolve(null)];
  phone = new TestPhone();
  account = newAccount();
  account.setLocalUser(new LocalUser({ accountId: '77', email: 'ann@example.com', password: 'old' }));
  phone.cache.loadAll();
});

test('the phone knows one user, also when the app ends while another one is stored', () => {
  phone.storage.changesLeft = 1;
  expect(() => account.setLocalUser(new LocalUser({ accountId: '88' }))).toThrow('full');
  phone = phone.restart();
  expect(newAccount().getLocalUser()).not.toBeNull();
  newAccount().setLocalUser(new LocalUser({ accountId: '77', password: 'new' }));
  expect(phone.stores.live.query('findLocalUserAll', {})).toMatchObject([
    { accountId: '77', password: 'new' },
  ]);
});

test('whoever signs in takes the place of a user whose entry is damaged', () => {
  phone.storage.setItem(entryKey(LocalUser, '77'), '{"accountId":"77", "ema');
  phone = phone.restart();
  expect(newAccount().getLocalUser()).toBeNull();
  newAccount().setLocalUser(new LocalUser({ accountId: '77', email: 'ann@example.com' }));
  phone = phone.restart();
  expect(newAccount().getLocalUser()?.email).toBe('ann@example.com');
});

describe('signing in again', () => {
  const refused = () => Promise.reject(new ServerError(errorTypes.FailedAuthenticationException));

  test('uses what is stored and never logs the name that the server knows', async () => {
    await account.reLogin();
    expect(happened).toEqual(['login PREFIX@ann@example.com old']);
    expect(JSON.stringify(vi.mocked(console.info).mock.calls)).not.toContain('PREFIX');
  });

  test('asks once for the password that the server wants, and signs in with it at once', async () => {
    answers = { login: refused };
    password = settled().then(() => {
      password = Promise.resolve(null);
      return 'new';
    });
    await Promise.all([account.reLogin(), account.reLogin()]);
    expect(happened).toEqual([
      'login PREFIX@ann@example.com old',
      'login PREFIX@ann@example.com old',
      'Please enter your password',
      'login PREFIX@ann@example.com new',
      'Please enter your password',
    ]);
    expect(phone.restart().account.getLocalUser()?.password).toBe('new');

    // Who cancels is left alone for a while.
    await account.reLogin();
    expect(happened.at(-1)).toBe('login PREFIX@ann@example.com new');
    phone.clock.advance(300_000);
    await account.reLogin();
    expect(happened.at(-1)).toBe('Please enter your password');
  });

  test('asks for none when the refused one has been replaced meanwhile', async () => {
    answers = { login: () => settled().then(refused) };
    const signingIn = account.reLogin();
    account.setLocalUser(new LocalUser({ accountId: '77', email: 'ann@example.com', password: 'new' }));
    await signingIn;
    expect(happened).toEqual(['login PREFIX@ann@example.com old']);
  });

  test('gives a late password to nobody else', async () => {
    answers = { login: refused };
    password = settled().then(() => 'late');
    const asking = account.reLogin();
    await Promise.resolve();
    account.setLocalUser(new LocalUser({ accountId: '88', password: 'other' }));
    await asking;
    expect(account.getLocalUser()?.password).toBe('other');
  });

  test('brings the token that the phone lacks, and only that', async () => {
    const available = vi.fn();
    phone.events.on('LocalUserAvailable', available);
    const signInWith = async (token: string) => {
      answers = { login: async () => new UserImpl({ properties: new Map([['account.token', token]]) }) };
      await account.reLogin();
      return [account.getLocalUser()?.token, account.getLocalUser()?.password, available.mock.calls.length];
    };
    expect(await signInWith('first')).toEqual(['first', 'old', 1]);
    expect(await signInWith('second')).toEqual(['first', 'old', 1]);
  });

  test('says nothing when there is no answer', async () => {
    answers = { login: () => Promise.reject(new Error('no answer')) };
    await account.reLogin();
    expect(happened).toHaveLength(1);
  });
});

describe('the first synchronisation', () => {
  /** What lists and settings hear of the next end of a synchronisation. */
  function toldAtEnd(): string[] {
    phone.told.length = 0;
    phone.events.fire('SyncComplete');
    return phone.told.map((one) => one.replace('CacheLoaded ', ''));
  }

  beforeEach(() => phone.listen('CacheLoaded', 'CacheEntityAdded'));

  test('ends with the news for topics, dashboard, settings and carriers, then for every list, and starts the tasks', () => {
    account.beginFirstSync();
    phone.cache.add(phone.receive(event(FuelLogEvent)), 'server');
    phone.clock.advance(100);
    expect([phone.told, tasks.held]).toEqual([[], true]);
    const told = toldAtEnd();
    expect(told.slice(0, 4)).toEqual(['Driver', 'DutyStatusLogEvent', 'DriverSetting', 'DriverTerminal']);
    expect(told).toEqual(expect.arrayContaining(['CargoManifest', 'DriverContact', 'LogEvent', 'Vehicle']));
    expect(told).toHaveLength(new Set(told).size);
    expect(tasks.held).toBe(false);
    expect(toldAtEnd()).toEqual([]);
  });

  test('is told again until everything has come, also after a restart', () => {
    phone.toCome.begin(false);
    account.beginFirstSync();
    expect(toldAtEnd()).not.toEqual([]);
    phone = phone.restart();
    newAccount();
    phone.listen('CacheLoaded');
    expect(toldAtEnd()).not.toEqual([]);
    for (const part of ['settings', 'log', 'rest'] as const) phone.toCome.hasCome(part);
    expect(toldAtEnd()).not.toEqual([]);
    expect(toldAtEnd()).toEqual([]);
  });
});

describe('signing out', () => {
  const steps = ['tracking stopped', 'session ended', 'traces cleared', 'SigninPage'];
  const isEmpty = ({ stores }: TestPhone) =>
    [stores.live, stores.expected].every((store) => store.query('findLogEventAll', {}).length === 0);

  beforeEach(() => {
    phone.receive(event(FuelLogEvent));
    phone.cache.loadAll();
    tasks.held = false;
  });

  test('leaves nothing of the driver, though a step fails', async () => {
    const keys = new StorageKeys(phone.storage);
    keys.putLong('last.message.time', 1);
    keys.putLong('last.db.cleanup', 1);
    keys.putNotes('typed.entries', { head: {} });
    account.beginFirstSync();
    phone.listen('CacheLoaded', 'NavigationEnabled');
    await account.signOut();
    expect(happened).toEqual(['tracking stopped', 'logout', ...steps.slice(1)]);
    expect(phone.told).toEqual(['NavigationEnabled']);
    expect([account.getLocalUser(), isEmpty(phone), phone.cache.list(LogEvent), tasks.held]).toEqual([
      null,
      true,
      [],
      true,
    ]);
    expect([keys.getLong('last.message.time'), keys.getLong('last.db.cleanup')]).toEqual([null, 1]);
    expect(keys.getNotes('typed.entries')).toEqual({});
    // The next driver's first synchronisation is another one.
    phone.events.fire('SyncComplete');
    expect(tasks.held).toBe(true);
  });

  const logouts: [name: string, answer: () => Promise<unknown>][] = [
    ['refuses', () => Promise.reject(new Error('no'))],
    ['never answers', () => new Promise(() => {})],
    ['answers late', () => settled()],
  ];
  test.each(logouts)('happens once when the server %s', async (_, logout) => {
    answers = { logout };
    const leaving = Promise.all([account.signOut(), account.signOut()]);
    await settled();
    phone.clock.advance(10_000);
    await leaving;
    phone.clock.advance(60_000);
    await settled();
    expect(happened.filter((one) => one !== 'logout')).toEqual(steps);
  });

  test('works without a connection, again for the next driver', async () => {
    online = false;
    for (const accountId of ['77', '88']) {
      account.setLocalUser(new LocalUser({ accountId }));
      await account.signOut();
      expect(account.getLocalUser()).toBeNull();
    }
    expect(happened).toEqual([...steps, ...steps]);
  });

  test('and the sudden end of the app leave everything or nothing', async () => {
    online = false;
    const left: number[] = [];
    for (let changes = 0; changes <= 13; changes++) {
      phone = new TestPhone();
      for (let count = 0; count < 3; count++) phone.receive(event(FuelLogEvent));
      phone.storage.changesLeft = changes;
      await newAccount().signOut();
      const { account: next, stores } = phone.restart();
      const records = [stores.live, stores.expected].map(
        (store) => store.query('findLogEventAll', {}).length,
      );
      const isSignedIn = next.getLocalUser() !== null;
      expect(records).toEqual(isSignedIn ? [3, 3] : [0, 0]);
      left.push(Number(isSignedIn));
    }
    expect(left).toEqual([1, ...Array(13).fill(0)]);
  });

  const unsent: [name: string, leave: () => void][] = [
    ['a record', () => phone.cache.add(event(FuelLogEvent))],
    ['a message', () => phone.daos.MessagePost.persist(new MessagePost({ pending: true }))],
    [
      'a picture',
      () => {
        hasUnsentImages = true;
      },
    ],
  ];
  test.each(unsent)('warns of what the server lacks: %s', (_, leave) => {
    expect(account.hasUnsentChanges()).toBe(false);
    leave();
    expect(account.hasUnsentChanges()).toBe(true);
  });
});

test('the driver is known since the day of the own record', () => {
  expect(account.driverCreatedDate()).toBeNull();
  phone.cache.add(phone.receive(new Driver({ uuid: '77@77', createdDate: 5 })), 'server');
  expect(account.driverCreatedDate()).toBe(5);
});
