import { FuelLogEvent, FuelType, Vehicle } from '../../records/index.ts';
import { checkBox } from '../../ui/fields/CheckBox.ts';
import { listSelect, stateSelect } from '../../ui/fields/ListSelect.ts';
import { pictureField } from '../../ui/fields/PictureField.ts';
import { numberBox, textBox } from '../../ui/fields/textBoxes.ts';
import { offeredVehicles, truckAt, uuidsOf, vehicleSelect } from '../../ui/forms/choices.ts';
import { formOf, heading, orAbsent, picture, result, row } from '../../ui/forms/formOf.ts';
import { latestReading, momentOf, stateAt } from '../../ui/forms/hereAndNow.ts';
import { LogEventPage } from '../../ui/forms/LogEventPage.ts';
import { businessBox, placed } from '../../ui/forms/placeBoxes.ts';
import { timeRow } from '../../ui/forms/times.ts';
import { readingRow } from '../../ui/forms/units.ts';

const fuelOf = (vehicle: Vehicle | null | undefined) =>
  vehicle?.fuelType === 'None' ? null : vehicle?.fuelType;

export class FuelFormPage extends LogEventPage<FuelLogEvent> {
  override readonly header = { title: 'Fuel Record' };
  protected readonly type = FuelLogEvent;
  protected readonly view = formOf(this.owner, 'fuelFormContent', {
    time: timeRow(this.app),
    vehicle: row('Vehicle', vehicleSelect(this.app.cache), 'vehicleUuid'),
    type: row('Type', listSelect<FuelType>({ items: FuelType.names })),
    state: row('State', stateSelect),
    odometer: readingRow('Odometer', this.app),
    totalCost: row('Cost', numberBox),
    fuelAmount: row('Gallons', numberBox),
    pricePerAmount: result(),
    optional: heading('Optional'),
    fuelFacility: row('Fuel Facility', businessBox(this.app), placed(orAbsent)),
    receiptNumber: row('Receipt #', textBox, orAbsent),
    comments: row('Comments', textBox),
    taxable: row('Taxable', checkBox),
    fillUp: row('Fillup', checkBox),
    reeferFuel: row('Reefer Fuel', checkBox),
    pictureBase64: picture(pictureField(this.app.images)),
  });
  protected override readonly checked = [this.view.totalCost, this.view.fuelAmount, this.view.odometer];

  protected override propose(record: FuelLogEvent): Partial<FuelLogEvent> {
    const { app } = this;
    const time = record.time ?? 0;
    const moment = momentOf(app, time);
    const truck = truckAt(app, time) ?? offeredVehicles(app)[0];
    return {
      vehicleUuid: truck?.uuid ?? null,
      taxable: true,
      type: fuelOf(truck) ?? 'Diesel',
      state: stateAt(app, moment) ?? stateAt(app, time),
      ...latestReading(app, moment),
    };
  }

  protected override fill(record: FuelLogEvent): void {
    const { app, form, view } = this;
    record.fuelAmountUnits ??= app.settings.volumeUnit();
    const isGallons = record.fuelAmountUnits === 'GALLON';
    view.fuelAmount.label = isGallons ? 'Gallons' : 'Litres';
    view.vehicle.items = uuidsOf(offeredVehicles(app));
    view.vehicle.onChange(() => {
      const fuel = fuelOf(app.cache.findByUuid(Vehicle, view.vehicle.value));
      if (fuel) form.set('type', fuel);
    });
    const showPrice = () => {
      const price = (record.totalCost ?? Number.NaN) / (record.fuelAmount || Number.NaN);
      const text = `$${Number(price.toFixed(2))} / ${isGallons ? 'gallon' : 'litre'}`;
      view.pricePerAmount.show(Number.isNaN(price) ? null : text);
    };
    form.onChange(showPrice);
    showPrice();
  }
}
