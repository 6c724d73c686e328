import type { Clock } from '../platform/clock.ts';
import { platformName } from '../platform/device.ts';
import { type BackgroundGeolocationPlugin, shellPlugin } from '../platform/shellPlugins.ts';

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
 * Tells the phone's position recorder when to record. It goes on by itself while the app is away or ended, and sends
 * its positions to the server on its own. Where there is none, nothing is recorded.
 */
export class BackgroundGeolocation {
  /** What the recorder was told last; null while that is unknown, as after a restart of the app. */
  #recording: boolean | null = null;
  #isHeard = false;
  #finishFarewell = () => {};

  constructor(
    private readonly clock: Clock,
    private readonly uploadAddress: string,
  ) {}

  /** Shells bring their plug-ins some time after the page. */
  get isThere(): boolean {
    return shellPlugin('BackgroundGeolocation') !== null;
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
    this.#recording = null;
    this.stop();
    const finishOnce = () => {
      if (this.#finishFarewell !== finishOnce) return;
      this.#finishFarewell = () => {};
      stopWaiting();
      this.deletePositions();
      this.#configure({});
    };
    const stopWaiting = this.clock.after(farewellLimit, finishOnce);
    this.#finishFarewell = finishOnce;
    ask('send background positions', (plugin, done, failed) => plugin.sync(done, failed), finishOnce);
  }

  /** Those that wait to be sent. */
  deletePositions(): void {
    ask('delete background positions', (plugin, done, failed) => plugin.destroyLocations(done, failed));
  }

  #configure(params: object): void {
    ask('initialize background geo', (plugin, done, failed) =>
      plugin.configure({ ...options, url: this.uploadAddress, params }, done, failed),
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
