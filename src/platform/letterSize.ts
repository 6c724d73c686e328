import { attempt, platformName } from './device.ts';

/**
 * Takes the letter size that the driver has set on the phone for that of the page, from which all other sizes follow. By
 * itself, Android's web view would enlarge each text in its place, past what the screen has room for.
 */
export function takeLetterSize(): void {
  if (platformName() !== 'android') return;
  attempt('tell its letter size', async () => {
    const { TextZoom } = await import('@capacitor/text-zoom');
    const { value } = await TextZoom.getPreferred();
    document.documentElement.style.fontSize = `${value * 100}%`;
    await TextZoom.set({ value: 1 });
  });
}
