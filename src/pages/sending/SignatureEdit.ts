import calendar from '@tabler/icons/outline/calendar.svg?raw';
import { startOfDate } from '../../time/zones.ts';
import type { AppServices } from '../../ui/AppServices.ts';
import { onTap, Template } from '../../ui/binder.ts';
import { type DayRange, rangeBox } from '../../ui/fields/datePickers.ts';
import { signatureField } from '../../ui/fields/SignatureField.ts';
import { SignaturePage } from '../../ui/forms/SignaturePage.ts';
import { registerIcons } from '../../ui/icons.ts';
import { toastError } from '../../ui/shell/toasts.ts';
import { datesOf, formatDate } from './days.ts';
import html from './SignatureEdit.html?raw';

registerIcons({ calendar });
const template = new Template('SignatureEdit', html);

/** Where the driver signs the logs of one or more days. */
export class SignatureEdit extends SignaturePage {
  override readonly header = { title: 'Signature' };
  protected readonly view = template.bind(this.owner, {
    logDates: rangeBox,
    showCalendar: onTap(() => this.view.logDates.open()),
    canvasPanel: signatureField,
  });

  constructor(app: AppServices) {
    super(app);
    const { dates } = app;
    const { logDates } = this.view;
    const day = dates.getSelectedDay();
    logDates.value = { start: day, end: day };
    logDates.min = dates.firstAllowedDay();
    logDates.max = dates.lastAllowedDay();
  }

  protected override sign(driverSignature: string): boolean {
    const unsigned = datesOf(this.view.logDates.value as DayRange).filter(
      (date) => !this.#signLogOf(date, driverSignature),
    );
    if (unsigned.length > 0)
      toastError(`Not signed: ${unsigned.map((date) => formatDate('ddd MMM D', date)).join(', ')}`);
    return unsigned.length === 0;
  }

  /** Whether the signature is stored. */
  #signLogOf(date: Temporal.PlainDate, driverSignature: string): boolean {
    const { clock, dates, driverLogs } = this.app;
    const zone = dates.getTerminalTimeZone();
    try {
      driverLogs.sign(startOfDate(date, zone), zone, {
        driverSignature,
        certificationTime: clock.now(),
        certificationTimezone: dates.getDeviceTimeZone(),
      });
      return true;
    } catch (error) {
      console.error('Failed to save or update driver log during certify.', error);
      return false;
    }
  }
}
