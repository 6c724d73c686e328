import { DriverTrip } from '../../records/index.ts';
import { textBox } from '../../ui/fields/textBoxes.ts';
import { formOf, row } from '../../ui/forms/formOf.ts';
import { proposeTime } from '../../ui/forms/proposedTimes.ts';
import { RecordPage } from '../../ui/forms/RecordPage.ts';
import { timeRow, wallClock } from '../../ui/forms/times.ts';
import { refuseTimes } from './refuseTimes.ts';

/** The end of the selected trip. */
export class TripEndFormPage extends RecordPage<DriverTrip> {
  override readonly header = { title: 'Trip End' };
  protected readonly view = formOf(this.owner, 'tripEndFormContent', {
    endTime: timeRow(this.app),
    endComments: row('Comments', textBox),
  });

  protected open(): DriverTrip {
    const trip = this.app.selected.get('DriverTrip')?.copy() ?? new DriverTrip();
    proposeTime(this.app, trip, 'endTime', trip.startTime);
    return trip;
  }

  protected override fill({ startTime }: DriverTrip): void {
    const zone = this.app.dates.getTerminalTimeZone();
    if (startTime !== null) this.view.endTime.min = wallClock(startTime, zone);
  }

  protected override check(): boolean | Promise<boolean> {
    const { endTime, validationPanel: panel } = this.view;
    refuseTimes(this.form.record, this.app.dates, endTime, panel);
    return super.check();
  }

  protected override store(): void | Promise<void> {
    if (this.form.record.id === null) throw new Error('There is no such trip');
    return super.store();
  }

  protected override leave(): void {
    this.app.history.back(2);
  }
}
