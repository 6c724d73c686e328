import { DriverVehicle, isPowerUnit, type Vehicle } from '../../records/index.ts';
import type { AppServices } from '../../ui/AppServices.ts';
import { timeOfNewRecord } from '../../ui/forms/proposedTimes.ts';

/** The driver takes a vehicle: now, or a minute after the status change that the opener passed. */
export function newPickup(app: AppServices, vehicle: Vehicle): DriverVehicle {
  const { time, timezone } = timeOfNewRecord(app);
  return new DriverVehicle({
    accountId: vehicle.accountId,
    driverUuid: app.account.driverUuid(),
    vehicleUuid: vehicle.uuid,
    vehicleId: vehicle.assetId,
    vehicleType: vehicle.type,
    vehicleVIN: vehicle.vin,
    vehicleLicensePlate: vehicle.licensePlate,
    pickupTime: time,
    pickupTimezone: timezone,
  });
}

/**
 * One truck at a time: who adds that of an earlier day has given it back, after its last drive before he took the next one.
 * Else the logs of all days since would name it.
 */
export function endOfEarlier(
  { cache }: Pick<AppServices, 'cache'>,
  { pickupTime, pickupTimezone, vehicleType }: DriverVehicle,
): Partial<DriverVehicle> {
  const taken = pickupTime ?? 0;
  const isNext = (link: DriverVehicle) =>
    (link.pickupTime ?? 0) > taken && isPowerUnit(cache.vehicleOf(link).type);
  const next = isPowerUnit(vehicleType) ? cache.list(DriverVehicle).find(isNext)?.pickupTime : null;
  if (next == null) return {};
  const changes = cache.dutyStatusEventsBetween(taken, next);
  const afterDrive = changes[changes.findIndex(({ status }) => status === 'Driving') - 1];
  return { dropoffTime: afterDrive?.time ?? next, dropoffTimezone: pickupTimezone };
}
