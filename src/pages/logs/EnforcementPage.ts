import send from '@tabler/icons/outline/send.svg?raw';
import { dateInZone } from '../../time/zones.ts';
import { onTap, Template } from '../../ui/binder.ts';
import { registerIcons } from '../../ui/icons.ts';
import { Page } from '../../ui/Page.ts';
import './EnforcementPage.css';
import html from './EnforcementPage.html?raw';

registerIcons({ send });

const template = new Template('EnforcementPage', html);

/** Where a driver begins at the roadside: the officer reads the logs on the phone, or gets them sent. */
export class EnforcementPage extends Page {
  override readonly header = { title: 'KOVRELIN', back: null, done: null, menus: true };
  protected readonly view = template.bind(this.owner, {
    viewLogs: onTap(() => this.app.history.goTo('EnforcementView')),
    sendLogs: onTap(() => this.#sendLogs()),
  });

  override shown(): void {
    this.app.history.clear();
  }

  #sendLogs(): void {
    const { clock, dates, history, sendLogParameters } = this.app;
    const today = dateInZone(clock.now(), dates.getTerminalTimeZone());
    Object.assign(sendLogParameters, {
      startDate: today.subtract({ days: 7 }),
      endDate: today,
      rangeLocked: true,
      format: 'Format 000',
      terminal: null,
    });
    history.goTo('EmailFaxPage');
  }
}
