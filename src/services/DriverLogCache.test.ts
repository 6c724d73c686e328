import { beforeEach, describe, expect, test } from 'vitest';
import {
  CargoManifest,
  DriverCargoManifest,
  DriverCodriver,
  DriverLog,
  DriverVehicle,
  DutyStatusLogEvent,
  LocalUser,
  Vehicle,
} from '../records/index.ts';
import { minuteMs } from '../time/zones.ts';
import { DriverLogCache } from './DriverLogCache.ts';
import { at, driverUuid, event, TestPhone, zone } from './testing/phone.ts';

let phone: TestPhone;
let settings: Record<string, string>;
let unit: 'MILE' | 'KM';
let created: number | null;
let logs: DriverLogCache;

const today = at('20 00:00');
const quarterHour = 15 * minuteMs;
const atOrNull = (time: string | null) => (time === null ? null : at(time));

beforeEach(() => {
  phone = new TestPhone();
  settings = {};
  unit = 'MILE';
  created = at('01 12:00');
  logs = new DriverLogCache({
    account: { ...phone.account, driverCreatedDate: () => created },
    cache: phone.cache,
    dates: {
      ...phone.dates,
      getTerminalTimeZone: () => zone,
      roundTime: (instant) => Math.round(instant / quarterHour) * quarterHour,
    },
    settings: {
      getSetting: (key, fallback = null) => settings[key] ?? fallback,
      distanceUnit: () => unit,
    },
  });
});

