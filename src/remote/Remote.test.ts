import { afterEach, beforeEach, describe, expect, test } from 'vitest';
import type { Clock } from '../platform/clock.ts';
import { MemoryStorage } from '../platform/storage.ts';
import { FakeClock } from '../platform/testing/FakeClock.ts';
import { Random } from '../platform/testing/Random.ts';
import { slowLine } from '../platform/testing/slowLine.ts';
import { Address, MessagePost, RecordImage } from '../records/index.ts';
import {
  busHeaders,
  decodeMessages,
  encodeMessage,
  errorTypes,
  type Message,
  message,
  ServerError,
  UserImpl,
} from '../wire/index.ts';
import type { BusEvents } from './MessageBus.ts';
import { Remote } from './Remote.ts';
import { serverAddress } from './serverAddress.ts';
import type { BusState } from './Transport.ts';

interface Session {
  lastBatch: number;
  queue: string[];
  firstNumber: number;
  poll: (() => void) | null;
}
type Fate = 'arrives' | 'request lost' | 'reply lost' | 'reply cut short' | 'doubled' | 'delayed';

/** The server's side of the bus, behind a network with a fate for each request. */
class FakeServer {
  sessions = new Map<string, Session>();
  /** Everything that was carried out, in its order. */
  carriedOut: Message[] = [];
  sizes: number[] = [];
  fate: (request: RequestInit) => Fate = () => 'arrives';
  refuse = 0;
  answer: (called: Message) => Partial<Record<'MethodReply' | 'Throwable', unknown>> | null = () => ({
    MethodReply: null,
  });
  #opened = 0;
  readonly #random = new Random(1);

  http = async (address: string, request: RequestInit = {}): Promise<Response> => {
    const fate = this.fate(request);
    if (fate === 'delayed') await later(3);
    if (fate === 'request lost') throw new TypeError('Failed to fetch');
    if (fate === 'doubled') this.#handle(address, request);
    const response = await this.#handle(address, request);
    if (request.signal?.aborted || fate === 'reply lost') throw new TypeError('Failed to fetch');
    if (fate !== 'reply cut short') return response;
    const text = await response.text();
    return new Response(text.slice(0, this.#random.next() * text.length) || null, response);
  };

  calls(): string[] {
    return this.carriedOut.map((called) => {
      const command = `${called.get('CommandType')}`.replace(/:.*/, '');
      return called.has('Subject') ? `${command} ${called.get('Subject')}` : command;
    });
  }

  push(text: string): void {
    const session = [...this.sessions.values()].at(-1);
    session?.queue.push(text);
    session?.poll?.();
  }

  async #handle(address: string, request: RequestInit): Promise<Response> {
    const headers = new Headers(request.headers);
    const id = headers.get(busHeaders.session);
    if (id === null) {
      const opened = `session-${++this.#opened}`;
      this.sessions.set(opened, { lastBatch: 0, queue: [], firstNumber: 1, poll: null });
      return new Response('[]', { headers: { [busHeaders.session]: opened } });
    }
    const session = this.sessions.get(id);
    if (!session) return new Response(null, { status: 410 });
    return request.method === 'POST'
      ? this.#take(session, Number(headers.get(busHeaders.batch)), request.body as string)
      : this.#give(session, Number(new URL(address).searchParams.get('after')), request.signal);
  }

  #take(session: Session, batch: number, body: string): Response {
    if (this.refuse) return new Response(null, { status: this.refuse });
    if (batch <= session.lastBatch) return new Response(null, { status: 204 });
    session.lastBatch = batch;
    this.sizes.push(body.length);
    for (const received of decodeMessages(body)) {
      if ('error' in received) throw received.error;
      const called = received.message;
      this.carriedOut.push(called);
      const answer = called.has('ReplyTo') ? this.answer(called) : null;
      if (!answer) continue;
      const subject = 'Throwable' in answer ? 'ErrorTo' : 'ReplyTo';
      session.queue.push(encodeMessage(message({ ToSubject: called.get(subject), ...answer })));
    }
    session.poll?.();
    return new Response(null, { status: 204 });
  }

