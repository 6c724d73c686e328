import type { Clock } from '../platform/clock.ts';
import { type CargoManifest, type DriverCargoManifest, DriverVehicle, Vehicle } from '../records/index.ts';
import { truncateToMinute } from '../time/zones.ts';
import type { LogCache } from './cache/LogCache.ts';
import type { DateManager } from './hours/DateManager.ts';

interface Surroundings {
  readonly cache: LogCache;
  readonly clock: Pick<Clock, 'now'>;
  readonly dates: Pick<DateManager, 'dayStartDaysAgo' | 'getTerminalTimeZone'>;
}

/**
 * Deletes a truck or load that the driver has entered himself. The logs of past days go on naming it: what he took before
 * today ends now. What he took today goes with it, or a mistyped number could never be put right.
 */
export function deleteOwn({ cache, clock, dates }: Surroundings, record: Vehicle | CargoManifest): void {
  const links: readonly (DriverVehicle | DriverCargoManifest)[] =
    record instanceof Vehicle
      ? cache.driverVehiclesOfVehicle(record.uuid)
      : cache.driverCargoManifestsOfManifest(record.uuid);
  const [time, zone] = [truncateToMinute(clock.now()), dates.getTerminalTimeZone()];
  for (const link of links) {
    const [ended, end] =
      link instanceof DriverVehicle
        ? [link.dropoffTime, { dropoffTime: time, dropoffTimezone: zone }]
        : [link.deliveryTime, { deliveryTime: time, deliveryTimezone: zone, deliveryType: 'Dropped' }];
    if ((link.pickupTime ?? 0) >= dates.dayStartDaysAgo(0)) cache.remove(link);
    else if (ended === null) cache.update(Object.assign(link.copy(), end));
  }
  cache.remove(record);
}
