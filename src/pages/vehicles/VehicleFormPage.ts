import { assetUuid, toDisplayWords, Vehicle, VehicleFuelType } from '../../records/index.ts';
import { listSelect } from '../../ui/fields/ListSelect.ts';
import { maskedBox } from '../../ui/fields/MaskedTextBox.ts';
import { boxWith, InputField, textBox } from '../../ui/fields/textBoxes.ts';
import { formOf, heading, orAbsent, row } from '../../ui/forms/formOf.ts';
import { RecordPage } from '../../ui/forms/RecordPage.ts';
import { confirm } from '../../ui/shell/popups.ts';
import { attempt } from '../../ui/shell/toasts.ts';
import { newPickup } from './newPickup.ts';
import { unweighedClass, vehicleGWSelect } from './VehicleGWSelect.ts';

/** For what is copied from a vehicle letter by letter: the phone neither corrects nor completes it. */
const idBox = (autocapitalize: 'off' | 'characters') =>
  boxWith({ autocapitalize, autocorrect: 'off', autocomplete: 'off' }, textBox);

/** A vehicle of the driver's own account, or a look at one of another account. */
export class VehicleFormPage extends RecordPage<Vehicle> {
  override readonly header = { done: this.app.history.initialSetup ? 'Next' : 'Done' };
  protected readonly view = formOf(this.owner, 'vehicleFormContent', {
    assetId: row('Vehicle Id', idBox('off'), orAbsent),
    licensePlate: row('License Plate', idBox('characters')),
    vin: row('VIN #', idBox('characters')),
    fuelType: row('Fuel Type', listSelect<VehicleFuelType>({ items: VehicleFuelType.names })),
    optional: heading('Optional'),
    make: row('Make', textBox),
    model: row('Model', textBox),
    year: row('Year', maskedBox('####')),
    taxableGrossWeight: row('Gross Weight', vehicleGWSelect),
    description: row('Description', textBox),
  });
  protected override readonly checked = [this.view.assetId, this.view.licensePlate];
  readonly #accountId = this.app.account.getLocalUser()?.accountId ?? null;

  protected open(): Vehicle {
    const { selected } = this.app;
    const type = selected.get('VehicleType') ?? 'SemiTruck';
    const vehicle =
      selected.get('Vehicle')?.copy() ??
      new Vehicle({ accountId: this.#accountId, type, fuelType: type === 'Trailer' ? 'None' : null });
    vehicle.fuelType ??= 'Diesel';
    vehicle.taxableGrossWeight ??= unweighedClass;
    return vehicle;
  }

  protected override fill({ accountId, id, type }: Vehicle): void {
    const { assetId, taxableGrossWeight } = this.view;
    taxableGrossWeight.hidden = type === 'Trailer';
    const words = toDisplayWords(type) ?? '';
    this.setHeader({ title: `${id === null ? 'New' : 'Edit'} ${words}` });
    assetId.readonly = id !== null;
    if (accountId !== this.#accountId) {
      this.setHeader({ title: 'Vehicle is read only', done: null });
      for (const field of Object.values(this.view)) if (field instanceof InputField) field.readonly = true;
      taxableGrossWeight.disabled = true;
    }
  }

  protected override check(): boolean | Promise<boolean> {
    const { accountId, assetId, id } = this.form.record;
    if (accountId !== this.#accountId) return false;
    const isTaken = this.app.cache
      .list(Vehicle)
      .some((other) => other.accountId === accountId && other.assetId === assetId);
    if (id === null && isTaken) {
      this.view.validationPanel.addMessage('Another vehicle with this id already exists.');
    }
    return super.check();
  }

  protected override store(): void | Promise<void> {
    const { record } = this.form;
    record.uuid = assetUuid(record);
    return super.store();
  }

  protected override reportFailure(error: unknown): void {
    console.error('Failed to save a vehicle.', error);
    this.view.savingMessage.hide();
    this.view.validationPanel.addMessage('Failed to save vehicle.');
  }

  protected override leave(): void {
    const { history, selected } = this.app;
    const isPickedUp = selected.get('VehicleEventType') !== null;
    selected.put('VehicleEventType', null);
    selected.put('Vehicle', this.form.record);
    selected.put('DriverVehicle', null);
    if (isPickedUp) history.goTo('VehiclePickupFormPage');
    else if (history.initialSetup) this.#goOnWithSetup(this.form.record);
    else history.backTimes();
  }

  /** What a new driver enters here is what they drive. */
  async #goOnWithSetup(vehicle: Vehicle): Promise<void> {
    const { cache, clock, history, selected } = this.app;
    attempt('Failed to pick up a new vehicle.', 'Failed to save vehicle pickup record.', () => {
      const link = newPickup(this.app, vehicle);
      link.assignUuid(clock.now());
      // Who comes back here from the next step has it already.
      if (!cache.activeDriverVehicleOfVehicle(vehicle.uuid)) cache.add(link);
    });
    const question = 'Would you like to also add a trailer?';
    const hasTrailer =
      vehicle.type === 'SemiTruck' && (await confirm(this.owner, 'Add trailer', question, 'Yes', 'No'));
    if (this.owner.gone) return;
    if (!hasTrailer) {
      history.goTo('SettingsSetupPage');
      return;
    }
    selected.put('VehicleType', 'Trailer');
    selected.put('Vehicle', null);
    history.goToFirst('VehicleFormPage', 'SettingsSetupPage');
  }
}
