import { alertController } from '@ionic/core/components';
import type { Owner } from '../owner.ts';
import { openOverlay } from './overlays.ts';

/** Asks the driver. Null: the question was closed without an answer, or went with its owner. */
export async function ask(
  owner: Owner,
  title: string,
  content: string,
  okText = 'OK',
  cancelText = 'Cancel',
): Promise<boolean | null> {
  const alert = alertController.create({
    header: title,
    message: content,
    backdropDismiss: false,
    buttons: [
      { text: cancelText, role: 'cancel' },
      { text: okText, role: 'ok' },
    ],
  });
  const role = await openOverlay(owner, alert).closed;
  return role === 'ok' || (role === 'cancel' ? false : null);
}

/** The same where only the OK button changes anything. */
export const confirm = async (...question: Parameters<typeof ask>): Promise<boolean> =>
  (await ask(...question)) === true;

/** Tells the driver something; ends when it has been read. */
export async function alert(owner: Owner, title: string, content: string): Promise<void> {
  await openOverlay(owner, alertController.create({ header: title, message: content, buttons: ['OK'] }))
    .closed;
}

export const notFound = (owner: Owner, content: string) => alert(owner, 'Not found', content);

/** The typed password. `null` however else the question ends, so that it can always be asked again. */
export async function askPassword(
  owner: Owner,
  title: string,
  okText: string,
  cancelText: string,
): Promise<string | null> {
  let password = '';
  const alert = alertController.create({
    header: title,
    backdropDismiss: false,
    inputs: [{ type: 'password', name: 'password', attributes: { 'aria-label': 'Password' } }],
    buttons: [
      { text: cancelText, role: 'cancel' },
      {
        text: okText,
        role: 'ok',
        handler: (values: { password: string }) => {
          password = values.password;
          return password !== '';
        },
      },
    ],
  });
  return (await openOverlay(owner, alert).closed) === 'ok' ? password : null;
}