describe('the header of a new day', () => {
  test('names the driver, the vehicles and the loads of that day', () => {
    phone.stores.live.merge(new LocalUser({ accountId: '77', firstName: 'Maria', lastName: 'Ortega' }));
    const vehicle = (
      assetId: string,
      type: Vehicle['type'],
      ...days: [from: string, to: string | null][]
    ) => {
      phone.cache.add(new Vehicle({ uuid: assetId, assetId, type }));
      for (const [from, to] of days) {
        const times = { pickupTime: at(from), dropoffTime: atOrNull(to) };
        phone.cache.add(new DriverVehicle({ vehicleUuid: assetId, driverUuid, ...times }));
      }
    };
    vehicle('T1', 'SemiTruck', ['20 06:00', '20 09:00'], ['20 12:00', null]);
    vehicle('B7', 'Trailer', ['18 06:00', null]);
    vehicle('T2', 'SemiTruck', ['18 06:00', '19 18:00']);
    const load = { uuid: 'L', billNumber: '4711', product: 'Apples', shipper: 'Acme' };
    phone.cache.add(new CargoManifest(load));
    phone.cache.add(
      new DriverCargoManifest({ cargoManifestUuid: 'L', driverUuid, pickupTime: at('20 07:00') }),
    );

    const log = logs.getOrCreateLog(today, zone);
    expect(log).toMatchObject({
      id: null,
      time: today,
      timezone: zone,
      assetUuid: driverUuid,
      driverName: 'Maria Ortega',
      codriverName: null,
      vehicleNumbers: 'T1, B7',
      tractorNumbers: 'T1',
      trailerNumbers: 'B7',
      manifestNumbers: '4711',
      shipperAndProducts: 'Apples - Acme',
      driverSignature: null,
    });
    expect(phone.cache.list(DriverLog)).toEqual([]);
  });

  const drive = (odometerUnits: string) => {
    const change = (time: string, status: DutyStatusLogEvent['status'], odometer: number) =>
      phone.cache.add(event(DutyStatusLogEvent, { time: at(time), status, odometer, odometerUnits }));
    change('19 22:00', 'OffDuty', 1000);
    change('20 08:00', 'Driving', 1000);
    change('20 10:00', 'OffDuty', 1100);
    change('21 00:00', 'Driving', 1100);
  };
  const distances: [recorded: string, shown: 'MILE' | 'KM', begin: number, end: number, driven: number][] = [
    ['MILE', 'MILE', 1000, 1100, 100],
    ['KM', 'MILE', 621.371, 683.508, 62.137],
    ['MILE', 'KM', 1609.344, 1770.278, 160.934],
  ];
  test.each(distances)('has odometers read in %s in %s', (recorded, shown, begin, end, driven) => {
    unit = shown;
    drive(recorded);
    const log = logs.getOrCreateLog(today, zone);
    expect(log.beginningOdometer).toBeCloseTo(begin, 2);
    expect(log.endingOdometer).toBeCloseTo(end, 2);
    expect(log.driverDistance).toBeCloseTo(driven, 2);
    expect(log.vehicleDistance).toBe(log.driverDistance);
    const { beginningOdometerUnits, driverDistanceUnits, endingOdometerUnits, vehicleDistanceUnits } = log;
    const units = [beginningOdometerUnits, endingOdometerUnits, driverDistanceUnits, vehicleDistanceUnits];
    expect(new Set(units)).toEqual(new Set([shown]));
  });

  test('has no odometers on a day without changes of duty', () => {
    drive('MILE');
    expect(logs.getOrCreateLog(at('18 00:00'), zone)).toMatchObject({
      beginningOdometer: null,
      beginningOdometerUnits: null,
      endingOdometer: null,
      driverDistance: 0,
      driverDistanceUnits: 'MILE',
    });
  });

  const rules: [name: string, stored: Record<string, string>, hours: string, restart: string | null][] = [
    ['USA 2014', {}, '70 Hrs / 8 Days', '395.3(c)(1) - Normal 34hr Restart'],
    [
      'USA 2012',
      { HoursOfService: '60 Hrs / 7 Days', RestartOption: '395.1(o) - Short haul driver' },
      '60 Hrs / 7 Days',
      '395.1(o) - Short haul driver',
    ],
    ['Alaska 2012', {}, '80 Hrs / 8 Days', '395.1(h)(1) - Property Carrying Vehicle'],
    ['Canada 2007', { RestartOption: 'of another country' }, '120 Hrs / 14 Days', null],
  ];
  test.each(rules)('names the limits of %s', (name, stored, hours, restart) => {
    settings = { 'government.regulations': name, ...stored };
    expect(logs.getOrCreateLog(today, zone)).toMatchObject({
      certificationRules: name,
      certificationHoursOfService: hours,
      certificationRestartOption: restart,
    });
  });

  /** "8-77" is driver 8's record of a pairing with 77, the driver here; "!" marks a no. */
  const pairings: [name: string, links: string, codriver: string | null][] = [
    ['nobody who has not answered', '8-77', null],
    ['nobody of two who have not answered', '8-77 9-77', null],
    ['nobody who has ended it', '8-77! 77-8', null],
    ['the one who has agreed', '77-9 8-77 77-8', 'Driver 8'],
  ];
  test.each(pairings)('names as co-driver %s', (_name, links, codriver) => {
    for (const [, own = '', other = '', no] of links.matchAll(/(\d+)-(\d+)(!?)/g)) {
      phone.cache.add(
        new DriverCodriver({
          driverUuid: `${own}@${own}`,
          codriverUuid: `${other}@${other}`,
          codriverFirstName: 'Driver',
          codriverLastName: other,
          accepted: no ? false : null,
        }),
      );
    }
    expect(logs.getOrCreateLog(today, zone).codriverName).toBe(codriver);
  });
});

test('a stored header is answered as it was stored', () => {
  phone.cache.add(new DriverLog({ time: today, timezone: zone, certificationRules: 'USA 2012' }));
  settings = { 'government.regulations': 'Canada 2007' };
  expect(logs.getOrCreateLog(today, zone).certificationRules).toBe('USA 2012');
});

