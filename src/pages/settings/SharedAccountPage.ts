import { DriverAuthorization } from '../../records/index.ts';
import { dateBox } from '../../ui/fields/datePickers.ts';
import { formOf, heading, row, validation, wideButton } from '../../ui/forms/formOf.ts';
import { accountTitle } from './authorizations.ts';
import { DayForm } from './DayForm.ts';

/** Lets an account that lists the driver have his records, from a day on. */
export class SharedAccountPage extends DayForm {
  protected readonly view = formOf(this.owner, 'content', {
    authorizeAccountLabel: heading(accountTitle('Authorize', this.app)),
    date: row('Authorization Date:', dateBox),
    ...validation,
    authorizeButton: wideButton('Authorize Account', 'lock-open', () => this.onDone()),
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
