import { DriverLog, distanceLabel } from '../../records/index.ts';
import type { TypedHead } from '../../services/heads/TypedEntries.ts';
import { numberBox, textBox } from '../../ui/fields/textBoxes.ts';
import { formOf, heading, row } from '../../ui/forms/formOf.ts';
import { RecordPage, type RecordView } from '../../ui/forms/RecordPage.ts';
import { readingRow } from '../../ui/forms/units.ts';
import { selectedLog } from '../../ui/records/selectedLog.ts';

/** The header of a day's log. */
export class DriverLogFormPage extends RecordPage<DriverLog> {
  protected readonly view = formOf(this.owner, 'driverLogFormContent', {
    title: heading('Log Information'),
    codriver: row('Codriver', textBox, 'codriverName'),
    trucks: row('Truck/Bus', textBox, 'tractorNumbers'),
    trailers: row('Trailer(s)', textBox, 'trailerNumbers'),
    manifestNumbers: row('Manifest #', textBox),
    shipperProduct: row('Ship/Prod', textBox, 'shipperAndProducts'),
    driverDistance: row('Driver Mi:', numberBox),
    vehicleDistance: row('Vehicle Mi:', numberBox),
    beginningOdometer: readingRow('Start Odometer', this.app),
    endingOdometer: readingRow('End Odometer', this.app),
    additionalComments: row('Comments', textBox, 'comments'),
  }) satisfies RecordView<TypedHead>;

  #shown = new DriverLog();

  protected open(): DriverLog {
    return selectedLog(this.app).copy();
  }

  protected override fill(log: DriverLog): void {
    const { view } = this;
    const unit = this.app.settings.distanceUnit();
    log.driverDistanceUnits ??= unit;
    log.vehicleDistanceUnits ??= unit;
    view.driverDistance.label = `Driver ${distanceLabel(log.driverDistanceUnits)}`;
    view.vehicleDistance.label = `Vehicle ${distanceLabel(log.vehicleDistanceUnits)}`;
    this.#shown = log.copy();
  }

  protected override store(): void {
    this.app.driverLogs.storeEntries(this.#shown, this.form.record);
  }
}
