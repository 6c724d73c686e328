import { Template } from '../../ui/binder.ts';
import { Page } from '../../ui/Page.ts';
import { SettingList } from './SettingList.ts';
import html from './SettingsSetupPage.html?raw';

const template = new Template('SettingsSetupPage', html);

/** The last step of the set-up: by which rules the log is kept. */
export class SettingsSetupPage extends Page {
  override readonly header = { title: 'Log Settings', back: 'Back', done: null };
  protected readonly view = template.bind(this.owner, {
    settings: (element, owner) => new SettingList(element, owner, this.app, true, () => this.#offerDone()),
  });

  protected override onDone(): void {
    this.app.history.goTo('DashboardPage');
  }

  #offerDone(): void {
    this.setHeader({ done: this.view.settings.isComplete ? 'Done' : null });
  }
}
