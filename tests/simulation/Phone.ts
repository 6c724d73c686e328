/*
 * Runs the services of the app without screens, the way a phone would: started, killed at a chosen
 * moment and started again. The phone keeps a disk, a network and a clock, and one run of the app
 * reaches them only through its Life. Once that Life is over, timers do nothing, calls stay
 * unanswered and changes to the storage throw. A restart therefore ends the old Life first and
 * then builds a new Life and a new App over the same disk, from which the app reads back what it
 * had stored.
 */
import { signInNamePrefix } from '../../server/testing/accounts.ts';
import type { Clock } from '../../src/platform/clock.ts';
import type { Http } from '../../src/platform/http.ts';
import { type KeyValueStorage, MemoryStorage } from '../../src/platform/storage.ts';
import type { Random } from '../../src/platform/testing/Random.ts';
import { LocalUser, type StoredRecord, typesSharingIds } from '../../src/records/index.ts';
import { Remote } from '../../src/remote/Remote.ts';
import { AccountService } from '../../src/services/AccountService.ts';
import { DatabaseCleanupRepeatingTask } from '../../src/services/cache/DatabaseCleanupRepeatingTask.ts';
import { LogCache } from '../../src/services/cache/LogCache.ts';
import { DefaultExceptionHandler } from '../../src/services/DefaultExceptionHandler.ts';
import { DriverSettingManager } from '../../src/services/DriverSettingManager.ts';
import { AppEvents } from '../../src/services/events.ts';
import { DriverLogCache } from '../../src/services/heads/DriverLogCache.ts';
import { DateManager } from '../../src/services/hours/DateManager.ts';
import { StillToCome } from '../../src/services/StillToCome.ts';
import { StorageKeys } from '../../src/services/StorageKeys.ts';
import { TaskManager } from '../../src/services/TaskManager.ts';
import { createDaos } from '../../src/store/daos.ts';
import { EntityDao } from '../../src/store/EntityDao.ts';
import { openStores } from '../../src/store/EntityStore.ts';
import { MessageManager } from '../../src/sync/MessageManager.ts';
import { SyncManager } from '../../src/sync/SyncManager.ts';
import { busPath } from '../../src/wire/index.ts';
import { Network } from './Network.ts';
import { type Kind, kindOf, kinds } from './subjects.ts';

/** What an app needs of the phone. */
interface Surroundings {
  readonly clock: Clock;
  readonly http: Http;
  readonly storage: KeyValueStorage;
}

/** What one run of the app has of the phone, until it is killed. */
class Life implements Surroundings {
  isOver = false;
  /** The app is killed when it wants to change the storage once more than this. */
  changesLeft = Number.POSITIVE_INFINITY;
  /** How many more characters the storage takes. */
  storageLeft = Number.POSITIVE_INFINITY;

  constructor(
    private readonly disk: KeyValueStorage,
    private readonly time: Clock,
    private readonly network: Network,
  ) {}

  /**
   * Delays pass through to the phone's clock, but the action is wrapped, so a timer set by a run
   * cannot act after that run.
   */
  readonly clock: Clock = {
    now: () => this.time.now(),
    after: (delay, action) =>
      this.time.after(delay, () => {
        // Asked when the timer fires, not when it is set, because the run may have ended in
        // between.
        if (this.isOver) return;
        try {
          action();
        } catch (error) {
          // What the app was at when it was killed ends with it.
          if (!this.isOver) throw error;
        }
      }),
  };

  /**
   * A call made after the end gets a promise that never settles, so the code awaiting it simply
   * stops there, as in a killed process.
   */
  readonly http: Http = (address, request) =>
    this.isOver
      ? new Promise(() => {})
      : new Promise((resolve, reject) => {
          // The run may also end while a call is under way. The network still carries it out, but
          // neither its reply nor its error reaches the app.
          const unlessOver =
            <T>(settle: (value: T) => void) =>
            (value: T) => {
              if (!this.isOver) settle(value);
            };
          this.network.http(address, request, this.clock).then(unlessOver(resolve), unlessOver(reject));
        });

