import type { AppServices } from '../../ui/AppServices.ts';

/** The first-time set-up is over, finished or not: the driver's records are exchanged for the first time. */
export function endSetup({ account, keys, sync }: AppServices): void {
  try {
    account.beginFirstSync();
    sync.syncAll();
  } catch (error) {
    console.error('Failed to run initialization during initial setup.', error);
  }
  keys.remove('setup.account');
}
