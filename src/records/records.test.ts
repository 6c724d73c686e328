import { describe, expect, test } from 'vitest';
import {
  Address,
  AssetMessageCommand,
  AuditLogEntryStringId,
  CargoManifest,
  CommentLogEvent,
  Driver,
  DriverCargoManifest,
  DriverLog,
  DriverStatistics,
  DriverTerminal,
  DriverTrip,
  DriverVehicle,
  DutyStatusLogEvent,
  ExpenseLogEvent,
  FuelLogEvent,
  IdGenerator,
  LogEvent,
  latestVersions,
  MaintenanceLogEvent,
  Notification,
  parseLong,
  type RecordBase,
  RevenueLogEvent,
  recordTypes,
  ScaleLogEvent,
  StateLineNotification,
  Terminal,
  toDisplayWords,
  twoDecimals,
  typesSharingIds,
  Vehicle,
  VehicleInspectionLogEvent,
  VehicleIssue,
  YardWorkLogEvent,
} from './index.ts';

test.each(recordTypes.map((type) => [type.type, type] as const))('%s is copied whole', (_name, type) => {
  const values = type.fields.map(({ name, kind }, index) => [
    name,
    { list: [index], set: new Set([index]) }[kind as string] ?? index,
  ]);
  const record = new type(Object.fromEntries(values));
  const copy = record.copy();
  expect(copy).toEqual(record);
  expect(copy).toBeInstanceOf(type);
});

test('a copy has collections of its own, and copyTo leaves some fields to the target', () => {
  const inspection = new VehicleInspectionLogEvent({ uuid: 'I1' });
  inspection.copy().vehicleIssues?.add(new VehicleIssue());
  expect(inspection.vehicleIssues?.size).toBe(0);

  const load = new CargoManifest({ uuid: 'L1', comments: 'fragile', vehicleTwoUuid: 'T2' });
  const target = load.copyTo(new CargoManifest({ comments: 'kept' }));
  expect(target).toMatchObject({ uuid: 'L1', comments: 'kept', vehicleTwoUuid: null });
});

test('kinds of log event and kinds of notification share their ids, other types do not', () => {
  expect(typesSharingIds(FuelLogEvent)).toEqual(typesSharingIds(LogEvent));
  expect(typesSharingIds(FuelLogEvent)).toContain(DutyStatusLogEvent);
  expect(typesSharingIds(StateLineNotification)).toContain(Notification);
  expect(typesSharingIds(StateLineNotification)).not.toContain(LogEvent);
  expect(typesSharingIds(Driver)).toEqual([Driver]);
});

test('each statistic of a new record is one of its own', () => {
  const { daysOut, revenue } = new DriverStatistics();
  expect(daysOut).not.toBe(revenue);
});

test.each<[record: RecordBase, text: string]>([
  [new FuelLogEvent({ fuelAmount: 80, fuelAmountUnits: 'LITER' }), 'FUEL - 80 LITER'],
  [
    new FuelLogEvent({ fuelAmount: 80, fuelAmountUnits: 'LITER', fuelFacility: 'Depot' }),
    'FUEL - 80 LITER Depot',
  ],
  [new ExpenseLogEvent({ cost: 12.5, provider: 'Diner' }), 'EXPENSE - $12.5 Diner'],
  [new MaintenanceLogEvent({ maintenanceType: 'Oil change' }), 'VEHICLE MAINTENANCE  - Oil change'],
  [new MaintenanceLogEvent(), 'VEHICLE MAINTENANCE '],
  [new YardWorkLogEvent({ type: 'Loading', hours: 2.0 }), 'YARD WORK Loading 2 hrs.'],
  [new YardWorkLogEvent({ type: 'Loading' }), 'YARD WORK Loading null hrs.'],
  [new CommentLogEvent(), 'DOCUMENT - null'],
  [new VehicleInspectionLogEvent(), 'VEHICLE INSPECTION - 0 issues.'],
  [new VehicleInspectionLogEvent({ vehicleIssues: null }), 'VEHICLE INSPECTION'],
  [new DriverVehicle({ vehicleType: 'Trailer' }).toDropOffEvent(), 'VEHICLE DROPOFF - Trailer'],
  [new DriverCargoManifest().toPickupEvent(), 'CARGO PICKUP'],
  [new StateLineNotification({ stateExiting: 'IL', stateEntering: 'IN' }), 'STATE LINE IL into IN'],
  [new CargoManifest({ billNumber: 'B-1043', product: 'Steel coils' }), 'B-1043 (Steel coils)'],
  [new Address(), ''],
  [new Address({ name: '', lineOne: '1 Main St', city: 'Dallas', state: 'TX' }), '1 Main St, Dallas, TX '],
  [new Address({ name: 'Depot', city: 'Dallas', postalCode: '75201' }), 'Depot, Dallas, 75201'],
  [new Terminal({ city: 'Dallas', state: 'TX' }), 'Dallas, TX'],
  [new Vehicle({ assetId: 'T7', licensePlate: 'AB12', type: 'SemiTruck' }), 'T7 (AB12) SemiTruck'],
  [new DriverTrip({ id: 17 }), 'DriverTrip 17'],
])('%s', (record, text) => {
  expect(`${record}`).toBe(text);
});

