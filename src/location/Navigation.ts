import { settings } from '../platform/settings.ts';
import { shellPlugin } from '../platform/shellPlugins.ts';

/** Whether there is anything that could lead the driver to a destination. */
export const canNavigate = (): boolean =>
  shellPlugin('launchnavigator') !== null || settings.maps.directionsAddress !== null;

/** Hands a destination to the phone's navigation app, or to the web page with directions where there is none. */
export function navigate(destination: string): void {
  const navigator = shellPlugin('launchnavigator');
  if (navigator === null) {
    openDirections(destination);
    return;
  }
  navigator.navigate(
    destination,
    null,
    () => console.info('Successfully launched navigator.'),
    (error) => {
      console.error('Failed to launch navigator.', error);
      openDirections(destination);
    },
  );
}

function openDirections(destination: string): void {
  const { directionsAddress } = settings.maps;
  if (directionsAddress === null) {
    console.error('Failed to open new tab for directions.');
    return;
  }
  const query = new URLSearchParams({ saddr: 'Current Location', daddr: destination });
  // With `noopener` the answer is always null, so it tells nothing.
  window.open(`${directionsAddress}?${query}`, '_blank', 'noopener');
}
