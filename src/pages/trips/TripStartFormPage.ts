import { DriverTrip } from '../../records/index.ts';
import { Template } from '../../ui/binder.ts';
import { dateTimeBox } from '../../ui/fields/datePickers.ts';
import { textBox } from '../../ui/fields/textBoxes.ts';
import { formMessages } from '../../ui/forms/FormPage.ts';
import { RecordPage } from '../../ui/forms/RecordPage.ts';
import { attachTime, proposeTime } from '../../ui/forms/times.ts';
import { refuseTimes } from './refuseTimes.ts';
import html from './TripStartFormPage.html?raw';

const template = new Template('TripStartFormPage', html);

/** The beginning of a trip: of a new one, unless one is selected. */
export class TripStartFormPage extends RecordPage<DriverTrip> {
  override readonly header = { title: 'Trip Start' };
  protected readonly view = template.bind(this.owner, {
    startTime: dateTimeBox,
    tripNumber: textBox,
    startComments: textBox,
    ...formMessages,
  });
  readonly #isNew = this.app.selected.get('DriverTrip') === null;

  protected open(): DriverTrip {
    const { account, selected } = this.app;
    const stored = selected.get('DriverTrip')?.copy();
    if (stored) return stored;
    const trip = new DriverTrip({
      accountId: account.getLocalUser()?.accountId ?? null,
      driverUuid: account.driverUuid(),
    });
    proposeTime(this.app, trip, 'startTime');
    return trip;
  }

  protected override fill(): void {
    const { startComments, startTime, tripNumber } = this.view;
    this.form.attach(this.view, 'tripNumber', 'startComments');
    attachTime(this.app, this.form, startTime, 'startTime');
    this.enterOrder = [tripNumber, startComments];
  }

  protected override check(): boolean | Promise<boolean> {
    const { startTime, validationPanel: panel } = this.view;
    if (this.form.record.accountId === null) panel.addMessage('The trip account id is empty.');
    refuseTimes(this.form.record, this.app.dates, startTime, panel);
    return super.check();
  }

  protected override store(): void | Promise<void> {
    const { record } = this.form;
    if (record.id === null) record.assignUuid(this.app.clock.now());
    return super.store();
  }

  protected override leave(): void {
    this.app.history.back(this.#isNew ? 2 : 1);
  }
}