test('a driver without particulars shows what belongs there', () => {
  const driver = new Driver({ phone: '   ' });
  expect([driver.UIAddress, driver.UIPhone, driver.UICityStateZip]).toEqual([
    'Address',
    '(xxx) xxx-xxxx',
    'City, St. Zipcode',
  ]);
  expect(new Driver({ postalCode: '75201' }).UICityStateZip).toBe(' 75201');
  expect(new Driver({ city: 'Dallas', state: 'TX', postalCode: '75201' }).UICityStateZip).toBe(
    'Dallas, TX 75201',
  );
});

test.each<[figures: Partial<RevenueLogEvent>, total: number | null, description: string]>([
  [
    { type: 'RatePerMile', totalDistance: 250, distanceRate: 0.5, distanceUnits: 'MILE' },
    125,
    '250 MILE * 0.5/MILE',
  ],
  [
    { type: 'RatePerMile', distanceRate: 0.5, distanceUnits: 'MILE', gross: 900 },
    900,
    'null MILE * 0.5/MILE',
  ],
  [{ type: 'PercentageOfGross', gross: 100, percentage: 29 }, 28.999999999999996, '29% of gross $100'],
  [{ type: 'PercentageOfGross', gross: 2000 }, 2000, '100% of gross $2000'],
  [{ type: 'PercentageOfGross', gross: 2000, percentage: 0 }, 0, '0% of gross $2000'],
  [{ type: 'PercentageOfGross', percentage: 25 }, null, '25% of gross $null'],
  [{ type: 'RatePerHour', hourlyRate: 22.5, hours: 8 }, 180, '$22.5/hr * 8 hrs.'],
  [{ type: 'RatePerHour', hourlyRate: 22.5, gross: 900 }, 900, '$22.5/hr * null hrs.'],
  [{ gross: 300 }, 300, 'Flat rate $300'],
])('revenue %j pays %s', (figures, total, description) => {
  const revenue = new RevenueLogEvent(figures);
  expect(revenue.total).toBe(total);
  expect(revenue.description).toBe(description);
});

test('an expense answers to both names of its cost, a fuel purchase names its unit', () => {
  const expense = new ExpenseLogEvent({ category: 'Meals' });
  expense.totalCost = 42;
  expect([expense.cost, expense.description]).toEqual([42, 'Meals null']);
  expect(new FuelLogEvent({ fuelAmount: 120.5, fuelAmountUnits: 'GALLON' }).description).toBe(
    'Fuel 120.5 Gal.',
  );
  expect(new FuelLogEvent({ fuelAmount: 120.5 }).description).toBe('Fuel 120.5 Litre');
  expect(new ScaleLogEvent({ axleOne: 900.5, axleEight: 99 }).total).toBe(999.5);
  expect(new ScaleLogEvent({ axleOne: 1.1, axleTwo: 2.2 }).total).toBe(3.3);
});

test.each([
  [null, 'W'],
  [0, 'A'],
  [55000, 'A'],
  [55000.5, 'B'],
  [56000, 'B'],
  [56001, 'C'],
  [75000, 'U'],
  [75001, 'V'],
  [200000, 'V'],
])('a vehicle of %s lb is of category %s', (taxableGrossWeight, category) => {
  expect(new Vehicle({ taxableGrossWeight }).category).toBe(category);
});

describe('newest versions', () => {
  const versions = (notation: string) =>
    notation.split(' ').flatMap((entry) => {
      const [, uuid, version, deleted] = /^(\w)(\d)(x?)$/.exec(entry) ?? [];
      return uuid ? new DriverLog({ uuid, version: Number(version), deleted: deleted === 'x' }) : [];
    });
  test.each([
    ['', ''],
    ['A0 A2 A1', 'A2'],
    ['A0 B0 A1', 'A1 B0'],
    ['A0 A1x', ''],
    ['A0x A1', 'A1'],
  ])('of "%s" are "%s"', (records, latest) => {
    expect(latestVersions(versions(records))).toEqual(versions(latest));
  });

  test('of two with the same number the first stays, and unset marks count as 0 and not deleted', () => {
    const [first, second] = [new DriverLog({ version: null, deleted: null }), new DriverLog()];
    expect(latestVersions([first, second])).toEqual([first]);
  });
});

