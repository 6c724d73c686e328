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

const halfIn = (language?: string) => new Intl.NumberFormat(language).format(0.5);
let half = halfIn();

/** Asks the phone for its own language. Until it answers, that of the web view counts, which may be another one. */
export const learnLanguage = () =>
  attempt('tell its language', async () => {
    const { Device } = await import('@capacitor/device');
    half = halfIn((await Device.getLanguageTag()).value);
  });

/** Whether numbers are written as "0,5" on this phone. */
export const writesDecimalComma = () => half === '0,5';
