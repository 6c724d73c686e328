import type { AppServices } from '../AppServices.ts';
import type { Owner } from '../owner.ts';
import { confirm } from '../shell/popups.ts';
import type { SheetItem } from '../shell/sheets.ts';

export interface MenuItem extends SheetItem {
  choose(): void;
}

/** With "Logging: Manual" the driver wants none. */
export const offersSuggestions = ({ settings }: AppServices) =>
  settings.getSetting('automatic.logging') !== 'Manual';

/** The dashboard's menu, as things stand now. */
export function headerMenu(app: AppServices, owner: Owner): MenuItem[] {
  const { account, history, location, sync } = app;
  const syncItem = sync.isSyncInProgress()
    ? { text: 'Cancel Sync', icon: 'refresh-off', choose: () => sync.cancel() }
    : { text: 'Sync', icon: 'refresh', choose: () => sync.syncAll() };
  const suggestions = { text: 'Suggested events', icon: 'bell', choose: () => history.goTo('AlertsPage') };
  return [
    syncItem,
    ...(offersSuggestions(app) ? [suggestions] : []),
    {
      text: 'Refresh Location',
      icon: 'current-location',
      choose: () => location.requestPosition(),
    },
    { text: 'Sign out', icon: 'logout', choose: () => confirmSignOut(owner, account) },
  ];
}

/** The menu of the log day. */
export function logMenu({ history, selectedDutyStatusEvent }: AppServices): MenuItem[] {
  return [
    {
      text: 'Log Graph',
      icon: 'chart-line',
      choose() {
        selectedDutyStatusEvent.clear();
        history.goTo('EditLogsPage');
      },
    },
    { text: 'Log Form', icon: 'clipboard-text', choose: () => history.goTo('DriverLogFormPage') },
  ];
}

/** Signs out if the driver means it. True when that has happened. */
export async function confirmSignOut(owner: Owner, account: AppServices['account']): Promise<boolean> {
  const question =
    'Signing out will delete all local data, for this account, are you sure you want to logout?';
  const warning = account.hasUnsentChanges()
    ? ' Some records have not reached the server yet and will be lost.'
    : '';
  const isSure = await confirm(owner, 'Sign out?', question + warning);
  if (!isSure) return false;
  // The server may take a while, and what the driver recorded meanwhile would be deleted.
  const cover = document.createElement('div');
  cover.id = 'loading';
  cover.setAttribute('role', 'status');
  cover.append(document.createElement('span'), 'Signing out...');
  document.body.append(cover);
  await account.signOut().finally(() => cover.remove());
  return true;
}
