import type { DutyStatusLogEvent } from '../records/DutyStatusLogEvent.ts';
import { asCounted, type DutyEvent, inTimeOrder } from './duty.ts';

export type DistanceUnit = 'MILE' | 'KM';

const milesInKilometre = 0.621371192237;

/** A distance without a unit is taken as it stands. */
export function inUnits(distance: number | null, from: string | null, to: string): number | null {
  if (distance === null || from === null || from === to) return distance;
  return from === 'MILE' ? distance / milesInKilometre : distance * milesInKilometre;
}

export const odometerInUnits = (
  { odometer, odometerUnits }: Pick<DutyStatusLogEvent, 'odometer' | 'odometerUnits'>,
  unit: DistanceUnit,
): number | null => inUnits(odometer, odometerUnits, unit);

/**
 * What the odometers gained while driving between two instants. The gain of a drive that began before them or ends after
 * them is shared by time: only a reading at midnight tells more.
 */
export function distanceDriven(
  from: number,
  to: number,
  events: readonly DutyStatusLogEvent[],
  unit: DistanceUnit,
): number {
  const end = asCounted(to);
  let reference: DutyEvent | null = null;
  let total = 0;
  for (const event of inTimeOrder(events)) {
    const start = reference?.status === 'Driving' ? odometerInUnits(reference, unit) : null;
    if (reference !== null && start !== null) {
      const reading = odometerInUnits(event, unit);
      if (reading !== null && reading > start) {
        const shared = Math.min(event.time, end) - Math.max(reference.time, from);
        if (shared > 0) total += ((reading - start) * shared) / (event.time - reference.time);
      }
      // Still at the wheel, but without a usable reading: the next one tells the distance.
      else if (event.status === 'Driving') continue;
    }
    reference = event;
  }
  return total;
}
