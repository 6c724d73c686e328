import type { DutyStatusLogEvent } from '../records/DutyStatusLogEvent.ts';
import { quarterHour } from '../time/zones.ts';
import { asCounted, type DutyEvent, halfStep, inTimeOrder } from './duty.ts';

export type DistanceUnit = 'MILE' | 'KM';

const milesInKilometre = 0.621371192237;

/** A distance without a unit is taken as it stands. */
export function inUnits(distance: number | null, from: string | null, to: string | null): number | null {
  if (distance === null || from === null || to === null || from === to) return distance;
  return from === 'MILE' ? distance / milesInKilometre : distance * milesInKilometre;
}

export const odometerInUnits = (
  { odometer, odometerUnits }: Pick<DutyStatusLogEvent, 'odometer' | 'odometerUnits'>,
  unit: DistanceUnit,
): number | null => inUnits(odometer, odometerUnits, unit);

/** What an odometer read at a change of status. */
export interface Reading {
  readonly change: DutyEvent;
  readonly odometer: number;
  readonly beginsDrive: boolean;
  /** The time at the wheel until then: in all, and between the instants that are asked for. */
  readonly driven: number;
  readonly counted: number;
  /** The time at the wheel when this number was read first. */
  readonly firstDriven: number;
  /** It is that of a vehicle which was picked up by then. */
  readonly latestPickup: number;
}

/** Nobody changes vehicles at the wheel, but the ends of a drive may have been rounded over a pick-up. */
const mayHaveMoved = (start: number, end = Number.POSITIVE_INFINITY) => Math.min(halfStep, (end - start) / 2);

/**
 * The readings that somebody has made. Forms propose the last one: whoever leaves it so after a drive has read nothing. Only
 * a vehicle that was moved in the yard can say the same.
 */
export function* readings(
  events: readonly DutyStatusLogEvent[],
  unit: DistanceUnit,
  from = 0,
  to = 0,
): Generator<Reading> {
  const end = asCounted(to);
  const changes = inTimeOrder(events);
  let [driven, counted] = [0, 0];
  let last = null as Reading | null;
  /** Since the number last changed without a drive: that is another vehicle, or a mistake put right. */
  let read: Reading[] = [];
  for (const [index, change] of changes.entries()) {
    const { status, time } = change;
    const before = changes[index - 1];
    const [isDriving, wasDriving] = [status === 'Driving', before?.status === 'Driving'];
    let latestPickup = time;
    if (before && wasDriving) {
      driven += time - before.time;
      counted += Math.max(0, Math.min(time, end) - Math.max(before.time, from));
      latestPickup -= mayHaveMoved(before.time, time);
    }
    if (isDriving) latestPickup = time + mayHaveMoved(time, changes[index + 1]?.time);
    // Who comes to work reads the vehicle that he is about to take.
    else if (status === 'OnDutyNotDriving' && !wasDriving) latestPickup += quarterHour;
    const odometer = odometerInUnits(change, unit);
    if (odometer === null) continue;
    // One that was converted is proposed without its fraction.
    const isSame = (one: Reading) => Math.abs(odometer - one.odometer) < 1;
    const same = last && odometer < last.odometer + 1 ? read.findLast(isSame) : undefined;
    const firstDriven = same?.firstDriven ?? driven;
    // Nor has who taps an older number: an engine device has reported the newer one since.
    if (driven - firstDriven > (same === last ? quarterHour : 0)) continue;
    if (same && !isDriving) latestPickup = same.latestPickup;
    if (!same && driven === last?.driven) read = [];
    last = {
      change,
      odometer,
      beginsDrive: isDriving && !wasDriving,
      driven,
      counted,
      firstDriven,
      latestPickup,
    };
    read.push(last);
    yield last;
  }
}

/** Whether the driver changed to another vehicle between two readings: what one tells says nothing of the other. */
export const isOtherVehicle = (
  { latestPickup: before }: Reading,
  { latestPickup: after }: Pick<Reading, 'latestPickup'>,
  changesOfVehicle: readonly number[],
): boolean => changesOfVehicle.some((time) => time > before && time <= after);

/** The change of status up to an instant whose reading still holds then: the driver has taken no other vehicle since. */
export function lastRead(
  instant: number,
  events: readonly DutyStatusLogEvent[],
  changesOfVehicle: readonly number[],
): DutyEvent | null {
  const known = events.filter(({ time }) => (time ?? 0) <= instant);
  const last = [...readings(known, 'MILE')].at(-1);
  return last && !isOtherVehicle(last, { latestPickup: instant }, changesOfVehicle) ? last.change : null;
}

/** The same for a change of status at that time, which may be rounded to before the driver took the vehicle. */
export const lastReadBefore = (
  time: number,
  events: readonly DutyStatusLogEvent[],
  changesOfVehicle: readonly number[],
): DutyEvent | null =>
  lastRead(
    time + halfStep,
    events.filter((event) => (event.time ?? 0) < time),
    changesOfVehicle,
  );

/**
 * What the odometers gained between two instants. A vehicle gains nothing while it stands, so the miles from one reading to
 * the next are shared by the time at the wheel: a change without a reading takes none of them away. Where the driver
 * changed to another vehicle meanwhile, its reading tells nothing.
 */
export function distanceDriven(
  from: number,
  to: number,
  events: readonly DutyStatusLogEvent[],
  unit: DistanceUnit,
  changesOfVehicle: readonly number[] = [],
): number {
  let total = 0;
  let last: Reading | null = null;
  for (const reading of readings(events, unit, from, to)) {
    const { counted, driven, odometer } = last ?? reading;
    if (reading.driven > driven && !isOtherVehicle(last ?? reading, reading, changesOfVehicle)) {
      const gain = reading.odometer - odometer;
      if (gain > 0) total += (gain * (reading.counted - counted)) / (reading.driven - driven);
      // Where it was left as it stood, or mistyped, the next one tells the distance.
      else if (!reading.beginsDrive) continue;
    }
    last = reading;
  }
  return total;
}
