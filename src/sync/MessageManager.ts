import type { Clock } from '../platform/clock.ts';
import { assetUuid, Driver, MessagePost } from '../records/index.ts';
import type { Remote } from '../remote/Remote.ts';
import type { BusState, TransportError } from '../remote/Transport.ts';
import type { LogCache } from '../services/cache/LogCache.ts';
import type { DefaultExceptionHandler } from '../services/DefaultExceptionHandler.ts';
import type { PageHistory } from '../services/PageHistory.ts';
import type { StorageKeys } from '../services/StorageKeys.ts';
import type { RepeatingTask, TaskManager } from '../services/TaskManager.ts';
import type { Daos } from '../store/daos.ts';
import type { Stores } from '../store/unsentRecords.ts';
import { hasPassed, minuteMs } from '../time/zones.ts';
import { accountTopic, errorTypes, isUnauthenticated, type Message, ServerError } from '../wire/index.ts';
import { type ReceiverSurroundings, receiveAssetCommand } from './SyncMessageReceiver.ts';

/** What it needs of the other services. */
interface MessageSurroundings extends ReceiverSurroundings {
  readonly clock: Clock;
  readonly keys: StorageKeys;
  readonly remote: Remote;
  readonly stores: Stores;
  /** Of the live store. */
  readonly daos: Pick<Daos, 'MessagePost'>;
  readonly cache: Pick<LogCache, 'list' | 'unsentTypes'>;
  readonly tasks: TaskManager;
  readonly history: Pick<PageHistory, 'goTo'>;
  readonly exceptions: DefaultExceptionHandler;
  readonly alert: (title: string, text: string) => void;
  /** Tells of every exception that nobody on the page has caught. Returns its end. */
  readonly watchUncaught: (heard: (error: Error) => void) => () => void;
}

const busReports: Readonly<Record<BusState, string>> = {
  connecting: 'BUS TRYING TO CONNECT',
  disconnecting: 'BUS TRYING TO DIS-CONNECT',
  online: 'BUS CONNECTED CALLLED',
  offline: 'BUS DIS-CONNECTED CALLLED',
};
const fetchInterval = 15 * minuteMs;
const firstFetchCount = 20;

/**
 * Keeps the link to the server: listens to what it announces, tries to bring the link back, and exchanges messages with
 * the driver's managers and contacts.
 */
export class MessageManager implements RepeatingTask {
  readonly name = 'MessageUpdateRepeatingTask';
  readonly #with: MessageSurroundings;
  readonly #subscriptions: (() => void)[];
  #isBusConnected = false;
  /** While the app starts, topics are only collected. */
  #areTopicsActive = false;
  #topics: string[] = [];
  #lastScheduledFetch = 0;
  /** Written before this start of the app, where the server may have them or not, or while nobody was signed in. */
  #leftPosts: readonly MessagePost[];
  /** The server hasn't named the driver since the link came back, and what waited for it may wait still. */
  #isWaiting = false;

