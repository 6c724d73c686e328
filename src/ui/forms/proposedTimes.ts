import type { LogEvent, RecordBase, RecordClass } from '../../records/index.ts';
import { latestFirst, recordKind, recordKindOf } from '../../records/index.ts';
import { minuteMs, truncateToMinute } from '../../time/zones.ts';
import type { AppServices } from '../AppServices.ts';

type Surroundings = Pick<AppServices, 'cache' | 'clock' | 'dates' | 'selectedDutyStatusEvent'>;

/** When something new of that kind happened: a minute after the status change that the opener passed, else now. */
export function timeOfNewRecord(
  app: Surroundings,
  kind: RecordClass<LogEvent>,
): { time: number; timezone: string } {
  const status = app.selectedDutyStatusEvent.getSelected();
  return {
    time: truncateToMinute(status?.time == null ? presentTime(app, kind) : status.time + minuteMs),
    timezone: app.dates.getTerminalTimeZone(),
  };
}

/**
 * Now, as a rule. Where the driver has just changed status and the change was rounded up, what belongs under the new
 * status follows it.
 */
function presentTime({ cache, clock, dates }: Surroundings, kind: RecordClass<LogEvent>): number {
  const now = clock.now();
  const change = cache.latestDutyStatus();
  const { belongsIn } = recordKindOf(kind);
  if (change === null || change.time === null || change.time <= now) return now;
  const wasRoundedUp = change.time === dates.roundTime(now);
  const isOfChange = change.status === belongsIn && cache.dutyStatusValueAt(now) !== belongsIn;
  return wasRoundedUp && isOfChange ? change.time + minuteMs : now;
}

/**
 * When a change of status happens that is entered now. Where rounding would lead back before something that was recorded
 * under the present status, it follows that: who takes on a load and drives off has not taken it on while driving.
 */
export function timeOfNewStatus({ cache, clock, dates }: Surroundings): number {
  const now = clock.now();
  const present = cache.dutyStatusValueAt(now);
  const passedOver = cache
    .nonDutyEventsInRange(dates.roundTime(now), now)
    .filter((record) => recordKind(record).belongsIn === present);
  const [last] = passedOver.sort(latestFirst);
  return last?.time == null ? dates.roundTime(now) : truncateToMinute(last.time + minuteMs);
}

/** A record with an instant of that name, and the zone in which it was entered. */
type Timed<Name extends string> = RecordBase &
  Record<Name, number | null> &
  Record<`${Name}zone`, string | null>;

/** Gives the record the time at which something new happened, unless it has one of that name. */
export function proposeTime<Name extends string>(
  app: Surroundings,
  kind: RecordClass<LogEvent>,
  record: Timed<Name>,
  name: Name,
): void {
  const { time, timezone } = timeOfNewRecord(app, kind);
  if (record[name] === null) Object.assign(record, { [name]: time, [`${name}zone`]: timezone });
}
