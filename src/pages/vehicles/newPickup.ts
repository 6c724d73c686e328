import { DriverVehicle, type Vehicle } from '../../records/index.ts';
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
