import type { RecordBase } from '../../records/record.ts';
import { inZone, minuteMs, truncateToMinute, type ZoneId } from '../../time/zones.ts';
import type { AppServices } from '../AppServices.ts';
import type { DateTimePickerTextBox } from '../fields/datePickers.ts';
import type { Binding } from './binding.ts';

export const wallClock = (instant: number, zone: ZoneId): Temporal.PlainDateTime =>
  inZone(instant, zone).toPlainDateTime();

/** When something new happened: a minute after the status change that the opener passed, else now. */
export function timeOfNewRecord(app: Pick<AppServices, 'clock' | 'dates' | 'selectedDutyStatusEvent'>): {
  time: number;
  timezone: string;
} {
  const status = app.selectedDutyStatusEvent.getSelected();
  return {
    time: truncateToMinute(status?.time == null ? app.clock.now() : status.time + minuteMs),
    timezone: app.dates.getTerminalTimeZone(),
  };
}

/** A record with an instant of that name, and the zone in which it was entered. */
type Timed<Name extends string> = RecordBase &
  Record<Name, number | null> &
  Record<`${Name}zone`, string | null>;

/** Gives the record the time at which something new happened, unless it has one of that name. */
export function proposeTime<Name extends string>(
  app: Parameters<typeof timeOfNewRecord>[0],
  record: Timed<Name>,
  name: Name,
): void {
  const { time, timezone } = timeOfNewRecord(app);
  if (record[name] === null) Object.assign(record, { [name]: time, [`${name}zone`]: timezone });
}

/**
 * Shows an instant of the record on the clock of the home terminal, or of another `zone`, up to the end of tomorrow.
 * Once the driver has picked another time, the record holds that minute and the zone; until then both stay as they were
 * stored.
 */
export function attachTime<Name extends string, T extends Timed<Name>>(
  { dates }: Pick<AppServices, 'dates'>,
  form: Binding<T>,
  box: DateTimePickerTextBox,
  name: Name,
  zone: string = dates.getTerminalTimeZone(),
): void {
  const time: number | null = form.record[name];
  box.max = wallClock(dates.dayEndDaysAhead(1), zone);
  box.value = time === null ? null : wallClock(time, zone);
  box.onChange(() => {
    const picked = box.getDateTime(zone, form.record[name]);
    Object.assign(form.record, {
      [name]: picked === null ? null : truncateToMinute(picked),
      [`${name}zone`]: zone,
    });
    form.refresh();
  });
}
