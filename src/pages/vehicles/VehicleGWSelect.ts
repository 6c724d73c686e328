import type { Widget } from '../../ui/binder.ts';
import { ListSelect } from '../../ui/fields/ListSelect.ts';

const lightest = 55_000;
const heaviest = 76_000;
const step = 1000;

/** The key of the class that a weight in pounds belongs to: its upper bound. */
const classOf = (pounds: number) => Math.min(Math.max(Math.ceil(pounds / step) * step, lightest), heaviest);

const poundsText = (pounds: number) => pounds.toLocaleString('en-US');

function classText(pounds: number): string {
  const limit = classOf(pounds);
  if (limit === lightest) return `Less than ${poundsText(limit)} lbs`;
  if (limit === heaviest) return `Greater than ${poundsText(limit - step)} lbs`;
  return `${poundsText(limit - step + 1)} to ${poundsText(limit)} lbs`;
}

/** The class of a vehicle that nobody has weighed. */
export const unweighedClass = heaviest;

/** Offers the classes in which gross weight is taxed. A weight within one reads as its class and stays as it is. */
export const vehicleGWSelect: Widget<ListSelect<number>> = (row, owner) =>
  Object.assign(new ListSelect<number>(row, owner, { text: classText, key: classOf }), {
    items: Array.from({ length: (heaviest - lightest) / step + 1 }, (_, index) => lightest + index * step),
  });
