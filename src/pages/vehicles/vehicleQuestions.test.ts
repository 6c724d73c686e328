import { expect, test } from 'vitest';
import {
  DriverCargoManifest,
  DriverVehicle,
  Vehicle,
  type VehicleInUse,
  type VehicleType,
} from '../../records/index.ts';
import { droppedAlong, pickupObstacle, typeObstacle } from './vehicleQuestions.ts';

const vehicle = (type: VehicleType, assetId: string = type) => new Vehicle({ uuid: assetId, assetId, type });
/** "SemiTruck@10 Trailer@12": the vehicles in use and when they were picked up. */
const inUse = (notation: string): VehicleInUse[] =>
  notation
    .split(' ')
    .filter(Boolean)
    .map((entry) => {
      const [type, time] = entry.split('@');
      return {
        link: new DriverVehicle({ pickupTime: Number(time) }),
        vehicle: vehicle(type as VehicleType),
      };
    });

test.each<[picked: VehicleType, using: string, title: string | undefined, dropFirst?: string]>([
  ['SemiTruck', '', undefined],
  ['SemiTruck', 'Trailer@1', undefined],
  ['SemiTruck', 'Trailer@1 Bus@2', 'Already Operating Vehicle', 'Bus'],
  ['Trailer', 'SemiTruck@1', undefined],
  ['Trailer', 'Bus@1', undefined],
  ['Trailer', 'SemiTruck@1 Trailer@2', 'Already Operating'],
  ['Trailer', 'StraightTruck@1', 'Already Operating'],
  ['Trailer', '', 'No Semi-Truck'],
])('picking up a %s while using "%s": %s', (picked, using, title, dropFirst) => {
  const obstacle = pickupObstacle(vehicle(picked), inUse(using));
  expect(obstacle?.title).toBe(title);
  expect(obstacle?.dropFirst?.vehicle.type).toBe(dropFirst);
});

test.each<[type: VehicleType, using: string, change: number | null, dropFirst: string | undefined]>([
  ['SemiTruck', 'Trailer@1 Bus@10', null, 'Bus'],
  ['SemiTruck', 'SemiTruck@10', 9, undefined],
  ['SemiTruck', 'SemiTruck@10', 10, 'SemiTruck'],
  ['Trailer', 'SemiTruck@10', null, undefined],
])('choosing a %s while using "%s", for a change at %s', (type, using, change, dropFirst) => {
  const obstacle = typeObstacle(type, inUse(using), change);
  expect(obstacle?.dropFirst?.vehicle.type).toBe(dropFirst);
  if (dropFirst)
    expect(obstacle?.message).toContain(`currently operating a ${dropFirst} with id ${dropFirst}, please`);
});

test.each<[dropped: string, along: string, loadedAt: number | null, question: string | undefined]>([
  ['SemiTruck@1', 'Trailer@2', 3, 'Dropoff Trailer & Load?'],
  ['SemiTruck@1', 'Trailer@2', null, 'Dropoff Trailer?'],
  ['SemiTruck@1', 'Trailer@2', 11, 'Dropoff Trailer?'],
  ['SemiTruck@1', 'Trailer@11', 11, undefined],
  ['SemiTruck@10', 'Trailer@10', 10, 'Dropoff Trailer & Load?'],
  ['SemiTruck@1', '', null, undefined],
  ['Trailer@2', 'SemiTruck@1', 3, 'Dropoff Load?'],
  ['Trailer@2', 'SemiTruck@1', null, undefined],
  ['Bus@1', 'Trailer@2', 3, undefined],
])('dropping %s at 10 with "%s" and a load picked up at %s asks %s', (dropped, along, loadedAt, question) => {
  const [item] = inUse(dropped) as [VehicleInUse];
  const loads = [new DriverCargoManifest({ vehicleUuid: 'Trailer', pickupTime: loadedAt })].filter(
    () => loadedAt,
  );
  const all = [item, ...inUse(along)];
  expect(droppedAlong(item, 10, all, loads)?.question.title).toBe(question);

  item.link.dropoffTime = 8;
  expect(droppedAlong(item, 10, all, loads)).toBeNull();
});
