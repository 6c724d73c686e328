import type { AccountService } from './AccountService.ts';
import type { LogCache } from './LogCache.ts';
import type { PageHistory } from './PageHistory.ts';
import type { RecapManager } from './RecapManager.ts';
import type { StorageKeys } from './StorageKeys.ts';
import type { TaskManager } from './TaskManager.ts';

interface Surroundings {
  readonly account: AccountService;
  readonly cache: LogCache;
  readonly history: PageHistory;
  readonly keys: StorageKeys;
  readonly recap: RecapManager;
  readonly tasks: TaskManager;
}

/** Goes on with the work of the driver whose records are on this phone. */
export async function takeUpWork({
  account,
  cache,
  history,
  keys,
  recap,
  tasks,
}: Surroundings): Promise<void> {
  cache.loadAll();
  if (keys.isInSetup(account.getLocalUser()?.accountId ?? null)) {
    history.setInitialSetup(true);
    // The dashboard asks for a carrier and a vehicle that are missing; only the rules of the log nobody else asks for.
    await history.goTo('SettingsSetupPage');
    return;
  }
  tasks.held = false;
  tasks.start();
  await history.goTo('DashboardPage');
  recap.scheduleRecompute(0);
}
