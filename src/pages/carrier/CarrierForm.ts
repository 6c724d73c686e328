/*
 * Holds the form that the pages for entering a carrier share. A subclass supplies the carrier to
 * begin with through `open` and may refuse the result through `accept`. On the way out `check`
 * prepares a finished copy, `store` puts that copy into `selectedCarrier`, and `leave` goes on to
 * the terminal form.
 */
import { assetUuid, Carrier } from '../../records/index.ts';
import { addressBox } from '../../ui/fields/AddressTextBox.ts';
import { checkBox } from '../../ui/fields/CheckBox.ts';
import { phoneBox } from '../../ui/fields/MaskedTextBox.ts';
import { boxWith, textBox } from '../../ui/fields/textBoxes.ts';
import { type Binding, bind } from '../../ui/forms/binding.ts';
import { FormPage } from '../../ui/forms/FormPage.ts';
import { action, formOf, heading, orAbsent, row, validation } from '../../ui/forms/formOf.ts';
import { forgetTown } from '../../ui/forms/placeBoxes.ts';
import { attachRegion, regionRows } from '../../ui/forms/region.ts';
import { carrierAddressOf, enterKnown } from './known.ts';

/** Enters a carrier. The terminal form, which is next, stores it together with the terminal. */
export abstract class CarrierForm extends FormPage {
  protected readonly view = formOf(this.owner, 'carrierFormContent', {
    assetId: row('DOT #', boxWith({ inputmode: 'numeric', autocomplete: 'off' }, textBox), orAbsent),
    searchButton: action('Search'),
    name: row('Name', addressBox(this.app.maps, 'establishment')),
    address1: row('Address', addressBox(this.app.maps, 'geocode')),
    city: row('City', textBox, orAbsent),
    ...regionRows,
    phone: row('Phone', phoneBox),
    useForTerminal: row('Use carrier address for terminal.', checkBox, null),
    optional: heading('Optional'),
    logsEmail: row('Logs Email', boxWith({ type: 'email' }, textBox), orAbsent),
    logsFaxNumber: row('Logs Fax', phoneBox),
    ...validation,
  });
  /**
   * Set in `shown`, not in the constructor, so `fillIn` must not be called before the page is
   * shown.
   */
  #form!: Binding<Carrier>;
  /**
   * The copy that `check` completed last. `store` hands on this one, not the record of the form.
   */
  #checked = new Carrier();

  /** A copy of the carrier with which the form begins. */
  protected abstract open(): Carrier;

  /** Whether the carrier can go on to the terminal form as it is. */
  protected accept(_carrier: Carrier): boolean | Promise<boolean> {
    // Accepts everything unless a subclass has a reason to refuse.
    return true;
  }

  override shown(): void {
    super.shown();
    const { address1, name } = this.view;
    this.#form = bind(this.open());
    this.view.show(this.#form);
    attachRegion(this.app, this.#form, this.view);
    for (const box of [name, address1]) forgetTown(this.#form, box);
    // Picking by name also replaces name and phone; picking by address, below, leaves both as they
    // are.
    name.onSelect((place) => {
      if (place) this.fillIn({ ...carrierAddressOf(place), name: place.name, phone: place.phoneNumber });
    });
    address1.onSelect((place) => place && this.fillIn(carrierAddressOf(place)));
  }

  /**
   * Open to subclasses, so that what a search finds enters the form the same way as a picked
   * place.
   */
  protected fillIn(known: Partial<Carrier>): void {
    enterKnown(this.#form, known);
  }

  /**
   * The account has to be set before the uuid, which is derived from account and DOT number. A
   * carrier that already has a uuid keeps it. `accept` runs only once the fields have passed.
   */
  protected async check(): Promise<boolean> {
    const carrier = this.#form.record.copy();
    carrier.accountId = this.app.account.getLocalUser()?.accountId ?? null;
    // Not in the form itself: another DOT number makes another uuid.
    carrier.uuid ??= assetUuid(carrier);
    // `accept` gets this same object, so whatever it changes in the carrier reaches `store` as
    // well.
    this.#checked = carrier;
    const { address1, assetId, city, name, postalCode, state } = this.view;
    return (
      this.checkFields(carrier, [assetId, name, address1, city, state, postalCode]) && this.accept(carrier)
    );
  }

  protected store(): void {
    const { selectedCarrier } = this.app;
    selectedCarrier.carrier = this.#checked;
    // The choice travels beside the carrier, since it concerns the terminal that is entered next.
    selectedCarrier.useCarrierAddress = this.view.useForTerminal.value;
  }

  protected override leave(): void {
    this.app.history.goTo('TerminalFormPage');
  }
}
