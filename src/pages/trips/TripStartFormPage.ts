import { DriverTrip } from '../../records/index.ts';
import { textBox } from '../../ui/fields/textBoxes.ts';
import { formOf, orAbsent, row } from '../../ui/forms/formOf.ts';
import { proposeTime } from '../../ui/forms/proposedTimes.ts';
import { RecordPage } from '../../ui/forms/RecordPage.ts';
import { timeRow } from '../../ui/forms/times.ts';
import { refuseTimes } from './refuseTimes.ts';

/** The beginning of a trip: of a new one, unless one is selected. */
export class TripStartFormPage extends RecordPage<DriverTrip> {
  override readonly header = { title: 'Trip Start' };
  protected readonly view = formOf(this.owner, 'tripStartFormContent', {
    startTime: timeRow(this.app),
    tripNumber: row('Trip #', textBox, orAbsent),
    startComments: row('Comments', textBox),
  });
  protected override readonly checked = [this.view.tripNumber];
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
