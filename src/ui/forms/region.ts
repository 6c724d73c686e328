import type { RecordBase } from '../../records/record.ts';
import { RegionTables } from '../../records/regions.ts';
import type { Fields } from '../binder.ts';
import { listSelect, stateSelect } from '../fields/ListSelect.ts';
import { maskedBox } from '../fields/MaskedTextBox.ts';
import type { Binding } from './binding.ts';

const codesOf = (states: ReadonlyMap<string, string>) => [...states.keys()].sort();

/** What addresses look like in each country. */
const countries: Readonly<
  Record<string, { states: readonly string[]; postalCode: string; movesOn?: 'never' }>
> = {
  US: { states: codesOf(RegionTables.usStates()), postalCode: '#####' },
  CA: { states: codesOf(RegionTables.canadianProvinces()), postalCode: 'A#A #A#' },
  MX: { states: codesOf(RegionTables.mexicanStates()), postalCode: '#####', movesOn: 'never' },
};

/** The fields that say where an address lies. */
export const regionFields = {
  country: listSelect<string>({ text: String, items: Object.keys(countries) }),
  state: stateSelect,
  postalCode: maskedBox('#####'),
};

type Located = RecordBase & { country: string | null; state: string | null; postalCode: string | null };

/**
 * Shows where an address lies. Another country has other states, the first of which is chosen, and another form of
 * postal code: who sets the country of the form sets the other two after it.
 */
export function attachRegion<T extends Located>(form: Binding<T>, view: Fields<typeof regionFields>): void {
  // Whatever else the record holds.
  const region = form as unknown as Binding<Located>;
  const { record } = region;
  const follow = () => {
    const country = countries[record.country ?? ''];
    if (!country) return;
    view.state.items = country.states;
    view.postalCode.setMask(country.postalCode);
    view.postalCode.movesOn = country.movesOn ?? 'full';
  };
  const firstState = () => view.state.items[0] ?? null;

  if (record.country === null) region.set('country', RegionTables.countryOfState(record.state) ?? 'US');
  follow();
  if (record.state === null) region.set('state', firstState());
  region.attach(view, 'country', 'state', 'postalCode').onChange((name) => {
    if (name !== 'country') return;
    follow();
    region.set('state', firstState());
    region.set('postalCode', null);
  });
}
