import { DriverAuthorization } from '../../records/index.ts';
import { onTap, Template, text } from '../../ui/binder.ts';
import { dateBox } from '../../ui/fields/datePickers.ts';
import { validationPanel } from '../../ui/fields/ValidationPanel.ts';
import { accountTitle } from './authorizations.ts';
import { DayForm } from './DayForm.ts';
import html from './SharedAccountPage.html?raw';

const template = new Template('SharedAccountPage', html);

/** Lets an account that lists the driver have his records, from a day on. */
export class SharedAccountPage extends DayForm {
  protected readonly view = template.bind(this.owner, {
    authorizeAccountLabel: text(accountTitle('Authorize', this.app)),
    date: dateBox,
    validationPanel,
    authorizeButton: onTap(() => this.onDone()),
  });
  protected readonly texts = {
    noDate: 'Authorization date is required',
    failed: 'Failed to authorize account',
  };

  protected storeDay(startDate: number, startDateTimezone: string): void {
    const { account, cache, selected } = this.app;
    const driver = selected.get('Driver');
    if (!driver) throw new Error('No account is selected.');
    const { accountId, assetId } = driver;
    const driverAccountId = account.getLocalUser()?.accountId ?? null;
    cache.add(
      new DriverAuthorization({
        accountId,
        assetId,
        driverAccountId,
        authorized: true,
        startDate,
        startDateTimezone,
      }),
    );
  }
}
