import { type Address, type DutyStatusLogEvent, isBlank, RegionTables } from '../../records/index.ts';

/** Enters where changes of status happened. What is known of one place never stays beside the name of another. */
export class PlaceEntry {
  /** Their position is that of the place they name, not the phone's own. */
  readonly #positionedByPlace = new WeakSet<DutyStatusLogEvent>();

  /** The driver typed another city: what was known of the place before holds no longer. */
  enterCity(event: DutyStatusLogEvent, city: string): void {
    event.city = isBlank(city) ? null : city;
    event.country = RegionTables.countryOfState(event.state);
    Object.assign(event, { distance: null, distanceUnits: null, direction: null });
    if (this.#positionedByPlace.delete(event)) forgetPosition(event);
  }

  enterState(event: DutyStatusLogEvent, state: string | null): void {
    event.state = state;
    event.country = RegionTables.countryOfState(state);
  }

  /** The event happens where the phone is. */
  enterPresent(event: DutyStatusLogEvent, place: Partial<DutyStatusLogEvent> | null): void {
    this.#positionedByPlace.delete(event);
    Object.assign(event, place);
  }

  /** The event happened in a place that is fully known. A position that it has is nearer to the truth than the place's. */
  enterPlace(event: DutyStatusLogEvent, place: Address): void {
    event.city = place.city ?? event.city;
    event.state = RegionTables.codeForName(place.state) ?? place.state ?? event.state;
    event.country = place.country ?? RegionTables.countryOfState(event.state);
    if (event.latitude !== null && event.longitude !== null) return;
    event.latitude = place.latitude;
    event.longitude = place.longitude;
    this.#positionedByPlace.add(event);
  }
}

export const forgetPosition = (event: DutyStatusLogEvent) =>
  Object.assign(event, { latitude: null, longitude: null });
