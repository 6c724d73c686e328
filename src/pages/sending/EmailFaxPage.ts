import { isPhone } from '../../platform/device.ts';
import { saveToGallery } from '../../platform/gallery.ts';
import { Carrier, isBlank } from '../../records/index.ts';
import { dateInZone } from '../../time/zones.ts';
import type { AppServices } from '../../ui/AppServices.ts';
import { Template, tag } from '../../ui/binder.ts';
import { type DayRange, rangeBox } from '../../ui/fields/datePickers.ts';
import { savingMessage } from '../../ui/fields/LoadingMessage.ts';
import { phoneBox } from '../../ui/fields/MaskedTextBox.ts';
import { textBox } from '../../ui/fields/textBoxes.ts';
import { once } from '../../ui/forms/once.ts';
import { Page } from '../../ui/Page.ts';
import { scrollTop } from '../../ui/shell/PageShell.ts';
import { confirm } from '../../ui/shell/popups.ts';
import { toastError, toastSuccess } from '../../ui/shell/toasts.ts';
import { datesOf, formatDate, logOn } from './days.ts';
import html from './EmailFaxPage.html?raw';
import { logPosts } from './logPosts.ts';
import { drawLogSheet } from './logSheet.ts';

const template = new Template('EmailFaxPage', html);

/** How the server sends logs, and what the driver reads meanwhile. */
const ways = {
  email: {
    call: 'emailLogs',
    missing: 'Email address required',
    busy: ' Sending email!',
    done: 'Email submitted successfully',
    failed: 'Error: could not email logs',
  },
  fax: {
    call: 'faxLogs',
    missing: 'Fax number required',
    busy: ' Sending fax!',
    done: 'Fax submitted successfully',
    failed: 'Error: could not fax logs',
  },
} as const;

const savedOnPhone = [
  'Logs saved!',
  'The logs have been saved to your devices image gallery. You can use your favorite mobile printing app to print the logs from your gallery.',
] as const;
const savedByBrowser = ['Images Created!', 'The logs images have been created and downloaded.'] as const;

/** Sends the logs of some days to somebody, or puts them into the phone's gallery to be printed. */
export class EmailFaxPage extends Page {
  override readonly header = { title: 'Send Logs', back: 'Back', done: null };
  protected readonly view = template.bind(this.owner, {
    logDates: rangeBox,
    changeDate: tag('ion-button'),
    printLogs: tag('ion-button'),
    emailAddress: textBox,
    emailLogs: tag('ion-button'),
    faxNumber: phoneBox,
    faxLogs: tag('ion-button'),
    statusMessage: savingMessage,
  });

  constructor(app: AppServices) {
    super(app);
    const { cache, clock, dates, sendLogParameters } = app;
    const { startDate, endDate, rangeLocked, terminal } = sendLogParameters;
    const view = this.view;
    const end = endDate ?? dateInZone(clock.now(), dates.getTerminalTimeZone());
    view.logDates.value = { start: startDate ?? end.subtract({ days: 7 }), end };
    view.logDates.min = dates.firstAllowedDay();
    view.logDates.max = dates.lastAllowedDay();
    view.logDates.disabled = rangeLocked;
    view.changeDate.style.visibility = rangeLocked ? 'hidden' : 'visible';
    const carrier = cache.findByUuid(Carrier, terminal?.carrierUuid ?? null);
    view.emailAddress.value = carrier?.logsEmail ?? null;
    view.faxNumber.value = carrier?.logsFaxNumber ?? null;

    view.changeDate.addEventListener('click', () => view.logDates.open());
    const act = (button: HTMLElement, action: () => Promise<void>) =>
      button.addEventListener('click', once(action));
    act(view.printLogs, () => this.#createImages());
    act(view.emailLogs, () => this.#send('email', view.emailAddress.value));
    act(view.faxLogs, () => this.#fax());
  }

  override shown(): void {
    scrollTop();
  }

  async #send(way: keyof typeof ways, address: string | null): Promise<void> {
    const { call, missing, busy, done, failed } = ways[way];
    const { logDates, statusMessage } = this.view;
    if (isBlank(address)) return statusMessage.showError(missing);
    if (!this.app.messages.isOnline()) return statusMessage.showError('No network connection!');
    statusMessage.show(busy, true);
    try {
      await this.app.remote.ask(call, logPosts(this.app, logDates.value as DayRange), address);
      statusMessage.showSuccess(done);
    } catch (error) {
      console.error(`Failed to ${way} logs: ${(error as Error).message}`, error);
      statusMessage.showError(failed);
      // Whoever has gone on believes that the logs are on their way.
      if (this.owner.gone) toastError(failed);
    }
  }

  async #fax(): Promise<void> {
    const { emailLogs, faxLogs, faxNumber, printLogs } = this.view;
    const number = faxNumber.value;
    const isWhole = faxNumber.isFull;
    const setBusy = (isBusy: boolean) => {
      for (const button of [emailLogs, faxLogs, printLogs]) button.disabled = isBusy;
    };
    setBusy(true);
    await this.#send('fax', isWhole ? number : null);
    setBusy(false);
  }

  async #createImages(): Promise<void> {
    const { logDates, statusMessage } = this.view;
    statusMessage.show(' Creating log images!', true);
    let areAllSaved = true;
    for (const date of datesOf(logDates.value as DayRange)) {
      const name = `daily-log-${formatDate('MMM-DD-YYYY', date)}`;
      try {
        await saveToGallery(await drawLogSheet(this.app, logOn(this.app, date)), name);
        if (isPhone()) toastSuccess(`Saved ${name} to gallery.`);
      } catch (error) {
        areAllSaved = false;
        console.error(`Failed to generate log image [${(error as Error).message}]`, error);
        toastError(`Failed to save ${name}`);
      }
    }
    statusMessage.hide();
    if (areAllSaved) {
      const [title, text] = isPhone() ? savedOnPhone : savedByBrowser;
      await confirm(this.owner, title, text);
    }
  }
}
