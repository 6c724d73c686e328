import type { DutyStatusLogEvent } from '../records/DutyStatusLogEvent.ts';
import { type DutyEvent, inTimeOrder } from './duty.ts';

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

/** What the odometers gained while driving between two instants, counted from the last reading before the first. */
export function distanceDriven(
  from: number,
  to: number,
  events: readonly DutyStatusLogEvent[],
  unit: DistanceUnit,
): number {
  const sorted = inTimeOrder(events);
  let reference: DutyEvent | null = sorted.findLast(({ time }) => time < from) ?? null;
  let total = 0;
  for (const event of sorted) {
    if (event.time < from || event.time > to) continue;
    const start = reference?.status === 'Driving' ? odometerInUnits(reference, unit) : null;
    if (start !== null) {
      const end = odometerInUnits(event, unit);
      if (end !== null && end > start) total += end - start;
      // Still at the wheel, but without a usable reading: the next one tells the distance.
      else if (event.status === 'Driving') continue;
    }
    reference = event;
  }
  return total;
}
