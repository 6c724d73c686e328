import { inTimeOrder, isResting, latestChangeTime } from '../../hos/duty.ts';
import type { RecordBase } from '../../records/index.ts';
import { isReported } from '../../sync/notificationEvents.ts';
import { minuteMs, quarterHour, truncateToMinute } from '../../time/zones.ts';
import type { AppServices } from '../AppServices.ts';

const halfHour = 2 * quarterHour;

type Surroundings = Pick<AppServices, 'cache' | 'clock' | 'dates' | 'hos' | 'selectedDutyStatusEvent'>;

/** When something new happened: a minute after the status change that the opener passed, else now. */
export function timeOfNewRecord({ clock, dates, selectedDutyStatusEvent }: Surroundings): {
  time: number;
  timezone: string;
} {
  const status = selectedDutyStatusEvent.getSelected();
  return {
    time: truncateToMinute(status?.time == null ? clock.now() : status.time + minuteMs),
    timezone: dates.getTerminalTimeZone(),
  };
}

/** When a change of status happens that is entered now: always after the latest one. */
export function timeOfNewStatus(app: Surroundings): number {
  const minute = truncateToMinute(app.clock.now());
  const earliest = truncateToMinute(app.cache.latestDutyStatus()?.time ?? 0) + minuteMs;
  const time = roundedTime(app, minute);
  return time >= earliest ? time : Math.max(minute, earliest);
}

/** A log in quarter hours takes the nearest one, unless that costs the driver his hours. */
function roundedTime({ cache, dates, hos }: Surroundings, minute: number): number {
  const changes = inTimeOrder(cache.dutyStatusEventsBetween(0, latestChangeTime(minute)));
  // An engine device reports drives to the minute, and between them a rest that is rounded would come out too short.
  const drive = changes.findLast(({ status }) => status === 'Driving');
  const isByQuarters = dates.timeResolutionMinutes() === 15 && !(drive && isReported(drive));
  const rounded = isByQuarters ? dates.roundTime(minute) : minute;

  if (changes.at(-1)?.status === 'Driving') {
    // Who stops in the minute in which his time is up has stopped in time.
    const limit = hos.nextViolation(minute - 1);
    return limit !== null && limit < rounded ? minute : rounded;
  }

  const rest = changes.slice(changes.findLastIndex(({ status }) => !isResting(status)) + 1);
  if (isByQuarters && rest.every(({ time }) => time % quarterHour === 0)) return rounded;
  let end = Math.max(rounded, minute);
  // Rules ask for rests in half hours: for the whole rest, or for its last part, in the berth.
  for (const { time } of rest) {
    const begun = Math.ceil(time / minuteMs) * minuteMs;
    const missing = (halfHour - ((end - begun) % halfHour)) / minuteMs;
    // Two changes never share a minute, so what follows another one may have begun a minute earlier.
    const isLate = changes.some((other) => other.time < begun && other.time > begun - 2 * minuteMs);
    if (missing <= (isByQuarters ? 2 : 0) + (isLate ? 1 : 0)) end += missing * minuteMs;
  }
  return end;
}

/** A record with an instant of that name, and the zone in which it was entered. */
type Timed<Name extends string> = RecordBase &
  Record<Name, number | null> &
  Record<`${Name}zone`, string | null>;

/** Gives the record the time at which something new happened, unless it has one of that name. */
export function proposeTime<Name extends string>(app: Surroundings, record: Timed<Name>, name: Name): void {
  const { time, timezone } = timeOfNewRecord(app);
  if (record[name] === null) Object.assign(record, { [name]: time, [`${name}zone`]: timezone });
}
