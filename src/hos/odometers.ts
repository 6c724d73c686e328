import type { DutyStatusLogEvent } from '../records/DutyStatusLogEvent.ts';
import { quarterHour } from '../time/zones.ts';
import { asCounted, type DutyEvent, halfStep, inTimeOrder } from './duty.ts';
import { isReported } from './reports.ts';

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

/**
 * Whether two numbers may be the same reading. Who types one leaves out its tenths, even of miles in a log of kilometres,
 * and others have been rounded.
 */
export const isSameReading = (a: number, b: number, unit: DistanceUnit): boolean =>
  Math.abs(a - b) < (unit === 'MILE' ? 1.1 : 1.8);

/** What an odometer read at a change of status. */
export interface Reading {
  readonly change: DutyEvent;
  readonly odometer: number;
  readonly beginsDrive: boolean;
  /** The time at the wheel until then: in all, and between the instants that are asked for. */
  readonly driven: number;
  readonly counted: number;
  /** It is that of a vehicle which was picked up by then. */
  latestPickup: number;
  /** The time at the wheel since it was read first: a move in the yard may leave the number as it was. */
  moved: number;
  /** Counts the drives and the stops. */
  readonly stage: number;
}

/** All odometers in the log. Somebody has read them there, or left what the form proposed. */
function* entries(
  events: readonly DutyStatusLogEvent[],
  unit: DistanceUnit,
  from: number,
  to: number,
): Generator<Reading> {
  const end = asCounted(to);
  const changes = inTimeOrder(events);
  let [driven, counted, stage] = [0, 0, 0];
  for (const [index, change] of changes.entries()) {
    const [before, after] = [changes[index - 1], changes[index + 1]];
    const wasDriving = before?.status === 'Driving';
    if (wasDriving) {
      driven += change.time - before.time;
      counted += Math.max(0, Math.min(change.time, end) - Math.max(before.time, from));
    }
    if (wasDriving !== (change.status === 'Driving')) stage++;
    const odometer = odometerInUnits(change, unit);
    if (odometer === null) continue;
    const beginsDrive = change.status === 'Driving' && !wasDriving;
    const latestPickup = latestPickupAt(change, before, after);
    yield { change, odometer, beginsDrive, driven, counted, latestPickup, moved: 0, stage };
  }
}

function latestPickupAt({ status, time }: DutyEvent, before?: DutyEvent, after?: DutyEvent): number {
  // Nobody changes vehicles at the wheel, but the ends of a drive may have been rounded over a pick-up.
  const mostRounded = (drive: number) => Math.min(halfStep, drive / 2);
  if (status === 'Driving') return time + mostRounded((after?.time ?? Number.POSITIVE_INFINITY) - time);
  if (before?.status === 'Driving') return time - mostRounded(time - before.time);
  // Who comes to work reads the vehicle that he is about to take.
  return status === 'OnDutyNotDriving' ? time + quarterHour : time;
}

/**
 * The dashboard may have another odometer than the engine device. So where that has told how a drive or a stop began and
 * ended, what was entered in between says nothing more.
 */
function* comparable(entries: Iterable<Reading>): Generator<Reading> {
  let report: Reading | null = null;
  let entered: Reading[] = [];
  for (const entry of entries) {
    if (!isReported(entry.change)) {
      entered.push(entry);
      continue;
    }
    // Taps of a few minutes may stand for a drive that it has told at another time.
    const hasMissedDrive =
      !report || (entry.stage > report.stage + 1 && entry.driven > report.driven + quarterHour);
    if (hasMissedDrive) yield* entered;
    yield entry;
    [report, entered] = [entry, []];
  }
  yield* entered;
}

/** Those that somebody has read. Forms propose the last one: whoever leaves it so after a drive has read nothing. */
export function* readings(
  events: readonly DutyStatusLogEvent[],
  unit: DistanceUnit,
  from = 0,
  to = 0,
): Generator<Readonly<Reading>> {
  let last: Reading | null = null;
  for (const entry of comparable(entries(events, unit, from, to))) {
    if (last && isSameReading(entry.odometer, last.odometer, unit)) {
      entry.moved = last.moved + entry.driven - last.driven;
      if (entry.moved > quarterHour) continue;
      // Nobody has read the vehicle that he has taken since, unless he drives off with that number.
      if (entry.change.status !== 'Driving') entry.latestPickup = last.latestPickup;
    }
    last = entry;
    yield entry;
  }
}

/** Whether the driver changed to another vehicle between two readings: what one tells says nothing of the other. */
export const isOtherVehicle = (
  { latestPickup: before }: Reading,
  { latestPickup: after }: Pick<Reading, 'latestPickup'>,
  changesOfVehicle: readonly number[],
): boolean => changesOfVehicle.some((time) => time > before && time <= after);

/** The last reading up to an instant, if it still holds then: the driver has taken no other vehicle since. */
export function lastRead(
  instant: number,
  events: readonly DutyStatusLogEvent[],
  changesOfVehicle: readonly number[],
): Reading | null {
  const known = events.filter(({ time }) => (time ?? 0) <= instant);
  const last = [...readings(known, 'MILE')].at(-1);
  return last && !isOtherVehicle(last, { latestPickup: instant }, changesOfVehicle) ? last : null;
}

/** The same for a change of status at that time, which may be rounded to before the driver took the vehicle. */
export const lastReadBefore = (
  time: number,
  events: readonly DutyStatusLogEvent[],
  changesOfVehicle: readonly number[],
): Reading | null =>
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
