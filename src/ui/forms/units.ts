import { inUnits } from '../../hos/distance.ts';
import { minuteMs, quarterHour } from '../../time/zones.ts';
import type { AppServices } from '../AppServices.ts';
import { numberBox } from '../fields/textBoxes.ts';
import { row } from './formOf.ts';

/**
 * The unit in which a number was typed whose label names none: that of the reading which it corrects, or that of the
 * settings, whichever takes it nearer to that reading.
 */
export function unitOfTyped(
  typed: number | null,
  before: number | null,
  unit: string | null,
  present: string,
) {
  const converted = inUnits(before, unit, present);
  if (typed === null || before === null || converted === null) return present;
  return Math.abs(typed - before) < Math.abs(typed - converted) ? unit : present;
}

/** Shows a reading whose label names no unit; the record has that beside it. What is put back keeps its own. */
export const readingRow = (label: string, { settings }: Pick<AppServices, 'settings'>) =>
  row(label, numberBox, (form, box, name) => {
    const present = settings.distanceUnit();
    const unitName = `${name}Units`;
    const stored = { [name]: form.get(name), [unitName]: form.get(unitName) ?? present };
    const [before, unit] = [form.get(name) as number | null, form.get(unitName) as string | null];
    Object.assign(form.record, stored);
    box.value = before;
    const shown = box.value;
    box.onChange(() => {
      const typed = { [name]: box.value, [unitName]: unitOfTyped(box.value, before, unit, present) };
      Object.assign(form.record, box.value === shown ? stored : typed);
      form.refresh();
    });
  });

/** A distance taken over from another record, to the tenth. */
export function takenOver(distance: number | null, from: string | null, to: string): number | null {
  const converted = inUnits(distance, from, to);
  return converted === null ? null : Math.round(converted * 10) / 10;
}

/** What the odometer read at the latest change of status up to that instant, in the unit of the settings. */
export function odometerAt(
  { cache, clock, settings }: Pick<AppServices, 'cache' | 'clock' | 'settings'>,
  instant: number,
) {
  const isNow = Math.abs(instant - clock.now()) < minuteMs;
  const status = cache.dutyStatusAt(isNow ? instant + quarterHour : instant);
  const odometerUnits = settings.distanceUnit();
  const odometer = status && takenOver(status.odometer, status.odometerUnits, odometerUnits);
  return { odometer, odometerUnits };
}
