import type { LogEvent, RecordBase, RecordClass } from '../../records/index.ts';
import { latestFirst, recordKind, recordKindOf } from '../../records/index.ts';
import { inZone, minuteMs, truncateToMinute, type ZoneId } from '../../time/zones.ts';
import type { AppServices } from '../AppServices.ts';
import { type DateTimePickerTextBox, dateTimeBox } from '../fields/datePickers.ts';
import type { AnyForm } from './binding.ts';
import { row } from './formOf.ts';

export const wallClock = (instant: number, zone: ZoneId): Temporal.PlainDateTime =>
  inZone(instant, zone).toPlainDateTime();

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

/**
 * Shows an instant of the record on the clock of the home terminal, or of another zone, up to the end of tomorrow.
 * Once the driver has picked another time, the record holds that minute and the zone; until then both stay as they were
 * stored.
 */
export function attachTime(
  { clock, dates }: Pick<AppServices, 'clock' | 'dates'>,
  form: AnyForm,
  box: DateTimePickerTextBox,
  name: string,
  otherZone: string | null = null,
): void {
  const zone = otherZone ?? dates.getTerminalTimeZone();
  const time = form.get(name) as number | null;
  box.max = wallClock(dates.dayEndDaysAhead(1), zone);
  box.value = time === null ? null : wallClock(time, zone);
  box.now = () => wallClock(clock.now(), zone);
  box.onChange(() => {
    const picked = box.getDateTime(zone, form.get(name) as number | null);
    Object.assign(form.record, {
      [name]: picked === null ? null : truncateToMinute(picked),
      [`${name}zone`]: zone,
    });
    form.refresh();
  });
}

/** The row of such an instant, which the record has under the row's own name or under `shows`. */
export const timeRow = (app: Pick<AppServices, 'clock' | 'dates'>, shows?: string) =>
  row('Time', dateTimeBox, (form, box, name) => attachTime(app, form, box, shows ?? name));
