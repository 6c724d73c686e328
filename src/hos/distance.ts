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
 * What the odometers gained while driving between two instants. A vehicle gains nothing while it stands: where a change
 * has no reading, those around it tell the distance. It is shared by time at the wheel if not all of that lies between the
 * instants. Nothing is known of a vehicle that was picked up until its own odometer was read.
 */
export function distanceDriven(
  from: number,
  to: number,
  events: readonly DutyStatusLogEvent[],
  unit: DistanceUnit,
  pickUps: readonly number[] = [],
): number {
  const end = asCounted(to);
  let previous: DutyEvent | null = null;
  let last: number | null = null;
  /** Time at the wheel since the last reading, and how much of it lies between the instants. */
  let [driven, counted] = [0, 0];
  let total = 0;
  for (const event of inTimeOrder(events)) {
    const since = previous?.time ?? event.time;
    if (pickUps.some((time) => time >= since && time < event.time)) last = null;
    if (previous?.status === 'Driving') {
      driven += event.time - previous.time;
      counted += Math.max(0, Math.min(event.time, end) - Math.max(previous.time, from));
    }
    previous = event;
    const reading = odometerInUnits(event, unit);
    if (reading === null) continue;
    const gain = last === null ? 0 : reading - last;
    // Still at the wheel, but without a usable reading: the next one tells the distance.
    if (gain <= 0 && driven > 0 && last !== null && event.status === 'Driving') continue;
    if (gain > 0 && driven > 0) total += (gain * counted) / driven;
    [last, driven, counted] = [reading, 0, 0];
  }
  return total;
}
