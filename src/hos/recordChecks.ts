import type { DefaultViolationMessage } from '../records/DefaultViolationMessage.ts';
import type { DutyStatus } from '../records/DutyStatus.ts';
import type { DutyStatusLogEvent } from '../records/DutyStatusLogEvent.ts';
import type { LogEvent } from '../records/LogEvent.ts';
import { halfStep, periodOfRecord } from '../records/logEventItems.ts';
import { recordKind, recordLabel } from '../records/recordKinds.ts';
import { toDisplayWords } from '../records/texts.ts';
import { hourMs, minuteMs, quarterHour } from '../time/zones.ts';
import { inTimeOrder, isResting } from './duty.ts';
import { message } from './messages.ts';
import { type DistanceUnit, isSameReading, type Reading, readings } from './odometers.ts';

/**
 * A change on a quarter of an hour may have been rounded to it, and one that ends a rest to whole quarters since that began.
 * The next one had to give way to it.
 */
export function roundedTimes(events: readonly DutyStatusLogEvent[]): ReadonlySet<number> {
  const rounded = new Set<number>();
  let rests: number[] = [];
  for (const { status, time } of inTimeOrder(events)) {
    const isWhole = [0, ...rests].some((begun) => (time - begun) % quarterHour === 0);
    if (isWhole || rounded.has(time - minuteMs)) rounded.add(time);
    rests = isResting(status) ? [...rests, time] : [];
  }
  return rounded;
}

/**
 * The drives whose average speed, by their odometers, lies above the limit. One whose ends may have been rounded may have
 * been longer than the log says.
 */
export function speedViolations(
  events: readonly DutyStatusLogEvent[],
  limit: number,
  isMetric: boolean,
  handovers: readonly number[] = [],
): DefaultViolationMessage[] {
  const rounded = roundedTimes(events);
  const found: DefaultViolationMessage[] = [];
  const unit = isMetric ? 'KM' : 'MILE';
  let opening: Reading | null = null;
  for (const reading of readings(events, unit, handovers)) {
    if (!reading.goesOn) opening = null;
    if (reading.change.status === 'Driving') {
      opening ??= reading;
      continue;
    }
    const end = reading.change.time;
    const start = opening?.change.time ?? end;
    if (opening && end > start) {
      const roundedEnds = [start, end].filter((time) => rounded.has(time)).length;
      const longest = movedBefore(opening, unit) + end - start + roundedEnds * halfStep;
      const speed = (reading.odometer - opening.odometer) / (longest / hourMs);
      const text = `Speed violation ${Math.trunc(speed)} ${isMetric ? 'KmH' : 'MPH'}.`;
      if (speed > limit) found.push(message({ code: 'S', type: 'Speed', text }, start, end));
    }
    opening = null;
  }
  return found;
}

/** How long moves in the yard may have been that left the number as it stood: they have a share in the next miles. */
function movedBefore(opening: Reading, unit: DistanceUnit): number {
  let first = opening;
  while (first.goesOn && first.before && isSameReading(first.before.odometer, opening.odometer, unit))
    first = first.before;
  const moved = opening.driven - first.driven;
  return moved > 0 ? moved + quarterHour : 0;
}

const endings: Partial<Record<DutyStatus, string>> = {
  OnDutyNotDriving: 'On Duty, or changing your record date & time.',
  Driving: 'Driving, or changing your record date & time.',
};

function recordViolation(record: LogEvent & { time: number }, status: DutyStatus) {
  const ending = endings[recordKind(record).belongsIn ?? 'OnDutyNotDriving'];
  const text = `You have ${recordLabel(record)} with a duty status of ${toDisplayWords(status)}. We recommend changing your  duty status to ${ending}`;
  return message({ code: 'R', type: 'Record', text }, record.time, record.time + minuteMs, record.timezone);
}

/** The status under which a record stands in the log, where it belongs under another one; else null. */
export function wrongStatusOf(record: LogEvent, changes: readonly DutyStatusLogEvent[]): DutyStatus | null {
  const { belongsIn } = recordKind(record);
  if (belongsIn === null || record.time === null) return null;
  const status = periodOfRecord(record, inTimeOrder(changes))?.status ?? 'OffDuty';
  return status === belongsIn ? null : status;
}

/** The records made under a duty status in which such a record doesn't belong. */
export function recordViolations(
  records: readonly LogEvent[],
  dutyStatusEvents: readonly DutyStatusLogEvent[],
): DefaultViolationMessage[] {
  const found: DefaultViolationMessage[] = [];
  for (const record of records) {
    const status = wrongStatusOf(record, dutyStatusEvents);
    if (status !== null) found.push(recordViolation(record as LogEvent & { time: number }, status));
  }
  return found;
}
