import { beforeEach, expect, test, vi } from 'vitest';
import { Driver, DriverAuthorization, type RecordClass, simpleName } from '../records/index.ts';
import { at, driverUuid } from '../services/testing/phone.ts';
import { syncTypes } from './syncTypes.ts';
import { SyncPhone } from './testing/SyncPhone.ts';

let phone: SyncPhone;
beforeEach(() => {
  vi.spyOn(console, 'info').mockImplementation(() => {});
  phone = new SyncPhone();
});

const parametersOf = (name: string) =>
  syncTypes
    .filter(({ entityType }) => simpleName(entityType) === name)
    .flatMap((type) => type.createQueueItems(phone).map(({ parameters }) => parameters));

test('whatever the cache says is exchanged is asked for', () => {
  const namesOf = (types: readonly RecordClass[]) => types.map(simpleName).sort();
  expect(namesOf(phone.cache.exchangedTypes)).toEqual(namesOf(syncTypes.map(({ entityType }) => entityType)));
});

test('records are exchanged for the days that the phone keeps, and loads for the coming month', () => {
  const startDate = at('05 00:00');
  expect(parametersOf('LogEvent')).toEqual([
    { assetUuid: driverUuid, startDate, endDate: at('21 23:59:59.999') },
  ]);
  const inJune = Temporal.PlainDateTime.from('2024-06-19T23:59:59.999').toZonedDateTime('America/Chicago');
  expect(parametersOf('DriverCargoManifest')).toEqual([
    {
      driverUuid,
      startDateOne: startDate,
      startDateTwo: startDate,
      endDateOne: inJune.epochMilliseconds,
      endDateTwo: inJune.epochMilliseconds,
    },
  ]);
});

test('assets are exchanged with the accounts that the driver allows, and what his logs name with those of late', () => {
  const ends = { stranger: undefined, carrier: null, former: 1, late: at('05 12:00') };
  for (const [accountId, endDate] of Object.entries(ends)) {
    phone.receive(new Driver({ assetId: '77', accountId }));
    if (endDate === undefined) continue;
    phone.receive(new DriverAuthorization({ driverAccountId: '77', accountId, endDate }));
  }
  phone = phone.restart();
  const accounts = (name: string) => parametersOf(name).map(({ accountId }) => accountId);
  expect(accounts('Vehicle')).toEqual(['77', 'carrier']);
  for (const name of ['Carrier', 'Terminal']) expect(accounts(name)).toEqual(['77', 'carrier', 'late']);
  expect(console.info).toHaveBeenCalledTimes(2);
});