  /**
   * The getter and the methods below have a `this` of their own, so the run is handed in as
   * `life`. Reading still works after the end; only changes throw.
   */
  readonly storage: KeyValueStorage = ((life) => ({
    get length() {
      return life.disk.length;
    },
    key: (index: number) => life.disk.key(index),
    getItem: (key: string) => life.disk.getItem(key),
    // The order matters: the change is counted first, then room is taken, and the disk is written
    // last. A kill or a full storage thus leaves the old value as it was.
    setItem(key: string, value: string) {
      life.#change();
      life.#fill(value.length - (life.disk.getItem(key)?.length ?? 0));
      life.disk.setItem(key, value);
    },
    removeItem(key: string) {
      life.#change();
      life.#fill(-(life.disk.getItem(key)?.length ?? 0));
      life.disk.removeItem(key);
    },
  }))(this);

  /**
   * Counts only the growth of values, not the keys. With 5 characters left, replacing a text of 10
   * by one of 12 takes 2 and leaves 3; removing it afterwards gives 12 back, which makes 15.
   */
  #fill(size: number): void {
    if (size > this.storageLeft) throw new Error('The storage is full.');
    this.storageLeft -= size;
  }

  /**
   * With changesLeft at 2, two changes go through and the third ends the run before it touches the
   * disk. Later changes throw as well, since isOver stays set.
   */
  #change(): void {
    if (this.changesLeft-- <= 0) this.isOver = true;
    if (this.isOver) throw new Error('The app was killed.');
  }
}

const plainCipher = { encrypt: (text: string) => text, decrypt: (text: string) => text };

/** The app without its screens, from a start to its end. */
export class App {
  readonly clock: Clock;
  readonly events = new AppEvents();
  readonly keys: StorageKeys;
  readonly toCome: StillToCome;
  readonly stores;
  readonly daos;
  readonly remote: Remote;
  readonly signInNamePrefix = signInNamePrefix;
  /**
   * Nobody is there to answer or to read, so a request for a password yields null, and alerts and
   * toasts vanish.
   */
  readonly askPassword = async () => null;
  readonly navigation = { show: async () => {} };
  readonly history = { goTo: async () => {} };
  readonly images = { hasUnsentImages: () => false };
  readonly hos = { activeValidator: () => null };
  readonly cycleDays = () => 8;
  readonly storedSize = () => 0;
  readonly alert = () => {};
  readonly toastError = () => {};
  readonly toastSuccess = () => {};
  readonly watchUncaught = () => () => {};
  readonly account: AccountService;
  readonly tasks: TaskManager;
  readonly messages: MessageManager;
  readonly sync: SyncManager;
  readonly dates: DateManager;
  readonly cache: LogCache;
  readonly settings: DriverSettingManager;
  readonly driverLogs: DriverLogCache;
  readonly exceptions: DefaultExceptionHandler;
  /**
   * Arrow functions, because sync and messages are still undefined when the fields are
   * initialized; the constructor sets them later.
   */
  readonly activities = [() => this.sync.cancel(), () => this.messages.unsubscribeAll()];
  readonly traces = [{ clear: () => this.toCome.clear() }, { clear: () => this.cache.clear() }];

  /**
   * The services receive this half-built App, so the order of the assignments counts: a service
   * can use in its constructor only what was assigned above it.
   */
  constructor(
    { clock, http, storage }: Surroundings,
    address = `http://localhost${busPath}`,
    watchNetwork: Network['watch'] = () => () => {},
    random = Math.random,
  ) {
    this.clock = clock;
    this.keys = new StorageKeys(storage);
    this.toCome = new StillToCome(storage);
    this.stores = openStores(storage, plainCipher, random);
    this.daos = createDaos(this.stores.live);
    this.remote = new Remote({
      http,
      clock,
      storage,
      address,
      watchNetwork,
      // The account is created after the remote, so it is looked up only when a new login is
      // needed.
      reLogin: () => this.account.reLogin(),
    });
    this.account = new AccountService(this);
    this.tasks = new TaskManager(clock);
    this.messages = new MessageManager(this);
    this.sync = new SyncManager(this);
    this.dates = new DateManager(this);
    this.cache = new LogCache(this);
    this.settings = new DriverSettingManager(this);
    this.driverLogs = new DriverLogCache(this);
    this.exceptions = new DefaultExceptionHandler(this.account);
  }

