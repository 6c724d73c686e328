import { beforeEach, describe, expect, test } from 'vitest';
import { reportUuid } from '../../hos/reports.ts';
import {
  CargoManifest,
  DriverCargoManifest,
  DriverCodriver,
  DriverLog,
  DriverVehicle,
  DutyStatusLogEvent,
  DutyStatusNotification,
  LocalUser,
  Vehicle,
} from '../../records/index.ts';
import { at, driverUuid, event, TestPhone, zone } from '../testing/phone.ts';
import { DriverLogCache } from './DriverLogCache.ts';

let phone: TestPhone;
let settings: Record<string, string>;
let unit: 'MILE' | 'KM';
let created: number | null;
let logs: DriverLogCache;

const today = at('20 00:00');
const atOrNull = (time: string | null) => (time === null ? null : at(time));

beforeEach(() => {
  phone = new TestPhone();
  settings = {};
  unit = 'MILE';
  created = at('01 12:00');
  logs = logsOn(phone);
});

const logsOn = (phone: TestPhone) =>
  new DriverLogCache({
    ...phone,
    account: { ...phone.account, driverCreatedDate: () => created },
    dates: { ...phone.dates, getTerminalTimeZone: () => zone },
    settings: {
      getSetting: (key, fallback = null) => settings[key] ?? fallback,
      distanceUnit: () => unit,
    },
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

    // Whatever is edited since, they are named in the order in which she took them.
    const [trailer] = phone.cache.driverVehiclesOfVehicle('B7');
    if (trailer) phone.cache.update(Object.assign(trailer.copy(), { pickupComments: 'Dirty' }));

    const log = logs.getOrCreateLog(today, zone);
    expect(log).toMatchObject({
      id: null,
      time: today,
      timezone: zone,
      assetUuid: driverUuid,
      driverName: 'Maria Ortega',
      codriverName: null,
      vehicleNumbers: 'B7, T1',
      tractorNumbers: 'T1',
      trailerNumbers: 'B7',
      manifestNumbers: '4711',
      shipperAndProducts: 'Apples - Acme',
      driverSignature: null,
    });
    expect(phone.cache.list(DriverLog)).toEqual([]);
  });

  const drive = (odometerUnits: string) => {
    const change = (time: string, status: DutyStatusLogEvent['status'], odometer: number | null) =>
      phone.cache.add(event(DutyStatusLogEvent, { time: at(time), status, odometer, odometerUnits }));
    change('19 22:00', 'OffDuty', 1000);
    change('20 07:45', 'OnDutyNotDriving', null);
    change('20 08:00', 'Driving', 1000);
    change('20 10:00', 'OffDuty', 1100);
    change('20 14:00', 'SleeperBerth', null);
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

  type Change = [time: string, status: DutyStatusLogEvent['status'], odometer: number | null, by?: 'device'];
  const notRead: [name: string, changes: Change[], odometers: number[]][] = [
    [
      'left or typed at a stop',
      [
        ['20 14:00', 'OnDutyNotDriving', 1000],
        ['20 14:25', 'Driving', 1150, 'device'],
        ['20 17:10', 'OnDutyNotDriving', 1310, 'device'],
        ['20 17:12', 'OffDuty', 1000],
      ],
      [1150, 1310, 160],
    ],
    [
      'typed at the wheel, at dawn and before midnight',
      [
        ['20 05:00', 'OnDutyNotDriving', 1000],
        ['20 05:20', 'Driving', 1000],
        ['20 05:22', 'Driving', 1150, 'device'],
        ['20 08:22', 'OnDutyNotDriving', 1310, 'device'],
        ['20 22:00', 'Driving', 1310, 'device'],
        ['20 22:30', 'Driving', 1160],
      ],
      [1150, 1310, 160],
    ],
    [
      'left behind a drive whose end was corrected',
      [
        ['20 05:00', 'OnDutyNotDriving', 1000],
        ['20 05:20', 'Driving', 1000],
        ['20 08:20', 'OnDutyNotDriving', 1160],
        ['20 08:30', 'SleeperBerth', 1000],
      ],
      [1000, 1160, 160],
    ],
    [
      'that were emptied after the last drive',
      [
        ['20 05:00', 'OnDutyNotDriving', 1000],
        ['20 05:20', 'Driving', 1000],
        ['20 08:20', 'OnDutyNotDriving', 1160],
        ['20 09:00', 'Driving', 1160],
        ['20 09:10', 'OffDuty', null],
      ],
      [1000, 1160, 160],
    ],
    [
      'of before a drive whose stop was deleted',
      [
        ['20 05:00', 'OnDutyNotDriving', 1000],
        ['20 05:20', 'Driving', 1000],
        ['20 08:20', 'Driving', 1160],
      ],
      [1000, 1160, 160],
    ],
  ];
  test.each(notRead)('has the odometers of the day, not those %s', (_name, changes, odometers) => {
    for (const [time, status, odometer, by] of changes) {
      const change = event(DutyStatusLogEvent, { time: at(time), status, odometer, odometerUnits: 'MILE' });
      const notification = new DutyStatusNotification({ id: 1, time: at(time) });
      if (by) change.uuid = reportUuid(notification, driverUuid);
      phone.cache.add(change);
    }
    const { beginningOdometer, endingOdometer, driverDistance } = logs.getOrCreateLog(today, zone);
    expect([beginningOdometer, endingOdometer, driverDistance]).toEqual(odometers);
  });

  /** "8-77 19" is driver 8's record of a pairing with 77, the driver here, made on the 19th; "!" marks a no. */
  const pairings: [name: string, links: string, codriver: string | null][] = [
    ['nobody who has not answered', '8-77', null],
    ['nobody of two who have not answered', '8-77 9-77', null],
    ['nobody who has ended it', '8-77! 77-8', null],
    ['the one who has agreed', '77-9 8-77 77-8', 'Driver 8'],
    ['the one who has agreed last', '77-8 01, 8-77 20, 77-9 18, 9-77 19', 'Driver 8'],
    ['nobody who has agreed later', '77-8 20, 8-77 21, 77-9 18, 9-77 19', 'Driver 9'],
  ];
  test.each(pairings)('names as co-driver %s', (_name, links, codriver) => {
    pair(links);
    expect(logs.getOrCreateLog(today, zone).codriverName).toBe(codriver);
  });
});

