import { expect, test } from 'vitest';
import {
  Account,
  Carrier,
  CommentLogEvent,
  Driver,
  DriverLog,
  DriverRegistration,
  DriverSyncAuthorization,
  DriverTerminal,
  DutyStatusLogEvent,
  ELD,
  ExpenseLogEvent,
  FuelLogEvent,
  Locale,
  MaintenanceLogEvent,
  Manager,
  type RecordBase,
  Registration,
  RevenueLogEvent,
  recordTypes,
  ScaleLogEvent,
  Terminal,
  Vehicle,
  VehicleInspectionLogEvent,
  VehicleIssue,
  validateProperty,
} from './index.ts';

const messages = (record: RecordBase, property: string) =>
  validateProperty(record, property).map(({ message }) => message);

const standard = 'may not be null';
const cases: [record: RecordBase, property: string, messages: string[]][] = [
  [new DutyStatusLogEvent(), 'status', []],
  [new DutyStatusLogEvent({ status: null }), 'status', ['Duty status is required.']],
  [new DutyStatusLogEvent(), 'time', ['Time is required.']],
  [new DutyStatusLogEvent(), 'assetUuid', [standard]],
  [new DutyStatusLogEvent(), 'odometer', []],
  [new DutyStatusLogEvent(), 'longStatus', []],
  [new CommentLogEvent(), 'time', ['Time is required.']],
  [new FuelLogEvent(), 'totalCost', ['Cost is required.']],
  [new FuelLogEvent({ totalCost: -0.5 }), 'totalCost', ['A valid number is required for cost.']],
  [new FuelLogEvent({ totalCost: 0 }), 'totalCost', []],
  [new ExpenseLogEvent({ cost: -5 }), 'cost', []],
  [new ExpenseLogEvent(), 'totalCost', []],
  [new ScaleLogEvent(), 'total', []],
  [new ScaleLogEvent(), 'manifestUuid', ['Load is required']],
  [new Terminal(), 'accountId', ['AccountIs is required.']],
  [new Terminal({ city: ' \t ' }), 'city', ['City is required.']],
  [new Terminal({ city: '\u00a0' }), 'city', []],
  [new Carrier(), 'status', []],
  [new Manager({ version: -1 }), 'version', ['must be greater than or equal to 0']],
  [new Manager({ version: null }), 'version', [standard]],
  [new Driver(), 'email', ['Email address is required.']],
  [
    new Driver({ email: '   ' }),
    'email',
    ['Email address must be in the form of driver@example.com', 'Email address is required.'],
  ],
  [new Driver({ email: 'A.Lee@EXAMPLE.com' }), 'email', []],
  [new Driver({ email: 'lee@[10.0.0.1]' }), 'email', []],
  [new DriverRegistration({ email: 'lee@example.' }), 'email', ['not a well-formed email address']],
  [new DriverRegistration(), 'agreedToTerms', ['You must agree to the terms and conditions.']],
  [new DriverRegistration({ agreedToTerms: true }), 'agreedToTerms', []],
  [
    new DriverRegistration({ password: '1234' }),
    'password',
    ['Your password must be at least 5 characters long.'],
  ],
  [new DriverRegistration({ password: '12345' }), 'password', []],
  [new Registration(), 'accountName', ['Account name is required.']],
  [
    new Registration({ accountName: 'Lee Trucks' }),
    'accountName',
    ['Account name may not contain spaces or the @ character'],
  ],
  [
    new Vehicle({ assetId: '' }),
    'assetId',
    ['Vehicle ID name may not contain spaces, commas, or equals characters'],
  ],
  [new Vehicle({ assetId: 'T-7' }), 'assetId', []],
  [new Vehicle(), 'category', []],
  [new ELD(), 'adminPassword', ['ELD admin password is required.']],
  [new DriverLog(), 'shipperAndProducts', []],
  [new DriverLog(), 'vehicles', []],
  [new DriverLog(), 'codriver', []],
  [new DriverSyncAuthorization(), 'dataTypeDisplayName', [standard]],
  [new DriverSyncAuthorization(), 'dataTypeDisplayType', []],
  [new Account(), 'class', []],
];
test.each(cases)('%s: %s', (record, property, expected) => {
  expect(messages(record, property)).toEqual(expected);
});

const log = 'com.kovrelin.transportation.assets.data.log';
test.each<[RecordBase, string, string]>([
  [new CommentLogEvent(), 'type', `${log}.LogEvent`],
  [new VehicleInspectionLogEvent(), 'vehicleIssues', `${log}.LogEvent`],
  [new DutyStatusLogEvent(), 'engineHours', `${log}.DutyStatusLogEvent`],
  [new DriverLog(), 'shipperProducts', `${log}.DriverLog`],
  [new RevenueLogEvent(), 'seller', `${log}.RevenueLogEvent`],
  [new MaintenanceLogEvent(), 'constructor', `${log}.MaintenanceLogEvent`],
  [new VehicleIssue(), 'uuid', `${log}.VehicleIssue`],
  [new Carrier(), 'assetStatus', 'com.kovrelin.transportation.assets.Carrier'],
  [new DriverTerminal(), 'toString', 'com.kovrelin.transportation.assets.data.DriverTerminal'],
])('%s has no property %s', (record, property, type) => {
  expect(() => validateProperty(record, property)).toThrow(`${property} is not a valid property of ${type}`);
});

test('types without constraints are refused', () => {
  expect(() => validateProperty(new Locale(), 'zip')).toThrow(
    'com.kovrelin.transportation.assets.Locale is none',
  );
  const refused = recordTypes.filter((type) => {
    try {
      return validateProperty(new type(), 'class').length > 0;
    } catch {
      return true;
    }
  });
  expect(refused).toEqual(
    recordTypes.filter(({ fields }) => fields.every(({ constraints }) => constraints.length === 0)),
  );
});
