import { attempt, platformName } from './device.ts';

/** An iPhone would push the whole page up when the keyboard opens, and lay a bar on top of it. */
export function disableKeyboardScroll(): void {
  if (platformName() !== 'ios') return;
  attempt('keep the page still under the keyboard', async () => {
    const { Keyboard } = await import('@capacitor/keyboard');
    await Keyboard.setScroll({ isDisabled: true });
    await Keyboard.setAccessoryBarVisible({ isVisible: false });
  });
}
