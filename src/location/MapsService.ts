import type { Coordinates } from './distance.ts';

/** A place with its address, as the online maps service knows it. */
export interface MapsPlace extends Coordinates {
  readonly components: readonly { readonly type: string; readonly shortName: string }[];
  readonly name: string | null;
  readonly phoneNumber: string | null;
}

export interface PlaceSuggestion {
  readonly id: string;
  readonly text: string;
}

/** What kind of place an address box is about. */
export type PlaceType = '(cities)' | 'establishment' | 'geocode';

/** Knows streets and businesses, but only online. Every call fails with the service's status name or a message. */
export interface MapsService {
  namePosition(position: Coordinates): Promise<MapsPlace>;
  suggestPlaces(text: string, type: PlaceType | null, near: Coordinates | null): Promise<PlaceSuggestion[]>;
  placeDetails(id: string): Promise<MapsPlace>;
}

/** Suggestions come first from this far around a position. */
const searchRadiusMetres = 1500;

/** The maps service at an address, asked over HTTPS. */
export function mapsServiceAt(
  address: string,
  key: string,
  getJson: (address: string) => Promise<unknown>,
): MapsService {
  async function ask(path: string, query: Record<string, string>): Promise<Record<string, unknown>> {
    const answer = await getJson(`${address}/${path}/json?${new URLSearchParams({ ...query, key })}`);
    const { status, ...rest } = (answer ?? {}) as Record<string, unknown>;
    const statusName = String(status).toUpperCase();
    // That there is nothing to suggest is an answer too.
    const isAnswer = statusName === 'OK' || (statusName === 'ZERO_RESULTS' && 'predictions' in rest);
    if (!isAnswer) throw new Error(statusName);
    return rest;
  }

  return {
    async namePosition(position) {
      const { results } = await ask('geocode', { latlng: pair(position) });
      return readPlace(listOf(results)[0]);
    },

    async suggestPlaces(text, type, near) {
      const { predictions } = await ask('place/autocomplete', {
        input: text,
        ...(type && { types: type }),
        ...(near && { location: pair(near), radius: String(searchRadiusMetres) }),
      });
      return listOf(predictions).flatMap((prediction) => {
        const { place_id: id, description } = (prediction ?? {}) as Record<string, unknown>;
        return typeof id === 'string' && typeof description === 'string' ? [{ id, text: description }] : [];
      });
    },

    async placeDetails(id) {
      const { result } = await ask('place/details', { place_id: id });
      return readPlace(result);
    },
  };
}

const pair = ({ latitude, longitude }: Coordinates) => `${latitude},${longitude}`;
const listOf = (value: unknown): unknown[] => (Array.isArray(value) ? value : []);
const textOrNull = (value: unknown) => (typeof value === 'string' ? value : null);

function readPlace(answer: unknown): MapsPlace {
  const place = (answer ?? {}) as Record<string, unknown>;
  const { location } = (place.geometry ?? {}) as { location?: { lat?: unknown; lng?: unknown } };
  const { lat, lng } = location ?? {};
  if (typeof lat !== 'number' || typeof lng !== 'number') throw new Error('The answer holds no place.');
  return {
    latitude: lat,
    longitude: lng,
    components: listOf(place.address_components).flatMap((component) => {
      const { types, short_name: shortName } = (component ?? {}) as Record<string, unknown>;
      const [type] = listOf(types);
      return typeof type === 'string' && typeof shortName === 'string' ? [{ type, shortName }] : [];
    }),
    name: textOrNull(place.name),
    phoneNumber: textOrNull(place.formatted_phone_number),
  };
}