function pair(links: string): void {
  for (const [, own = '', other = '', no, day] of links.matchAll(/(\d+)-(\d+)(!?)(?: (\d+)(?:,|$))?/g)) {
    phone.cache.add(
      new DriverCodriver({
        driverUuid: `${own}@${own}`,
        codriverUuid: `${other}@${other}`,
        codriverFirstName: 'Driver',
        codriverLastName: other,
        accepted: no ? false : null,
        dateAssigned: day ? at(`${day} 15:00`) : null,
      }),
    );
  }
}

describe('the head of a day that goes on', () => {
  const pickUp = (assetId: string, type: Vehicle['type'], time: string) => {
    phone.cache.add(new Vehicle({ uuid: assetId, assetId, type }));
    phone.cache.add(new DriverVehicle({ vehicleUuid: assetId, driverUuid, pickupTime: at(time) }));
  };
  const change = (time: string, status: DutyStatusLogEvent['status'], odometer: number | null) => {
    const recorded = event(DutyStatusLogEvent, { time: at(time), status, odometer, odometerUnits: 'MILE' });
    phone.cache.add(recorded);
    return recorded;
  };
  const correct = (recorded: DutyStatusLogEvent, odometer: number) =>
    phone.cache.update(Object.assign(recorded.copy(), { odometer }));
  /** Fills in the form of the day, as it is on the screen. */
  const enter = (changes: Partial<DriverLog>) => {
    const shown = logs.getOrCreateLog(today, zone).copy();
    logs.storeEntries(shown, Object.assign(shown.copy(), changes));
  };
  const sign = (time: string) =>
    logs.sign(today, zone, {
      driverSignature: 'data:',
      certificationTime: at(time),
      certificationTimezone: zone,
    });
  const isSigned = () => logs.getOrCreateLog(today, zone).driverSignature !== null;
  const valuesOf = (log: DriverLog | null | undefined) =>
    log && [log.trailerNumbers, log.driverDistance, log.beginningOdometer, log.endingOdometer];
  const shownValues = () => valuesOf(logs.getOrCreateLog(today, zone));
  const storedValues = () => valuesOf(phone.cache.list(DriverLog)[0]);
  const restart = () => {
    phone = new TestPhone(phone.storage);
    logs = logsOn(phone);
    phone.cache.loadAll();
  };
  /** A head comes from the server, with an exchange that then ends. */
  const receive = (log: DriverLog) => {
    phone.cache.add(phone.receive(log), 'server');
    phone.events.fire('SyncComplete');
  };

  test('is stored whole, and shown as the records have it by then but for what the driver typed', () => {
    pickUp('T1', 'SemiTruck', '20 06:00');
    const start = change('20 06:00', 'OnDutyNotDriving', 1000);
    enter({ comments: 'Snow' });
    expect(storedValues()).toEqual(['', 0, 1000, 1000]);
    correct(start, 1010);
    change('20 07:00', 'Driving', 1010);
    change('20 11:00', 'OffDuty', 1240.125);
    pickUp('B7', 'Trailer', '20 11:00');
    expect(shownValues()).toEqual(['B7', 230.125, 1010, 1240.125]);
    expect(storedValues()).toEqual(['', 0, 1000, 1000]);

    // The form rounds what it shows.
    enter({ trailerNumbers: '', beginningOdometer: null, driverDistance: 226, endingOdometer: 1240.13 });
    expect(storedValues()).toEqual(['', 226, null, 1240.125]);
    change('20 11:15', 'OnDutyNotDriving', 1241);
    restart();
    expect(shownValues()).toEqual(['', 226, null, 1241]);
    expect(phone.cache.list(DriverLog)).toMatchObject([{ comments: 'Snow' }]);
  });

  test('keeps what was typed when another day is filled in', () => {
    change('20 06:00', 'OnDutyNotDriving', 1000);
    enter({ beginningOdometer: 1009 });
    const yesterday = logs.getOrCreateLog(at('19 00:00'), zone).copy();
    logs.storeEntries(yesterday, Object.assign(yesterday.copy(), { trailerNumbers: 'B8' }));
    expect(shownValues()?.[2]).toBe(1009);
  });

  test('leaves to the records what the driver has put back', () => {
    enter({ trailerNumbers: 'B8' });
    enter({ trailerNumbers: '' });
    pickUp('B7', 'Trailer', '20 11:00');
    expect(shownValues()?.[0]).toBe('B7');
  });

  test('stays as it was signed, but for what the driver types, until he signs again', () => {
    const start = change('20 07:00', 'Driving', 1000);
    enter({ driverDistance: 236 });
    const arrival = change('20 12:00', 'OffDuty', 1240);
    sign('20 11:58');
    correct(start, 1010);
    correct(arrival, 1250);
    pickUp('B7', 'Trailer', '20 11:00');
    expect(shownValues()).toEqual(['', 236, 1000, 1240]);
    enter({ beginningOdometer: 1009 });
    restart();
    expect(shownValues()).toEqual(['', 236, 1009, 1240]);
    sign('20 18:00');
    expect(shownValues()).toEqual(['B7', 236, 1009, 1250]);
    expect(storedValues()).toEqual(shownValues());
  });

  test('is still signed when an engine device tells the tenths of what he has read', () => {
    change('20 07:00', 'Driving', 1000.7);
    const arrival = change('20 12:00', 'OffDuty', 1240);
    sign('20 12:01');
    correct(arrival, 1240.9);
    expect(isSigned()).toBe(true);
    correct(arrival, 1242);
    expect(isSigned()).toBe(false);
  });

  test('is signed no longer once the driver notes a vehicle or load that it does not name', () => {
    sign('20 05:55');
    pickUp('B7', 'Trailer', '20 06:05');
    expect([isSigned(), shownValues()?.[0]]).toEqual([false, 'B7']);
    sign('20 06:10');
    const again = { vehicleUuid: 'B7', driverUuid, pickupTime: at('20 06:12') };
    phone.cache.add(new DriverVehicle(again));
    expect(isSigned()).toBe(true);
    const forgotten = new DriverVehicle({ vehicleUuid: 'C9', driverUuid, pickupTime: at('20 05:00') });
    forgotten.assignUuid(at('20 06:14'));
    phone.cache.add(forgotten);
    expect(isSigned()).toBe(false);
    sign('20 06:14');
    expect(isSigned()).toBe(true);
    phone.cache.add(
      new DriverCargoManifest({ cargoManifestUuid: 'L', driverUuid, pickupTime: at('20 06:15') }),
    );
    expect(isSigned()).toBe(false);
  });

  test('is signed no longer once the driver notes a load that he had forgotten, unless he types the numbers', () => {
    const note = (billNumber: string) => {
      phone.cache.add(new CargoManifest({ uuid: billNumber, billNumber }));
      const link = { cargoManifestUuid: billNumber, driverUuid, pickupTime: at('20 06:05') };
      phone.cache.add(new DriverCargoManifest(link));
    };
    note('4710, A');
    sign('20 18:00');
    expect(isSigned()).toBe(true);
    note('4711');
    expect([isSigned(), logs.getOrCreateLog(today, zone).manifestNumbers]).toEqual([false, '4710, A, 4711']);
    sign('20 18:02');
    const load = phone.cache.findByUuid(CargoManifest, '4711') as CargoManifest;
    phone.cache.update(Object.assign(load.copy(), { billNumber: '4711-2' }));
    expect(isSigned()).toBe(true);
    enter({ manifestNumbers: '4711 and others' });
    sign('20 18:05');
    note('4712');
    expect(isSigned()).toBe(true);
  });

  test('is taken at the terminal for which the driver works when he signs it', () => {
    const denver = 'America/Denver';
    const midnight = today + 3_600_000;
    enter({ comments: 'Snow' });
    change('21 00:30', 'OffDuty', 1240);
    const head = () => {
      const { time, timezone, endingOdometer, comments } = logs.getOrCreateLog(midnight, denver);
      return [time, timezone, endingOdometer, comments];
    };
    const moved = [midnight, denver, 1240, 'Snow'];
    expect(head()).toEqual(moved);
    logs.sign(midnight, denver, {
      driverSignature: 'data:',
      certificationTime: 0,
      certificationTimezone: zone,
    });
    expect(head()).toEqual(moved);
    expect(phone.cache.list(DriverLog)).toHaveLength(1);
  });

  test('is renewed by a signature although the server confirms the old one after a correction', () => {
    const start = change('20 07:00', 'Driving', 1000);
    change('20 12:00', 'OffDuty', 1240);
    sign('20 12:00');
    const sent = logs.getOrCreateLog(today, zone).copy();
    correct(start, 1040);
    receive(sent);
    sign('20 18:00');
    expect(shownValues()).toEqual(['', 200, 1040, 1240]);
  });

  const unnoted: [name: string, head: Partial<DriverLog>, renewed: unknown[]][] = [
    ['nothing', {}, ['B7, C9', 240, 1000, 1240]],
    ['an emptied number', { beginningOdometerUnits: 'MILE' }, ['B7, C9', 240, null, 1240]],
    [
      'what noon had',
      { trailerNumbers: '', driverDistance: 100, driverDistanceUnits: 'MILE' },
      ['B7, C9', 240, 1000, 1240],
    ],
    [
      'what the afternoon had, in another unit',
      { trailerNumbers: 'B7', endingOdometer: 1979.49, endingOdometerUnits: 'KM' },
      ['B7, C9', 240, 1000, 1240],
    ],
    [
      'what was corrected since',
      {
        driverDistance: 300,
        driverDistanceUnits: 'MILE',
        vehicleDistance: 300,
        vehicleDistanceUnits: 'MILE',
        endingOdometer: 1300,
        endingOdometerUnits: 'MILE',
        vehicleNumbers: 'B6',
        trailerNumbers: 'B6',
      },
      ['B7, C9', 240, 1000, 1240],
    ],
    [
      'what nobody recorded',
      { trailerNumbers: 'B9', driverDistance: 236, driverDistanceUnits: 'MILE' },
      ['B9', 236, 1000, 1240],
    ],
  ];
  const origins: [name: string, take: (log: DriverLog) => void][] = [
    ['another phone', receive],
    [
      'an older version of the app',
      (log) => {
        phone.receive(log);
        restart();
      },
    ],
  ];
  for (const [origin, take] of origins) {
    test.each(unnoted)(`comes from ${origin} with %s`, (_name, values, renewed) => {
      change('20 07:00', 'Driving', 1000);
      change('20 12:00', 'OffDuty', 1100);
      change('20 13:00', 'Driving', 1100);
      const arrival = change('20 16:00', 'OffDuty', 1230);
      pickUp('B7', 'Trailer', '20 13:00');
      take(new DriverLog({ uuid: 'far', assetUuid: driverUuid, time: today, timezone: zone, ...values }));
      // What is corrected later was recorded all the same.
      correct(arrival, 1240);
      pickUp('C9', 'Trailer', '20 17:00');
      expect(shownValues()).toEqual(renewed);
    });
  }

  test.each([null, 1000])(
    'keeps the miles that the driver has typed where no odometer was read, on any phone (%s)',
    (left) => {
      change('20 07:00', 'Driving', left);
      change('20 12:00', 'OffDuty', left);
      const miles = { driverDistance: 300, driverDistanceUnits: 'MILE' };
      const both = { ...miles, vehicleDistance: 300, vehicleDistanceUnits: 'MILE' };
      receive(new DriverLog({ uuid: 'far', assetUuid: driverUuid, time: today, timezone: zone, ...both }));
      expect(shownValues()?.[1]).toBe(300);
    },
  );

  test('has the odometers that are entered after another phone has stored it without any', () => {
    const start = change('20 07:00', 'Driving', null);
    const empty = { beginningOdometerUnits: 'MILE', endingOdometerUnits: 'MILE' };
    receive(new DriverLog({ uuid: 'far', assetUuid: driverUuid, time: today, timezone: zone, ...empty }));
    correct(start, 1000);
    change('20 12:00', 'OffDuty', 1240);
    expect(shownValues()).toEqual(['', 240, 1000, 1240]);
  });

  test('is not taken for typed where it comes before the records that say the same', () => {
    const numbers = {
      driverDistance: 240,
      vehicleDistance: 240,
      beginningOdometer: 1000,
      endingOdometer: 1240,
    };
    const head = { ...numbers, driverSignature: 'data:' };
    receive(new DriverLog({ uuid: 'far', assetUuid: driverUuid, time: today, timezone: zone, ...head }));
    change('20 07:00', 'Driving', 1000);
    change('20 12:00', 'OffDuty', 1258);
    expect(logs.getOrCreateLog(today, zone)).toMatchObject({ driverDistance: 258, driverSignature: null });
  });

  test('has what was typed on either of two phones that each made one, until it is put back', () => {
    pickUp('B7', 'Trailer', '20 06:00');
    enter({ trailerNumbers: 'B8' });
    for (const uuid of ['0', 'z']) {
      const typed = { comments: 'Snow', trailerNumbers: 'B7', vehicleNumbers: 'B7' };
      receive(new DriverLog({ uuid, assetUuid: driverUuid, time: today, timezone: zone, ...typed }));
    }
    expect(logs.getOrCreateLog(today, zone)).toMatchObject({ comments: 'Snow', trailerNumbers: 'B8' });
    enter({ trailerNumbers: 'B7' });
    pickUp('C9', 'Trailer', '20 17:00');
    expect(logs.getOrCreateLog(today, zone)).toMatchObject({ comments: 'Snow', trailerNumbers: 'B7, C9' });
  });

  test('has the comments of one phone under the signature of another', () => {
    enter({ comments: 'Snow' });
    const signature = {
      driverSignature: 'Ann',
      certificationTime: at('20 12:00'),
      certificationTimezone: zone,
    };
    receive(new DriverLog({ uuid: 'far', assetUuid: driverUuid, time: today, timezone: zone, ...signature }));
    expect(logs.getOrCreateLog(today, zone)).toMatchObject({ driverSignature: 'Ann', comments: 'Snow' });
  });

  describe('names a load that has gone', () => {
    const load = (uuid: string, billNumber: string, product = 'Pears, green') => {
      const cargo = new CargoManifest({ uuid, billNumber, product, shipper: 'Acme' });
      phone.cache.add(phone.receive(cargo), 'server');
      phone.cache.add(
        new DriverCargoManifest({ cargoManifestUuid: uuid, driverUuid, pickupTime: at('20 07:00') }),
      );
    };
    const remove = (uuid: string) => {
      const gone = phone.cache.findByUuid(CargoManifest, uuid);
      if (gone) phone.cache.remove(gone, 'server');
    };
    const named = () => {
      const { manifestNumbers, shipperAndProducts } = logs.getOrCreateLog(today, zone);
      return [manifestNumbers, shipperAndProducts];
    };

    test('beside those that have not, each once', () => {
      load('A', '12, 14');
      load('B', '13', 'Figs');
      load('C', '13', 'Figs');
      remove('A');
      expect(named()).toEqual(['12, 14, 13', 'Pears, green - Acme, Figs - Acme, Figs - Acme']);
    });

    test('but not on a later day, though a phone that was off took it for open', () => {
      phone.cache.add(phone.receive(new CargoManifest({ uuid: 'A', billNumber: '12' })), 'server');
      load('B', '13', 'Figs');
      const head = { manifestNumbers: '12, 13', shipperAndProducts: 'Figs - Acme' };
      receive(new DriverLog({ uuid: 'far', assetUuid: driverUuid, time: today, timezone: zone, ...head }));
      expect(named()).toEqual(['13', 'Figs - Acme']);
    });

    test('also after a head that lacks it came from another phone', () => {
      load('A', '12');
      const [link] = phone.cache.driverCargoManifestsOfManifest('A');
      if (link) phone.cache.update(Object.assign(link.copy(), { deliveryTime: at('20 09:00') }));
      const [stored] = phone.cache.list(DriverLog);
      const elsewhere = { manifestNumbers: '', driverSignature: 'data:' };
      if (stored) phone.cache.update(phone.receive(Object.assign(stored.copy(), elsewhere)), 'server');
      expect(phone.cache.list(DriverLog)).toMatchObject([{ driverSignature: null, manifestNumbers: '12' }]);
    });

    test('without taking the signature from a head that names it already', () => {
      load('A', '12');
      sign('20 12:00');
      remove('A');
      expect(phone.cache.list(DriverLog)).toMatchObject([
        { driverSignature: 'data:', manifestNumbers: '12' },
      ]);
      load('B', '13');
      remove('B');
      expect(phone.cache.list(DriverLog)).toMatchObject([
        { driverSignature: null, manifestNumbers: '12, 13' },
      ]);
    });
  });

  test('follows the records that come after it to a new phone', () => {
    phone.toCome.begin(false);
    receive(
      new DriverLog({
        uuid: 'far',
        assetUuid: driverUuid,
        time: today,
        timezone: zone,
        driverDistance: 100,
        driverDistanceUnits: 'MILE',
      }),
    );
    change('20 07:00', 'Driving', 1000);
    change('20 12:00', 'OffDuty', 1100);
    change('20 13:00', 'Driving', 1100);
    change('20 16:00', 'OffDuty', 1240);
    phone.toCome.clear();
    phone.events.fire('SyncComplete');
    expect(shownValues()?.[1]).toBe(240);
  });

  test('takes over what the driver has typed on another phone since', () => {
    enter({ driverDistance: 12 });
    const log = logs.getOrCreateLog(today, zone).copy();
    pickUp('B7', 'Trailer', '20 11:00');
    receive(Object.assign(log, { trailerNumbers: 'B9' }));
    expect(shownValues()?.slice(0, 2)).toEqual(['B9', 12]);
  });

  test('names the co-driver of the day also after the end of the pairing, unless the driver has emptied it', () => {
    pair('77-8 18, 8-77 19');
    enter({ comments: 'Snow' });
    const codriver = () => logs.getOrCreateLog(today, zone).codriverName;
    for (const link of phone.cache.list(DriverCodriver)) phone.cache.remove(link);
    expect(codriver()).toBe('Driver 8');
    pair('77-9 20, 9-77 20');
    expect(codriver()).toBe('Driver 8, Driver 9');
    enter({ codriverName: '' });
    sign('20 18:00');
    expect(codriver()).toBe('');
  });

  test('keeps its miles and its signature after the end of the pairing', () => {
    pair('77-8 18, 8-77 18');
    change('20 06:00', 'Driving', 1000);
    change('20 09:00', 'OnDutyNotDriving', 1180);
    change('20 09:30', 'Driving', 1180);
    // Nobody has read this one. The other has driven on.
    change('20 12:30', 'SleeperBerth', 1180);
    change('20 20:30', 'OnDutyNotDriving', 1780);
    sign('20 20:45');
    const miles = () => logs.getOrCreateLog(today, zone).driverDistance;
    const signedFor = miles();
    for (const link of phone.cache.list(DriverCodriver)) phone.cache.remove(link);
    expect([signedFor, miles(), isSigned()]).toEqual([180, 180, true]);
  });

  test('has a note on the phone for as long as it exists', () => {
    const notes = () => Object.keys(phone.keys.getNotes('typed.entries')).length;
    enter({ trailerNumbers: 'B9' });
    phone.cache.loadAll();
    expect(notes()).toBe(1);
    for (const log of phone.cache.list(DriverLog)) phone.cache.remove(log);
    phone.cache.loadAll();
    expect(notes()).toBe(0);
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
