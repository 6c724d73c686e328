import { inZone, truncateToMinute, type ZoneId } from '../../time/zones.ts';
import type { AppServices } from '../AppServices.ts';
import { type DateTimePickerTextBox, dateTimeBox } from '../fields/datePickers.ts';
import type { AnyForm } from './binding.ts';
import { row } from './formOf.ts';

export const wallClock = (instant: number, zone: ZoneId): Temporal.PlainDateTime =>
  inZone(instant, zone).toPlainDateTime();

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
