import { systemClock } from './clock.ts';
import { isPhone } from './device.ts';

/** A tab that is loaded anew may take a moment to let go. */
const patience = 1000;
const lock = 'app';

/**
 * Ends once no other tab of the browser has the app open; `wait` is called when that takes a while. All tabs share one
 * storage, and two apps would delete what each other has just stored.
 */
export function onlyTab(wait: () => void): Promise<void> {
  // A phone has no tabs, and old browsers no locks.
  const locks = isPhone() ? undefined : (navigator.locks as LockManager | undefined);
  if (!locks) return Promise.resolve();
  const stopWaiting = systemClock.after(patience, async () => {
    // A busy computer may take as long without another tab.
    const { pending = [] } = await locks.query();
    if (pending.some(({ name }) => name === lock)) wait();
  });
  return new Promise<void>((resolve) => {
    const keepLock = () => {
      resolve();
      return new Promise(() => {});
    };
    locks.request(lock, keepLock).catch((error) => {
      console.error('Whether another tab has the app open is not known.', error);
      resolve();
    });
  }).finally(stopWaiting);
}
