import { isResting } from '../../hos/duty.ts';
import type { RecordBase } from '../../records/index.ts';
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

/** The beginning of the rest that the driver takes at that instant; null while he works. */
function restingSince({ cache }: Surroundings, instant: number): number | null {
  const past = cache.dutyStatusEvents().filter(({ time }) => (time ?? 0) <= instant);
  const work = past.findIndex(({ status }) => !isResting(status));
  return past[(work < 0 ? past.length : work) - 1]?.time ?? null;
}

/**
 * When a change of status happens that is entered now. A log in quarter hours takes the nearest one, but cuts off no rest,
 * passes no limit, and keeps changes in their order.
 */
export function timeOfNewStatus(app: Surroundings): number {
  const { cache, clock, dates, hos } = app;
  const minute = truncateToMinute(clock.now());
  const latest = cache.dutyStatusAt(minute + quarterHour)?.time ?? 0;
  let time = dates.roundTime(clock.now());
  const rest = restingSince(app, minute);
  if (dates.timeResolutionMinutes() === 15 && rest !== null && rest % quarterHour > 0) {
    time = Math.max(time, minute);
    const missing = quarterHour - ((time - rest) % quarterHour);
    if (missing <= 2 * minuteMs) time += missing;
  }
  const limit = cache.dutyStatusValueAt(minute) === 'Driving' ? hos.nextViolation() : null;
  if (limit !== null && limit < time) time = minute;
  return time > latest ? time : Math.max(minute, latest + minuteMs);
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
