import { onTap, Template, text } from '../../ui/binder.ts';
import { dateBox } from '../../ui/fields/datePickers.ts';
import { validationPanel } from '../../ui/fields/ValidationPanel.ts';
import { accountTitle, openAuthorization } from './authorizations.ts';
import { DayForm } from './DayForm.ts';
import html from './DeauthorizeAccountPage.html?raw';

const template = new Template('DeauthorizeAccountPage', html);

/** Takes an account's access to the driver's records back. */
export class DeauthorizeAccountPage extends DayForm {
  protected readonly view = template.bind(this.owner, {
    deauthorizeAccountLabel: text(accountTitle('Deauthorize', this.app)),
    date: dateBox,
    validationPanel,
    deauthorizeButton: onTap(() => this.onDone()),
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
