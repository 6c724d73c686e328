import lock from '@tabler/icons/outline/lock.svg?raw';
import lockOpen from '@tabler/icons/outline/lock-open.svg?raw';
import type { Driver } from '../../records/index.ts';
import type { AppServices } from '../../ui/AppServices.ts';
import { registerIcons } from '../../ui/icons.ts';

registerIcons({ lock, 'lock-open': lockOpen });

/** What lets an account that lists the driver have his records; it is open until the driver ends it. */
export const openAuthorization = ({ daos }: AppServices, { accountId, assetId }: Driver) =>
  daos.DriverAuthorization.findOpenByAccountIdAndAssetId(accountId, assetId);

/** "Authorize Account (northline)" */
export const accountTitle = (what: string, { selected }: AppServices): string => {
  const driver = selected.get('Driver');
  return driver ? `${what} Account (${driver.accountId})` : `${what} Account`;
};