  async #give(session: Session, after: number, signal?: AbortSignal | null): Promise<Response> {
    session.poll?.();
    // A late request knows less than those that came before it.
    const covered = Math.max(after + 1 - session.firstNumber, 0);
    session.queue.splice(0, covered);
    session.firstNumber += covered;
    if (session.queue.length === 0) {
      const held = new AbortController();
      await new Promise<void>((resolve, reject) => {
        session.poll = resolve;
        clock.after(25_000, resolve);
        signal?.addEventListener('abort', () => reject(signal.reason), { signal: held.signal });
      });
      held.abort();
      session.poll = null;
    }
    const last = session.firstNumber + session.queue.length - 1;
    return new Response(`[${session.queue.join()}]`, { headers: { [busHeaders.last]: `${last}` } });
  }
}

/** Lets everything happen that waits for nothing but its turn. */
async function later(turns = 20): Promise<void> {
  for (let turn = 0; turn < turns; turn++) await new Promise((resolve) => setImmediate(resolve));
}

async function pass(seconds: number): Promise<void> {
  for (let second = 0; second < seconds; second++) {
    clock.advance(1000);
    await later(3);
  }
}

const user = new UserImpl({
  name: 'driver',
  roles: new Set(),
  groups: new Set(),
  properties: new Map([
    ['email', 'ann@example.com'],
    ['account.token', 'secret'],
  ]),
});

let clock: FakeClock;
let server: FakeServer;
let storage: MemoryStorage;
let remote: Remote;
let storedUser: boolean;
let told: { [Event in keyof BusEvents]: BusEvents[Event][] };
let changeNetwork: (online: boolean) => void;

function newRemote(): Remote {
  const created = new Remote({
    http: server.http,
    clock,
    storage,
    address: 'https://server.example/bus',
    watchNetwork: (report) => {
      changeNetwork = report;
      report(true);
      return () => {};
    },
    reLogin: () => {
      if (storedUser) created.call('login', ['ann@example.com', 'secret'], () => {});
    },
  });
  told = { state: [], transportError: [], error: [] };
  created.bus.on('state', (state) => told.state.push(state));
  created.bus.on('transportError', (error) => told.transportError.push(error));
  created.bus.on('error', (error) => told.error.push(error));
  return created;
}

const answers: Record<string, unknown> = { login: user, getUser: user, isAlive: true };
const ordinaryAnswer = (called: Message) => ({
  MethodReply: answers[`${called.get('CommandType')}`.replace(/:.*/, '')] ?? null,
});

beforeEach(() => {
  clock = new FakeClock('2026-03-01T12:00:00Z');
  server = new FakeServer();
  server.answer = ordinaryAnswer;
  storage = new MemoryStorage();
  storedUser = false;
  remote = newRemote();
});
afterEach(() => remote.stop());

const search = (email: string, onReply: (reply: unknown) => void = () => {}) =>
  remote.call('resetDriverPasswordByEmail', [email], onReply, () => {});
const emails = () =>
  server.carriedOut
    .filter((called) => `${called.get('CommandType')}`.startsWith('reset'))
    .map((called) => (called.get('MethodParms') as unknown[])[0]);

