import { settings } from '../../platform/settings.ts';
import { share } from '../../platform/share.ts';
import { toastError, toastSuccess } from './toasts.ts';

const text =
  'I found this great new electronic daily log app called KOVRELIN, and I thought you might be interested';

/** Lets the driver tell others of the app. */
export async function shareApp(): Promise<void> {
  try {
    const answer = await share({ title: 'KOVRELIN', text, url: settings.appAddress ?? undefined });
    if (answer === 'copied') toastSuccess('Copied. Paste it into a message.');
  } catch (error) {
    console.error('The app could not be shared.', error);
    toastError('Sharing failed.');
  }
}
