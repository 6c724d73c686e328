import type { Clock } from '../platform/clock.ts';
import {
  Driver,
  DriverSetting,
  DriverTerminal,
  DutyStatusLogEvent,
  LocalUser,
  ownDriverUuid,
  type RecordClass,
} from '../records/index.ts';
import type { Remote } from '../remote/Remote.ts';
import { EntityDao } from '../store/EntityDao.ts';
import type { Stores } from '../store/unsentRecords.ts';
import { hasPassed, minuteMs } from '../time/zones.ts';
import { errorTypes, ServerError } from '../wire/ServerError.ts';
import type { LogCache } from './cache/LogCache.ts';
import type { AppEvents } from './events.ts';
import type { PageNavigation } from './PageName.ts';
import type { StillToCome } from './StillToCome.ts';
import type { StorageKeys } from './StorageKeys.ts';
import type { TaskManager } from './TaskManager.ts';

/** What it needs of the other services. Those that are made after this one are fetched when they are needed. */
export interface AccountSurroundings {
  readonly clock: Clock;
  readonly events: AppEvents;
  readonly keys: StorageKeys;
  readonly stores: Stores;
  readonly remote: Pick<Remote, 'ask' | 'endSignIn' | 'isOnline'>;
  /** Stands before the e-mail address in the name by which the server knows the driver. */
  readonly signInNamePrefix: string;
  /** Null however the question ends without a password. */
  readonly askPassword: (title: string, okText: string, cancelText: string) => Promise<string | null>;
  readonly navigation: Pick<PageNavigation, 'show'>;
  readonly toCome: StillToCome;
  readonly cache: Pick<LogCache, 'exchangedTypes' | 'findByUuid' | 'hasUnsentChanges' | 'setEventsEnabled'>;
  readonly tasks: Pick<TaskManager, 'held' | 'start' | 'stop'>;
  readonly images: { hasUnsentImages(): boolean };
  /** What is done for the driver in the background; each ends it. */
  readonly activities: readonly (() => void)[];
  /** Everything that keeps or shows something of the driver. */
  readonly traces: readonly { clear(): unknown }[];
}

/** Topics, dashboard, settings and carriers depend on these, in this order; lists hear of the others after them. */
const toldFirst: readonly RecordClass[] = [Driver, DutyStatusLogEvent, DriverSetting, DriverTerminal];

const logoutPatience = 10_000;
/** A synchronisation signs in again for every type, and would ask a driver who cancels just as often. */
const pauseAfterCancel = 5 * minuteMs;

/** Runs a step of signing out. One that fails must not keep the others from the driver's data. */
async function attempt(step: () => unknown): Promise<void> {
  try {
    await step();
  } catch (error) {
    console.error('A step of signing out failed.', error);
  }
}

/** Knows who is signed in on this phone, signs in again by itself and signs out. */
export class AccountService {
  readonly #with: AccountSurroundings;
  readonly #users: EntityDao<LocalUser>;
  /** Whether the next end of a synchronisation is to be told as a new beginning. */
  #isFirstSync: boolean;
  #isAskingPassword = false;
  #cancelledAt = 0;
  #signingOut = false;

