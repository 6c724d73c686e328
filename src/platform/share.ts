import { isPhone } from './device.ts';

interface Shared {
  readonly title: string;
  readonly text: string;
  readonly url: string | undefined;
}

/**
 * Opens the phone's share sheet. A browser without one copies the text instead: then the answer is "copied", and the
 * driver has to be told.
 */
export async function share(what: Shared): Promise<'shared' | 'copied' | 'cancelled'> {
  try {
    if (isPhone()) {
      const { Share } = await import('@capacitor/share');
      await Share.share(what);
    } else if (navigator.share) {
      await navigator.share(what);
    } else {
      await navigator.clipboard.writeText(what.url ? `${what.text}\n${what.url}` : what.text);
      return 'copied';
    }
    return 'shared';
  } catch (error) {
    const { message, name } = error as Error;
    if (name === 'AbortError' || /cancel/i.test(message)) return 'cancelled';
    throw error;
  }
}