test('new ids begin with the owner in capitals, or are random', () => {
  expect(IdGenerator.newId('abc', () => 0.99)).toBe(`YWJJ-${'F'.repeat(20)}`);
  expect(IdGenerator.newId('Zoë 🚚', () => 0)).toBe(`WM/DQYDWN5QA-${'0'.repeat(20)}`);
  expect(IdGenerator.newId('')).toMatch(/^-[0-9A-F]{20}$/);
  expect(IdGenerator.newId(null)).toMatch(
    /^[0-9A-F]{8}-[0-9A-F]{4}-4[0-9A-F]{3}-[89AB][0-9A-F]{3}-[0-9A-F]{12}$/,
  );
});

test('derived events carry the id of their record, but no uuid', () => {
  const trip = new DriverTrip({
    id: 31,
    uuid: 'T',
    tripNumber: '4411',
    driverUuid: 'D9',
    endTime: 5,
    endComments: 'late',
  });
  expect(trip.toEndEvent()).toMatchObject({
    id: 31,
    uuid: null,
    tripNumber: '4411',
    time: 5,
    comments: 'late',
  });
  expect(trip.toStartEvent().eventType).toBe('Start');
  trip.assignUuid(1700000000000);
  expect(trip.uuid).toBe('4411-D9-1700000000000');
  expect(new DriverCargoManifest({ id: 77 }).toDeliveryEvent()).toMatchObject({
    id: 77,
    driverCargoManifestId: 77,
  });
});

test('a daily log names the vehicles and loads of its day', () => {
  const log = new DriverLog({ trailerNumbers: 'old' });
  log.vehicles = null;
  expect(log.trailerNumbers).toBe('old');
  log.vehicles = [
    new Vehicle({ assetId: 'T1', type: 'SemiTruck' }),
    new Vehicle({ assetId: 'TR9', type: 'Trailer' }),
    new Vehicle({ assetId: 'B2' }),
  ];
  log.setManifests([
    new CargoManifest({ product: 'Eggs', shipper: 'Farm Co', billNumber: '42' }),
    new CargoManifest({ product: 'Hay', billNumber: '43' }),
  ]);
  expect(log).toMatchObject({
    vehicleNumbers: 'T1, TR9, B2',
    tractorNumbers: 'T1, B2',
    trailerNumbers: 'TR9',
    manifestNumbers: '42, 43',
    shipperAndProducts: 'Eggs - Farm Co, Hay',
  });
});

test('the key of an audit entry follows from the change and cannot be written', () => {
  const entry = new AuditLogEntryStringId({ id: 'x', persistableType: 'DriverLog', persistableUuid: 'A-1' });
  expect(entry.id).toBe('DriverLogA-1null');
  entry.newVersion = 3;
  expect(entry.copy().id).toBe('DriverLogA-13');
});

test.each([
  [null, null, true],
  [null, 9, false],
  [null, 10, false],
  [null, 50, true],
  [20, null, true],
  [21, null, false],
])(
  'an assignment from %s to %s is in force between 10 and 20: %s',
  (dateCreated, dateTerminated, inForce) => {
    expect(new DriverTerminal({ dateCreated, dateTerminated }).isInForce(10, 20)).toBe(inForce);
  },
);

test.each([
  ['812', 812],
  ['-007', -7],
  ['+9007199254740993', 9007199254740993n],
  ['-9223372036854775808', -(2n ** 63n)],
  ['9223372036854775808', null],
  ['12.5', null],
  ['', null],
  [' 1', null],
])('"%s" is the id %s', (digits, id) => {
  expect(parseLong(digits)).toBe(id);
});

test.each([
  ['DutyStatusLogEvent', 'Duty Status Log Event'],
  ['ON_DUTY', 'ON DUTY'],
  ['driving', 'Driving'],
  ['ELDConnected', 'ELDConnected'],
  ['A1B', 'A1 B'],
  ['', ''],
])('"%s" reads "%s"', (name, words) => {
  expect(toDisplayWords(name)).toBe(words);
});

test('amounts have two decimals and no leading zero', () => {
  expect([12.5, 0.5, -0.5, 0].map(twoDecimals)).toEqual(['12.50', '.50', '-.50', '.00']);
});

test('the server has 56 words for what changed, and any other word is an error', () => {
  expect(AssetMessageCommand.names).toHaveLength(56);
  expect(() => AssetMessageCommand.of('DRIVER_CARGO_MANIFEST_ADDED')).toThrow();
});

test('a new change of duty is off duty', () => expect(new DutyStatusLogEvent().shortStatus).toBe('OF'));
