import {
  carriesLoads,
  type DriverCargoManifest,
  isPowerUnit,
  type Vehicle,
  type VehicleInUse,
  type VehicleType,
} from '../../records/index.ts';

// What a driver is asked before picking up or dropping off a vehicle: which ones go together, and what goes along.

interface Question {
  readonly title: string;
  readonly message: string;
}

/** Why a vehicle can't be picked up now; `dropFirst` is the one whose drop-off "OK" opens. */
export interface PickupObstacle extends Question {
  readonly dropFirst: VehicleInUse | null;
}

export function pickupObstacle(vehicle: Vehicle, inUse: readonly VehicleInUse[]): PickupObstacle | null {
  const powerUnit = inUse.find((other) => isPowerUnit(other.vehicle.type)) ?? null;
  if (isPowerUnit(vehicle.type)) {
    return (
      powerUnit && {
        title: 'Already Operating Vehicle',
        message:
          'You are currently operating another vehicle, you must mark that vehicle as Dropped Off prior to picking up a different vehicle. Would you like to do that now?',
        dropFirst: powerUnit,
      }
    );
  }
  if (inUse.some((other) => carriesLoads(other.vehicle.type))) {
    return {
      title: 'Already Operating',
      message:
        'You are currently operating another trailer or straight truck. Mark that vehicle as Dropped off prior to picking up a different vehicle.',
      dropFirst: null,
    };
  }
  if (powerUnit) return null;
  return {
    title: 'No Semi-Truck',
    message:
      'Your are attempting to pickup a trailer, with no semi-truck power unit, please select a semi-truck first',
    dropFirst: null,
  };
}

/**
 * The same for the choice of a type, before there is a vehicle. A power unit picked up after the status change
 * that is being recorded was not yet in operation then.
 */
export function typeObstacle(
  type: VehicleType,
  inUse: readonly VehicleInUse[],
  statusChangeTime: number | null,
): PickupObstacle | null {
  if (!isPowerUnit(type)) return null;
  const dropFirst = inUse.find(
    ({ link, vehicle }) =>
      isPowerUnit(vehicle.type) && !(statusChangeTime !== null && statusChangeTime < (link.pickupTime ?? 0)),
  );
  if (!dropFirst) return null;
  const { type: operated, assetId } = dropFirst.vehicle;
  return {
    title: 'Power unit in operation.',
    message: `You may only operate one power unit at a time. You are currently operating a ${operated ?? 'vehicle'} with id ${assetId}, please create a vehicle dropoff event, before picking up a new power unit. Would you like to do that now?`,
    dropFirst,
  };
}

/** What a driver may mark as dropped off together with a vehicle. */
export interface DroppedAlong {
  readonly trailers: readonly VehicleInUse[];
  readonly loads: readonly DriverCargoManifest[];
  readonly question: Question;
}

/**
 * What goes with a vehicle on its first drop-off; null when nothing does. Correcting an old drop-off must not end
 * what the driver hauls today, so only what was picked up before it counts.
 */
export function droppedAlong(
  { link, vehicle }: VehicleInUse,
  dropoffTime: number,
  inUse: readonly VehicleInUse[],
  loads: readonly DriverCargoManifest[],
): DroppedAlong | null {
  if (link.dropoffTime !== null) return null;
  // A log that counts in quarters of an hour proposes the same minute for all that is recorded within one.
  const isBefore = ({ pickupTime }: { pickupTime: number | null }) => (pickupTime ?? 0) <= dropoffTime;
  const trailers =
    vehicle.type === 'SemiTruck'
      ? inUse.filter((other) => carriesLoads(other.vehicle.type) && isBefore(other.link))
      : [];
  const carriers = carriesLoads(vehicle.type) ? [vehicle] : trailers.map((trailer) => trailer.vehicle);
  const dropped = carriers.flatMap((carrier) => loadsOn(carrier, loads)).filter(isBefore);
  const question = dropQuestion(trailers.length > 0, dropped.length > 0);
  return question && { trailers, loads: dropped, question };
}

function dropQuestion(trailers: boolean, loads: boolean): Question | null {
  if (trailers && loads) {
    return {
      title: 'Dropoff Trailer & Load?',
      message:
        "We've detected this vehicle is towing one or more trailers, and hauling one or more loads, would you like to mark the trailer(s) and load(s) as being dropped off?",
    };
  }
  if (loads) {
    return {
      title: 'Dropoff Load?',
      message:
        "We've detected this vehicle is hauling one or more load(s), would you like to mark these load(s) as being dropped off?",
    };
  }
  if (trailers) {
    return {
      title: 'Dropoff Trailer?',
      message:
        "We've detected this vehicle is towing one or more trailer(s), would you like to mark these trailers(s) as being dropped off?",
    };
  }
  return null;
}

/** The open links to loads on one vehicle. */
const loadsOn = (vehicle: Vehicle, links: readonly DriverCargoManifest[]) =>
  links.filter((link) => link.vehicleUuid === vehicle.uuid && link.deliveryTime === null);

/** Asked when a vehicle chosen for its drop-off still has a load on it; "OK" opens the delivery. */
export const loadedVehicleQuestion: Question = {
  title: 'Loaded Vehicle',
  message:
    'The vehicle you have chosen to drop off is loaded, would you like to mark the cargo as dropped first?',
};
