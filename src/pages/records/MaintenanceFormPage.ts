import { MaintenanceLogEvent } from '../../records/index.ts';
import { Template } from '../../ui/binder.ts';
import { dateTimeBox } from '../../ui/fields/datePickers.ts';
import { pictureField } from '../../ui/fields/PictureField.ts';
import { numberBox, optionalTextBox, textBox, withoutBlanks } from '../../ui/fields/textBoxes.ts';
import { offeredVehicles, uuidsOf, vehicleSelect } from '../../ui/forms/choices.ts';
import { formMessages } from '../../ui/forms/FormPage.ts';
import { LogEventPage } from '../../ui/forms/LogEventPage.ts';
import { attachPosition, businessBox } from '../../ui/forms/places.ts';
import { attachReading, odometerAt } from '../../ui/forms/units.ts';
import html from './MaintenanceFormPage.html?raw';

const template = new Template('MaintenanceFormPage', html);

export class MaintenanceFormPage extends LogEventPage<MaintenanceLogEvent> {
  override readonly header = { title: 'Maintenance' };
  protected readonly type = MaintenanceLogEvent;
  protected readonly view = template.bind(this.owner, {
    time: dateTimeBox,
    vehicle: vehicleSelect(this.app.cache),
    maintenanceType: optionalTextBox,
    totalCost: numberBox,
    odometer: numberBox,
    repairShop: businessBox(this.app),
    invoiceNumber: optionalTextBox,
    comments: textBox,
    pictureBase64: pictureField(this.app.images),
    ...formMessages,
  });
  protected override readonly checked = [this.view.totalCost, this.view.odometer, this.view.maintenanceType];

  protected override propose(record: MaintenanceLogEvent): void {
    const { app } = this;
    record.vehicleUuid ??= offeredVehicles(app)[0]?.uuid ?? null;
    if (record.odometer === null) Object.assign(record, odometerAt(app, app.clock.now()));
  }

  protected fill(): void {
    const { app, form, view } = this;
    view.vehicle.items = uuidsOf(offeredVehicles(app));
    form
      .attach(view, 'maintenanceType', 'totalCost', 'invoiceNumber', 'comments', 'pictureBase64')
      .attach({ vehicleUuid: view.vehicle, repairShop: withoutBlanks(view.repairShop) });
    attachReading(app, form, view.odometer, 'odometer');
    attachPosition(form, view.repairShop);
    // The suggestion that was picked names only the shop, its address also the way there.
    view.repairShop.onSelect((address) => address && form.set('repairShop', `${address}`));
    this.enterOrder = [
      view.maintenanceType,
      view.totalCost,
      view.odometer,
      view.invoiceNumber,
      view.comments,
    ];
  }
}
