import { isDriving } from '../hos/duty.ts';
import { isReported } from '../hos/reports.ts';
import type { Clock } from '../platform/clock.ts';
import {
  Address,
  type DutyStatus,
  DutyStatusNotification,
  haveSameState,
  isWithin,
  LogEvent,
  Notification,
  StateLineNotification,
  SyncLog,
  simpleName,
} from '../records/index.ts';
import type { Remote } from '../remote/Remote.ts';
import type { AccountService } from '../services/AccountService.ts';
import type { LogCache } from '../services/cache/LogCache.ts';
import type { DefaultExceptionHandler } from '../services/DefaultExceptionHandler.ts';
import type { DriverSettingManager } from '../services/DriverSettingManager.ts';
import type { AppEvents } from '../services/events.ts';
import { addReported } from '../services/hours/changeTimes.ts';
import type { DateManager } from '../services/hours/DateManager.ts';
import { toLogEvent, withdraw } from '../services/hours/notificationEvents.ts';
import type { StillToCome } from '../services/StillToCome.ts';
import type { StorageKeys } from '../services/StorageKeys.ts';
import type { RepeatingTask, TaskManager } from '../services/TaskManager.ts';
import type { Stores } from '../store/unsentRecords.ts';
import { dayMs, hourMs, minuteMs } from '../time/zones.ts';
import type { SyncManager } from './SyncManager.ts';

/** What it needs of the other services. */
interface NotificationSurroundings {
  readonly clock: Clock;
  readonly events: AppEvents;
  readonly stores: Stores;
  readonly remote: Pick<Remote, 'call' | 'isOnline' | 'signInNumber'>;
  readonly account: Pick<AccountService, 'getLocalUser' | 'driverUuid' | 'reLogin'>;
  readonly cache: LogCache;
  readonly dates: Pick<DateManager, 'getTerminalTimeZone'>;
  readonly exceptions: DefaultExceptionHandler;
  readonly keys: StorageKeys;
  readonly settings: Pick<DriverSettingManager, 'getSetting' | 'distanceUnit'>;
  readonly sync: Pick<SyncManager, 'isSyncInProgress' | 'lastSyncComplete'>;
  readonly tasks: TaskManager;
  readonly toCome: Pick<StillToCome, 'has'>;
}

/** What the app last knew of the driver, so that the server can tell what is new. */
interface LastKnownState {
  readonly time: number;
  readonly status: DutyStatus;
  readonly odometer: number | null;
  readonly unit: string;
}

const firstPeriod = 14 * dayMs;
const staleAfter = 15 * hourMs;
/** What a device reports may reach the server after what it has reported later. */
const mostLate = 30 * minuteMs;
/** At the start of a minute, all other tasks are asked, too. */
const busyTime = 5000;

/** A server that has forgotten a notification may send it under another id. */
const nameOf = (notification: Notification) => `${simpleName(notification)} ${notification.time}`;

/**
 * Asks the server what it has noticed of the driver, such as a change of status at the engine device, and offers it to
 * the driver or enters it into the log, as the driver has chosen. Also tells the server where the driver is going.
 */
export class NotificationManager implements RepeatingTask {
  readonly name = 'NotificationRepeatingTask';
  readonly #with: NotificationSurroundings;
  /** The destination whose answer has yet to come. */
  #sentDestination: { readonly id: Address['id']; readonly signInNumber: number } | null = null;

  constructor(surroundings: NotificationSurroundings) {
    this.#with = surroundings;
    surroundings.events.on('RecordChanges', ({ entity, isGone }) => {
      // Whichever phone of the driver has entered it.
      if (entity instanceof LogEvent && !isGone) withdraw(surroundings.cache, entity);
    });
    // A phone that wakes has asked before it synchronised. What came in since doesn't wait for the next minute.
    surroundings.events.on('SyncComplete', () => {
      if (this.needsExecuted()) this.execute();
    });
  }

  registerTask(): void {
    this.#with.tasks.addTask(this);
  }

