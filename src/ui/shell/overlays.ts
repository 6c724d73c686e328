import { menuController } from '@ionic/core/components';
import '../ionic.ts';
import type { Owner } from '../owner.ts';
import { raiseShield } from './PageShell.ts';

type OverlayElement =
  HTMLIonActionSheetElement | HTMLIonAlertElement | HTMLIonModalElement | HTMLIonPopoverElement;

interface Overlay {
  close(): void;
  /** The role of the button that closed it, "backdrop" after a tap beside it, `null` for any other end. */
  readonly closed: Promise<string | null>;
}

/** The topmost last. */
const openOverlays: Overlay[] = [];

/**
 * Shows an overlay that goes with its owner. It counts as open from this moment, although Ionic takes a while to
 * bring it up, and closing it meanwhile keeps it from staying.
 */
export function openOverlay(owner: Owner, creation: Promise<OverlayElement>): Overlay {
  let wanted = true;
  const removeShield = raiseShield();
  const show = async () => {
    try {
      // Ionic waits with the creation until the components are there.
      await import('../ionicLater.ts');
      const element = await creation;
      if (!wanted) {
        element.remove();
        return null;
      }
      const dismissal = element.onDidDismiss();
      await element.present();
      removeShield();
      return (await dismissal).role ?? null;
    } catch (error) {
      console.error('An overlay could not be shown.', error);
      return null;
    } finally {
      removeShield();
      openOverlays.splice(openOverlays.indexOf(overlay), 1);
      forget();
    }
  };
  const close = async () => {
    wanted = false;
    const element = await creation;
    // Ionic itself lets this wait until the overlay is up.
    if (element.isConnected) await element.dismiss();
  };
  const overlay: Overlay = { close, closed: Promise.resolve().then(show) };
  openOverlays.push(overlay);
  const forget = owner.own(close);
  return overlay;
}

/** Whether the driver is at something that lies over the page: a question, a sheet or a side menu. */
export const isPageCovered = () =>
  openOverlays.length > 0 || document.querySelector('ion-menu.show-menu') !== null;

/**
 * What the phone's back button does first: closes the topmost overlay, else an open menu. False without either. While the
 * driver has to wait, it does nothing.
 */
export async function closeTopmost(): Promise<boolean> {
  if (document.getElementById('loading') !== null) return true;
  const top = openOverlays.at(-1);
  if (top !== undefined) {
    top.close();
    return true;
  }
  const menu = await menuController.getOpen();
  await menu?.close();
  return menu !== undefined;
}
