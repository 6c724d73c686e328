import { settings } from '../../platform/settings.ts';
import type { AppServices } from '../../ui/AppServices.ts';
import { show, Template, tag } from '../../ui/binder.ts';
import { Page } from '../../ui/Page.ts';
import html from './HelpPage.html?raw';
import './help.css';
import { showHelp } from './helpFrame.ts';

const template = new Template('HelpPage', html);

const { helpAddress } = settings.supportDesk;

/** The support desk's pages, where its own screens can't be used. */
export class HelpPage extends Page {
  override readonly header = { title: 'Help & FAQ', done: null };
  protected readonly view = template.bind(this.owner, {
    notSetUp: (note) => show(note, helpAddress === null),
    helpFrame: tag('iframe'),
  });

  constructor(app: AppServices) {
    super(app);
    const { helpFrame } = this.view;
    if (helpAddress === null) helpFrame.remove();
    else showHelp(this.owner, helpFrame, helpAddress);
  }
}