  get #mode(): string | null {
    return this.#with.settings.getSetting('automatic.logging', 'Semi-Auto');
  }

  needsExecuted(): boolean {
    const { clock, sync } = this.#with;
    const lastSync = sync.lastSyncComplete();
    return (
      this.#mode !== 'Manual' &&
      lastSync !== null &&
      clock.now() - lastSync < staleAfter &&
      !sync.isSyncInProgress()
    );
  }

  execute(): void {
    const { account, clock } = this.#with;
    clock.after(Math.max(0, busyTime - (clock.now() % minuteMs)), () => {
      if (account.getLocalUser()) this.fetchNotifications();
    });
  }

  lastKnownState(): LastKnownState {
    const { cache, settings } = this.#with;
    const defaultUnit = settings.distanceUnit();
    const time = this.#askSince();
    let dutyTime: number | null = null;
    let latest: number | null = null;
    let status: DutyStatus | null = null;
    let odometer: number | null = 0;
    let unit: string | null = defaultUnit;
    const isLater = (a: number | null, b: number | null) => b === null || (a ?? 0) > b;

    for (const notification of cache.list(Notification).filter(isWithin(0, time))) {
      if (isLater(notification.time, latest)) latest = notification.time;
      if (notification instanceof StateLineNotification) ({ odometer, odometerUnits: unit } = notification);
      if (notification instanceof DutyStatusNotification && isLater(notification.time, dutyTime)) {
        dutyTime = notification.time;
        ({ status, odometer, odometerUnits: unit } = notification);
      }
    }
    const event = cache.dutyStatusAt(time);
    if (event && isLater(event.time, dutyTime)) status = event.status;
    if (event && isLater(event.time, latest)) ({ odometer, odometerUnits: unit } = event);
    return { time, status: status ?? 'OffDuty', odometer, unit: unit ?? defaultUnit };
  }

  #askSince(): number {
    const { cache, clock } = this.#with;
    const oldest = clock.now() - firstPeriod;
    const heard = this.#lastHeard();
    const chosen = cache.driverSetting('automatic.logging')?.lastModified ?? 0;
    // What came up since is news, whatever the driver has tapped meanwhile.
    if (heard.at > chosen) return Math.max(oldest, heard.until);
    // But what he has logged by hand, before he chose to be told, must not be entered again. Nor can a new phone tell which
    // offers he has refused: it asks only for those since the last drive that he has accepted, or else since his last change.
    const accepted = cache.dutyStatusEvents().filter(isReported);
    const drive = accepted.find(({ status }) => isDriving(status));
    const isSure = heard.at > 0 || this.#mode === 'Automatic' || accepted.length > 0;
    const logged = cache.dutyStatusAt(isSure ? chosen : clock.now());
    const known = [logged, drive, ...cache.list(Notification)];
    return Math.max(oldest, heard.until, ...known.map((one) => one?.time ?? 0));
  }

  fetchNotifications(): void {
    const { account, cache, dates, remote, toCome } = this.#with;
    try {
      const state = this.lastKnownState();
      const destination = cache.currentAddress();
      if (this.#mode === 'Manual') return;
      const { time, status, odometer, unit } = state;
      const zone = dates.getTerminalTimeZone();
      const asked = [new Date(time).toISOString(), zone, status, odometer, unit];
      console.info(`calling getNotificationsSince(${asked.join(', ')})`);
      // What the log has already would be entered again.
      if (remote.isOnline() && !toCome.has('log')) {
        remote.call('getUser', [], (user) => {
          if (user?.isAnonymous) account.reLogin();
          remote.call(
            'getNotificationsSince',
            [time, zone, status, odometer, unit],
            (notifications) => this.#onNotifications(notifications ?? [], time),
            (error) => this.#onError(error),
          );
        });
      }
      if (destination && !destination.synced) this.#sendDestination(destination.copy());
    } catch (error) {
      console.error(`Failed to get notifications [${(error as Error).message}]`, error);
    }
  }

  #onNotifications(notifications: readonly Notification[], since: number): void {
    console.info(`syncNotifications() returned successfully with ${notifications.length}`);
    const { clock, keys, stores } = this.#with;
    // The driver may have deleted or moved what came of it, and it must not come again.
    const known = keys.getNotes('heard.notifications');
    // The notes go no further back than the last answer, which may have come since this question was asked.
    const { until } = this.#lastHeard();
    const news = notifications.filter((one) => (one.time ?? 0) > until && !(nameOf(one) in known));
    const applied = news.filter((notification) => this.applyNotification(notification));
    // What could not be stored is asked for again.
    if (applied.length < news.length) return;
    const times = notifications.map(({ time }) => time ?? 0);
    const lastSyncSuccess = Math.max(since, until, Math.max(...times) - mostLate);
    const heard = [...Object.entries(known), ...news.map((one) => [nameOf(one), one.time] as const)];
    const askedAgain = heard.filter(([, time]) => Number(time) > lastSyncSuccess);
    keys.putNotes('heard.notifications', Object.fromEntries(askedAgain));
    stores.live.put(
      new SyncLog({ entityType: Notification.type, lastSyncSuccess, lastSyncAttempt: clock.now() }),
    );
  }

  /** When the server has last answered, and since when it is to be asked. */
  #lastHeard(): { at: number; until: number } {
    const heard = this.#with.stores.live.find(SyncLog, Notification.type);
    return { at: heard?.lastSyncAttempt ?? 0, until: heard?.lastSyncSuccess ?? 0 };
  }

  /** Returns whether that is done with. */
  applyNotification(notification: Notification): boolean {
    const { account, cache } = this.#with;
    try {
      const event = toLogEvent(notification, account.driverUuid());
      if (this.#mode === 'Semi-Auto') {
        // The driver may have accepted it on another phone, and corrected it since.
        const isInLog = cache.findByUuid(LogEvent, event?.uuid ?? null) !== null;
        if (!isInLog && !cache.isDuplicateNotification(notification)) cache.add(notification);
      } else if (this.#mode === 'Automatic') {
        if (event) addReported(cache, event);
      }
      return true;
    } catch (error) {
      console.error(`Failed to save log notification. [${(error as Error).message}]`, error);
      return false;
    }
  }

  /** Also without a connection: the message then waits for one. */
  #sendDestination(sent: Address): void {
    const { cache, remote } = this.#with;
    const { id } = sent;
    const { signInNumber } = remote;
    if (this.#sentDestination?.id === id && this.#sentDestination.signInNumber === signInNumber) return;
    this.#sentDestination = { id, signInNumber };
    remote.call(
      'updateDestination',
      [sent],
      (stored) => {
        this.#sentDestination = null;
        const present = cache.find(Address, id);
        // One that has changed since has to be sent again.
        if (!present || !haveSameState(present, sent)) return;
        try {
          const { latitude, longitude } = stored ?? sent;
          cache.update(Object.assign(present.copy(), { synced: true, latitude, longitude }));
        } catch (error) {
          console.error('Failed to update address as synced.', error);
        }
      },
      (error) => {
        this.#sentDestination = null;
        this.#onError(error);
      },
    );
  }

  #onError(error: Error): void {
    console.info(`throwable.getCause() ${(error.cause as Error | null)?.name ?? ''}`);
    this.#with.exceptions.handle(error);
  }
}
