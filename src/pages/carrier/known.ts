import { type Address, type Carrier, RegionTables, type Terminal } from '../../records/index.ts';
import type { Binding } from '../../ui/forms/binding.ts';

/** Fills a form with what is known. Another country empties state and postal code, so it comes first. */
export function enterKnown(form: Binding<Carrier> | Binding<Terminal>, known: Partial<Carrier>): void {
  const country = known.country ?? RegionTables.countryOfState(known.state ?? null) ?? 'US';
  (form as Binding<Carrier>).set('country', country);
  Object.assign(form.record, known, { country });
  form.refresh();
}

/** An address as carriers and terminals have it. */
export const carrierAddressOf = ({ city, country, lineOne, postalCode, state }: Address) => ({
  address1: lineOne,
  city,
  country,
  postalCode,
  state,
});

/** Lets a record take the place of one that is stored already. */
export const replaceStored = (record: Carrier | Terminal, { id, uuid, version }: Carrier | Terminal) =>
  Object.assign(record, { id, uuid, version });
