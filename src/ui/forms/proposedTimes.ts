import type { RecordBase } from '../../records/index.ts';
import { minuteMs, truncateToMinute } from '../../time/zones.ts';
import type { AppServices } from '../AppServices.ts';

type Surroundings = Pick<AppServices, 'clock' | 'dates' | 'selectedDutyStatusEvent'>;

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

/** A record with an instant of that name, and the zone in which it was entered. */
type Timed<Name extends string> = RecordBase &
  Record<Name, number | null> &
  Record<`${Name}zone`, string | null>;

/**
 * Gives the record the time at which something new happened, unless it has one of that name. An end comes at least a minute
 * after what has begun.
 */
export function proposeTime<Name extends string>(
  app: Surroundings,
  record: Timed<Name>,
  name: Name,
  begun: number | null = null,
): void {
  if (record[name] !== null) return;
  const { time, timezone } = timeOfNewRecord(app);
  const earliest = (begun ?? 0) + minuteMs;
  Object.assign(record, { [name]: Math.max(time, earliest), [`${name}zone`]: timezone });
}
