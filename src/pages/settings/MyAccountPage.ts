import { fullName } from '../../records/index.ts';
import { onTap, Template, text } from '../../ui/binder.ts';
import { once } from '../../ui/forms/once.ts';
import { confirmSignOut } from '../../ui/frame/headerMenus.ts';
import { Page } from '../../ui/Page.ts';
import html from './MyAccountPage.html?raw';

const template = new Template('MyAccountPage', html);

export class MyAccountPage extends Page {
  override readonly header = { title: 'Account', done: null };
  readonly #driver = this.app.selected.get('Driver');
  protected readonly view = template.bind(this.owner, {
    driverName: text(this.#driver ? fullName(this.#driver.firstName, this.#driver.lastName) : 'Not found'),
    driverEmail: text(this.#driver?.email ?? 'Not found'),
    signoutButton: onTap(once(async () => void (await confirmSignOut(this.owner, this.app.account)))),
    changePasswordButton: onTap(() => this.app.history.goTo('ChangePasswordPage')),
  });
}
