import { expect, test } from 'vitest';
import { VehicleInspectionLogEvent } from '../../records/index.ts';
import { noteVehicles } from './inspectedVehicles.ts';

const cases: [name: string, noted: string, inUse: string, expected: string][] = [
  ['vehicles are noted in their order', '', 'truck trailer dolly', 'truck trailer dolly -'],
  ['those that are noted already stay where they are', 'trailer truck', 'truck trailer', 'trailer truck - -'],
  ['one that came later follows', 'truck', 'trailer truck', 'truck trailer - -'],
  ['a fifth finds no room', '', 'a b c d e', 'a b c d'],
];
for (const [name, noted, inUse, expected] of cases) {
  test(name, () => {
    const [vehicleOneUuid = null, vehicleTwoUuid = null] = noted.split(' ').filter(Boolean);
    const inspection = new VehicleInspectionLogEvent({ vehicleOneUuid, vehicleTwoUuid });
    noteVehicles(inspection, inUse.split(' '));
    const { vehicleFourUuid, vehicleThreeUuid } = inspection;
    const slots = [inspection.vehicleOneUuid, inspection.vehicleTwoUuid, vehicleThreeUuid, vehicleFourUuid];
    expect(slots.map((uuid) => uuid ?? '-').join(' ')).toBe(expected);
  });
}
