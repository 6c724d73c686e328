import type { DutyStatusLogEvent } from '../records/DutyStatusLogEvent.ts';
import { halfStep } from '../records/logEventItems.ts';
import { hourMs, quarterHour } from '../time/zones.ts';
import { asCounted, type DutyEvent, inTimeOrder } from './duty.ts';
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

/** Nobody drives farther in an hour. */
const mostInAnHour = { MILE: 100, KM: 160 };

/**
 * Odometers that don't go together can be understood in several ways. The one that takes the fewest slips of the driver is
 * believed: a mistyped number is one, and this is what another odometer counts for.
 */
const slipsForOther = {
  /** Where it is no surprise. The driver may come back to the first one after a single drive. */
  expected: 0.5,
  /** More than a mistyped number, but less than two that fit each other. */
  unexpected: 1.5,
};

/** What an odometer read at a change of status. */
export interface Reading {
  readonly change: DutyEvent;
  readonly odometer: number;
  /** The time at the wheel until then: in all, and between the instants that are asked for. */
  readonly driven: number;
  readonly counted: number;
  /** It is that of a vehicle which was picked up by then. */
  readonly latestPickup: number;
  /** None where a form may have proposed it, for it stood in the log before. */
  readonly slipsToLeaveOut: number;
  /** The earlier one that it follows. */
  before: Reading | null;
  /** Whether the driver has come here from there. Otherwise another vehicle begins, or others have driven this one. */
  goesOn: boolean;
  /** What it takes to believe it and those before. */
  slipsSoFar: number;
}

