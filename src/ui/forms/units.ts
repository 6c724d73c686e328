import { inUnits } from '../../hos/distance.ts';
import { minuteMs, quarterHour } from '../../time/zones.ts';
import type { AppServices } from '../AppServices.ts';
import { numberBox } from '../fields/textBoxes.ts';
import { row } from './formOf.ts';

/**
 * Shows a reading whose label names no unit; the record has that beside it. What the driver types is in the unit of the
 * settings; what he leaves alone, or puts back, keeps its own.
 */
export const readingRow = (label: string, { settings }: Pick<AppServices, 'settings'>) =>
  row(label, numberBox, (form, box, name) => {
    const present = settings.distanceUnit();
    const unitName = `${name}Units`;
    const stored = { [name]: form.get(name), [unitName]: form.get(unitName) ?? present };
    Object.assign(form.record, stored);
    box.value = form.get(name) as number | null;
    const shown = box.value;
    box.onChange(() => {
      const typed = { [name]: box.value, [unitName]: present };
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
