import { type Address, CargoManifest, placeText } from '../../records/index.ts';
import { dayMs, truncateToMinute } from '../../time/zones.ts';
import { checkBox } from '../../ui/fields/CheckBox.ts';
import { dateTimeBox } from '../../ui/fields/datePickers.ts';
import { labelAndValue } from '../../ui/fields/labelAndValue.ts';
import { numberBox, textBox } from '../../ui/fields/textBoxes.ts';
import { customerSelect } from '../../ui/forms/choices.ts';
import { formOf, heading, orAbsent, row } from '../../ui/forms/formOf.ts';
import { RecordPage } from '../../ui/forms/RecordPage.ts';
import { attachTime } from '../../ui/forms/times.ts';
import { readingRow } from '../../ui/forms/units.ts';

/** A stop of the load, which has a form of its own. */
const stopRow = (label: string, stop: 'pickupAddress' | 'deliveryAddress', edit: () => void) =>
  row(
    label,
    (item) => {
      const { value } = labelAndValue(item);
      value.dataset.field = `${stop}Text`;
      Object.assign(item, { button: true, detail: true });
      item.addEventListener('click', edit);
      return value;
    },
    (form, value) => {
      value.textContent = placeText(form.get(stop) as Address);
    },
  );

/** A load: the selected one, or a new one for the carrier of the selected assignment. */
export class CargoFormPage extends RecordPage<CargoManifest> {
  override readonly header = { title: 'Loads' };
  protected readonly view = formOf(this.owner, 'cargoManifestFormContent', {
    title: heading('Cargo Manifest'),
    scheduledPickupTime: this.#scheduleRow('Pickup'),
    scheduledDeliveryTime: this.#scheduleRow('Delivery'),
    billNumber: row('Bill Number', textBox, orAbsent),
    product: row('Product', textBox, orAbsent),
    shipper: row('Shipper', textBox, orAbsent),
    optional: heading('Optional'),
    customerUuid: row('Customer', customerSelect(this.app.cache)),
    pickupAddressItem: stopRow('Pickup Address', 'pickupAddress', () => this.#editStop('PickupAddress')),
    deliveryAddressItem: stopRow('Delivery Address', 'deliveryAddress', () =>
      this.#editStop('DeliveryAddress'),
    ),
    routedDistance: readingRow('Routed Dist', this.app),
    consignee: row('Consignee(s)', textBox),
    grossWeight: row('Gross Wt', numberBox),
    netProductWeight: row('Net Weight', numberBox),
    palletCount: row('Pallet Cnt', numberBox),
    comments: row('Comments', textBox),
    hazmat: row('Hazmat', checkBox),
  });
  protected override readonly checked = [this.view.billNumber, this.view.shipper, this.view.product];

  override shown(): void {
    super.shown();
    // An address of the page that was kept from an earlier run of the app leads here without a load or a carrier.
    const { carrierUuid, id } = this.form.record;
    if (id === null && carrierUuid === null) this.app.history.back();
  }

  /** Back from the address form there is the load as it was left, and the stop if that was changed. */
  protected open(): CargoManifest {
    const { selected } = this.app;
    const load = selected.get('CargoManifest')?.copy() ?? this.#newLoad();
    const pickup = selected.get('PickupAddress');
    const delivery = selected.get('DeliveryAddress');
    if (pickup) load.pickupAddress = pickup;
    if (delivery) load.deliveryAddress = delivery;
    selected.put('PickupAddress', null);
    selected.put('DeliveryAddress', null);
    return load;
  }

  #newLoad(): CargoManifest {
    const { account, clock, dates, selected } = this.app;
    const now = truncateToMinute(clock.now());
    const zone = dates.getTerminalTimeZone();
    return new CargoManifest({
      status: 'Assigned',
      accountId: account.getLocalUser()?.accountId ?? null,
      carrierUuid: selected.get('DriverTerminal')?.carrierUuid ?? null,
      scheduledPickupTime: now,
      scheduledPickupTimezone: zone,
      scheduledDeliveryTime: now + dayMs,
      scheduledDeliveryTimezone: zone,
    });
  }

  protected override fill(): void {
    const { customerUuid } = this.view;
    customerUuid.hidden = customerUuid.items.length === 0;
  }

  /** A customer's 8:00 is 8:00 where the customer is, and a load that came without a schedule needs none. */
  #scheduleRow(label: string) {
    const { app } = this;
    return row(label, dateTimeBox, (form, box, name) => {
      attachTime(app, form, box, name, form.get(`${name}zone`) as string | null);
      box.max = null;
      box.required = this.form.record.id === null;
    });
  }

  #editStop(stop: 'PickupAddress' | 'DeliveryAddress'): void {
    const { history, selected } = this.app;
    const { record } = this.form;
    // What isn't a number could not be taken along.
    this.view.validationPanel.clear();
    if (!this.checkFields(record, [])) return;
    selected.put('CargoManifest', record);
    selected.put(stop, stop === 'PickupAddress' ? record.pickupAddress : record.deliveryAddress);
    history.goTo('AddressFormPage');
  }

  protected override check(): boolean {
    const { scheduledDeliveryTime, scheduledPickupTime, validationPanel: panel } = this.view;
    const { record } = this.form;
    this.checkFields(record, this.checked);
    const { scheduledDeliveryTime: delivery, scheduledPickupTime: pickup } = record;
    if (pickup !== null && delivery !== null && pickup >= delivery) {
      panel.addMessage('Delivery time must be after pickup', scheduledPickupTime, scheduledDeliveryTime);
    }
    return panel.isEmpty;
  }

  protected override store(): void | Promise<void> {
    const { account, clock } = this.app;
    const { record } = this.form;
    record.status ??= 'Assigned';
    record.driverUuid = account.driverUuid();
    record.uuid ??= `${record.carrierUuid}-${record.driverUuid}-${clock.now()}`;
    return super.store();
  }

  /** To where the load was wanted, or to the list, from which nothing leads back to the form. */
  protected override async leave(): Promise<void> {
    const { history } = this.app;
    if (history.backToWaiting()) return;
    await history.goTo('CargoManifestsPage');
    history.clear();
  }
}