/** The odometers in the log, without those that were left as they stood after a drive: nobody has read them. */
function* entries(
  events: readonly DutyStatusLogEvent[],
  unit: DistanceUnit,
  from: number,
  to: number,
): Generator<Reading> {
  const end = asCounted(to);
  const changes = inTimeOrder(events);
  const known = new Set<number>();
  let [driven, counted] = [0, 0];
  /** The latest number, and the time at the wheel when it came up. */
  let [latest, since] = [Number.NaN, 0];
  for (const [index, change] of changes.entries()) {
    const [before, after] = [changes[index - 1], changes[index + 1]];
    if (before?.status === 'Driving') {
      driven += change.time - before.time;
      counted += Math.max(0, Math.min(change.time, end) - Math.max(before.time, from));
    }
    const odometer = odometerInUnits(change, unit);
    if (odometer === null) continue;
    // A move in the yard may leave it as it was.
    if (!isSameReading(odometer, latest, unit)) [latest, since] = [odometer, driven];
    else if (driven > since + quarterHour) continue;
    const isKnown = known.has(Math.round(odometer));
    known.add(Math.round(odometer));
    yield {
      change,
      odometer,
      driven,
      counted,
      latestPickup: latestPickupAt(change, before, after),
      // A device never mistypes.
      slipsToLeaveOut: isReported(change) ? Number.POSITIVE_INFINITY : isKnown ? 0 : 1,
      before: null,
      goesOn: false,
      slipsSoFar: 0,
    };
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

/** Whether one vehicle may have shown both numbers. A move in the yard may leave the first as it stood. */
function canFollow(before: Reading, after: Reading, unit: DistanceUnit): boolean {
  const [gain, time] = [after.odometer - before.odometer, after.driven - before.driven];
  if (isSameReading(after.odometer, before.odometer, unit)) return time <= quarterHour;
  // Both ends of a drive may have been rounded.
  return time > 0 && gain > 0 && gain < (mostInAnHour[unit] * (time + quarterHour)) / hourMs;
}

/** Whether the driver has since taken over a vehicle that others may have driven. */
const isHandedOver = ({ latestPickup }: Reading, until: number, handovers: readonly number[]): boolean =>
  handovers.some((time) => time > latestPickup && time <= until);

/** A device may have another odometer than the dashboard. */
const isOtherSource = (before: Reading, after: Reading, unit: DistanceUnit): boolean =>
  isReported(before.change) !== isReported(after.change) &&
  !isSameReading(before.odometer, after.odometer, unit);

/** Others may have driven the vehicle while it stood for the driver, or he has taken another one. */
function isOtherExpected(before: Reading, after: Reading, handovers: readonly number[]): boolean {
  const { time } = after.change;
  const hasStood = after.driven === before.driven;
  // A co-driver may have driven on before the driver goes to rest, which counts as a handover an hour later.
  const othersMayHaveDriven = time - before.change.time > hourMs || handovers.includes(time + hourMs);
  return (hasStood && othersMayHaveDriven) || isHandedOver(before, after.latestPickup, handovers);
}

/** Finds the earlier reading that it follows best. Those in between are left out. */
function follow(
  reading: Reading,
  earlier: readonly Reading[],
  unit: DistanceUnit,
  handovers: readonly number[],
): void {
  let leftOut = 0;
  // Nobody mistypes three in a row.
  for (let index = earlier.length - 1; index >= 0 && leftOut < 3; index--) {
    const before = earlier[index] as Reading;
    const goesOn = canFollow(before, reading, unit);
    const isExpected = goesOn || isOtherExpected(before, reading, handovers);
    const isOther = !goesOn || isOtherSource(before, reading, unit);
    const slips = isOther ? slipsForOther[isExpected ? 'expected' : 'unexpected'] : 0;
    const slipsSoFar = before.slipsSoFar + leftOut + slips;
    if (reading.before === null || slipsSoFar < reading.slipsSoFar)
      Object.assign(reading, { before, goesOn, slipsSoFar });
    leftOut += before.slipsToLeaveOut;
  }
}

/**
 * Where the last number was read. Who leaves it as it stood there has read nothing, unless he drives off with it. Nor has he who
 * taps before the phone knows of a drive, or before he enters a forgotten stop: the number of before the drive stands there.
 */
const whereRead = (
  found: readonly Reading[],
  unit: DistanceUnit,
  handovers: readonly number[],
): Reading | undefined =>
  found.findLast(({ before, change, odometer, slipsToLeaveOut }) => {
    if (!before) return true;
    // After a handover no form proposes a number. That time may be rounded.
    const isTyped = (until: number) => isHandedOver(before, until, handovers);
    if (isSameReading(odometer, before.odometer, unit))
      return change.status === 'Driving' || isTyped(change.time - halfStep);
    return odometer > before.odometer || slipsToLeaveOut > 0 || isTyped(change.time);
  });

/**
 * The odometers that somebody has read: those that can follow each other. What fits neither the one before nor the one after was
 * mistyped, or left as proposed. Where all that follows fits together, but not with what was before, another vehicle begins.
 */
export function readings(
  events: readonly DutyStatusLogEvent[],
  unit: DistanceUnit,
  handovers: readonly number[] = [],
  from = 0,
  to = 0,
): Reading[] {
  const all: Reading[] = [];
  for (const reading of entries(events, unit, from, to)) {
    follow(reading, all, unit, handovers);
    all.push(reading);
  }

  const found: Reading[] = [];
  const last = all.at(-1);
  for (let reading = last ?? null; reading; reading = reading.before) found.unshift(reading);

  // Where the last one is too high, nothing has shown yet that it was mistyped.
  const before = last?.before;
  if (last && before && last.odometer > before.odometer && last.driven > before.driven)
    last.goesOn ||= !isHandedOver(before, last.latestPickup, handovers);
  return found;
}

/** The last reading up to an instant, if it still holds then. */
export function lastRead(
  instant: number,
  events: readonly DutyStatusLogEvent[],
  handovers: readonly number[],
): Reading | null {
  const known = events.filter(({ time }) => (time ?? 0) <= instant);
  const last = whereRead(readings(known, 'MILE', handovers), 'MILE', handovers);
  return last && !isHandedOver(last, instant, handovers) ? last : null;
}

/** The same for a change of status at that time, which may be rounded to before the driver took the vehicle. */
export const lastReadBefore = (
  time: number,
  events: readonly DutyStatusLogEvent[],
  handovers: readonly number[],
): Reading | null =>
  lastRead(
    time + halfStep,
    events.filter((event) => (event.time ?? 0) < time),
    handovers,
  );

/**
 * What the odometers gained between two instants. A vehicle gains nothing while it stands, so the miles from one reading to
 * the next are shared by the time at the wheel: a change without a reading takes none of them away.
 */
export function distanceDriven(
  from: number,
  to: number,
  events: readonly DutyStatusLogEvent[],
  unit: DistanceUnit,
  handovers: readonly number[] = [],
): number {
  let total = 0;
  for (const { before, counted, driven, goesOn, odometer } of readings(events, unit, handovers, from, to)) {
    if (before && goesOn && driven > before.driven)
      total += ((odometer - before.odometer) * (counted - before.counted)) / (driven - before.driven);
  }
  return total;
}
