import {
  CargoLogEvent,
  CargoManifest,
  DriverCargoManifest,
  DriverCargoManifestDeliveryType,
  loadAfter,
} from '../../records/index.ts';
import { minuteMs } from '../../time/zones.ts';
import { plain, Template } from '../../ui/binder.ts';
import { dateTimeBox } from '../../ui/fields/datePickers.ts';
import { listSelect } from '../../ui/fields/ListSelect.ts';
import { pictureField } from '../../ui/fields/PictureField.ts';
import { textBox } from '../../ui/fields/textBoxes.ts';
import { formMessages } from '../../ui/forms/FormPage.ts';
import { RecordPage } from '../../ui/forms/RecordPage.ts';
import { attachTime, timeOfNewRecord } from '../../ui/forms/times.ts';
import html from './CargoDeliveryFormPage.html?raw';

const template = new Template('CargoDeliveryFormPage', html);

/** When and how the load of the selected link left the driver. */
export class CargoDeliveryFormPage extends RecordPage<DriverCargoManifest> {
  override readonly header = { title: 'Cargo Delivery' };
  protected readonly view = template.bind(this.owner, {
    headerTitle: plain,
    time: dateTimeBox,
    deliveryType: listSelect<DriverCargoManifestDeliveryType>({
      items: DriverCargoManifestDeliveryType.names,
    }),
    deliveryComments: textBox,
    deliveryPictureBase64: pictureField(this.app.images),
    ...formMessages,
  });

  protected open(): DriverCargoManifest {
    const link = this.app.selected.get('DriverCargoManifest')?.copy() ?? new DriverCargoManifest();
    if (link.deliveryTime === null) {
      const { time, timezone } = timeOfNewRecord(this.app, CargoLogEvent);
      link.deliveryTime = Math.max(time, (link.pickupTime ?? 0) + minuteMs);
      link.deliveryTimezone = timezone;
    }
    link.deliveryType ??= 'Delivered';
    return link;
  }

  protected override fill(): void {
    const { app, form, view } = this;
    const load = this.#load;
    view.headerTitle.textContent = load
      ? `Bill #: ${load.billNumber ?? ''}`
      : 'Error cargo manifest not found';
    form.attach(view, 'deliveryType', 'deliveryComments', 'deliveryPictureBase64');
    attachTime(app, form, view.time, 'deliveryTime');
    this.enterOrder = [view.deliveryComments];
  }

  get #load(): CargoManifest | null {
    return this.app.cache.findByUuid(CargoManifest, this.form.record.cargoManifestUuid);
  }

  protected override store(): void {
    if (this.form.record.id === null) throw new Error('The load has not been picked up');
    super.store();
    const { cache } = this.app;
    const load = this.#load;
    if (load) cache.update(loadAfter(load, cache.driverCargoManifestOfManifest(load.uuid)));
    else console.warn('A load that was delivered is no longer on this phone.');
  }

  protected override leave(): void {
    this.app.history.backTimes();
  }
}
