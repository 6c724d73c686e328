import { inUnits } from '../../hos/odometers.ts';
import type { AppServices } from '../AppServices.ts';
import { type NumberBox, numberBox } from '../fields/textBoxes.ts';
import type { AnyForm } from './binding.ts';
import { row } from './formOf.ts';

/**
 * The unit of a number that was typed over a reading whose label names none: that reading's own or the one of the settings,
 * whichever takes it nearer.
 */
export function unitOfTyped(
  typed: number | null,
  before: number | null,
  unit: string | null,
  present: string,
): string {
  const converted = inUnits(typed, present, unit);
  if (typed === null || converted === null || before === null || unit === null) return present;
  return Math.abs(typed - before) < Math.abs(converted - before) ? unit : present;
}

/** Shows a reading whose label names no unit; the record has that beside it. What is put back keeps its own. */
export const readingRow = (label: string, { settings }: Pick<AppServices, 'settings'>) => ({
  ...row(label, numberBox),
  attach(form: AnyForm, box: NumberBox, name: string) {
    const present = settings.distanceUnit();
    const before = form.get(name) as number | null;
    const unit = (form.get(`${name}Units`) as string | null) ?? present;
    const take = (reading: number | null, readIn: string) =>
      Object.assign(form.record, { [name]: reading, [`${name}Units`]: readIn });
    take(before, unit);
    // The box also follows what the page sets. What the driver types is taken over below.
    const shownReading = {
      get value() {
        return form.get(name);
      },
      set value(reading) {
        if (reading !== box.value) box.value = reading as number | null;
      },
      onChange() {},
    };
    form.attach({ [name]: shownReading });
    const shown = box.value;
    box.onChange(() => {
      const typed = box.value;
      if (typed === shown) take(before, unit);
      else take(typed, unitOfTyped(typed, before, unit, present));
      form.refresh();
    });
  },
});

/** A distance taken over from another record, to the tenth. */
export function takenOver(distance: number | null, from: string | null, to: string): number | null {
  const converted = inUnits(distance, from, to);
  return converted === null ? null : Math.round(converted * 10) / 10;
}
