import { settings } from '../../platform/settings.ts';
import type { AppServices } from '../../ui/AppServices.ts';
import { Template, tag } from '../../ui/binder.ts';
import { Page } from '../../ui/Page.ts';
import './legal.css';
import html from './PrivacyPage.html?raw';

const template = new Template('PrivacyPage', html);

export class PrivacyPage extends Page {
  override readonly header = { title: 'KOVRELIN', done: null };
  protected readonly view = template.bind(this.owner, { contactEmail: tag('a') });

  constructor(app: AppServices) {
    super(app);
    const { contactEmail: mailbox } = settings;
    if (mailbox === null) return;
    this.view.contactEmail.textContent = mailbox;
    this.view.contactEmail.href = `mailto:${mailbox}`;
  }
}
