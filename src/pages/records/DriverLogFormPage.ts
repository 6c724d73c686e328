import { DriverLog, distanceLabel } from '../../records/index.ts';
import { Template } from '../../ui/binder.ts';
import { numberBox, textBox } from '../../ui/fields/textBoxes.ts';
import { formMessages } from '../../ui/forms/FormPage.ts';
import { RecordPage } from '../../ui/forms/RecordPage.ts';
import { attachReading } from '../../ui/forms/units.ts';
import html from './DriverLogFormPage.html?raw';

const template = new Template('DriverLogFormPage', html);

/** The header of a day's log. */
export class DriverLogFormPage extends RecordPage<DriverLog> {
  protected readonly view = template.bind(this.owner, {
    codriver: textBox,
    trucks: textBox,
    trailers: textBox,
    manifestNumbers: textBox,
    shipperProduct: textBox,
    driverDistance: numberBox,
    vehicleDistance: numberBox,
    beginningOdometer: numberBox,
    endingOdometer: numberBox,
    additionalComments: textBox,
    ...formMessages,
  });

  #shown = new DriverLog();

  protected open(): DriverLog {
    const { dates, driverLogs } = this.app;
    return driverLogs.getOrCreateLog(dates.selectedDayStart(), dates.getTerminalTimeZone()).copy();
  }

  protected override fill(log: DriverLog): void {
    const { app, form, view } = this;
    const unit = app.settings.distanceUnit();
    log.driverDistanceUnits ??= unit;
    log.vehicleDistanceUnits ??= unit;
    view.driverDistance.label = `Driver ${distanceLabel(log.driverDistanceUnits)}`;
    view.vehicleDistance.label = `Vehicle ${distanceLabel(log.vehicleDistanceUnits)}`;

    form
      .attach({
        codriverName: view.codriver,
        tractorNumbers: view.trucks,
        trailerNumbers: view.trailers,
        shipperAndProducts: view.shipperProduct,
        comments: view.additionalComments,
      })
      .attach(view, 'manifestNumbers', 'driverDistance', 'vehicleDistance');
    attachReading(app, form, view.beginningOdometer, 'beginningOdometer');
    attachReading(app, form, view.endingOdometer, 'endingOdometer');
    this.enterOrder = [
      view.codriver,
      view.trucks,
      view.trailers,
      view.manifestNumbers,
      view.shipperProduct,
      view.driverDistance,
      view.vehicleDistance,
      view.beginningOdometer,
      view.endingOdometer,
      view.additionalComments,
    ];
    this.#shown = log.copy();
  }

  protected override store(): void {
    this.app.driverLogs.storeEntries(this.#shown, this.form.record);
  }
}