  constructor(surroundings: AccountSurroundings) {
    this.#with = surroundings;
    this.#users = new EntityDao(surroundings.stores.live, LocalUser);
    this.#isFirstSync = surroundings.toCome.isAnything;
    surroundings.events.on('SyncComplete', () => this.#onSyncComplete());
  }

  /** With the password and token, which belong in no log and on no screen. */
  getLocalUser(): LocalUser | null {
    return this.#users.findAll()[0] ?? null;
  }

  setLocalUser(user: LocalUser): void {
    const others = this.#users.findAll().filter(({ accountId }) => accountId !== user.accountId);
    // An app that ends in between still knows a user.
    this.#users.put(user);
    for (const other of others) this.#users.remove(other);
  }

  /** The uuid of the driver's own `Driver` record, which all of the driver's records carry. */
  driverUuid(): string {
    const user = this.getLocalUser();
    if (!user) throw new Error('Nobody is signed in.');
    return ownDriverUuid(user.accountId);
  }

  driverCreatedDate(): number | null {
    return this.#with.cache.findByUuid(Driver, this.driverUuid())?.createdDate ?? null;
  }

  /** Signs in again with what is stored. Asks for the password when the server refuses it. */
  async reLogin(): Promise<void> {
    const user = this.getLocalUser();
    if (!user || this.#signingOut) return;
    const { remote, signInNamePrefix } = this.#with;
    const { password } = user;
    try {
      const signedIn = await remote.ask('login', `${signInNamePrefix}${user.email}`, password ?? '');
      console.info(`Logged in as user ${user.email}`);
      this.#completeToken(user, signedIn?.properties?.get('account.token') ?? null);
    } catch (error) {
      if (error instanceof ServerError && error.is(errorTypes.FailedAuthenticationException)) {
        // The driver may have given a new one since.
        if (this.getLocalUser()?.password === password && (await this.#askPassword(user)))
          await this.reLogin();
      } else {
        console.error(`Login failed! [${(error as Error).name}].`);
      }
    }
  }

  /** A phone that was set up from a backup can't read the old token, and without one the server refuses its positions. */
  #completeToken({ accountId }: LocalUser, token: string | null): void {
    const user = this.getLocalUser();
    if (!token || !user || user.token || user.accountId !== accountId) return;
    this.setLocalUser(Object.assign(user.copy(), { token }));
    this.#with.events.fire('LocalUserAvailable');
  }

  /** Returns whether the driver has given a new one. */
  async #askPassword({ accountId }: LocalUser): Promise<boolean> {
    const { askPassword, clock } = this.#with;
    if (this.#isAskingPassword || !hasPassed(pauseAfterCancel, this.#cancelledAt, clock.now())) return false;
    this.#isAskingPassword = true;
    try {
      const password = await askPassword('Please enter your password', 'Login', 'Cancel');
      if (password === null) this.#cancelledAt = clock.now();
      const user = this.getLocalUser()?.copy();
      if (password === null || user?.accountId !== accountId) return false;
      user.password = password;
      this.setLocalUser(user);
      return true;
    } catch (error) {
      console.error('The new password could not be kept.', error);
      return false;
    } finally {
      this.#isAskingPassword = false;
    }
  }

  /** Right after a sign-in: the first synchronisation fills the cache, and nobody is told of each record. */
  beginFirstSync(): void {
    this.#isFirstSync = true;
    this.#with.cache.setEventsEnabled(false);
  }

  /** Once for each attempt, as long as something is still to come. */
  #onSyncComplete(): void {
    if (!this.#isFirstSync || this.#signingOut) return;
    const { cache, events, tasks, toCome } = this.#with;
    this.#isFirstSync = toCome.isAnything;
    try {
      cache.setEventsEnabled(true);
      for (const { type } of new Set([...toldFirst, ...cache.exchangedTypes])) {
        events.fire('CacheLoaded', { entityType: type });
      }
    } catch (error) {
      console.error('Failed to handle sync complete event in account manager.', error);
    } finally {
      tasks.held = false;
      tasks.start();
    }
  }

  /** Whether signing out would lose records, messages or pictures that the server does not have. */
  hasUnsentChanges(): boolean {
    const { cache, images, stores } = this.#with;
    return (
      cache.hasUnsentChanges() ||
      images.hasUnsentImages() ||
      stores.live.query('findMessagePostByPending', {}).length > 0
    );
  }

  /** Ends on the sign-in page, with nothing of the driver left on the phone. */
  async signOut(): Promise<void> {
    if (this.#signingOut) return;
    this.#signingOut = true;
    const { activities, remote, tasks } = this.#with;
    tasks.held = true;
    tasks.stop();
    for (const end of activities) attempt(end);
    if (remote.isOnline()) await this.#logout();
    this.#clearSession();
  }

  async #logout(): Promise<void> {
    const { clock, remote } = this.#with;
    let stopWaiting = () => {};
    const patience = new Promise<void>((resolve) => {
      stopWaiting = clock.after(logoutPatience, resolve);
    });
    try {
      await Promise.race([remote.ask('logout'), patience]);
    } catch (error) {
      console.error('Failed to logout.', error);
    }
    stopWaiting();
  }

  #clearSession(): void {
    const { cache, events, keys, navigation, remote, stores, traces } = this.#with;
    this.#isFirstSync = false;
    this.#cancelledAt = 0;
    attempt(() => keys.clear());
    attempt(() => stores.removeAll());
    attempt(() => remote.endSignIn());
    for (const trace of traces) attempt(() => trace.clear());
    cache.setEventsEnabled(true);
    events.fire('BackButtonVisibility', { visible: false, label: 'Cancel' });
    events.fire('DoneButtonVisibility', { visible: false, label: 'Done', icon: null });
    events.fire('NavigationEnabled', { enabled: false });
    this.#signingOut = false;
    attempt(() => navigation.show('SigninPage'));
  }
}
