import { expect, test } from 'vitest';
import { systemClock } from '../platform/clock.ts';
import { GoogleGeocoder } from './GoogleGeocoder.ts';
import { mapsServiceAt } from './MapsService.ts';

/**
 * The blank long name shows that only the short one counts. Of the types just the first is kept,
 * so 'political' never reaches the geocoder.
 */
const component = (type: string, short_name: string) => ({
  types: [type, 'political'],
  short_name,
  long_name: '',
});
const number = component('street_number', '100');
const route = component('route', 'Main St');
const town = [
  component('locality', 'Gatineau'),
  component('administrative_area_level_1', 'QC'),
  component('postal_code', 'J8X 1A1'),
  component('country', 'CA'),
];
const geometry = { location: { lat: 45.43, lng: -75.71 } };

const asked: URL[] = [];
const serviceThatAnswers = (answer: unknown) =>
  mapsServiceAt('https://maps.example.com/api', 'secret&key', async (address) => {
    asked.push(new URL(address));
    return answer;
  });
const nameWith = (answer: unknown) =>
  new GoogleGeocoder(serviceThatAnswers(answer), systemClock).reverseGeocode(
    { latitude: 45.44, longitude: -75.71 },
    'KM',
  );

// The spaces are part of the expected text: two stand between number and route, and one stays
// beside a part that is alone.
test.each([
  ['number before route', [number, route], '100  Main St'],
  ['route before number', [route, number], '100  Main St'],
  ['a route alone', [route], ' Main St'],
  ['a number alone', [number], '100 '],
  ['neither', [], ''],
])('a position gets its street address: %s', async (_, street, lineOne) => {
  // The second result is a mere string: reading anything past the first one would show here.
  const address = await nameWith({
    status: 'OK',
    results: [{ address_components: [...street, ...town], geometry }, 'another'],
  });
  // The coordinates are those of the found place, 45.43, not the 45.44 that was asked for. The
  // service's QC comes out as the app's own code QE.
  expect(address).toMatchObject({
    lineOne,
    city: 'Gatineau',
    state: 'QE',
    postalCode: 'J8X 1A1',
    country: 'CA',
    latitude: 45.43,
    longitude: -75.71,
    direction: 'N',
    distanceUnits: 'KM',
    local: false,
  });
  // The position lies 0.01 degrees of latitude north of the place; at about 111.2 km a degree that
  // makes 1.11 km.
  expect(address.distance).toBeCloseTo(1.11, 2);
});

// A null answer has no status, which becomes the text 'UNDEFINED'. ZERO_RESULTS is a failure here
// because the answer has no `predictions`. In the last case both components are dropped as
// unreadable, so the place has coordinates but no city.
test.each([
  ['nothing', null, 'UNDEFINED'],
  ['a refusal', { status: 'over_query_limit', results: [] }, 'OVER_QUERY_LIMIT'],
  ['no place there', { status: 'ZERO_RESULTS', results: [] }, 'ZERO_RESULTS'],
  ['no place at all', { status: 'OK', results: [] }, 'no place'],
  ['a place nowhere', { status: 'OK', results: [{ address_components: town, geometry: 7 }] }, 'no place'],
  ['a nameless place', { status: 'OK', results: [{ address_components: [null, {}], geometry }] }, 'no city'],
])('of an answer with %s no place is made up', async (_, answer, reason) => {
  await expect(nameWith(answer)).rejects.toThrow(reason);
});

test('what was typed and the key reach the service whole', async () => {
  const prediction = { place_id: 'a', description: 'Salt Lake City, UT' };
  // Only the first prediction has both id and description as text; the other two are left out
  // without failing the call.
  const service = serviceThatAnswers({ status: 'OK', predictions: [prediction, { place_id: 7 }, null] });
  const near = { latitude: 40, longitude: -111 };
  expect(await service.suggestPlaces('salt & lake?', '(cities)', near)).toEqual([
    { id: 'a', text: 'Salt Lake City, UT' },
  ]);
  // Unless escaped, the "&" in the text and in the key would split them into further parameters.
  expect(Object.fromEntries(asked.at(-1)?.searchParams ?? [])).toEqual({
    input: 'salt & lake?',
    types: '(cities)',
    location: '40,-111',
    radius: '1500',
    key: 'secret&key',
  });
  // With `predictions` present, ZERO_RESULTS is an empty list and no error.
  expect(
    await serviceThatAnswers({ status: 'ZERO_RESULTS', predictions: [] }).suggestPlaces('x', null, null),
  ).toEqual([]);
});
