import { CargoManifest, Customer, placeText } from '../../records/index.ts';
import { dayMs, truncateToMinute } from '../../time/zones.ts';
import { onTap, plain, Template } from '../../ui/binder.ts';
import { checkBox } from '../../ui/fields/CheckBox.ts';
import { dateTimeBox } from '../../ui/fields/datePickers.ts';
import { listSelect } from '../../ui/fields/ListSelect.ts';
import { numberBox, optionalTextBox, textBox } from '../../ui/fields/textBoxes.ts';
import { uuidsOf } from '../../ui/forms/choices.ts';
import { formMessages } from '../../ui/forms/FormPage.ts';
import { RecordPage } from '../../ui/forms/RecordPage.ts';
import { attachTime } from '../../ui/forms/times.ts';
import { attachReading } from '../../ui/forms/units.ts';
import html from './CargoFormPage.html?raw';

const template = new Template('CargoFormPage', html);

/** A load: the selected one, or a new one for the carrier of the selected assignment. */
export class CargoFormPage extends RecordPage<CargoManifest> {
  override readonly header = { title: 'Loads' };
  protected readonly view = template.bind(this.owner, {
    scheduledPickupTime: dateTimeBox,
    scheduledDeliveryTime: dateTimeBox,
    billNumber: optionalTextBox,
    product: optionalTextBox,
    shipper: optionalTextBox,
    customerUuid: listSelect<string>({
      text: (uuid) => this.app.cache.findByUuid(Customer, uuid)?.name ?? '',
      items: uuidsOf(this.app.cache.list(Customer)),
    }),
    pickupAddressItem: onTap(() => this.#editStop('PickupAddress')),
    pickupAddressText: plain,
    deliveryAddressItem: onTap(() => this.#editStop('DeliveryAddress')),
    deliveryAddressText: plain,
    routedDistance: numberBox,
    consignee: textBox,
    grossWeight: numberBox,
    netProductWeight: numberBox,
    palletCount: numberBox,
    comments: textBox,
    hazmat: checkBox,
    ...formMessages,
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

  protected override fill(load: CargoManifest): void {
    const { app, form, view } = this;
    this.#attachSchedule('scheduledPickupTime');
    this.#attachSchedule('scheduledDeliveryTime');
    form
      .attach(view, 'billNumber', 'product', 'shipper', 'customerUuid', 'consignee')
      .attach(view, 'grossWeight', 'netProductWeight', 'palletCount', 'comments', 'hazmat');
    attachReading(app, form, view.routedDistance, 'routedDistance');
    view.customerUuid.hidden = view.customerUuid.items.length === 0;
    view.pickupAddressText.textContent = placeText(load.pickupAddress);
    view.deliveryAddressText.textContent = placeText(load.deliveryAddress);
    this.enterOrder = [
      view.billNumber,
      view.product,
      view.shipper,
      view.routedDistance,
      view.consignee,
      view.grossWeight,
      view.netProductWeight,
      view.palletCount,
      view.comments,
    ];
  }

  /** A customer's 8:00 is 8:00 where the customer is, and a load that came without a schedule needs none. */
  #attachSchedule(name: 'scheduledPickupTime' | 'scheduledDeliveryTime'): void {
    const { record } = this.form;
    const box = this.view[name];
    const zone = record[`${name}zone`] ?? this.app.dates.getTerminalTimeZone();
    attachTime(this.app, this.form, box, name, zone);
    box.max = null;
    box.required = record.id === null;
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

  /** From the list, nothing leads back to the form. */
  protected override async leave(): Promise<void> {
    const { history } = this.app;
    await history.goTo('CargoManifestsPage');
    history.clear();
  }
}
