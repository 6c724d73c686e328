import { inUnits } from '../../hos/distance.ts';
import type { RecordBase } from '../../records/record.ts';
import type { AppServices } from '../AppServices.ts';
import type { Field } from '../fields/Field.ts';
import type { Binding } from './binding.ts';

/** A record with a distance of that name, and its unit. */
type Measured<Name extends string> = RecordBase &
  Record<Name, number | null> &
  Record<`${Name}Units`, string | null>;

/**
 * Shows a reading whose label names no unit. What the driver types is in the unit of the settings; what he leaves alone,
 * or puts back, keeps its own.
 */
export function attachReading<Name extends string, T extends Measured<Name>>(
  { settings }: Pick<AppServices, 'settings'>,
  form: Binding<T>,
  box: Field<number | null>,
  name: Name,
): void {
  const present = settings.distanceUnit();
  const unitName = `${name}Units` as const;
  const stored = { [name]: form.record[name], [unitName]: form.record[unitName] ?? present };
  Object.assign(form.record, stored);
  box.value = form.record[name];
  const shown = box.value;
  box.onChange(() => {
    const typed = { [name]: box.value, [unitName]: present };
    Object.assign(form.record, box.value === shown ? stored : typed);
    form.refresh();
  });
}

/** A distance taken over from another record, to the tenth. */
export function takenOver(distance: number | null, from: string | null, to: string): number | null {
  const converted = inUnits(distance, from, to);
  return converted === null ? null : Math.round(converted * 10) / 10;
}

/** What the odometer read at the latest change of status up to that instant, in the unit of the settings. */
export function odometerAt({ cache, settings }: Pick<AppServices, 'cache' | 'settings'>, instant: number) {
  const status = cache.dutyStatusAt(instant);
  const odometerUnits = settings.distanceUnit();
  const odometer = status && takenOver(status.odometer, status.odometerUnits, odometerUnits);
  return { odometer, odometerUnits };
}
