import { beforeEach, describe, expect, test, vi } from 'vitest';
import { Driver, FuelLogEvent, LogEvent, MessagePost, type RecordClass, Vehicle } from '../records/index.ts';
import type { BusEvents, MessageBus } from '../remote/MessageBus.ts';
import type { Remote } from '../remote/Remote.ts';
import { driverUuid, event } from '../services/testing/phone.ts';
import { errorTypes, type Message, message, ServerError, UserImpl } from '../wire/index.ts';
import { MessageManager } from './MessageManager.ts';
import { SyncPhone } from './testing/SyncPhone.ts';

/** What the manager uses of the bus. */
class FakeBus {
  outstandingRequests = 0;
  readonly topics: [topic: string, handler: (message: Message) => void][] = [];
  readonly #listeners: [event: keyof BusEvents, heard: (detail: never) => void][] = [];

  on(event: keyof BusEvents, heard: (detail: never) => void): () => void {
    this.#listeners.push([event, heard]);
    return () => {};
  }
  tell<Event extends keyof BusEvents>(event: Event, detail: BusEvents[Event]): void {
    for (const [name, heard] of this.#listeners) if (name === event) heard(detail as never);
  }
  subscribe(topic: string, handler: (message: Message) => void): void {
    this.topics.push([topic, handler]);
  }
  unsubscribe(topic: string): void {
    const others = this.topics.filter(([name]) => name !== topic);
    this.topics.splice(0, this.topics.length, ...others);
  }
}

let phone: SyncPhone;
let bus: FakeBus;
let messages: MessageManager;
let exchanged: RecordClass | null;
const goTo = vi.fn(async () => {});
const alert = vi.fn();

function start(): void {
  bus = new FakeBus();
  messages = new MessageManager({
    ...phone,
    remote: Object.assign(phone.remote, { bus: bus as unknown as MessageBus }) as unknown as Remote,
    sync: { isExchanging: (type) => type === exchanged },
    history: { goTo },
    alert,
    watchUncaught: () => () => {},
  });
  phone.cache.loadAll();
  messages.connect();
}

beforeEach(() => {
  vi.clearAllMocks();
  exchanged = null;
  phone = new SyncPhone();
  start();
});

const asked = () => phone.remote.asked.map(({ name }) => name);
const unread = (sender = '') =>
  phone.keys.getInteger(sender ? `new.message.posts.count.${sender}` : 'new.message.posts.count') ?? 0;

describe('topics', () => {
  test('are those of every account that lists the driver, and follow the list', () => {
    const names = () => bus.topics.map(([topic]) => topic);
    expect(names()).toEqual(['@manager@77', '77@77']);
    phone.receive(new Driver({ assetId: '77', accountId: 'carrier', uuid: '77@carrier' }));
    phone.cache.loadAll();
    expect(names()).toEqual(['@manager@77', '77@77', '@manager@carrier', '77@carrier']);
    messages.unsubscribeAll();
    expect(names()).toEqual([]);
  });

  test('are there as soon as the first synchronisation has brought the driver', () => {
    phone.cache.setEventsEnabled(false);
    phone.cache.add(phone.receive(new Driver({ assetId: '77', accountId: 'carrier' })), 'server');
    phone.clock.advance(100);
    expect(bus.topics.map(([topic]) => topic)).toContain('@manager@carrier');
  });

  const commands: [command: unknown, required: string[]][] = [
    ['VEHICLE_DELETED', ['SyncRequired Vehicle']],
    ['DUTY_STATUS_ADDED', []],
    ['MESSAGE_POST_ADDED', ['SyncRequired MessagePost']],
    ['DRIVER_SETTING_DELETED', []],
    ['constructor', []],
    [null, []],
  ];
  test.each(commands)('%s, while log events are exchanged, asks for %j', (command, required) => {
    exchanged = LogEvent;
    phone.listen('SyncRequired');
    for (const [, hear] of bus.topics.slice(0, 1)) hear(message({ CommandType: command }));
    expect(phone.told).toEqual(required);
  });

  test('of a type that is just exchanged are dropped only for that type', () => {
    exchanged = Vehicle;
    phone.listen('SyncRequired');
    for (const [, hear] of bus.topics) hear(message({ CommandType: 'DUTY_STATUS_ADDED' }));
    expect(phone.told).toEqual(['SyncRequired LogEvent', 'SyncRequired LogEvent']);
  });
});

describe('messages', () => {
  const post = (time: number, values: Partial<MessagePost> = {}) =>
    new MessagePost({
      id: 1000 + time,
      assetUuid: 'Max',
      recipientUuid: driverUuid,
      message: `${time}`,
      time,
      ...values,
    });

  test('are counted for the driver, by sender, and stored', () => {
    phone.listen('NewMessagePosts');
    messages.fetchMessages();
    const { values, reply } = phone.remote.next('getMessagesForDrivers');
    expect(values).toEqual([[driverUuid], 0, 20]);
    reply([
      post(3),
      post(2, { assetUuid: 'Eve' }),
      post(1, { timeViewed: 5 }),
      post(4, { recipientUuid: 'Max' }),
    ]);
    expect([unread(), unread('Max'), unread('Eve')]).toEqual([2, 1, 1]);
    expect(phone.daos.MessagePost.findAll()).toHaveLength(4);
    expect(phone.told).toEqual(['NewMessagePosts']);
    messages.fetchMessages();
    const next = phone.remote.next('getNewMessagesForDrivers');
    expect(next.values).toEqual([[driverUuid], 4]);
    // Written on the driver's other phone.
    const own = post(5, { assetUuid: driverUuid, recipientUuid: 'Max' });
    next.reply([own]);
    next.reply([own]);
    expect([unread(), phone.told.length]).toEqual([2, 2]);
  });

  test('that the driver has read on another phone are new no longer', () => {
    const fetch = (...posts: MessagePost[]) => {
      messages.fetchMessages();
      phone.remote.asked.splice(0).forEach(({ reply }) => void reply(posts));
    };
    fetch(post(1), post(2), post(3, { assetUuid: 'Eve' }));
    phone.listen('NewMessagePosts');
    fetch(post(1, { timeViewed: 9 }), post(2, { timeViewed: 9 }));
    fetch(post(1, { timeViewed: 9 }), post(2, { timeViewed: 9 }));
    expect([unread(), unread('Max'), unread('Eve')]).toEqual([1, 0, 1]);
    expect(phone.told).toEqual(['NewMessagePosts']);
  });

  test('come at once for a driver who has just signed in', () => {
    bus.tell('state', 'online');
    const isDue = () => messages.needsExecuted();
    expect([isDue(), isDue()]).toEqual([true, false]);
    phone.events.fire('LocalUserAvailable');
    expect([isDue(), isDue()]).toEqual([true, false]);
  });

  test('that two requests bring are counted once', () => {
    phone.keys.putLong('last.message.time', 1);
    messages.fetchMessages();
    messages.fetchMessages();
    const [first, second] = [1, 2].map(() => phone.remote.next('getNewMessagesForDrivers'));
    second?.reply([post(2), post(3)]);
    first?.reply([post(2)]);
    expect([unread(), phone.keys.getLong('last.message.time')]).toEqual([2, 3]);
  });

  test('that the driver writes wait on the phone until the server has them', () => {
    phone.listen('PendingMessagePost', 'DeletePendingMessagePost', 'SentMessagePost');
    messages.postMessage(post(5, { id: null }));
    expect(phone.daos.MessagePost.findPending()).toHaveLength(1);
    // Another post of the server may have the id that was given here.
    const id = phone.daos.MessagePost.findPending()[0]?.id ?? null;
    messages.fetchMessages();
    phone.remote.next('getMessagesForDrivers').reply([post(4, { id })]);
    expect(phone.daos.MessagePost.findAll()).toHaveLength(2);
    phone.remote.next('postMessage').reply(post(6, { message: '5' }));
    expect(phone.daos.MessagePost.findPending()).toEqual([]);
    expect(phone.told).toEqual(['PendingMessagePost', 'DeletePendingMessagePost', 'SentMessagePost']);
  });

  test('that could not be sent leave with a word', () => {
    messages.postMessage(post(5, { id: null }));
    phone.remote.next('postMessage').fail(new Error('no'));
    expect(alert).toHaveBeenCalledWith('Failed to send!', expect.stringContaining('try again later'));
    expect(phone.daos.MessagePost.findAll()).toEqual([]);
  });

  test('that the server refuses because it has forgotten the driver wait for him', () => {
    messages.postMessage(post(5, { id: null }));
    phone.remote.next('postMessage').fail(new ServerError(errorTypes.UnauthenticatedException));
    expect(phone.reLogin).toHaveBeenCalledOnce();
    expect([alert.mock.calls, phone.daos.MessagePost.findPending().length]).toEqual([[], 1]);
    bus.tell('state', 'online');
    phone.remote.next('getUncachedUser').reply(new UserImpl({ name: '77' }));
    phone.remote.next('postMessage').reply(post(6, { message: '5' }));
    expect(phone.daos.MessagePost.findPending()).toEqual([]);
  });

  test('left from the last start are sent again once the driver is signed in', () => {
    messages.postMessage(post(5, { id: null }));
    phone = phone.restart();
    start();
    messages.fetchMessages();
    const { id = null } = phone.daos.MessagePost.findPending()[0] ?? {};
    phone.remote.next('getMessagesForDrivers').reply([post(4, { id })]);
    bus.tell('state', 'online');
    phone.remote.next('getUncachedUser').reply(UserImpl.anonymous());
    expect(asked()).toEqual([]);
    expect([messages.needsExecuted(), messages.needsExecuted()]).toEqual([true, true]);
    messages.execute();
    phone.remote.next('getUncachedUser').reply(new UserImpl({ name: '77' }));
    phone.remote.next('getNewMessagesForDrivers').reply([]);
    phone.remote.next('postMessage').reply(post(6, { message: '5' }));
    expect(phone.daos.MessagePost.findAll()).toMatchObject([{ id }, { id: 1006, pending: false }]);
    bus.tell('state', 'online');
    expect(asked()).toEqual([]);
  });
});

test('what was recorded without a connection goes out once the driver is signed in again', () => {
  phone.clock.advance(900_000);
  phone.cache.add(event(FuelLogEvent));
  phone.clock.advance(100);
  phone.listen('SyncRequired');
  bus.tell('state', 'online');
  phone.remote.next('getUncachedUser').reply(UserImpl.anonymous());
  expect(phone.told).toEqual([]);
  messages.execute();
  phone.remote.next('getUncachedUser').reply(new UserImpl({ name: '77' }));
  expect(phone.told).toEqual(['SyncRequired LogEvent']);
});

describe('the link', () => {
  const error = new Error('lost');

  test('is left alone once the app is taken down', () => {
    phone.tasks.held = false;
    messages.disconnect();
    phone.tasks.start();
    phone.cache.loadAll();
    expect([bus.topics, asked()]).toEqual([[], []]);
  });

  test('that keeps failing is told to all', () => {
    phone.listen('BusError');
    for (const retryCount of [0, 1, 2]) bus.tell('transportError', { status: 0, error, retryCount });
    expect(phone.told).toHaveLength(1);
    bus.tell('state', 'offline');
    expect(phone.told).toHaveLength(2);
  });

  test('is tried every minute while it is down, and otherwise brings messages every quarter of an hour', () => {
    const tick = () => {
      if (messages.needsExecuted()) messages.execute();
      return phone.remote.asked.splice(0).map(({ name }) => name);
    };
    expect([tick(), tick()]).toEqual([['isAlive'], ['isAlive']]);
    bus.outstandingRequests = 1;
    expect(tick()).toEqual([]);
    bus.tell('state', 'online');
    expect(tick()).toEqual([]);
    phone.clock.advance(900_000);
    expect([tick(), tick()]).toEqual([['getMessagesForDrivers'], []]);
  });

  test.each([
    [
      'of a driver whom the server forgot leads to the sign-in',
      errorTypes.UnauthenticatedException,
      ['SigninPage'],
      0,
    ],
    ['of a forbidden call leads nowhere', errorTypes.UnauthorizedException, [], 0],
    ['of any other kind asks for a sign of life', errorTypes.RuntimeException, [], 2],
  ])('an error that nobody claims %s', (_, type, pages, signs) => {
    bus.tell('error', new ServerError(type));
    expect([...new Set(goTo.mock.calls.flat())]).toEqual(pages);
    expect(asked()).toEqual(Array(signs).fill('isAlive'));
  });
});
