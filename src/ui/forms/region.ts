import type { RecordBase } from '../../records/record.ts';
import { RegionTables } from '../../records/regions.ts';
import { isBlank } from '../../records/texts.ts';
import { listSelect, stateSelect } from '../fields/ListSelect.ts';
import { maskedBox } from '../fields/MaskedTextBox.ts';
import type { Binding } from './binding.ts';
import { row, type View } from './formOf.ts';
import { presentState } from './hereAndNow.ts';

const codesOf = (states: ReadonlyMap<string, string>) => [...states.keys()].sort(RegionTables.byName);

/** What addresses look like in each country. */
const countries: Readonly<
  Record<string, { states: readonly string[]; postalCode: string; movesOn?: 'never' }>
> = {
  US: { states: codesOf(RegionTables.usStates()), postalCode: '#####' },
  CA: { states: codesOf(RegionTables.canadianProvinces()), postalCode: 'A#A #A#' },
  MX: { states: codesOf(RegionTables.mexicanStates()), postalCode: '#####', movesOn: 'never' },
};

/** The fields that say where an address lies, for `attachRegion`. */
export const regionFields = {
  country: listSelect<string>({ text: String, items: Object.keys(countries) }),
  state: stateSelect,
  postalCode: maskedBox('#####'),
};
export const regionRows = {
  country: row('Country', regionFields.country, null),
  state: row('State', regionFields.state, null),
  postalCode: row('Postal Code', regionFields.postalCode, null),
};

type Located = RecordBase & Record<'city' | 'country' | 'state' | 'postalCode', string | null>;

/**
 * Shows where an address lies. Where nothing is entered yet, that is where the phone is; the state of a city is for the
 * driver to say. Another country has other states and another form of postal code: who sets the country of the form sets
 * the other two after it.
 */
export function attachRegion<T extends Located>(
  app: Parameters<typeof presentState>[0],
  form: Binding<T>,
  view: View<typeof regionRows>,
): void {
  // Whatever else the record holds.
  const region = form as unknown as Binding<Located>;
  const { record } = region;
  const here = presentState(app);
  const follow = () => {
    const country = countries[record.country ?? ''];
    if (!country) return;
    view.state.items = country.states;
    view.postalCode.setMask(country.postalCode);
    view.postalCode.movesOn = country.movesOn ?? 'full';
  };
  const proposeState = () => {
    const isHere = isBlank(record.city) && RegionTables.countryOfState(here) === record.country;
    region.set('state', isHere ? here : null);
  };

  if (record.country === null) {
    region.set('country', RegionTables.countryOfState(record.state ?? here) ?? 'US');
  }
  follow();
  if (record.state === null) proposeState();
  region.attach(view, 'country', 'state', 'postalCode').onChange((name) => {
    if (name !== 'country') return;
    follow();
    proposeState();
    region.set('postalCode', null);
  });
}
