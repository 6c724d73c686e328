import {
  type FindPosition,
  type Position,
  type PositionError,
  positionErrors,
} from '../platform/geolocation.ts';
import { type Address, Location } from '../records/places.ts';
import type { DriverSettingManager } from '../services/DriverSettingManager.ts';
import type { RepeatingTask, TaskManager } from '../services/TaskManager.ts';
import { hasPassed, minuteMs } from '../time/zones.ts';
import { BackgroundGeolocation, type TrackingSurroundings } from './BackgroundGeolocation.ts';
import { distanceMeters } from './distance.ts';
import { GoogleGeocoder } from './GoogleGeocoder.ts';
import type { MapsService } from './MapsService.ts';
import type { ReverseGeoCode } from './ReverseGeoCode.ts';

/** What it needs of the other services. */
export interface LocationSurroundings extends TrackingSurroundings {
  readonly tasks: Pick<TaskManager, 'addTask'>;
  readonly settings: Pick<DriverSettingManager, 'distanceUnit' | 'getBoolean'>;
  readonly findPosition: FindPosition;
  readonly watchBattery: (report: (percent: number, pluggedIn: boolean) => void) => void;
  readonly places: Pick<ReverseGeoCode, 'lookup'>;
  /** Null where the build names no maps service. */
  readonly maps: MapsService | null;
  readonly isOnline: () => boolean;
  readonly toastError: (message: string) => void;
}

const fiveMinutes = 5 * minuteMs;
const positionTimeout = 30_000;
const lowBattery = 20;
/** Further than this from the last position, another street address is asked for. */
const farMetres = 5000;
const failuresToTell = 6;

/** Knows where the phone is, and names the place. */
export class LocationManager {
  lastLocation: Location | null = null;
  /** The place announced last. */
  currentAddress: Address | null = null;

  readonly #with: LocationSurroundings;
  readonly #background: BackgroundGeolocation;
  readonly #online: GoogleGeocoder | null;
  #battery = { percent: 100, pluggedIn: true };
  #failures = 0;
  #lastPositionTime = 0;
  #lastOnlineTime = 0;
  /** The online request whose answer still counts. */
  #onlineRequest: object | null = null;

  constructor(surroundings: LocationSurroundings) {
    this.#with = surroundings;
    this.#background = new BackgroundGeolocation(surroundings);
    this.#online = surroundings.maps && new GoogleGeocoder(surroundings.maps, surroundings.clock);
  }

  /** Once the shell is ready. */
  init(): void {
    const { tasks, watchBattery } = this.#with;
    watchBattery((percent, pluggedIn) => {
      this.#battery = { percent, pluggedIn };
    });
    this.#background.init();
    this.#task.execute();
    tasks.addTask(this.#task);
  }

  /** Asks the phone once where it is; a position it knows may be `maximumAge` ms old. */
  async requestPosition(maximumAge = fiveMinutes): Promise<void> {
    const { percent, pluggedIn } = this.#battery;
    const highAccuracy = percent > lowBattery || pluggedIn;
    let position: Position;
    try {
      position = await this.#with.findPosition({ highAccuracy, maximumAge, timeout: positionTimeout });
    } catch (error) {
      this.#onPositionError(error as PositionError);
      return;
    }
    this.#onPosition(position);
  }

  /** Forgets where the phone was and looks anew. The place is announced as soon as it has a name. */
  refreshLocation(): void {
    this.currentAddress = null;
    this.#onlineRequest = null;
    this.requestPosition(1);
  }

  /** Once the list of places is there: the first position may have come before it. */
  nameLastLocation(): void {
    if (this.lastLocation && this.currentAddress === null) this.#nameOffline(this.lastLocation);
  }

  /** Whether a street address is on its way, to be announced after the name of the place. */
  get isOnlineAddressExpected(): boolean {
    return this.#onlineRequest !== null;
  }

  /** At sign-out, whatever the state of the tracking. */
  stopTracking(): void {
    this.#background.signOut();
  }

  readonly #task: RepeatingTask = {
    name: 'LocationRepeatingTask',
    needsExecuted: () =>
      this.#battery.pluggedIn || hasPassed(fiveMinutes, this.#lastPositionTime, this.#with.clock.now()),
    execute: () => this.requestPosition(),
  };

  #onPosition({ timestamp, coords }: Position): void {
    const { clock, events } = this.#with;
    this.#lastPositionTime = clock.now();
    const previous = this.lastLocation;
    const location = new Location({
      timestamp,
      latitude: coords.latitude,
      longitude: coords.longitude,
      accuracy: coords.accuracy,
      altitude: coords.altitude ?? 0,
      speed: coords.speed ?? 0,
      bearing: coords.heading ?? 0,
    });
    // Whoever hears the new address measures from here.
    this.lastLocation = location;

    const isNewPlace =
      this.currentAddress === null ||
      hasPassed(fiveMinutes, this.#lastOnlineTime, clock.now()) ||
      (previous !== null && distanceMeters(previous, location) > farMetres);
    if (isNewPlace) this.#nameOnline(location);
    if (isNewPlace || this.currentAddress?.local) {
      this.#nameOffline(location);
    } else if (this.currentAddress) {
      this.#announce(this.currentAddress);
    }
    events.fire('LocationChanged');
  }

  #nameOffline(location: Location): void {
    const { places, settings } = this.#with;
    const address = places.lookup(location, settings.distanceUnit());
    if (address) this.#announce(address);
  }

  /** Only the latest answer counts: an earlier one would name a place that the truck has left. */
  async #nameOnline(location: Location): Promise<void> {
    const { clock, isOnline, settings } = this.#with;
    if (!this.#online || !settings.getBoolean('google.geocode', true) || !isOnline()) return;
    this.#lastOnlineTime = clock.now();
    const request = {};
    this.#onlineRequest = request;
    try {
      const address = await this.#online.reverseGeocode(location, settings.distanceUnit());
      if (this.#onlineRequest !== request) return;
      this.#onlineRequest = null;
      this.#announce(address);
    } catch (error) {
      if (this.#onlineRequest === request) this.#onlineRequest = null;
      console.error(`geocodeError() occurred [${error instanceof Error ? error.message : error}]`);
    }
  }

  #announce(address: Address): void {
    this.currentAddress = address;
    this.#with.events.fire('AddressChanged', { address });
  }

  #onPositionError({ code }: PositionError): void {
    console.error(
      code === positionErrors.timedOut ? 'Geolocation timed out.' : `Geolocation failure [ ${code} ]`,
    );
    this.#failures += 1;
    if (this.#failures < failuresToTell) return;
    this.#failures = 0;
    this.#with.toastError('Failed to determine current location');
  }
}
