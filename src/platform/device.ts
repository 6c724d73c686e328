import { Capacitor } from '@capacitor/core';

type PlatformName = 'ios' | 'android' | 'web';

/** "web" in every browser, also in one on a phone. */
export const platformName = () => Capacitor.getPlatform() as PlatformName;

/** Whether the app runs in its own shell on a phone, where plug-ins answer. */
export const isPhone = () => Capacitor.isNativePlatform();

/** For what the phone may refuse without harm: nothing of it reaches the caller. */
export async function attempt(what: string, action: () => Promise<unknown>): Promise<void> {
  try {
    await action();
  } catch (error) {
    console.error(`The phone did not ${what}.`, error);
  }
}
