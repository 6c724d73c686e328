import { DriverTrip } from '../../records/index.ts';
import { Template } from '../../ui/binder.ts';
import { dateTimeBox } from '../../ui/fields/datePickers.ts';
import { textBox } from '../../ui/fields/textBoxes.ts';
import { formMessages } from '../../ui/forms/FormPage.ts';
import { RecordPage } from '../../ui/forms/RecordPage.ts';
import { attachTime, proposeTime, wallClock } from '../../ui/forms/times.ts';
import { refuseTimes } from './refuseTimes.ts';
import html from './TripEndFormPage.html?raw';

const template = new Template('TripEndFormPage', html);

/** The end of the selected trip. */
export class TripEndFormPage extends RecordPage<DriverTrip> {
  override readonly header = { title: 'Trip End' };
  protected readonly view = template.bind(this.owner, {
    endTime: dateTimeBox,
    endComments: textBox,
    ...formMessages,
  });

  protected open(): DriverTrip {
    const trip = this.app.selected.get('DriverTrip')?.copy() ?? new DriverTrip();
    proposeTime(this.app, trip, 'endTime');
    return trip;
  }

  protected override fill({ startTime }: DriverTrip): void {
    const { endComments, endTime } = this.view;
    this.form.attach(this.view, 'endComments');
    attachTime(this.app, this.form, endTime, 'endTime');
    if (startTime !== null) endTime.min = wallClock(startTime, this.app.dates.getTerminalTimeZone());
    this.enterOrder = [endComments];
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
