import { expect, test } from 'vitest';
import { DriverVehicle, Vehicle, type VehicleType } from '../../records/index.ts';
import { at, TestPhone } from '../../services/testing/phone.ts';
import type { AppServices } from '../AppServices.ts';
import { offeredVehicles } from './choices.ts';

test('a form proposes the truck that the driver has now, not its trailer or the truck before it', () => {
  const { cache } = new TestPhone();
  const take = (uuid: string, type: VehicleType, pickup: string, dropoff: string | null = null) => {
    cache.add(new Vehicle({ uuid, type }));
    const dropoffTime = dropoff === null ? null : at(dropoff);
    cache.add(new DriverVehicle({ vehicleUuid: uuid, pickupTime: at(pickup), dropoffTime }));
  };
  take('old truck', 'SemiTruck', '18 06:00', '20 09:00');
  take('trailer', 'Trailer', '19 06:00');
  take('truck', 'SemiTruck', '20 10:00');
  const dates = { selectedDayStart: () => at('20 00:00'), selectedDayEnd: () => at('20 23:59') };
  const app = { cache, dates, selected: { get: () => 'History' } } as unknown as AppServices;
  expect(offeredVehicles(app).map(({ uuid }) => uuid)).toEqual(['truck', 'trailer', 'old truck']);
});
