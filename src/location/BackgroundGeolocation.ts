import type { Clock } from '../platform/clock.ts';
import { platformName } from '../platform/device.ts';
import { type BackgroundGeolocationPlugin, shellPlugin } from '../platform/shellPlugins.ts';
import { DriverSetting, DutyStatusLogEvent } from '../records/index.ts';
import type { AccountService } from '../services/AccountService.ts';
import type { LogCache } from '../services/cache/LogCache.ts';
import type { DriverSettingManager } from '../services/DriverSettingManager.ts';
import type { AppEvents } from '../services/events.ts';
import type { StillToCome } from '../services/StillToCome.ts';

/** What it needs of the other services. */
export interface TrackingSurroundings {
  readonly clock: Clock;
  readonly events: AppEvents;
  readonly settings: Pick<DriverSettingManager, 'getBoolean'>;
  readonly cache: Pick<LogCache, 'latestDutyStatus'>;
  readonly account: Pick<AccountService, 'getLocalUser'>;
  readonly toCome: Pick<StillToCome, 'has'>;
  /** Where the phone's position recorder sends what it records. */
  readonly uploadAddress: string;
}

const options = {
  desiredAccuracy: 0,
  stationaryRadius: 50,
  distanceFilter: 50,
  activityType: 'AutomotiveNavigation',
  locationAuthorizationRequest: 'Always',
  triggerActivities: 'in_vehicle',
  stopOnTerminate: false,
  startOnBoot: true,
  stopTimeout: 2,
  maxDaysToPersist: 14,
  autoSync: true,
  forceReloadOnLocationChange: false,
  forceReloadOnMotionChange: false,
  debug: false,
  logLevel: 3,
};

/** How long the positions of a driver who signs out may take to reach the server. */
const farewellLimit = 10_000;

/**
 * Lets the truck be tracked while the driver wants and works, and tells the phone's position recorder. That one goes on by
 * itself while the app is away or ended, and sends its positions to the server on its own. Where there is none, nothing
 * is recorded.
 */
export class BackgroundGeolocation {
  readonly #with: TrackingSurroundings;
  /** Whether the recorder knows whose positions it sends. */
  #isConfigured = false;
  /** What the recorder was told last; null while that is unknown, as after a restart of the app. */
  #recording: boolean | null = null;
  #isHeard = false;
  #finishFarewell = () => {};

  constructor(surroundings: TrackingSurroundings) {
    this.#with = surroundings;
    const { events } = surroundings;
    events.on('LocalUserAvailable', () => this.#configureForUser());
    // A cache that was loaded may have another latest duty status, or another setting.
    events.on('CacheLoaded', () => this.#decide());
    for (const type of ['CacheEntityAdded', 'CacheEntityUpdated', 'CacheEntityDeleted'] as const) {
      events.on(type, ({ entity }) => {
        if (decidesAboutTracking(entity)) this.#decide();
      });
    }
  }

  /** Shells bring their plug-ins some time after the page. */
  init(): void {
    if (!this.#isConfigured) this.#configureForUser();
  }

  #configureForUser(): void {
    if (shellPlugin('BackgroundGeolocation') === null) return;
    const user = this.#with.account.getLocalUser();
    if (!user) {
      // What waits there is of a driver during whose sign-out the app ended.
      deletePositions();
      return;
    }
    this.configure(user.token, user.email);
    this.#isConfigured = true;
    this.#decide();
  }

  /** Not after a sign-out: the emptied cache would start it again. */
  #decide(): void {
    if (!this.#isConfigured) return;
    if (this.#isTrackingWanted()) this.start();
    else this.stop();
  }

  #isTrackingWanted(): boolean {
    const { cache, settings, toCome } = this.#with;
    // Whether he wants it, and whether he is at home, is known once his settings and his log are there.
    if (toCome.has('log')) return false;
    if (!settings.getBoolean('tracking.location', true)) return false;
    const latest = cache.latestDutyStatus();
    return !(latest?.status === 'OffDuty' && latest.atHome);
  }

  /** Lets it record for this driver. */
  configure(token: string | null, email: string | null): void {
    this.#finishFarewell();
    this.#recording = null;
    this.#configure({ auth_token: token, email });
    if (this.#isHeard) return;
    this.#isHeard = true;
    ask('listen to background geolocation', (plugin) => {
      plugin.onMotionChange((_moving, _position, taskId) => finish(plugin, taskId));
      plugin.onLocation(
        (_position, taskId) => finish(plugin, taskId),
        (error) => console.error('An error occurred in the background geolocation plugin.', error),
      );
    });
  }

  start(): void {
    this.#record(true);
  }

  stop(): void {
    this.#record(false);
  }

  /**
   * Stops it for good: sends what waits, then deletes the rest and whose it was. Else it would send them in the next
   * driver's name.
   */
  signOut(): void {
    this.#isConfigured = false;
    this.#recording = null;
    this.stop();
    const finishOnce = () => {
      if (this.#finishFarewell !== finishOnce) return;
      this.#finishFarewell = () => {};
      stopWaiting();
      deletePositions();
      this.#configure({});
    };
    const stopWaiting = this.#with.clock.after(farewellLimit, finishOnce);
    this.#finishFarewell = finishOnce;
    ask('send background positions', (plugin, done, failed) => plugin.sync(done, failed), finishOnce);
  }

  #configure(params: object): void {
    ask('initialize background geo', (plugin, done, failed) =>
      plugin.configure({ ...options, url: this.#with.uploadAddress, params }, done, failed),
    );
  }

  #record(recording: boolean): void {
    if (this.#recording === recording) return;
    this.#recording = recording;
    ask(
      `${recording ? 'start' : 'stop'} background geo`,
      (plugin, done, failed) => (recording ? plugin.start(done, failed) : plugin.stop(done, failed)),
      (succeeded) => {
        // It is told again when tracking is next decided about.
        if (!succeeded && this.#recording === recording) this.#recording = null;
      },
    );
  }
}

/** Null is a deleted record that nobody knows any more. */
const decidesAboutTracking = (entity: object | null): boolean =>
  entity === null ||
  entity instanceof DutyStatusLogEvent ||
  (entity instanceof DriverSetting && entity.key === 'tracking.location');

/** Those that wait to be sent. */
const deletePositions = () =>
  ask('delete background positions', (plugin, done, failed) => plugin.destroyLocations(done, failed));

/** Calls the plug-in where there is one. `ended` hears whether it did what it was asked. */
function ask(
  what: string,
  call: (plugin: BackgroundGeolocationPlugin, done: () => void, failed: (error: unknown) => void) => void,
  ended: (succeeded: boolean) => void = () => {},
): void {
  const plugin = shellPlugin('BackgroundGeolocation');
  if (plugin === null) {
    ended(true);
    return;
  }
  const failed = (error: unknown) => {
    console.error(`Failed to ${what}.`, error);
    ended(false);
  };
  try {
    call(plugin, () => ended(true), failed);
  } catch (error) {
    failed(error);
  }
}

/** Lets the phone suspend the app again. */
function finish(plugin: BackgroundGeolocationPlugin, taskId: string): void {
  plugin.finish(platformName() === 'ios' ? Number.parseInt(taskId, 10) : taskId);
}
