import type { DistanceUnit } from '../hos/odometers.ts';
import type { Clock } from '../platform/clock.ts';
import type { Http } from '../platform/http.ts';
import { Address } from '../records/places.ts';
import { type Coordinates, offsetFrom } from './distance.ts';
import { KDTree } from './KDTree.ts';
import { type Place, readPlaces } from './placeList.ts';

/** Names a position without a connection, by the nearest place of the list that ships with the app. */
export class ReverseGeoCode {
  #places: readonly Place[] = [];
  #tree: KDTree | null = null;

  constructor(
    private readonly http: Http,
    private readonly clock: Clock,
  ) {}

  /** Waits until the first page can be seen, then works in slices, so that no tap waits for the list. */
  async load(): Promise<void> {
    console.info('LOADING LOCATION DATABASE');
    await this.#pause(500);
    try {
      const response = await this.http('us_ca_mx.txt');
      this.#places = await this.#inSlices(readPlaces(await response.text()));
      this.#tree = await this.#inSlices(KDTree.build(this.#places));
    } catch (error) {
      console.error('Failed to load reverse geocode database.', error);
    }
  }

  /** The nearest place, and how far and in which direction the position lies from it; null before `load` is done. */
  lookup(position: Coordinates, unit: DistanceUnit): Address | null {
    const place = this.#places[this.#tree?.nearest(position) ?? -1];
    if (place === undefined) return null;
    const offset = offsetFrom(place, position, unit);
    const shownUnit = unit === 'MILE' ? 'mi.' : 'km.';
    return new Address({
      ...offset,
      lineOne: `${Number(offset.distance.toFixed(1))} ${shownUnit}, ${offset.direction}`,
      city: place.name,
      state: place.state,
      country: place.country,
      latitude: position.latitude,
      longitude: position.longitude,
      local: true,
    });
  }

  async #inSlices<T>(slices: Generator<void, T>): Promise<T> {
    for (;;) {
      const slice = slices.next();
      if (slice.done) return slice.value;
      await this.#pause(0);
    }
  }

  #pause(duration: number): Promise<void> {
    return new Promise((resolve) => {
      this.clock.after(duration, resolve);
    });
  }
}
