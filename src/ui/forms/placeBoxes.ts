import type { AppServices } from '../AppServices.ts';
import { type AddressTextBox, addressBox } from '../fields/AddressTextBox.ts';
import type { AnyForm } from './binding.ts';
import { type Attach, byName } from './formOf.ts';

/** A text box that suggests businesses, those near the phone first. */
export const businessBox = ({ location, maps }: Pick<AppServices, 'location' | 'maps'>) =>
  addressBox(maps, 'establishment', () => location.lastLocation);

/** Gives the record the position of each place that the driver picks. One without a position changes nothing. */
export function attachPosition(form: Pick<AnyForm, 'record'>, box: AddressTextBox): void {
  box.onSelect((address) => {
    if (address === null || address.latitude === null || address.longitude === null) return;
    const { latitude, longitude } = address;
    Object.assign(form.record, { latitude, longitude });
  });
}

/** Of a place that the driver picks, only the text is known at first: it must not keep the town of the one before. */
export function forgetTown(form: Pick<AnyForm, 'record' | 'refresh'>, box: AddressTextBox): void {
  box.onSelect((address) => {
    if (address !== null) return;
    Object.assign(form.record, { city: null, state: null, postalCode: null });
    form.refresh();
  });
}

/** For a row whose place also gives the record its position. */
export const placed =
  (attach: Attach<AddressTextBox> = byName): Attach<AddressTextBox> =>
  (form, box, name) => {
    attach(form, box, name);
    attachPosition(form, box);
  };
