import { Services } from '../../src/app/Services.ts';
import { changes } from '../../src/hos/testing/logDays.ts';
import { MemoryStorage } from '../../src/platform/storage.ts';
import {
  DriverTerminal,
  DriverVehicle,
  LocalUser,
  StateLineLogEvent,
  Vehicle,
} from '../../src/records/index.ts';
import { showSkeleton } from './skeleton.ts';

export const timezone = 'America/Chicago';
/** An instant of that October: "12 16:15". */
export const at = (time: string) => Date.parse(`2026-10-${time.replace(' ', 'T')}-05:00`);
const places = [
  ['Weatherford', 'OK'],
  ['Amarillo', 'TX'],
  ['Santa Rosa', 'NM'],
] as const;

/**
 * The app without a server, on the phone of a driver from Chicago who has done `log` from `start` on, an instant in ISO
 * form: "OF 10:00 DR 2:15".
 */
export async function openApp(
  start: string,
  log: string,
  { hasTruck = true, hasCarrier = true } = {},
): Promise<Services> {
  const app = new Services(new MemoryStorage(), new Uint8Array(32), await showSkeleton());
  const { account, cache } = app;

  account.setLocalUser(new LocalUser({ accountId: 'maria', firstName: 'Maria', email: 'm@nff.example' }));
  const driverUuid = account.driverUuid();
  const begun = Date.parse(start);
  app.settings.setSetting('terminal.timezone', timezone);
  if (hasTruck) {
    const truck = new Vehicle({ uuid: '101@nff', assetId: '101', accountId: 'nff', type: 'SemiTruck' });
    cache.add(truck);
    cache.add(new DriverVehicle({ driverUuid, vehicleUuid: truck.uuid, pickupTime: begun }));
  }
  if (hasCarrier) cache.add(new DriverTerminal({ driverUuid, carrierUuid: 'nff@nff', dateCreated: begun }));
  for (const [index, event] of changes(log, begun, timezone).entries()) {
    const [city, state] = places[index % places.length] ?? [];
    const record = { assetUuid: driverUuid, uuid: `${index}`, city, state, odometer: 412_000 + index };
    cache.add(Object.assign(event, record));
    if (event.status !== 'Driving' || !event.time) continue;
    const crossed = { stateExiting: 'TX', stateEntering: 'NM', time: event.time + 60_000, timezone };
    cache.add(new StateLineLogEvent({ assetUuid: driverUuid, uuid: `s${index}`, ...crossed }));
  }
  await app.start();
  return app;
}
