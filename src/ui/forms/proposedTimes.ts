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

/** Gives the record the time at which something new happened, unless it has one of that name. */
export function proposeTime<Name extends string>(app: Surroundings, record: Timed<Name>, name: Name): void {
  const { time, timezone } = timeOfNewRecord(app);
  if (record[name] === null) Object.assign(record, { [name]: time, [`${name}zone`]: timezone });
}
