import { CargoManifest, carriesLoads, DriverCargoManifest, loadAfter } from '../../records/index.ts';
import { pictureField } from '../../ui/fields/PictureField.ts';
import { textBox } from '../../ui/fields/textBoxes.ts';
import { offeredVehicles, uuidsOf, vehicleSelect, vehiclesAt } from '../../ui/forms/choices.ts';
import { formOf, heading, picture, row } from '../../ui/forms/formOf.ts';
import { proposeTime } from '../../ui/forms/proposedTimes.ts';
import { RecordPage } from '../../ui/forms/RecordPage.ts';
import { timeRow } from '../../ui/forms/times.ts';

/** When, and on which trailer, the driver took a load: that of the selected link, or the selected load itself. */
export class CargoPickupFormPage extends RecordPage<DriverCargoManifest> {
  override readonly header = { title: 'Cargo Pickup' };
  protected readonly view = formOf(this.owner, 'cargoPickupFormContent', {
    headerTitle: heading('Cargo Pickup'),
    time: timeRow(this.app, 'pickupTime'),
    vehicleUuid: row('Trailer', vehicleSelect(this.app.cache)),
    pickupComments: row('Comments:', textBox),
    pictureBase64: picture(pictureField(this.app.images)),
  });

  protected open(): DriverCargoManifest {
    const { account, selected } = this.app;
    const link =
      selected.get('DriverCargoManifest')?.copy() ??
      new DriverCargoManifest({
        cargoManifestUuid: selected.get('CargoManifest')?.uuid ?? null,
        driverUuid: account.driverUuid(),
      });
    proposeTime(this.app, link, 'pickupTime');
    return link;
  }

  protected override propose({ pickupTime }: DriverCargoManifest): Partial<DriverCargoManifest> {
    const trailer = vehiclesAt(this.app, pickupTime ?? 0).find(({ type }) => carriesLoads(type));
    return { vehicleUuid: trailer?.uuid ?? null };
  }

  get #trailers() {
    return offeredVehicles(this.app).filter(({ type }) => carriesLoads(type));
  }

  protected override fill(): void {
    const { headerTitle, vehicleUuid } = this.view;
    const load = this.#load;
    headerTitle.textContent = load ? `Bill #: ${load.billNumber ?? ''}` : 'Error missing cargo manifest';
    vehicleUuid.items = uuidsOf(this.#trailers);
  }

  get #load(): CargoManifest | null {
    return this.app.cache.findByUuid(CargoManifest, this.form.record.cargoManifestUuid);
  }

  protected override check(): boolean | Promise<boolean> {
    const { validationPanel, vehicleUuid } = this.view;
    const { id, vehicleUuid: trailer } = this.form.record;
    if (trailer === null) {
      const isOffered = vehicleUuid.items.length > 0;
      validationPanel.addMessage(
        isOffered ? 'Trailer is required.' : 'Pick up a trailer first.',
        vehicleUuid,
      );
    }
    if (id !== null || this.#load?.status !== 'Cancelled') return super.check();
    validationPanel.addMessage('This load has been cancelled.');
    return false;
  }

  protected override store(): void {
    const { cache } = this.app;
    const load = this.#load;
    if (load === null) throw new Error('The load is no longer on this phone');
    super.store();
    // It was picked up before that, and stays cancelled.
    if (load.status === 'Cancelled') return;
    cache.update(loadAfter(load, cache.driverCargoManifestOfManifest(load.uuid)));
  }

  protected override leave(): void {
    this.app.history.back(2);
  }
}