describe('a call', () => {
  test('says what it wants, and where the answer goes', async () => {
    server.answer = (called) => ({ MethodReply: (called.get('MethodParms') as unknown[])[0] ?? null });
    expect(await remote.ask('updateDestination', new Address({ id: 7 }))).toEqual(new Address({ id: 7 }));
    const sent = server.carriedOut.find((called) => `${called.get('CommandType')}`.startsWith('update'));
    const subject =
      'com.kovrelin.transportation.assets.data.NotificationService:RPC.' +
      'updateDestination:com.kovrelin.transportation.assets.Address::1';
    expect(Object.fromEntries(sent ?? [])).toEqual({
      ToSubject: 'com.kovrelin.transportation.assets.data.NotificationService:RPC',
      CommandType: 'updateDestination:com.kovrelin.transportation.assets.Address:',
      MethodParms: [new Address({ id: 7 })],
      ReplyTo: `${subject}:RespondTo:RPC`,
      ErrorTo: `${subject}:Errors:RPC`,
    });
  });

  test('that fails tells its own callback, or else the listeners of errors', async () => {
    const failure = new ServerError(errorTypes.ServiceException, 'No.');
    server.answer = (called) =>
      `${called.get('CommandType')}`.startsWith('reset') ? { Throwable: failure } : ordinaryAnswer(called);
    const claimed: Error[] = [];
    remote.call(
      'resetDriverPasswordByEmail',
      ['a'],
      () => {},
      (error) => claimed.push(error),
    );
    remote.call('resetDriverPasswordByEmail', ['b'], () => {});
    await expect(remote.ask('resetDriverPasswordByEmail', 'c')).rejects.toThrow('No.');
    expect(claimed.map(({ name }) => name)).toEqual([failure.name]);
    expect(told.error.map(({ message }) => message)).toEqual(['No.']);
  });

  test('whose reply is something else fails', async () => {
    server.answer = (called) =>
      `${called.get('CommandType')}`.startsWith('post')
        ? { MethodReply: new Address() }
        : ordinaryAnswer(called);
    await expect(remote.ask('postMessage', new MessagePost())).rejects.toThrow("postMessage can't be read");
  });

  test('whose reply is damaged fails, and the reply does not come again', async () => {
    server.answer = () => null;
    const reply = remote.ask('resetDriverPasswordByEmail', 'a');
    await later();
    const sent = server.carriedOut.at(-1);
    const damaged = '"MethodReply":{"^EncodedType":"unknown","^ObjectID":"1"}';
    server.push(`{"ToSubject":"${sent?.get('ReplyTo')}",${damaged}}`);
    await expect(reply).rejects.toThrow('no marshaller for: unknown');
    server.push(`{"ToSubject":"somewhere",${damaged}}`);
    await later();
    expect(told.error).toHaveLength(1);
    expect(told.transportError).toEqual([]);
  });

  test('is taken back as long as it has not left', async () => {
    server.fate = () => 'request lost';
    const takeBack = search('a');
    search('b');
    await later();
    takeBack();
    server.fate = () => 'arrives';
    clock.advance(1000);
    await later();
    expect(emails()).toEqual(['b']);
  });

  test('too big for the server fails alone', async () => {
    remote.start();
    await later();
    server.refuse = 413;
    await expect(remote.ask('addOrUpdate', '1-driver', 'picture')).rejects.toThrow('too much');
    server.refuse = 0;
    await expect(remote.ask('resetDriverPasswordByEmail', 'a')).resolves.toBeNull();
  });

  test('for a sign of life is sent once for all who wait', async () => {
    server.fate = () => 'request lost';
    const replies: unknown[] = [];
    for (let call = 0; call < 5; call++) remote.call('isAlive', [], (reply) => replies.push(reply));
    await later();
    server.fate = () => 'arrives';
    clock.advance(1000);
    await later();
    expect(server.calls().filter((called) => called === 'isAlive')).toHaveLength(1);
    expect(replies).toEqual([true, true, true, true, true]);
  });
});

