import type { LogCache } from './cache/LogCache.ts';
import type { RecapManager } from './hours/RecapManager.ts';
import type { PageHistory } from './PageHistory.ts';
import type { TaskManager } from './TaskManager.ts';

interface Surroundings {
  readonly cache: LogCache;
  readonly history: PageHistory;
  readonly recap: RecapManager;
  readonly tasks: TaskManager;
}

/** Goes on with the work of the driver whose records are on this phone. */
export async function takeUpWork({ cache, history, recap, tasks }: Surroundings): Promise<void> {
  cache.loadAll();
  if (history.initialSetup) {
    // The dashboard asks for a carrier and a vehicle that are missing, but nobody else for the rules of the log.
    await history.goTo('SettingsSetupPage');
    return;
  }
  tasks.held = false;
  tasks.start();
  await history.goTo('DashboardPage');
  recap.recompute();
}
