import { type DriverVehicle, Vehicle } from '../../records/index.ts';
import { plain, Template } from '../../ui/binder.ts';
import { dateTimeBox } from '../../ui/fields/datePickers.ts';
import { textBox } from '../../ui/fields/textBoxes.ts';
import { formMessages } from '../../ui/forms/FormPage.ts';
import { RecordPage } from '../../ui/forms/RecordPage.ts';
import { attachTime } from '../../ui/forms/times.ts';
import { newPickup } from './newPickup.ts';
import html from './VehiclePickupFormPage.html?raw';

const template = new Template('VehiclePickupFormPage', html);

/** When the driver took a vehicle: the selected link's, or that of a new link to the selected vehicle. */
export class VehiclePickupFormPage extends RecordPage<DriverVehicle> {
  override readonly header = { title: 'Vehicle Pickup' };
  protected readonly view = template.bind(this.owner, {
    headerTitle: plain,
    time: dateTimeBox,
    pickupComments: textBox,
    ...formMessages,
  });
  readonly #isNew = this.app.selected.get('DriverVehicle') === null;

  protected open(): DriverVehicle {
    const { selected } = this.app;
    return (
      selected.get('DriverVehicle')?.copy() ?? newPickup(this.app, selected.get('Vehicle') ?? new Vehicle())
    );
  }

  protected override fill({ vehicleId, vehicleUuid }: DriverVehicle): void {
    const { headerTitle, pickupComments, time } = this.view;
    const vehicle = this.app.cache.findByUuid(Vehicle, vehicleUuid);
    if (this.#isNew) headerTitle.textContent = `Vehicle #: ${vehicleId ?? ''}`;
    else if (vehicle) headerTitle.textContent = `Vehicle # ${vehicle.assetId}`;
    attachTime(this.app, this.form, time, 'pickupTime');
    this.form.attach(this.view, 'pickupComments');
    this.enterOrder = [pickupComments];
  }

  protected override check(): boolean | Promise<boolean> {
    if (this.form.record.accountId === null) {
      this.view.validationPanel.addMessage('The vehicle account id is empty.');
    }
    return super.check();
  }

  protected override store(): void | Promise<void> {
    const { record } = this.form;
    if (record.id === null) record.assignUuid(this.app.clock.now());
    return super.store();
  }

  protected override leave(): void {
    const { history } = this.app;
    // A new driver whose carrier has vehicles already finds them during the set-up.
    if (history.initialSetup) history.goTo('SettingsSetupPage');
    else history.backTimes(this.#isNew ? 1 : 0);
  }
}
