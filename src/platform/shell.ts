import { App } from '@capacitor/app';
import type { Clock } from './clock.ts';
import { attempt, isPhone, platformName } from './device.ts';

/** Ends when the shell around the web view answers, and fails when it has not done so within `limit` ms. */
export function shellReady(clock: Clock, limit = 10_000): Promise<void> {
  return new Promise((resolve, reject) => {
    const stopWaiting = clock.after(limit, () => reject(new Error('The app shell does not answer.')));
    const answered = () => {
      stopWaiting();
      resolve();
    };
    // A refusal is an answer too: one plug-in that is missing does not make the others useless.
    App.getState().then(answered, answered);
  });
}

/**
 * Tells when the app goes to the background, when it returns, and when the phone's back button is pressed. In a
 * browser the tab is the app, and its back button belongs to the page address. Returns what ends it.
 */
export function onShellEvent(event: 'pause' | 'resume' | 'backButton', handler: () => void): () => void {
  // The overloads of `addListener` take one event name each.
  const listening = App.addListener(event as 'pause', handler);
  attempt(`promise to tell of "${event}"`, () => listening);
  return () => attempt('stop telling', async () => (await listening).remove());
}

/** Sends the app to the background, as Android's back button does on the first page. Elsewhere nothing happens. */
export function showPhoneHome(): void {
  if (platformName() === 'android') attempt('show its home screen', () => App.minimizeApp());
}

/** By itself it would go after ten seconds, as `capacitor.config.json` says. */
export function hideSplashScreen(): void {
  if (!isPhone()) return;
  attempt('hide the splash screen', async () => {
    const { SplashScreen } = await import('@capacitor/splash-screen');
    await SplashScreen.hide();
  });
}
