import { describe, expect, test } from 'vitest';
import {
  CargoManifest,
  DriverLog,
  DriverSetting,
  DutyStatusLogEvent,
  double,
  merged,
  type RecordClass,
  RevenueLogEvent,
  record,
  recordTypes,
  ScaleLogEvent,
  Terminal,
  text,
} from './index.ts';

const muncie = { pickupCity: 'Muncie', pickupState: 'IN', pickupNotes: 'Gate 4' };
const toledo = { pickupCity: 'Toledo', pickupState: 'OH', pickupNotes: null };
const delivered = { status: 'Delivered', loaded: true, delivered: true } as const;
const loaded = { status: 'Loaded', loaded: true } as const;

/** What a record said, what one has made of it, what another has made of it since, and what it says then. */
const cases: [name: string, RecordClass, before: object, earlier: object, later: object, both: object][] = [
  [
    'the dock that the driver adds leaves the load in Toledo, an hour later',
    CargoManifest,
    { ...muncie, scheduledPickupTime: 8 },
    { ...toledo, scheduledPickupTime: 9 },
    { comments: 'Dock 4' },
    { ...toledo, scheduledPickupTime: 9, comments: 'Dock 4' },
  ],
  [
    'a load stays delivered when somebody adds a gate code',
    CargoManifest,
    { ...loaded, deliveryCity: 'Toledo' },
    { deliveryNotes: '1234#' },
    delivered,
    { ...delivered, deliveryCity: 'Toledo', deliveryNotes: '1234#' },
  ],
  [
    'a load is not half delivered',
    CargoManifest,
    loaded,
    delivered,
    { status: 'Cancelled' },
    { ...loaded, status: 'Cancelled' },
  ],
  [
    'a load without a status that was cancelled is not assigned by a form that is saved',
    CargoManifest,
    {},
    { status: 'Cancelled' },
    { status: 'Assigned', comments: 'Dock 4' },
    { status: 'Cancelled', comments: 'Dock 4' },
  ],
  ['but it can be picked up', CargoManifest, {}, { status: 'Assigned' }, loaded, loaded],
  [
    'what both have changed is as the later one wants it',
    DriverSetting,
    { value: '1' },
    { value: '2' },
    { value: '3' },
    { value: '3' },
  ],
  [
    'a distance keeps its unit and its rate',
    RevenueLogEvent,
    { totalDistance: 100, distanceUnits: 'MILE', distanceRate: 2 },
    { totalDistance: 161, distanceUnits: 'KM', distanceRate: 1.25 },
    { totalDistance: 110 },
    { totalDistance: 110, distanceUnits: 'MILE', distanceRate: 2 },
  ],
  [
    'so do the axles of a scale',
    ScaleLogEvent,
    { axleOne: 11, units: 'LB' },
    { axleOne: 5, axleTwo: 7, units: 'KG' },
    { axleTwo: 15 },
    { axleOne: 11, axleTwo: 15, units: 'LB' },
  ],
  [
    'a unit that a form fills in changes no number',
    DutyStatusLogEvent,
    {},
    { odometer: 100, odometerUnits: 'KM' },
    { odometerUnits: 'MILE' },
    { odometer: 100, odometerUnits: 'KM' },
  ],
  [
    'nor does it get lost with the number',
    DutyStatusLogEvent,
    {},
    { odometerUnits: 'KM' },
    { odometer: 60, odometerUnits: 'MILE' },
    { odometer: 60, odometerUnits: 'MILE' },
  ],
  [
    'and a country no city',
    Terminal,
    { city: 'Muncie' },
    { city: 'Toronto', state: 'ON' },
    { country: 'US', phone: '1' },
    { city: 'Toronto', state: 'ON', country: null, phone: '1' },
  ],
];
test.each(cases)('%s', (_, type, before, earlier, later, both) => {
  const state = (changes: object) => new type({ ...before, ...changes });
  expect(merged(state(earlier), state(later), state({}))).toEqual(state(both));
});

describe('of two heads of a day', () => {
  const signed = (certificationTime: number, driverDistance = 100) => ({
    driverSignature: 'Ann',
    certificationTime,
    driverDistance,
  });
  const unsigned = { driverSignature: null, certificationTime: null };
  const heads: [name: string, before: object, earlier: object, later: object, whose: 'earlier' | 'later'][] =
    [
      ['the one that was signed counts', {}, signed(5), { driverDistance: 90 }, 'earlier'],
      ['the one that was signed last counts', {}, signed(5), signed(4, 90), 'earlier'],
      ['it does so on either side', {}, signed(5), signed(6, 90), 'later'],
      [
        'an old signature holds up nothing',
        signed(3),
        { trailerNumbers: '7' },
        { ...unsigned, driverDistance: 90 },
        'later',
      ],
    ];
  test.each(heads)('%s, and the comments stay for themselves', (_, before, earlier, later, whose) => {
    const comments = 'Ice on I-80';
    const head = (changes: object) => new DriverLog({ ...before, ...changes });
    const both = merged(head(earlier), head({ ...later, comments }), head({}));
    expect(both).toEqual(head({ ...{ earlier, later }[whose], comments }));
  });
});

test('what was sent without an answer is no change of others, and still the driver’s', () => {
  const status = (comments: string, city = 'Muncie') => new DutyStatusLogEvent({ comments, city });
  const [known, sent] = [status('old'), status('sent')];
  expect(merged(status('newer'), status('sent', 'Toledo'), known, sent)).toEqual(status('newer', 'Toledo'));
  expect(merged(status('old'), status('sent', 'Toledo'), known, sent)).toEqual(status('old', 'Toledo'));

  const head = (certificationTime: number) => new DriverLog({ driverSignature: 'Ann', certificationTime });
  expect(merged(head(5), head(4), new DriverLog(), head(5))).toEqual(head(5));
});

test('whatever a field belongs to is named by another field, too', () => {
  // @ts-expect-error A unit without its number does not even compile.
  record('weight', { weight: double(), weightUnits: text() });
  const alone = recordTypes.flatMap(({ fields, type }) => {
    const wholes = fields.map(({ goesWith, name, partOf }) => partOf ?? goesWith ?? name);
    const isAlone = (whole: string) => wholes.indexOf(whole) === wholes.lastIndexOf(whole);
    return wholes
      .filter((whole, index) => whole !== fields[index]?.name && isAlone(whole))
      .map((whole) => [type, whole]);
  });
  expect(alone).toEqual([]);
});