  constructor(surroundings: MessageSurroundings) {
    this.#with = surroundings;
    const { daos, events, remote } = surroundings;
    this.#leftPosts = daos.MessagePost.findPending();
    events.on('CacheLoaded', ({ entityType }) => {
      if (entityType === Driver.type) this.subscribeDrivers();
    });
    for (const change of ['CacheEntityAdded', 'CacheEntityUpdated', 'CacheEntityDeleted'] as const) {
      events.on(change, ({ entity }) => {
        if (entity instanceof Driver) this.subscribeDrivers();
      });
    }
    events.on('SyncRequired', ({ entityTypeName }) => {
      if (entityTypeName === MessagePost.type) this.fetchMessages();
    });
    events.on('LocalUserAvailable', () => {
      // The last messages that were fetched may have been those of another driver.
      this.#lastScheduledFetch = 0;
    });
    this.#subscriptions = [
      remote.bus.on('state', (state) => this.#onBusState(state)),
      remote.bus.on('transportError', (error) => this.#onTransportError(error)),
    ];
  }

  /** Whether the phone has any connection, whatever the state of the link. */
  isOnline(): boolean {
    return this.#with.remote.isOnline();
  }

  /** Once, when the app has started. */
  connect(): void {
    const { remote, tasks, watchUncaught } = this.#with;
    this.#areTopicsActive = true;
    for (const topic of this.#topics) this.#subscribe(topic);
    const onUncaught = (error: Error) => this.#onUncaught(error);
    // The bus is listened to twice on purpose: what no call claims counts as an error of the page, too.
    this.#subscriptions.push(
      watchUncaught(onUncaught),
      remote.bus.on('error', onUncaught),
      remote.bus.on('error', onUncaught),
    );
    tasks.addTask(this);
  }

  /** When the app is taken down. */
  disconnect(): void {
    this.unsubscribeAll();
    this.#areTopicsActive = false;
    this.#with.tasks.removeTask(this);
    for (const end of this.#subscriptions) end();
  }

  /** Listens to what is said to the driver, and to each account that lists him. */
  subscribeDrivers(): void {
    this.unsubscribeAll();
    this.#topics = this.#with.cache
      .list(Driver)
      .flatMap((driver) => [accountTopic(driver.accountId), assetUuid(driver)]);
    if (this.#areTopicsActive) for (const topic of this.#topics) this.#subscribe(topic);
  }

  unsubscribeAll(): void {
    if (this.#areTopicsActive) for (const topic of this.#topics) this.#with.remote.bus.unsubscribe(topic);
    this.#topics = [];
  }

  #subscribe(topic: string): void {
    this.#with.remote.bus.subscribe(topic, (message: Message) => receiveAssetCommand(this.#with, message));
  }

  // The link

  needsExecuted(): boolean {
    const now = this.#with.clock.now();
    if (hasPassed(fetchInterval, this.#lastScheduledFetch, now)) {
      this.#lastScheduledFetch = now;
      return true;
    }
    this.#outstandingRequests();
    return !this.#isBusConnected || this.#isWaiting;
  }

  execute(): void {
    if (this.#isBusConnected) {
      this.#sendWhatWaited();
      this.fetchMessages();
    } else if (this.#outstandingRequests() < 1) this.reconnect();
  }

  #outstandingRequests(): number {
    const { outstandingRequests } = this.#with.remote.bus;
    console.info(`Pending messageBus requests [${outstandingRequests}]`);
    return outstandingRequests;
  }

  /** Whatever is sent makes the bus connect. */
  reconnect(): void {
    this.#with.remote.call(
      'isAlive',
      [],
      () => {},
      (error) => console.info('The server gives no sign of life.', error),
    );
  }

  #onBusState(state: BusState): void {
    console.info(busReports[state]);
    this.#isBusConnected = state === 'online';
    if (state === 'online') {
      this.#isWaiting = true;
      this.#sendWhatWaited();
    }
    if (state === 'offline') this.#with.events.fire('BusError');
  }

  /** Only a signed-in user can send anything, and that may take a moment, or a new password. */
  #sendWhatWaited(): void {
    const { cache, daos, events, remote } = this.#with;
    this.#isWaiting &&= this.#leftPosts.length > 0 || cache.unsentTypes().length > 0;
    if (!this.#isWaiting) return;
    remote.call(
      'getUncachedUser',
      [],
      (user) => {
        if (!user || user.isAnonymous || !this.#isWaiting) return;
        this.#isWaiting = false;
        const posts = this.#leftPosts;
        this.#leftPosts = [];
        // Those of a driver who has signed out since are gone.
        for (const post of posts) if (daos.MessagePost.find(post.id) === post) this.#send(post);
        // What was recorded without a connection has asked for no exchange.
        for (const { type } of cache.unsentTypes()) events.fire('SyncRequired', { entityTypeName: type });
      },
      (error) => console.info('What the driver has done without a connection has to wait.', error),
    );
  }

  #onTransportError({ error, retryCount, status }: TransportError): void {
    if (retryCount > 1) this.#with.events.fire('BusError');
    console.info('A message bus transport error has occurred!');
    console.info(`Reponse status code: ${status}`, error.name);
  }

  #onUncaught(error: Error): void {
    console.error(`A message bus error has occurred! : ${error.message}`, error);
    const isUnauthorized = error instanceof ServerError && error.is(errorTypes.UnauthorizedException);
    if (isUnauthenticated(error)) this.#with.history.goTo('SigninPage');
    else if (!isUnauthorized) this.reconnect();
  }

  // Messages

  fetchMessages(): void {
    const { cache, keys, remote } = this.#with;
    const uuids = cache.list(Driver).map(({ uuid }) => uuid);
    if (uuids.length === 0) return;
    const since = keys.getLong('last.message.time') ?? 0;
    console.info(`Calling getMessagesForDrivers() lastUpdate : ${since}`);
    const onReply = (posts: MessagePost[] | null) => this.#onMessages(posts ?? [], uuids, since);
    const onError = (error: Error) => console.info('Failed to get new messages from server.', error);
    if (since === 0) remote.call('getMessagesForDrivers', [uuids, 0, firstFetchCount], onReply, onError);
    else remote.call('getNewMessagesForDrivers', [uuids, since], onReply, onError);
  }

  #onMessages(posts: readonly MessagePost[], uuids: readonly (string | null)[], since: number): void {
    const { daos, events, keys } = this.#with;
    console.info(`Returned: ${posts.length} messages...`);
    const isNew = posts.some(({ id }) => daos.MessagePost.find(id) === null);
    const isUnread = (post: MessagePost | null) =>
      post !== null && post.timeViewed === null && uuids.includes(post.recipientUuid);
    const readElsewhere = posts.filter((post) => !isUnread(post) && isUnread(daos.MessagePost.find(post.id)));
    for (const post of posts) {
      try {
        this.#store(post);
      } catch (error) {
        console.error('Failed to persist message post locally.', error);
      }
    }
    // The answer to a later request may have come first, and has counted the same posts.
    const lastTime = keys.getLong('last.message.time') ?? 0;
    const counted = lastTime > since ? lastTime : Number.NEGATIVE_INFINITY;
    const unread = posts.filter((post) => isUnread(post) && (post.time ?? 0) > counted);
    const newestTime = Math.max(lastTime, ...posts.map(({ time }) => time ?? 0));
    if (newestTime > lastTime) keys.putLong('last.message.time', newestTime);
    if (unread.length > 0) {
      console.info(`New message for this receiptent ${unread.length}`);
      keys.addToInteger('new.message.posts.count', unread.length);
      for (const { assetUuid } of unread) keys.addToInteger(`new.message.posts.count.${assetUuid}`, 1);
    }
    if (readElsewhere.length > 0)
      this.#forgetRead(readElsewhere, daos.MessagePost.findAll().filter(isUnread));
    // The driver may have written on another phone, or read there.
    if (isNew || readElsewhere.length > 0) events.fire('NewMessagePosts', { posts });
  }

