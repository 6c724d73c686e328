import { expect, test } from 'vitest';
import { Address, DutyStatusLogEvent } from '../../records/index.ts';
import { PlaceEntry } from './PlaceEntry.ts';

const toronto = new Address({
  city: 'Toronto',
  state: 'ON',
  country: 'CA',
  latitude: 43.65,
  longitude: -79.38,
});
const queretaro = new Address({
  city: 'Corregidora',
  state: 'QE',
  country: 'MX',
  latitude: 20.5,
  longitude: -100.4,
});
const fromPhone = { latitude: 41.5, longitude: -88.1, distance: 6.4, distanceUnits: 'MILE', direction: 'W' };

const cases: [
  name: string,
  event: Partial<DutyStatusLogEvent>,
  entries: ((event: DutyStatusLogEvent, place: PlaceEntry) => void)[],
  expected: Partial<DutyStatusLogEvent>,
][] = [
  [
    'a picked place brings country and position',
    {},
    [(event, place) => place.enterPlace(event, toronto)],
    { city: 'Toronto', state: 'ON', country: 'CA', latitude: 43.65, longitude: -79.38 },
  ],
  [
    'the position of the phone stays beside the name of a place',
    fromPhone,
    [(event, place) => place.enterPlace(event, toronto)],
    { city: 'Toronto', latitude: 41.5, longitude: -88.1 },
  ],
  [
    'typing over a picked place drops what came with it',
    {},
    [(event, place) => place.enterPlace(event, queretaro), (event, place) => place.enterCity(event, 'Laval')],
    { city: 'Laval', state: 'QE', country: 'CA', latitude: null, longitude: null },
  ],
  [
    'typing another city leaves no distance from the one before, but the position of the phone',
    { ...fromPhone, state: 'IL' },
    [(event, place) => place.enterCity(event, 'Joliet')],
    { country: 'US', distance: null, distanceUnits: null, direction: null, latitude: 41.5 },
  ],
  [
    'the position of the phone outlasts the place that was picked before it',
    {},
    [
      (event, place) => place.enterPlace(event, queretaro),
      (event, place) => place.enterPresent(event, { city: 'Joliet', state: 'IL', ...fromPhone }),
      (event, place) => place.enterCity(event, 'Rockdale'),
    ],
    { city: 'Rockdale', state: 'IL', latitude: 41.5, distance: null },
  ],
  [
    'another state can lie in another country',
    { city: 'Niagara Falls', state: 'ON', country: 'CA' },
    [(event, place) => place.enterState(event, 'NY')],
    { city: 'Niagara Falls', state: 'NY', country: 'US' },
  ],
  [
    'an emptied city is none',
    { city: 'Joliet' },
    [(event, place) => place.enterCity(event, ' ')],
    { city: null },
  ],
];
test.each(cases)('%s', (_name, values, entries, expected) => {
  const event = new DutyStatusLogEvent(values);
  const place = new PlaceEntry();
  for (const enter of entries) enter(event, place);
  expect(event).toMatchObject(expected);
});
