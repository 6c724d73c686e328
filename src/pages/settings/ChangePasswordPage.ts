import type { AppServices } from '../../ui/AppServices.ts';
import { Template, tag } from '../../ui/binder.ts';
import { FocusManager } from '../../ui/fields/FocusManager.ts';
import { textBox } from '../../ui/fields/textBoxes.ts';
import { validationPanel } from '../../ui/fields/ValidationPanel.ts';
import { askServer, busyButton } from '../../ui/forms/askServer.ts';
import { Page } from '../../ui/Page.ts';
import html from './ChangePasswordPage.html?raw';

const template = new Template('ChangePasswordPage', html);
const shortestPassword = 5;

export class ChangePasswordPage extends Page {
  override readonly header = { title: 'Change Password', done: null };
  protected readonly view = template.bind(this.owner, {
    oldPassword: textBox,
    password: textBox,
    password2: textBox,
    validationPanel,
    changePasswordButton: tag('ion-button', () => this.#change()),
  });

  constructor(app: AppServices) {
    super(app);
    const { oldPassword, password, password2 } = this.view;
    new FocusManager(this.element).fields = [oldPassword, password, password2];
  }

  async #change(): Promise<void> {
    const { changePasswordButton, oldPassword, password, password2, validationPanel } = this.view;
    const chosen = password.value;
    validationPanel.clear();
    if (chosen.length < shortestPassword) {
      validationPanel.addMessage('Password must be at least 5 characters.');
    } else if (password2.value !== chosen) {
      validationPanel.addMessage('Password does not match');
    } else {
      const wait = busyButton(changePasswordButton, 'Changing Password...');
      const passwords: [string, string] = [oldPassword.value, chosen];
      try {
        await askServer(this.app, this.owner, wait, 'changePassword', passwords, () => this.#keep(chosen));
        this.app.history.back();
      } catch (error) {
        console.error('The password was not changed.', error);
        validationPanel.addMessage('Failed to change password.');
      }
    }
  }

  /** For the next silent sign-in. */
  #keep(password: string): void {
    const { account } = this.app;
    const user = account.getLocalUser()?.copy();
    if (user) account.setLocalUser(Object.assign(user, { password }));
  }
}