describe('the bus', () => {
  test.each(Array.from({ length: 40 }, (_, seed) => seed))(
    'carries everything out once and in order over a bad network, run %i',
    async (seed) => {
      const { next } = new Random(seed);
      const fates: Fate[] = [
        'arrives',
        'arrives',
        'request lost',
        'reply lost',
        'reply cut short',
        'doubled',
        'delayed',
      ];
      server.fate = () => fates[Math.floor(next() * fates.length)] as Fate;
      const sent: string[] = [];
      const answered: string[] = [];
      for (let round = 0; round < 40; round++) {
        for (let count = Math.floor(next() * 3); count > 0; count--) {
          const email = `${sent.length}`;
          sent.push(email);
          search(email, () => answered.push(email));
        }
        await later(Math.floor(next() * 6));
        if (next() < 0.3) clock.advance(next() * 5000);
        if (next() < 0.05) changeNetwork?.(true);
      }
      server.fate = () => 'arrives';
      await pass(60);
      expect(emails()).toEqual(sent);
      expect(answered).toEqual(sent);
    },
  );

  test('tries again after longer and longer pauses, and at once when there is something to send', async () => {
    server.fate = () => 'request lost';
    remote.start();
    const pauses: number[] = [];
    for (let attempt = 0; attempt < 7; attempt++) {
      await later();
      const before = clock.now();
      const failures = told.transportError.length;
      while (told.transportError.length === failures) {
        clock.advance(1000);
        await later(3);
      }
      pauses.push((clock.now() - before) / 1000);
    }
    expect(pauses).toEqual([1, 2, 4, 8, 16, 30, 30]);
    expect(told.transportError.map(({ retryCount }) => retryCount)).toEqual([0, 1, 2, 3, 4, 5, 6, 7]);
    search('a');
    await later();
    expect(told.transportError).toHaveLength(9);
    expect(told.state).not.toContain('offline');
  });

  test('tells once that the connection is gone, and that it is back', async () => {
    remote.start();
    await later();
    server.fate = () => 'request lost';
    search('a');
    await later();
    clock.advance(1000);
    await later();
    expect(told.state).toEqual<BusState[]>(['connecting', 'online', 'offline', 'connecting']);
    server.fate = () => 'arrives';
    clock.advance(2000);
    await later();
    expect(told.state.at(-1)).toBe('online');
    expect(emails()).toEqual(['a']);
  });

  test('gives up a request that nobody answers', async () => {
    server.http = () => new Promise(() => {});
    const hanging = newRemote();
    hanging.start();
    await later();
    clock.advance(40_000);
    expect(told.transportError.map(({ error }) => error.message)).toEqual([
      'The server did not answer in time.',
    ]);
    hanging.stop();
  });

  test('connects anew after a sleep, without a word of the request that waited meanwhile', async () => {
    remote.start();
    await later();
    const { http } = server;
    server.http = () => new Promise(() => {});
    search('a');
    await later();
    server.http = http;
    clock.sleep(600_000);
    await later();
    expect([told.transportError, told.state, emails()]).toEqual([[], ['connecting', 'online'], ['a']]);
  });

  test('waits for an answer as long as more of it comes, and no longer', async () => {
    const picture = 'x'.repeat(1_300_000);
    server.answer = (called) =>
      `${called.get('CommandType')}`.startsWith('getRecord')
        ? { MethodReply: new RecordImage({ image: picture }) }
        : ordinaryAnswer(called);
    const { http } = server;
    let isLineDead = false;
    const lineClock: Clock = {
      now: () => clock.now(),
      after: (delay, action) => clock.after(delay, () => isLineDead || action()),
    };
    server.http = slowLine(http, lineClock, 10_000);
    const slow = newRemote();
    slow.start();
    await later();
    expect(slow.isTransferring).toBe(false);

    const replies: unknown[] = [];
    slow.call('getRecordImageByRecordId', ['1-driver'], (reply) => replies.push(reply?.image?.length));
    await pass(120);
    expect([replies, slow.isTransferring]).toEqual([[], true]);
    await pass(15);
    expect([replies, slow.isTransferring]).toEqual([[picture.length], false]);
    expect(told.transportError).toEqual([]);

    slow.call('getRecordImageByRecordId', ['1-driver'], () => {});
    await pass(5);
    isLineDead = true;
    await pass(39);
    expect(told.transportError).toEqual([]);
    await pass(2);
    expect(told.transportError).toHaveLength(1);
    slow.stop();
  });

  test('sends a picture in one go, however long that takes', async () => {
    server.http = slowLine(server.http, clock, 1500);
    const slow = newRemote();
    slow.start();
    const sent = slow.ask('addOrUpdate', '1-driver', 'x'.repeat(1_500_000));
    await pass(1100);
    await expect(sent).resolves.toBeNull();
    expect(told.transportError).toEqual([]);
    slow.stop();
  });

  test('takes a page of somebody else for no answer', async () => {
    server.http = async () => new Response('<html>Welcome to our wireless network</html>');
    const behind = newRemote();
    behind.start();
    await later();
    expect(told.transportError).toHaveLength(1);
    expect(told.state).toEqual(['connecting']);
    behind.stop();
  });

  test('passes over what the server can only say in this way', async () => {
    remote.start();
    await later();
    server.push('{"ToSubject":"nobody"');
    await pass(2);
    expect(told.error.map(({ message }) => message)).toEqual(['illegal payload: no JSON']);
    await expect(remote.ask('resetDriverPasswordByEmail', 'a')).resolves.toBeNull();
  });

  test('signs in, subscribes and asks again in a new session when the server forgot the old one', async () => {
    storedUser = true;
    remote.start();
    remote.bus.subscribe('driver@account', () => {});
    await later();
    expect(server.calls()).toEqual(['login', 'getUser', 'Subscribe driver@account']);
    server.answer = (called) =>
      `${called.get('CommandType')}`.startsWith('reset') ? null : ordinaryAnswer(called);
    const replies: unknown[] = [];
    search('a', (reply) => replies.push(reply));
    await later();
    server.sessions.clear();
    server.carriedOut = [];
    server.answer = ordinaryAnswer;
    search('b', (reply) => replies.push(reply));
    await later();
    expect(server.calls()).toEqual([
      'login',
      'getUser',
      'Subscribe driver@account',
      'resetDriverPasswordByEmail',
      'resetDriverPasswordByEmail',
    ]);
    expect(emails()).toEqual(['a', 'b']);
    expect(replies).toEqual([null, null]);
    expect(told.transportError).toEqual([]);
  });

  test('opens a new session at once when the server forgot the old one while there was no connection', async () => {
    remote.start();
    await later();
    server.fate = () => 'request lost';
    search('a');
    await pass(60);
    server.sessions.clear();
    server.fate = () => 'arrives';
    const failures = told.transportError.length;
    changeNetwork(true);
    await later();
    expect(emails()).toEqual(['a']);
    expect(told.transportError).toHaveLength(failures);
  });

  test('is back a second after the phone has slept for an hour', async () => {
    remote.start();
    await later();
    server.sessions.clear();
    clock.sleep(3_600_000);
    await pass(1);
    expect([told.state.at(-1), server.sessions.size]).toEqual(['online', 1]);
  });

  test('waits before it tries again with a server that forgets every session at once', async () => {
    const { http } = server;
    server.http = async (address, request) => {
      const response = await http(address, request);
      server.sessions.clear();
      return response;
    };
    const forgotten = newRemote();
    forgotten.start();
    await later();
    expect(told.transportError.map(({ status }) => status)).toEqual([410]);
    forgotten.stop();
  });

  test('tells the handlers of a topic until they leave', async () => {
    const commands: unknown[] = [];
    remote.bus.subscribe('topic', (received) => commands.push(received.get('CommandType')));
    await later();
    const command = encodeMessage(message({ ToSubject: 'topic', CommandType: 'DRIVER_LOG_ADDED' }));
    server.push(command);
    await later();
    remote.bus.unsubscribe('topic');
    server.push(command);
    await later();
    expect(commands).toEqual(['DRIVER_LOG_ADDED']);
    expect(server.calls().at(-1)).toBe('Unsubscribe topic');
  });

  test('sends a megabyte at a time, and more only in one piece', async () => {
    server.fate = () => 'request lost';
    const picture = (size: number) => remote.call('addOrUpdate', ['1-driver', 'x'.repeat(size)], () => {});
    for (const size of [600_000, 600_000, 1_500_000, 10]) picture(size);
    await later();
    server.fate = () => 'arrives';
    clock.advance(1000);
    await later();
    expect(server.sizes.map((size) => Math.floor(size / 100_000))).toEqual([6, 6, 15, 0]);
  });

  test('goes on when a callback fails', async () => {
    const replies: unknown[] = [];
    search('a', () => {
      throw new Error('Callback');
    });
    search('b', () => replies.push('b'));
    await later();
    expect(replies).toEqual(['b']);
    expect(told.error.map(({ message }) => message)).toEqual(['Callback']);
  });
});