describe('a log that is stored before its day is over', () => {
  const pickUp = (assetId: string, type: Vehicle['type'], time: string) => {
    phone.cache.add(new Vehicle({ uuid: assetId, assetId, type }));
    phone.cache.add(new DriverVehicle({ vehicleUuid: assetId, driverUuid, pickupTime: at(time) }));
  };
  const change = (time: string, status: DutyStatusLogEvent['status'], odometer: number) => {
    const recorded = event(DutyStatusLogEvent, { time: at(time), status, odometer, odometerUnits: 'MILE' });
    phone.cache.add(recorded);
    return recorded;
  };
  const edit = (changes: Partial<DriverLog>) =>
    logs.store(Object.assign(logs.getOrCreateLog(today, zone).copy(), changes));
  const sign = (time: string) =>
    logs.store(
      Object.assign(logs.logToSign(today, zone), { driverSignature: 'data:', certificationTime: at(time) }),
    );
  const shownLog = () => {
    const log = logs.getOrCreateLog(today, zone);
    return [log.trailerNumbers, log.driverDistance, log.beginningOdometer, log.endingOdometer];
  };

  test('goes on with the records, also with corrected ones, but for what the driver wrote', () => {
    pickUp('T1', 'SemiTruck', '20 06:00');
    const start = change('20 06:00', 'OnDutyNotDriving', 1000);
    edit({ comments: 'Snow' });
    expect(phone.cache.list(DriverLog)).toHaveLength(1);
    phone.cache.update(Object.assign(start.copy(), { odometer: 1010 }));
    change('20 07:00', 'Driving', 1010);
    change('20 11:00', 'OffDuty', 1240.125);
    pickUp('B7', 'Trailer', '20 11:00');
    expect(shownLog()).toEqual(['B7', 230.125, 1010, 1240.125]);

    // The form rounds what it shows.
    edit({ trailerNumbers: '', beginningOdometer: null, driverDistance: 226, endingOdometer: 1240.13 });
    change('20 11:15', 'OnDutyNotDriving', 1241);
    expect(shownLog()).toEqual(['', 226, null, 1241]);
    expect(phone.cache.list(DriverLog)).toMatchObject([{ comments: 'Snow' }]);
  });

  test('stays as it was signed, until the driver signs again for the whole day', () => {
    change('20 07:00', 'Driving', 1000);
    edit({ driverDistance: 236 });
    change('20 12:00', 'OffDuty', 1240);
    sign('20 11:58');
    pickUp('B7', 'Trailer', '20 13:00');
    change('20 14:00', 'OnDutyNotDriving', 1241);
    expect(shownLog()).toEqual(['', 236, 1000, 1240]);
    sign('20 18:00');
    expect(shownLog()).toEqual(['B7', 236, 1000, 1241]);
  });

  test('has no odometers when it was signed before any change of duty', () => {
    sign('20 05:00');
    change('20 07:00', 'Driving', 1000);
    expect(shownLog()).toEqual(['', 0, null, null]);
  });
});

const toSign: [
  name: string,
  signed: number[],
  registered: string | null,
  days: number[],
  earliest: number | null,
][] = [
  ['all signed', [14, 15, 16, 17, 18, 19, 20], '01 12:00', [], null],
  ['today is left', [14, 15, 16, 17, 18, 19], '01 12:00', [20], 20],
  ['none signed', [], '01 12:00', [14, 15, 16, 17, 18, 19, 20], 14],
  ['registered yesterday afternoon', [], '19 15:00', [19, 20], 14],
  ['not yet known when', [], null, [], 14],
];
test.each(toSign)('days to sign: %s', (_name, signed, registered, days, earliest) => {
  created = atOrNull(registered);
  const startOf = (day: number) => at(`${day} 00:00`);
  for (const day of signed) {
    const signature = { timezone: zone, driverSignature: 'data:image/' };
    phone.cache.add(new DriverLog({ uuid: `${day}`, time: startOf(day), ...signature }));
  }
  expect(logs.daysToSign()).toEqual(days.map(startOf));
  expect(logs.earliestUnsignedDay()).toBe(earliest && startOf(earliest));
});
