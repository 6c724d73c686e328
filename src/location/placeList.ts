import type { Coordinates } from './distance.ts';

/** A populated place of the list that ships with the app. */
export interface Place extends Coordinates {
  name: string;
  /** As the tables of regions have it; a state without a code there goes by its name. */
  state: string | null;
  country: string;
}

/** What the list's numbers for provinces and states stand for: no driver would recognise those in a log. */
const stateCodes: Readonly<Record<string, Readonly<Record<string, string>>>> = {
  CA: numbered('AB BC MB NB NL - NS ON PE QE SK YT NT NU'),
  MX: {
    ...numbered(
      'AG BN BS CP CS CI CH CL DF DG GJ GE HD JA MX MC MR NA - OA PU QE QI SL SI SO TB TA TL VC YU ZA',
    ),
    19: 'Nuevo Leon',
  },
};

/** Codes in the order of their numbers, from 1 on; "-" is a number without a code. */
function numbered(codes: string): Record<string, string> {
  const numbers = codes.split(' ').map((code, index) => [`${index + 1}`.padStart(2, '0'), code]);
  return Object.fromEntries(numbers.filter(([, code]) => code !== '-'));
}

/** Reads the list, one place a line, in slices. A line that is no place makes the whole list unusable. */
export function* readPlaces(text: string): Generator<void, Place[]> {
  const places: Place[] = [];
  let start = 0;
  for (let end = text.indexOf('\n'); end >= 0; end = text.indexOf('\n', start)) {
    places.push(readPlace(text.slice(start, end)));
    start = end + 1;
    if (places.length % 1000 === 0) yield;
  }
  return places;
}

function readPlace(line: string): Place {
  const columns = line.split('\t');
  const [, name, , , latitude, longitude, , , country = '', , state = ''] = columns;
  if (name === undefined || !isDegrees(latitude) || !isDegrees(longitude)) {
    throw new Error(`The place list has a line that is no place: ${line.slice(0, 80)}`);
  }
  return {
    name,
    state: (stateCodes[country]?.[state] ?? state) || null,
    country,
    latitude: Number(latitude),
    longitude: Number(longitude),
  };
}

const isDegrees = (text: string | undefined): text is string =>
  text !== undefined &&
  /^\s*[+-]?(\d+\.?\d*|\.\d+)(e[+-]?\d+)?\s*$/i.test(text) &&
  Math.abs(Number(text)) <= 180;
