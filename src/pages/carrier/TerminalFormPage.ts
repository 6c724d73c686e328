import { assetUuid, Carrier, DriverTerminal, isBlank, Terminal } from '../../records/index.ts';
import { terminalZones } from '../../time/terminalZones.ts';
import { dateInZone } from '../../time/zones.ts';
import { addressBox } from '../../ui/fields/AddressTextBox.ts';
import { dateBox } from '../../ui/fields/datePickers.ts';
import { listSelect } from '../../ui/fields/ListSelect.ts';
import { phoneBox } from '../../ui/fields/MaskedTextBox.ts';
import { textBox } from '../../ui/fields/textBoxes.ts';
import { type Binding, bind } from '../../ui/forms/binding.ts';
import { FormPage } from '../../ui/forms/FormPage.ts';
import { formOf, orAbsent, row } from '../../ui/forms/formOf.ts';
import { forgetTown } from '../../ui/forms/placeBoxes.ts';
import { attachRegion, regionFields } from '../../ui/forms/region.ts';
import { carrierAddressOf, enterKnown, replaceStored } from './known.ts';

/** The driver's home terminal with the selected carrier. Stores both, and that the driver works there. */
export class TerminalFormPage extends FormPage {
  override readonly header = this.app.history.initialSetup
    ? { title: 'Terminal Setup', back: 'Back', done: 'Next' }
    : { title: 'New Terminal' };
  protected readonly view = formOf(this.owner, 'terminalFormContent', {
    address1: row('Address:', addressBox(this.app.maps, 'geocode')),
    city: row('City:', textBox, orAbsent),
    country: row('Country', regionFields.country, null),
    state: row('State', regionFields.state, null),
    timeZone: row(
      'Timezone',
      listSelect<string>({ text: (zone) => zone.replaceAll('_', ' '), items: terminalZones }),
    ),
    postalCode: row('Postal code', regionFields.postalCode, null),
    phone: row('Phone:', phoneBox),
    driverCarrierId: row('Driver id', textBox, null),
    dateCreated: row('Date hired', dateBox, null),
  });
  #form!: Binding<Terminal>;

  override shown(): void {
    super.shown();
    const { address1, dateCreated, driverCarrierId } = this.view;
    const link = this.#presentLink();
    const terminal = this.#open(link);
    this.#form = bind(terminal);
    this.view.show(this.#form);
    if (link?.dateCreated) dateCreated.value = dateInZone(link.dateCreated, terminal.timeZone);
    driverCarrierId.text = link?.driverCarrierId ?? '';
    attachRegion(this.app, this.#form, this.view);
    forgetTown(this.#form, address1);
    address1.onSelect((place) => place && enterKnown(this.#form, carrierAddressOf(place)));
  }

  /** The driver works for the carrier already: since when doesn't change with the terminal. */
  #presentLink(): DriverTerminal | null {
    const { cache, selectedCarrier } = this.app;
    const link = cache.driverTerminalOfCarrier(selectedCarrier.carrier?.uuid ?? null);
    return link?.dateTerminated === null ? link : null;
  }

  /** In the set-up, a driver who comes back finds what he has entered. */
  #open(link: DriverTerminal | null): Terminal {
    const { cache, dates, history, selectedCarrier } = this.app;
    const terminal = new Terminal();
    const entered = history.initialSetup && link ? cache.findByUuid(Terminal, link.terminalUuid) : null;
    const known = entered ?? (selectedCarrier.useCarrierAddress ? selectedCarrier.carrier : null);
    if (known) {
      const { address1, city, country, phone, postalCode, state, timeZone } = known;
      Object.assign(terminal, { address1, city, country, phone, postalCode, state, timeZone });
    }
    if (isBlank(terminal.timeZone)) terminal.timeZone = dates.getDeviceTimeZone();
    return terminal;
  }

  protected check(): boolean {
    const { address1, city, dateCreated, postalCode, state, timeZone, validationPanel } = this.view;
    this.checkFields(this.#form.record, [address1, city, state, postalCode]);
    if (dateCreated.value === null) validationPanel.addMessage('Date hired is required.', dateCreated);
    if (timeZone.value === null) validationPanel.addMessage('Timezone is required.', timeZone);
    if (!this.app.selectedCarrier.carrier) validationPanel.addMessage('Carrier uuid is null.');
    return validationPanel.isEmpty;
  }

  /** What is stored already is updated, whether a part of this could not be stored or the driver came back. */
  protected store(): void {
    const { account, cache, history, selectedCarrier } = this.app;
    const { dateCreated, driverCarrierId, timeZone } = this.view;
    const carrier = selectedCarrier.carrier?.copy() ?? new Carrier();
    const sameCarrier = cache.findByUuid(Carrier, carrier.uuid);
    if (carrier.id === null && sameCarrier) replaceStored(carrier, sameCarrier);
    cache.save(carrier);
    selectedCarrier.carrier = carrier;

    const terminal = this.#form.record.copy();
    const accountId = account.getLocalUser()?.accountId ?? null;
    const assetId = `${terminal.address1}-${terminal.city}-${carrier.uuid}`;
    const uuid = assetUuid({ accountId, assetId });
    Object.assign(terminal, { accountId, assetId, uuid, carrierUuid: carrier.uuid });
    const sameTerminal = cache.findByUuid(Terminal, uuid) ?? cache.terminalByAssetId(assetId);
    if (sameTerminal) replaceStored(terminal, sameTerminal);
    cache.save(terminal);

    const running = cache
      .list(DriverTerminal)
      .find(
        ({ carrierUuid, dateTerminated }) =>
          dateTerminated === null && (history.initialSetup || carrierUuid === carrier.uuid),
      );
    const link = running?.copy() ?? new DriverTerminal();
    cache.save(
      Object.assign(link, {
        accountId,
        driverUuid: account.driverUuid(),
        carrierUuid: carrier.uuid,
        terminalUuid: terminal.uuid,
        driverCarrierId: driverCarrierId.entered,
        dateCreated: dateCreated.getDate(timeZone.value),
      }),
    );
  }

  protected override reportFailure(error: unknown): void {
    console.error('Failed to save terminal record.', error);
    this.view.savingMessage.showError('Error: data not saved.');
  }

  protected override leave(): void {
    const { history } = this.app;
    if (history.initialSetup) history.goTo('VehicleTypePage');
    // Past the carrier's form, to where it was opened.
    else history.back(2);
  }
}
