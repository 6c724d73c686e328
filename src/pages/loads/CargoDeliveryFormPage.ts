import { CargoManifest, DriverCargoManifest, DriverCargoManifestDeliveryType } from '../../records/index.ts';
import { listSelect } from '../../ui/fields/ListSelect.ts';
import { pictureField } from '../../ui/fields/PictureField.ts';
import { textBox } from '../../ui/fields/textBoxes.ts';
import { formOf, heading, picture, row } from '../../ui/forms/formOf.ts';
import { proposeTime } from '../../ui/forms/proposedTimes.ts';
import { RecordPage } from '../../ui/forms/RecordPage.ts';
import { timeRow } from '../../ui/forms/times.ts';

/** When and how the load of the selected link left the driver. */
export class CargoDeliveryFormPage extends RecordPage<DriverCargoManifest> {
  override readonly header = { title: 'Cargo Delivery' };
  protected readonly view = formOf(this.owner, 'cargoDeliveryFormContent', {
    headerTitle: heading('Cargo Delivery'),
    time: timeRow(this.app, 'deliveryTime'),
    deliveryType: row(
      'Type',
      listSelect<DriverCargoManifestDeliveryType>({ items: DriverCargoManifestDeliveryType.names }),
    ),
    deliveryComments: row('Comments', textBox),
    deliveryPictureBase64: picture(pictureField(this.app.images)),
  });

  protected open(): DriverCargoManifest {
    const link = this.app.selected.get('DriverCargoManifest')?.copy() ?? new DriverCargoManifest();
    proposeTime(this.app, link, 'deliveryTime', link.pickupTime);
    link.deliveryType ??= 'Delivered';
    return link;
  }

  protected override fill(): void {
    const load = this.#load;
    this.view.headerTitle.textContent = load
      ? `Bill #: ${load.billNumber ?? ''}`
      : 'Error cargo manifest not found';
  }

  get #load(): CargoManifest | null {
    return this.app.cache.findByUuid(CargoManifest, this.form.record.cargoManifestUuid);
  }

  protected override store(): void {
    const { record } = this.form;
    if (record.id === null) throw new Error('The load has not been picked up');
    this.app.cache.deliver(record);
  }

  protected override leave(): void {
    this.app.history.backTimes();
  }
}
