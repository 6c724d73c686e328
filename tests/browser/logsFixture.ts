import type { Services } from '../../src/app/Services.ts';
import {
  CargoManifest,
  Carrier,
  DriverCargoManifest,
  DriverTerminal,
  DriverTrip,
  DriverVehicle,
  FuelLogEvent,
  type LogEvent,
  MaintenanceLogEvent,
  ScaleLogEvent,
  Terminal,
  Vehicle,
  VehicleInspectionLogEvent,
} from '../../src/records/index.ts';
import type { PageName } from '../../src/services/PageName.ts';
import { at, openApp, timezone } from './appFixture.ts';

const workingDay = 'ON 0:30 DR 3:30 OF 0:30 DR 3:00 ON 0:30 SB 16:00 ';
const log =
  `SB 6:00 ${workingDay.repeat(6)}ON 0:30 DR 3:30 OF 0:30 DR 3:00 ON 0:30 SB 15:30 ` +
  'ON 0:30 DR 4:30 OF 0:30 DR 5:00 ON 0:30 DR 2:00 SB 11:30 ' +
  'ON 0:30 DR 3:15 ON 0:30 DR 3:30 OF 0:30 DR 2:00';

const nff = { accountId: 'nff', state: 'IL' };
const trailer = { vehicleUuid: '53-207@nff', vehicleId: '53-207', vehicleType: 'Trailer' } as const;
const records: readonly [new () => LogEvent, time: string, values: object][] = [
  [VehicleInspectionLogEvent, '13 06:01', {}],
  [FuelLogEvent, '13 09:50', { fuelAmount: 120, fuelAmountUnits: 'GALLON', totalCost: 468.2 }],
  [FuelLogEvent, '12 12:10', { fuelAmount: 40, fuelAmountUnits: 'GALLON', totalCost: 151 }],
  [ScaleLogEvent, '12 16:10', { location: 'Stroud, OK', axleOne: 12_000, axleTwo: 33_500, units: 'LBS' }],
  [
    MaintenanceLogEvent,
    '13 14:00',
    { maintenanceType: 'Truck wash and cleaning of the trailer', totalCost: 45 },
  ],
];

/** Eight days of a driver with a truck, a trailer and a load, up to the afternoon of October 13. */
export async function openLogs(page: PageName): Promise<Services> {
  const app = await openApp('2026-10-05T00:00-05:00', log);
  const { account, cache, history } = app;
  const driverUuid = account.driverUuid();
  const pickup = (time: string) => ({ driverUuid, pickupTime: at(time), pickupTimezone: timezone });

  const place = { address1: '2200 Terminal Rd', city: 'Springfield', ...nff };
  cache.add(new Carrier({ uuid: 'nff@nff', name: 'Northfork Freight', ...place }));
  cache.add(new Terminal({ uuid: 'yard@nff', carrierUuid: 'nff@nff', ...place }));
  for (const link of cache.list(DriverTerminal)) {
    cache.update(Object.assign(link.copy(), { terminalUuid: 'yard@nff' }));
  }
  cache.add(new Vehicle({ uuid: trailer.vehicleUuid, assetId: '53-207', accountId: 'nff', type: 'Trailer' }));
  cache.add(new DriverVehicle({ ...trailer, ...pickup('12 05:40') }));
  const load = { billNumber: 'NF-88214', shipper: 'Harlan Mills', product: 'Paper rolls' };
  cache.add(new CargoManifest({ uuid: 'load', accountId: 'nff', driverUuid, ...load }));
  cache.add(new DriverCargoManifest({ cargoManifestUuid: 'load', ...trailer, ...pickup('12 05:50') }));
  const trip = { startTime: at('12 05:35'), endTime: at('13 10:00') };
  cache.add(new DriverTrip({ driverUuid, tripNumber: '4417', ...trip }));
  for (const [index, [type, time, values]] of records.entries()) {
    const record = { assetUuid: driverUuid, uuid: `r${index}`, timezone, time: at(time), ...values };
    cache.add(Object.assign(new type(), record));
  }
  await history.goTo(page);
  return app;
}
