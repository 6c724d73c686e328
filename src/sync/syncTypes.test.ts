import { beforeEach, expect, test, vi } from 'vitest';
import { Driver, DriverAuthorization, simpleName } from '../records/index.ts';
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

test('assets are exchanged with the accounts that the driver allows', () => {
  for (const accountId of ['stranger', 'carrier', 'former'])
    phone.receive(new Driver({ assetId: '77', accountId }));
  phone.receive(new DriverAuthorization({ driverAccountId: '77', accountId: 'carrier' }));
  phone.receive(new DriverAuthorization({ driverAccountId: '77', accountId: 'former', endDate: 1 }));
  phone.cache.loadAll();
  for (const name of ['Carrier', 'Terminal', 'Vehicle'])
    expect(parametersOf(name)).toEqual([{ accountId: '77' }, { accountId: 'carrier' }]);
  expect(console.info).toHaveBeenCalledTimes(2);
});
