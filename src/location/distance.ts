import type { DistanceUnit } from '../hos/odometers.ts';

/** In degrees, north and east positive. */
export interface Coordinates {
  latitude: number;
  longitude: number;
}

const earthRadiusMetres = 6_371_000;
const radians = Math.PI / 180;

/** The great-circle distance. */
export function distanceMeters(from: Coordinates, to: Coordinates): number {
  const a =
    Math.sin(((to.latitude - from.latitude) * radians) / 2) ** 2 +
    Math.sin(((to.longitude - from.longitude) * radians) / 2) ** 2 *
      Math.cos(from.latitude * radians) *
      Math.cos(to.latitude * radians);
  return earthRadiusMetres * 2 * Math.atan2(Math.sqrt(a), Math.sqrt(1 - a));
}

const eastward = ['N', 'NNE', 'NE', 'ENE', 'E', 'ESE', 'SE', 'SSE', 'S'];
const westward = ['N', 'NNW', 'NW', 'WNW', 'W', 'WSW', 'SW', 'SSW', 'S'];

/** Where a position lies as seen from a place, in sixteen sectors of the raw degrees. */
export function compassDirection(position: Coordinates, place: Coordinates): string {
  const angle =
    Math.atan2(position.longitude - place.longitude, position.latitude - place.latitude) / radians;
  // A border belongs to the sector nearer to north, but for the western borders of N and S.
  const pastBorder = angle === -11.25 || angle === -168.75 ? 1 : 0;
  const sector = Math.ceil(Math.abs(angle) / 22.5 - 0.5) + pastBorder;
  return (angle < 0 ? westward : eastward)[sector] ?? '';
}

/** How far and in which direction a position lies from a place, in the fields of an address and a log event. */
export function offsetFrom(place: Coordinates, position: Coordinates, distanceUnits: DistanceUnit) {
  const kilometres = distanceMeters(position, place) / 1000;
  return {
    distance: distanceUnits === 'MILE' ? kilometres * 0.621371 : kilometres,
    distanceUnits,
    direction: compassDirection(position, place),
  };
}
