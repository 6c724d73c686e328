import { assetUuid, Carrier } from '../../records/index.ts';
import { Template, tag } from '../../ui/binder.ts';
import { addressBox } from '../../ui/fields/AddressTextBox.ts';
import { checkBox } from '../../ui/fields/CheckBox.ts';
import { phoneBox } from '../../ui/fields/MaskedTextBox.ts';
import { optionalTextBox } from '../../ui/fields/textBoxes.ts';
import { validationPanel } from '../../ui/fields/ValidationPanel.ts';
import { type Binding, bind } from '../../ui/forms/binding.ts';
import { FormPage } from '../../ui/forms/FormPage.ts';
import { attachRegion, regionFields } from '../../ui/forms/region.ts';
import html from './CarrierForm.html?raw';
import { addressOf, enterKnown } from './known.ts';

const template = new Template('CarrierForm', html);

/** Enters a carrier. The terminal form, which is next, stores it together with the terminal. */
export abstract class CarrierForm extends FormPage {
  protected readonly view = template.bind(this.owner, {
    assetId: optionalTextBox,
    searchButton: tag('ion-button'),
    name: addressBox(this.app.maps, 'establishment'),
    address1: addressBox(this.app.maps, 'geocode'),
    city: optionalTextBox,
    ...regionFields,
    phone: phoneBox,
    useForTerminal: checkBox,
    logsEmail: optionalTextBox,
    logsFaxNumber: phoneBox,
    validationPanel,
  });
  #form!: Binding<Carrier>;
  #checked = new Carrier();

  /** A copy of the carrier with which the form begins. */
  protected abstract open(): Carrier;

  /** Whether the carrier can go on to the terminal form as it is. */
  protected accept(_carrier: Carrier): boolean | Promise<boolean> {
    return true;
  }

  override shown(): void {
    super.shown();
    const { address1, assetId, city, name, phone, postalCode } = this.view;
    this.#form = bind(this.open()).attach(
      this.view,
      'assetId',
      'name',
      'address1',
      'city',
      'phone',
      'logsEmail',
      'logsFaxNumber',
    );
    attachRegion(this.app, this.#form, this.view);
    this.enterOrder = [assetId, name, address1, city, postalCode, phone];
    name.onSelect((place) => {
      if (place) this.fillIn({ ...addressOf(place), name: place.name, phone: place.phoneNumber });
    });
    address1.onSelect((place) => place && this.fillIn(addressOf(place)));
  }

  protected fillIn(known: Partial<Carrier>): void {
    enterKnown(this.#form, known);
  }

  protected async check(): Promise<boolean> {
    const carrier = this.#form.record.copy();
    carrier.accountId = this.app.account.getLocalUser()?.accountId ?? null;
    // Not in the form itself: another DOT number makes another uuid.
    carrier.uuid ??= assetUuid(carrier);
    this.#checked = carrier;
    const { address1, assetId, city, name, postalCode, state } = this.view;
    return (
      this.checkFields(carrier, [assetId, name, address1, city, state, postalCode]) && this.accept(carrier)
    );
  }

  protected store(): void {
    const { selectedCarrier } = this.app;
    selectedCarrier.carrier = this.#checked;
    selectedCarrier.useCarrierAddress = this.view.useForTerminal.value;
  }

  protected override leave(): void {
    this.app.history.goTo('TerminalFormPage');
  }
}
