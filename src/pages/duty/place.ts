import { type Address, type DutyStatusLogEvent, isBlank, RegionTables } from '../../records/index.ts';

/** Events whose position is that of the place they name, not the phone's own. */
const positionedByPlace = new WeakSet<DutyStatusLogEvent>();

export const forgetPosition = (event: DutyStatusLogEvent) =>
  Object.assign(event, { latitude: null, longitude: null });

/** The driver typed another city: what was known of the place before holds no longer. */
export function enterCity(event: DutyStatusLogEvent, city: string): void {
  event.city = isBlank(city) ? null : city;
  event.country = RegionTables.countryOfState(event.state);
  Object.assign(event, { distance: null, distanceUnits: null, direction: null });
  if (positionedByPlace.delete(event)) forgetPosition(event);
}

export function enterState(event: DutyStatusLogEvent, state: string | null): void {
  event.state = state;
  event.country = RegionTables.countryOfState(state);
}

/** The event happened in a place that is fully known. A position that it has is nearer to the truth than the place's. */
export function enterPlace(event: DutyStatusLogEvent, place: Address): void {
  event.city = place.city ?? event.city;
  event.state = RegionTables.codeForName(place.state) ?? place.state ?? event.state;
  event.country = place.country ?? RegionTables.countryOfState(event.state);
  if (event.latitude !== null && event.longitude !== null) return;
  event.latitude = place.latitude;
  event.longitude = place.longitude;
  positionedByPlace.add(event);
}
