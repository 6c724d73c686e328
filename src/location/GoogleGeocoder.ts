import type { DistanceUnit } from '../hos/odometers.ts';
import type { Clock } from '../platform/clock.ts';
import { Address } from '../records/places.ts';
import { type Coordinates, offsetFrom } from './distance.ts';
import type { MapsPlace, MapsService } from './MapsService.ts';

const answerLimit = 10_000;

/** Names a position by its street address, online. */
export class GoogleGeocoder {
  constructor(
    private readonly maps: MapsService,
    private readonly clock: Clock,
  ) {}

  /** Fails when no answer comes in time, and when the answer lacks what a log entry needs: city and state. */
  async reverseGeocode(position: Coordinates, unit: DistanceUnit): Promise<Address> {
    const place = await this.#inTime(this.maps.namePosition(position));
    const address = addressOf(place);
    if (!address.city || !address.state) throw new Error('The answer has no city or no state.');
    return Object.assign(address, offsetFrom(place, position, unit));
  }

  #inTime<T>(answer: Promise<T>): Promise<T> {
    return new Promise((resolve, reject) => {
      const stopWaiting = this.clock.after(answerLimit, () => reject(new Error('No answer in time.')));
      answer.then(resolve, reject).finally(stopWaiting);
    });
  }
}

export function addressOf(place: MapsPlace): Address {
  const { latitude, longitude, name, phoneNumber } = place;
  const address = new Address({ latitude, longitude, name, phoneNumber });
  // Terminals are told apart by this text, so its blanks stay: two between number and route, one before a lone route.
  let street = '';
  for (const { type, shortName } of place.components) {
    if (type === 'street_number') street = `${shortName} ${street}`;
    else if (type === 'route') street = `${street} ${shortName}`;
    else if (type === 'locality') address.city = shortName;
    else if (type === 'administrative_area_level_1') address.state = regionCode(shortName);
    else if (type === 'postal_code') address.postalCode = shortName;
    else if (type === 'country') address.country = shortName;
  }
  address.lineOne = street;
  return address;
}

/** Quebec has a code of its own here. */
const regionCode = (code: string) => (code === 'QC' ? 'QE' : code);
