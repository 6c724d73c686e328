import { FuelLogEvent, FuelType, isPowerUnit, Vehicle } from '../../records/index.ts';
import { Template } from '../../ui/binder.ts';
import { checkBox } from '../../ui/fields/CheckBox.ts';
import { dateTimeBox } from '../../ui/fields/datePickers.ts';
import { listSelect, stateSelect } from '../../ui/fields/ListSelect.ts';
import { pictureField } from '../../ui/fields/PictureField.ts';
import { resultField } from '../../ui/fields/ResultField.ts';
import { numberBox, optionalTextBox, textBox, withoutBlanks } from '../../ui/fields/textBoxes.ts';
import { offeredVehicles, uuidsOf, vehicleSelect } from '../../ui/forms/choices.ts';
import { formMessages } from '../../ui/forms/FormPage.ts';
import { LogEventPage } from '../../ui/forms/LogEventPage.ts';
import { attachPosition, businessBox, presentState } from '../../ui/forms/places.ts';
import { attachReading, odometerAt } from '../../ui/forms/units.ts';
import html from './FuelFormPage.html?raw';

const template = new Template('FuelFormPage', html);

export class FuelFormPage extends LogEventPage<FuelLogEvent> {
  override readonly header = { title: 'Fuel Record' };
  protected readonly type = FuelLogEvent;
  protected readonly view = template.bind(this.owner, {
    time: dateTimeBox,
    vehicle: vehicleSelect(this.app.cache),
    type: listSelect<FuelType>(),
    state: stateSelect,
    odometer: numberBox,
    totalCost: numberBox,
    fuelAmount: numberBox,
    pricePerAmount: resultField,
    fuelFacility: businessBox(this.app),
    receiptNumber: optionalTextBox,
    comments: textBox,
    taxable: checkBox,
    fillUp: checkBox,
    reeferFuel: checkBox,
    pictureBase64: pictureField(this.app.images),
    ...formMessages,
  });
  protected override readonly checked = [this.view.totalCost, this.view.fuelAmount, this.view.odometer];

  protected override propose(record: FuelLogEvent, time: number): void {
    const vehicles = offeredVehicles(this.app);
    const truck = vehicles.find(({ type }) => isPowerUnit(type)) ?? vehicles[0];
    record.vehicleUuid ??= truck?.uuid ?? null;
    record.taxable ??= true;
    record.type ??= 'Diesel';
    record.state ??= presentState(this.app);
    if (record.odometer === null) Object.assign(record, odometerAt(this.app, time));
  }

  protected fill(record: FuelLogEvent): void {
    const { app, form, view } = this;
    record.fuelAmountUnits ??= app.settings.volumeUnit();
    const isGallons = record.fuelAmountUnits === 'GALLON';
    view.fuelAmount.label = isGallons ? 'Gallons' : 'Litres';
    view.type.items = FuelType.names;
    view.vehicle.items = uuidsOf(offeredVehicles(app));

    form
      .attach(view, 'type', 'state', 'totalCost', 'fuelAmount', 'receiptNumber', 'comments')
      .attach(view, 'taxable', 'fillUp', 'reeferFuel', 'pictureBase64')
      .attach({ vehicleUuid: view.vehicle, fuelFacility: withoutBlanks(view.fuelFacility) });
    attachReading(app, form, view.odometer, 'odometer');
    attachPosition(form, view.fuelFacility);
    this.enterOrder = [
      view.odometer,
      view.totalCost,
      view.fuelAmount,
      view.fuelFacility,
      view.receiptNumber,
      view.comments,
    ];

    view.vehicle.onChange(() => {
      const fuelType = app.cache.findByUuid(Vehicle, view.vehicle.value)?.fuelType ?? 'None';
      if (fuelType !== 'None') form.set('type', fuelType);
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
