import { boxWith, textBox } from '../../ui/fields/textBoxes.ts';
import { askServer, busyButton } from '../../ui/forms/askServer.ts';
import { formOf, row, validation, wideButton } from '../../ui/forms/formOf.ts';
import { Page } from '../../ui/Page.ts';
import { toastSuccess } from '../../ui/shell/toasts.ts';

const shortestPassword = 5;

const passwordBox = (autocomplete: 'current-password' | 'new-password') =>
  boxWith({ type: 'password', autocomplete }, textBox);

export class ChangePasswordPage extends Page {
  override readonly header = { title: 'Change Password', done: null };
  protected readonly view = formOf(this.owner, 'content', {
    oldPassword: row('Old Password:', passwordBox('current-password')),
    password: row('New Password:', passwordBox('new-password')),
    password2: row('New Password Again:', passwordBox('new-password')),
    ...validation,
    changePasswordButton: wideButton('Change Password', null, () => this.#change()),
  });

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
      const onReply = (_: unknown, isAwaited: boolean) => this.#onChanged(chosen, isAwaited);
      try {
        await askServer(this.app, this.owner, wait, 'changePassword', passwords, onReply);
        this.app.history.back();
      } catch (error) {
        console.error('The password was not changed.', error);
        validationPanel.addMessage('Failed to change password.');
      }
    }
  }

  #onChanged(password: string, isAwaited: boolean): void {
    if (!isAwaited) {
      this.view.validationPanel.clear();
      toastSuccess('Your password has been changed.');
    }
    // For the next silent sign-in.
    const { account } = this.app;
    const user = account.getLocalUser()?.copy();
    if (user) account.setLocalUser(Object.assign(user, { password }));
  }
}
