/*
 * Lets the driver enter or pick one address, for a stop of a load or as the destination. The slots
 * in `selected` tell which is wanted and bring the address to begin with. `shown` takes it from
 * there and remembers its state, the boxes change a bound copy, and `store` compares the two
 * before it hands the result on.
 */
import { Address, AddressType } from '../../records/index.ts';
import { addressBox } from '../../ui/fields/AddressTextBox.ts';
import { listSelect } from '../../ui/fields/ListSelect.ts';
import { phoneBox } from '../../ui/fields/MaskedTextBox.ts';
import { textBox } from '../../ui/fields/textBoxes.ts';
import { type Binding, bind } from '../../ui/forms/binding.ts';
import { FormPage } from '../../ui/forms/FormPage.ts';
import { formOf, heading, orAbsent, row, validation } from '../../ui/forms/formOf.ts';
import { attachPosition, forgetTown } from '../../ui/forms/placeBoxes.ts';
import { attachRegion, regionRows } from '../../ui/forms/region.ts';
import { setDestination } from '../../ui/records/destination.ts';
import { toastError } from '../../ui/shell/toasts.ts';

/** What an address is entered for. The stops of a load go back to its form; the destination is stored here. */
const purposes = ['PickupAddress', 'DeliveryAddress', 'DestinationAddress'] as const;
/** What kind of place a stop is; for a destination, the driver says so. */
const typeOfStop = {
  PickupAddress: 'Shipper',
  DeliveryAddress: 'Consignee',
  DestinationAddress: null,
} as const;

export class AddressFormPage extends FormPage {
  override readonly header = { title: 'New Address' };
  protected readonly view = formOf(this.owner, 'addressFormContent', {
    title: heading('Address'),
    name: row('Name', addressBox(this.app.maps, 'establishment')),
    addressType: row('Type', listSelect<AddressType>({ items: AddressType.names }), 'type'),
    address1: row('Address', addressBox(this.app.maps, 'geocode'), 'lineOne'),
    city: row('City', textBox, orAbsent),
    ...regionRows,
    phone: row('Phone', phoneBox, 'phoneNumber'),
    ...validation,
  });
  /**
   * The first filled slot in the order of `purposes` decides; with none filled it is a
   * destination. This has to be settled before `shown` empties the slot.
   */
  readonly #purpose = purposes.find((purpose) => this.app.selected.get(purpose)) ?? 'DestinationAddress';
  /**
   * A copy, so that leaving the form without storing does not change the selected address.
   */
  readonly #form: Binding<Address> = bind(this.app.selected.get(this.#purpose)?.copy() ?? new Address());
  /** The address as the driver found it. */
  #given = new Address();

  override shown(): void {
    super.shown();
    // The load's form takes what it finds there for the answer.
    this.app.selected.put(this.#purpose, null);
    const form = this.#form;
    const { address1, addressType, name } = this.view;
    const type = typeOfStop[this.#purpose];
    // The kind of stop overrides what the record says. A destination keeps the type it has, or
    // starts as 'Other'.
    form.record.type = type ?? form.record.type ?? 'Other';
    addressType.hidden = type !== null;
    this.view.show(form);
    attachRegion(this.app, form, this.view);
    // Copied only now, so that whatever the steps above set in the record does not count as a
    // change by the driver.
    this.#given = form.record.copy();

    for (const box of [name, address1]) {
      attachPosition(form, box);
      forgetTown(form, box);
      // A place picked by name brings its name along; one picked by address leaves the name that
      // is already entered.
      box.onSelect((place) => place && this.#enterPlace(place, box === name ? place.name : form.record.name));
    }
  }

  /**
   * Overwrites the old values even with null, so a place without a phone number clears the
   * previous one. Only the country stays if the place has none. The coordinates are not set here.
   */
  #enterPlace(place: Address, name: string | null): void {
    const { city, country, lineOne, phoneNumber, postalCode, state } = place;
    if (country !== null) this.#form.set('country', country);
    Object.assign(this.#form.record, { name, lineOne, city, state, postalCode, phoneNumber });
    this.#form.refresh();
  }

  /**
   * The address line is not among the checked fields.
   */
  protected check(): boolean {
    const { city, name, postalCode, state } = this.view;
    return this.checkFields(this.#form.record, [name, city, state, postalCode]);
  }

  protected store(): void {
    const { clock, selected } = this.app;
    const { record } = this.#form;
    const isSamePlace = (['lineOne', 'city', 'state'] as const).every(
      (part) => record[part] === this.#given[part],
    );
    // What else was noted of a place belongs to that place. One that was picked has brought its own position.
    if (!isSamePlace) {
      Object.assign(record, { lineTwo: null, notes: null });
      // An unchanged latitude means the position still belongs to the old address. If 45.43 was
      // given and only the city is retyped, both coordinates go; if a picked place has brought
      // 45.50, they stay.
      if (record.latitude === this.#given.latitude)
        Object.assign(record, { latitude: null, longitude: null });
    }
    record.time = clock.now();
    // A stop goes back into the slot that `shown` emptied, where the load's form picks it up.
    if (this.#purpose === 'DestinationAddress') setDestination(this.app, record);
    else selected.put(this.#purpose, record);
  }

  protected override reportFailure(error: unknown): void {
    console.error('Failed to save item.', error);
    toastError('Failed to save destination.');
  }
}
