import { MaintenanceLogEvent } from '../../records/index.ts';
import { pictureField } from '../../ui/fields/PictureField.ts';
import { numberBox, textBox } from '../../ui/fields/textBoxes.ts';
import { offeredVehicles, truckAt, uuidsOf, vehicleSelect } from '../../ui/forms/choices.ts';
import { formOf, heading, orAbsent, picture, row } from '../../ui/forms/formOf.ts';
import { latestReading, momentOf } from '../../ui/forms/hereAndNow.ts';
import { LogEventPage } from '../../ui/forms/LogEventPage.ts';
import { businessBox, placed } from '../../ui/forms/placeBoxes.ts';
import { timeRow } from '../../ui/forms/times.ts';
import { readingRow } from '../../ui/forms/units.ts';

export class MaintenanceFormPage extends LogEventPage<MaintenanceLogEvent> {
  override readonly header = { title: 'Maintenance' };
  protected readonly type = MaintenanceLogEvent;
  protected readonly view = formOf(this.owner, 'maintenanceFormContent', {
    time: timeRow(this.app),
    vehicle: row('Vehicle', vehicleSelect(this.app.cache), 'vehicleUuid'),
    maintenanceType: row('Maint. Type', textBox, orAbsent),
    totalCost: row('Cost $', numberBox),
    odometer: readingRow('Odometer', this.app),
    optional: heading('Optional'),
    repairShop: row('Repair Shop', businessBox(this.app), placed(orAbsent)),
    invoiceNumber: row('Invoice #', textBox, orAbsent),
    comments: row('Comments', textBox),
    pictureBase64: picture(pictureField(this.app.images)),
  });
  protected override readonly checked = [this.view.totalCost, this.view.odometer, this.view.maintenanceType];

  protected override propose(record: MaintenanceLogEvent): Partial<MaintenanceLogEvent> {
    const { app } = this;
    const time = record.time ?? 0;
    const truck = truckAt(app, time) ?? offeredVehicles(app)[0];
    return { vehicleUuid: truck?.uuid ?? null, ...latestReading(app, momentOf(app, time)) };
  }

  protected override fill(): void {
    const { app, form, view } = this;
    view.vehicle.items = uuidsOf(offeredVehicles(app));
    // The suggestion that was picked names only the shop, its address also the way there.
    view.repairShop.onSelect((address) => address && form.set('repairShop', `${address}`));
  }
}
