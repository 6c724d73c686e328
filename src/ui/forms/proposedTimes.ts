import {
  breaks,
  inTimeOrder,
  isBerth,
  isResting,
  lastEventBefore,
  latestChangeTime,
  longBerth,
  stretches,
} from '../../hos/duty.ts';
import type { RecordBase } from '../../records/index.ts';
import { isReported } from '../../sync/notificationEvents.ts';
import { minuteMs, quarterHour, truncateToMinute } from '../../time/zones.ts';
import type { AppServices } from '../AppServices.ts';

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
  // Between drives that were reported to the minute, a rest that is rounded would come out too short.
  const drive = cache.dutyStatusEvents().find((change) => change.status === 'Driving');
  const isByQuarters = dates.timeResolutionMinutes() === 15 && !(drive && isReported(drive));
  const rounded = isByQuarters ? dates.roundTime(minute) : minute;
  const status = cache.latestDutyStatus()?.status ?? null;
  if (status === 'Driving') {
    // Who stops in the minute in which his time is up has stopped in time.
    const limit = hos.nextViolation(minute - 1);
    return limit !== null && limit < rounded ? minute : rounded;
  }
  if (!isResting(status)) return rounded;

  const history = inTimeOrder(cache.dutyStatusEventsBetween(0, latestChangeTime(minute)));
  const hasSlept = (until: number) => (stretches(isBerth, history, until).at(-1)?.minutes ?? 0) >= longBerth;
  if (isBerth(status) && hasSlept(minute) && !hasSlept(rounded)) return minute;

  const opening = breaks(history, Number.POSITIVE_INFINITY).at(-1)?.opening;
  if (!opening) return rounded;
  const begun = Math.ceil(opening.time / minuteMs) * minuteMs;
  if (isByQuarters && begun % quarterHour === 0) return rounded;
  const time = Math.max(rounded, minute);
  const missing = (quarterHour - ((time - begun) % quarterHour)) / minuteMs;
  // The rest may have begun in the minute that the change before it has.
  const before = lastEventBefore(begun, history);
  const isLate = before !== null && begun - before.time < 2 * minuteMs;
  return missing <= (isByQuarters ? 2 : 0) + (isLate ? 1 : 0) ? time + missing * minuteMs : time;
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
