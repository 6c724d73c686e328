import type { AppServices } from '../../ui/AppServices.ts';

/** Goes on with the work of the driver whose records are on this phone. */
export async function takeUpWork({ cache, history, recap, tasks }: AppServices): Promise<void> {
  cache.loadAll();
  tasks.held = false;
  tasks.start();
  await history.goTo('DashboardPage');
  recap.scheduleRecompute();
}
