import { type DriverVehicle, Vehicle } from '../../records/index.ts';
import { textBox } from '../../ui/fields/textBoxes.ts';
import { formOf, heading, row } from '../../ui/forms/formOf.ts';
import { RecordPage } from '../../ui/forms/RecordPage.ts';
import { timeRow } from '../../ui/forms/times.ts';
import { endOfEarlier, newPickup } from './newPickup.ts';

/** When the driver took a vehicle: the selected link's, or that of a new link to the selected vehicle. */
export class VehiclePickupFormPage extends RecordPage<DriverVehicle> {
  override readonly header = { title: 'Vehicle Pickup' };
  protected readonly view = formOf(this.owner, 'vehiclePickupFormContent', {
    headerTitle: heading('Vehicle Pickup'),
    time: timeRow(this.app, 'pickupTime'),
    pickupComments: row('Comments', textBox),
  });
  readonly #isNew = this.app.selected.get('DriverVehicle') === null;

  protected open(): DriverVehicle {
    const { selected } = this.app;
    return (
      selected.get('DriverVehicle')?.copy() ?? newPickup(this.app, selected.get('Vehicle') ?? new Vehicle())
    );
  }

  protected override fill(link: DriverVehicle): void {
    const { headerTitle } = this.view;
    const { assetId } = this.app.cache.vehicleOf(link);
    if (this.#isNew) headerTitle.textContent = `Vehicle #: ${link.vehicleId ?? ''}`;
    else if (assetId !== null) headerTitle.textContent = `Vehicle # ${assetId}`;
  }

  protected override check(): boolean | Promise<boolean> {
    if (this.form.record.accountId === null) {
      this.view.validationPanel.addMessage('The vehicle account id is empty.');
    }
    return super.check();
  }

  protected override store(): void | Promise<void> {
    const { record } = this.form;
    if (record.id === null) {
      record.assignUuid(this.app.clock.now());
      Object.assign(record, endOfEarlier(this.app, record));
    }
    return super.store();
  }

  protected override leave(): void {
    const { history } = this.app;
    // A new driver whose carrier has vehicles already finds them during the set-up.
    if (history.initialSetup) history.goTo('SettingsSetupPage');
    else history.backTimes(this.#isNew ? 1 : 0);
  }
}