  /**
   * Without a local user the cleanup task is only queued here, and the cache is not loaded.
   */
  start(): void {
    this.remote.start();
    this.sync.init();
    this.tasks.addTask(new DatabaseCleanupRepeatingTask(this));
    if (this.account.getLocalUser()) {
      this.cache.loadAll();
      this.tasks.held = false;
      this.tasks.start();
    }
    this.messages.connect();
  }

  /** As the sign-in page does it. */
  async signIn(email: string, password: string): Promise<void> {
    // If the login fails, the error leaves this method before the local user has been set, so the
    // app stays as it was.
    const user = await this.remote.ask('login', `${this.signInNamePrefix}${email}`, password);
    const accountId = user?.properties?.get('account.id') ?? null;
    this.toCome.begin(false);
    this.account.setLocalUser(new LocalUser({ accountId, email, password }));
    this.account.beginFirstSync();
    this.sync.syncAll();
  }
}

/** A phone: what it has stored outlives its app. */
export class Phone {
  readonly network: Network;
  /**
   * Shared by successive runs, which is why stored records survive a restart. The limits on
   * changes and room belong to the Life and start afresh.
   */
  readonly #disk = new MemoryStorage();
  life: Life;
  app: App;
  /** By how much the phone's clock is wrong. */
  clockError = 0;
  /**
   * The error shifts only what the phone reads as the time. With clockError at 60000 it is a
   * minute ahead, yet a delay of 5000 still lasts 5000.
   */
  readonly #clock: Clock = {
    now: () => this.time.now() + this.clockError,
    after: (delay, action) => this.time.after(delay, action),
  };
  signingIn: App | null = null;
  isSigningOut = false;
  /** Messages of which the driver has read that they could not be sent. */
  readonly refusedPosts = new Set<string | null>();
  /** Runs when the app has read what was stored. */
  onRestart = () => {};

  constructor(
    readonly name: string,
    private readonly time: Clock,
    private readonly random: Random,
    server: Http,
  ) {
    this.network = new Network(time, random, server);
    this.life = new Life(this.#disk, this.#clock, this.network);
    this.app = this.#newApp();
  }

  /**
   * The listener belongs to the new app's events, so it is attached again for each app, while
   * refusedPosts keeps collecting over all of them.
   */
  #newApp(): App {
    const app = new App(this.life, undefined, this.network.watch, this.random.next);
    app.events.on('DeletePendingMessagePost', ({ isSent, post }) => {
      if (!isSent) this.refusedPosts.add(post.message);
    });
    return app;
  }

  /**
   * Ending the old run comes first, so that its timers and replies cannot write to the disk beside
   * the new app.
   */
  restart(): void {
    this.life.isOver = true;
    this.life = new Life(this.#disk, this.#clock, this.network);
    this.isSigningOut = false;
    this.app = this.#newApp();
    this.app.cache.loadAll();
    // Runs between loading and starting, so the callback sees what was stored before the new app
    // exchanges anything. It is then replaced and does not run at the next restart.
    this.onRestart();
    this.onRestart = () => {};
    this.app.start();
  }

  /** What the driver sees, of the types that take part. */
  shown(): StoredRecord[] {
    // A record counts only under the type that kindOf gives it, even if the cache lists it under
    // another type too.
    return kinds.flatMap(({ type }) =>
      this.app.cache.list(type).filter((record) => kindOf(record)?.type === type),
    );
  }

  /** All records of these types in one of the app's stores. */
  stored(store: 'live' | 'expected' | 'sent'): StoredRecord[] {
    // Types that share ids are represented by the first of their group, and the set makes sure
    // that such a group is read once.
    const roots = new Set(kinds.map(({ type }) => typesSharingIds(type)[0]));
    return [...roots]
      .flatMap((root) => new EntityDao(this.app.stores[store], root as Kind['type']).findAll())
      .filter((record) => kindOf(record) !== null);
  }

  get accountId(): string | null {
    return this.app.account.getLocalUser()?.accountId ?? null;
  }
}