describe('signing out', () => {
  test('leaves nothing of one driver for the next', async () => {
    storedUser = true;
    remote.start();
    remote.bus.subscribe('driver@account', () => {});
    await later();
    server.answer = () => null;
    const replies: unknown[] = [];
    search('sent', () => replies.push('sent'));
    await later();
    const sent = server.carriedOut.at(-1);
    server.fate = () => 'request lost';
    search('unsent', () => replies.push('unsent'));
    await later();

    storedUser = false;
    remote.endSignIn();
    server.fate = () => 'arrives';
    server.answer = ordinaryAnswer;
    server.carriedOut = [];
    clock.advance(60_000);
    await later();
    server.push(encodeMessage(message({ ToSubject: sent?.get('ReplyTo'), MethodReply: true })));
    await later();
    expect(server.calls()).toEqual(['getUser']);
    expect(replies).toEqual([]);
    expect(remote.signInNumber).toBe(1);
  });
});

describe('the signed-in user', () => {
  const restricted = () => remote.ask('searchForCarrierById', '12');
  const currentUser = () =>
    new Promise<string | null | undefined>((resolve) =>
      remote.call('getUser', [], (known) => resolve(known?.name)),
    );

  test('is known at the next start, without the credential', async () => {
    await remote.ask('login', 'ann@example.com', 'secret');
    expect(storage.getItem('signed.in.user')).toContain('ann@example.com');
    expect(storage.getItem('signed.in.user')).not.toContain('secret');
    server.fate = () => 'request lost';
    remote = newRemote();
    expect(await currentUser()).toBe('driver');
  });

  test('is gone before the server hears of a sign-out', async () => {
    await remote.ask('login', 'ann@example.com', 'secret');
    server.fate = () => 'request lost';
    remote.call('logout', [], () => {});
    expect(await currentUser()).toBe('ANONYMOUS');
    expect(storage.getItem('signed.in.user')).toBeNull();
  });

  test('decides about restricted calls only when it is known', async () => {
    await expect(restricted()).resolves.toBeNull();
    remote.endSignIn();
    server.carriedOut = [];
    const requests: unknown[] = [];
    remote.call(
      'searchForCarrierById',
      ['12'],
      () => {},
      (error, request) => requests.push(error.name, request),
    );
    expect(requests).toEqual([errorTypes.UnauthenticatedException.name, null]);
    await expect(restricted()).rejects.toThrow('Nobody is signed in.');
    await later();
    expect(server.calls()).toEqual(['getUser']);
  });

  test('is forgotten when the server refuses a restricted call', async () => {
    await remote.ask('login', 'ann@example.com', 'secret');
    server.answer = () => ({ Throwable: new ServerError(errorTypes.UnauthenticatedException) });
    await expect(restricted()).rejects.toThrow();
    server.answer = ordinaryAnswer;
    server.carriedOut = [];
    expect(await currentUser()).toBe('driver');
    expect(server.calls()).toEqual(['getUser']);
  });
});

test('the phone is online until its network says otherwise', () => {
  remote.start();
  expect(remote.isOnline()).toBe(true);
  changeNetwork(false);
  expect(remote.isOnline()).toBe(false);
});

describe('the address of the server', () => {
  const bus = 'transportation-management-service/bus';
  test.each([
    ['https://log.example.com', `https://log.example.com/${bus}`],
    ['http://localhost:8080', `http://localhost:8080/${bus}`],
    ['http://127.0.0.1:8080', `http://127.0.0.1:8080/${bus}`],
  ])('%s', (origin, address) => expect(serverAddress(origin, 'bus')).toBe(address));

  test.each(['http://log.example.com', 'http://localhost.example.com'])('%s is refused', (origin) => {
    expect(() => serverAddress(origin, 'Location')).toThrow('https://');
  });
});
