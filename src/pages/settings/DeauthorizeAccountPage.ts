import { dateBox } from '../../ui/fields/datePickers.ts';
import { formOf, heading, row, validation, wideButton } from '../../ui/forms/formOf.ts';
import { accountTitle, openAuthorization } from './authorizations.ts';
import { DayForm } from './DayForm.ts';

/** Takes an account's access to the driver's records back. */
export class DeauthorizeAccountPage extends DayForm {
  protected readonly view = formOf(this.owner, 'content', {
    deauthorizeAccountLabel: heading(accountTitle('Deauthorize', this.app)),
    date: row('Deauthorization Date:', dateBox),
    ...validation,
    deauthorizeButton: wideButton('Deauthorize Account', 'lock', () => this.onDone()),
  });
  protected readonly texts = {
    noDate: 'Deauthorization date is required',
    failed: 'Failed to deauthorize account',
  };

  protected storeDay(endDate: number, endDateTimezone: string): void {
    const { cache, selected } = this.app;
    const driver = selected.get('Driver');
    const open = driver && openAuthorization(this.app, driver);
    if (open) cache.update(Object.assign(open.copy(), { authorized: false, endDate, endDateTimezone }));
  }
}
