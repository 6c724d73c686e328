/*
 * Loads place lists into ReverseGeoCode and looks positions up in them: the list that ships with
 * the app for real towns, and small made-up ones for distances and damaged input. A clock without
 * delays drives the loading, which otherwise pauses half a second first and again between slices.
 */
import { readFileSync } from 'node:fs';
import { afterEach, beforeAll, expect, test, vi } from 'vitest';
import type { Clock } from '../platform/clock.ts';
import { ReverseGeoCode } from './ReverseGeoCode.ts';

/**
 * Ignores the duration but still runs the action later, so loading stays asynchronous as in the
 * app.
 */
const hurried: Clock = {
  now: Date.now,
  after(_, action) {
    setImmediate(action);
    return () => {};
  },
};

/**
 * Resolves for an unusable list too, since `load` logs the error instead of throwing it.
 */
async function load(list: string): Promise<ReverseGeoCode> {
  const geocoder = new ReverseGeoCode(async () => new Response(list), hurried);
  await geocoder.load();
  return geocoder;
}

let shipped: ReverseGeoCode;
// Read once for all cases, as the lookups change nothing. The path counts from the directory the
// tests run in.
beforeAll(async () => {
  shipped = await load(readFileSync('public/us_ca_mx.txt', 'utf8'));
});
afterEach(() => vi.restoreAllMocks());

// QE appears twice, for a Mexican state and for a Canadian province: the codes are kept by
// country. Nuevo Leon has no code and goes by its name.
test.each([
  ['Toronto', 'ON', 'CA', 43.7, -79.42],
  ['Winnipeg', 'MB', 'CA', 49.88, -97.15],
  ['Houston', 'TX', 'US', 29.76, -95.36],
  ['Monterrey', 'Nuevo Leon', 'MX', 25.67, -100.31],
  ['Santiago de Querétaro', 'QE', 'MX', 20.588, -100.39],
  ['Québec', 'QE', 'CA', 46.81, -71.22],
  // Times Square: the nearest town as a whole lies across the river, in another state.
  ["Hell's Kitchen", 'NY', 'US', 40.758, -73.9855],
])('%s, %s, %s is named without a connection', (city, state, country, latitude, longitude) => {
  expect(shipped.lookup({ latitude, longitude }, 'KM')).toMatchObject({ city, state, country, local: true });
});

/**
 * The tabs put name, latitude, longitude, country and state in columns 1, 4, 5, 8 and 10, counted
 * from 0. Without the final line break the reader would skip the line.
 */
const place = (name: string, latitude: string, longitude: string) =>
  `\t${name}\t\t\t${latitude}\t${longitude}\tP\t\tUS\t\tKS\n`;

// One degree is 111.19 km or 69.09 miles, shown with one decimal. In the second case 0.98 miles
// rounds to 1.0, which is shown as "1".
test.each([
  ['north', 1, 0, '69.1 mi., N', '111.2 km., N'],
  ['south-west', -0.01, -0.01, '1 mi., SW', '1.6 km., SW'],
  ['at the place itself', 0, 0, '0 mi., N', '0 km., N'],
])('the address tells how far %s the position lies', async (_, north, east, miles, kilometres) => {
  const geocoder = await load(place('Null Island', '0', '0'));
  const position = { latitude: north, longitude: east };
  expect(geocoder.lookup(position, 'MILE')).toMatchObject({ ...position, lineOne: miles });
  expect(geocoder.lookup(position, 'KM')).toMatchObject({ lineOne: kilometres, distanceUnits: 'KM' });
});

// The damaged line comes after a good one that matches the position exactly, yet nothing is found:
// one bad line discards the whole list.
test.each([
  ['an error page', '<html>\n<body>Not found</body>\n</html>\n'],
  ['a list with a damaged line', place('Salina', '38.84', '-97.61') + place('Abilene', '38.9', 'west')],
  ['an empty answer', ''],
])('%s names no place', async (_, list) => {
  const geocoder = await load(list);
  expect(geocoder.lookup({ latitude: 38.84, longitude: -97.61 }, 'MILE')).toBeNull();
});
