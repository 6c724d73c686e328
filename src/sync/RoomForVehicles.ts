import type { Vehicle } from '../records/index.ts';
import { sizeLimit } from '../services/cache/DatabaseCleanupRepeatingTask.ts';
import type { LogCache } from '../services/cache/LogCache.ts';
import type { StorageKeys } from '../services/StorageKeys.ts';

/** What it needs of the other services. */
export interface RoomSurroundings {
  readonly keys: StorageKeys;
  readonly cache: Pick<LogCache, 'isOfDriver'>;
  /** Of everything that the app keeps in the key-value storage, in bytes. */
  readonly storedSize: () => number;
}

/** The rest is for the driver's own records. */
const share = 4 / 5;
/** Reading the whole storage for each vehicle would take minutes. */
const vehiclesBetweenMeasurements = 100;

/**
 * Chooses among the vehicles that an account has and the phone has not: a large carrier has more than the phone can hold,
 * and none is worth a day of the driver's log. The server offers what is left out each time, so it comes once there is room.
 */
export class RoomForVehicles {
  readonly #with: RoomSurroundings;
  #isFull = false;
  #taken = 0;
  #hasLeftOut = false;

  constructor(surroundings: RoomSurroundings) {
    this.#with = surroundings;
  }

  takes(vehicle: Vehicle): boolean {
    const { cache, storedSize } = this.#with;
    if (cache.isOfDriver(vehicle)) return true;
    if (!this.#isFull && this.#taken++ % vehiclesBetweenMeasurements === 0)
      this.#isFull = storedSize() > share * sizeLimit;
    this.#hasLeftOut ||= this.#isFull;
    return !this.#isFull;
  }

  /** Notes for the lists of vehicles whether some of this account are missing. */
  end(accountId: string): void {
    const { keys } = this.#with;
    const { [accountId]: _, ...others } = keys.getNotes('vehicles.left.out');
    keys.putNotes('vehicles.left.out', this.#hasLeftOut ? { ...others, [accountId]: true } : others);
  }
}