  /** Nothing counts more messages than are left unread. */
  #forgetRead(read: readonly MessagePost[], left: readonly MessagePost[]): void {
    const { keys } = this.#with;
    keys.limitInteger('new.message.posts.count', left.length);
    for (const sender of new Set(read.map(({ assetUuid }) => assetUuid))) {
      const ofSender = left.filter(({ assetUuid }) => assetUuid === sender);
      keys.limitInteger(`new.message.posts.count.${sender}`, ofSender.length);
    }
  }

  /** The driver has opened that person's messages. */
  forgetUnread(uuid: string | null): void {
    const { events, keys } = this.#with;
    keys.putInteger('new.message.posts.count', 0);
    keys.putInteger(`new.message.posts.count.${uuid}`, 0);
    events.fire('MessagesRead');
  }

  /** Keeps a post as the server has it; one that waits here under the same id makes room. */
  #store(post: MessagePost): void {
    const { daos, stores } = this.#with;
    const holder = daos.MessagePost.find(post.id);
    if (holder?.pending) {
      const moved = stores.live.move(holder, null);
      this.#leftPosts = this.#leftPosts.map((left) => (left === holder ? moved : left));
    }
    stores.live.put(post);
  }

  /** Sends a new post. It waits on the phone until the server has it. */
  postMessage(post: MessagePost): void {
    const { daos, events } = this.#with;
    post.pending = true;
    try {
      daos.MessagePost.persist(post);
      events.fire('PendingMessagePost', { post });
    } catch (error) {
      console.error('Failed to save pending message.', error);
    }
    this.#send(post);
  }

  #send(post: MessagePost): void {
    try {
      this.#with.remote.call(
        'postMessage',
        [post],
        (stored) => this.#onPostSent(post, stored),
        (error) => this.#onPostFailed(post, error),
      );
    } catch (error) {
      console.error('Failed to post message.', error);
    }
  }

  #onPostSent(post: MessagePost, stored: MessagePost | null): void {
    this.#deletePendingCopies(post, true);
    if (!stored) return;
    try {
      this.#store(stored);
      this.#with.events.fire('SentMessagePost', { post: stored });
    } catch (error) {
      console.error('Failed to save new message properly.', error);
    }
  }

  #onPostFailed(post: MessagePost, error: Error): void {
    console.error('Failed to send message.', error);
    const { alert, daos, exceptions } = this.#with;
    if (exceptions.handle(error) && daos.MessagePost.find(post.id) === post) {
      this.#leftPosts = [...this.#leftPosts, post];
      this.#isWaiting = true;
      return;
    }
    alert('Failed to send!', 'We were unable to send your message at this time, please try again later.');
    this.#deletePendingCopies(post, false);
  }

  #deletePendingCopies({ message, recipientUuid, time }: MessagePost, isSent: boolean): void {
    const { daos, events } = this.#with;
    const copies = daos.MessagePost.findPending().filter(
      (copy) => copy.message === message && copy.time === time && copy.recipientUuid === recipientUuid,
    );
    for (const copy of copies) {
      try {
        daos.MessagePost.remove(copy);
        events.fire('DeletePendingMessagePost', { post: copy, isSent });
      } catch (error) {
        console.error('Failed to delete pending message.', error);
      }
    }
  }
}
