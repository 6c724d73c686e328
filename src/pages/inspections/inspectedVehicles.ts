import type { VehicleInspectionLogEvent } from '../../records/index.ts';

const slots = ['vehicleOneUuid', 'vehicleTwoUuid', 'vehicleThreeUuid', 'vehicleFourUuid'] as const;

/** Notes inspected vehicles beside those that are noted already. There is room for four. */
export function noteVehicles(
  inspection: VehicleInspectionLogEvent,
  vehicleUuids: readonly (string | null)[],
): void {
  for (const uuid of vehicleUuids) {
    const slot = slots.find((one) => inspection[one] === null || inspection[one] === uuid);
    if (slot) inspection[slot] = uuid;
  }
}
