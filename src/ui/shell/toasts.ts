import { toastController } from '@ionic/core/components';
import '../icons.ts';
import '../ionic.ts';

const looks = {
  danger: { icon: 'warning', duration: 4000 },
  success: { icon: 'check', duration: 2000 },
} as const;

/** In ms: enough to read one while others wait. */
const shortest = 1500;

/** Toasts share one place on the screen, so each waits until the one before it has been read. */
let last: Promise<void> = Promise.resolve();
/** Those on the screen and those that wait. */
const pending = new Set<string>();
let makeRoom = () => {};

function toast(color: keyof typeof looks, message: string, header?: string): void {
  const key = `${color} ${header} ${message}`;
  if (pending.has(key)) return;
  pending.add(key);
  makeRoom();
  last = last.then(async () => {
    try {
      await import('../ionicLater.ts');
      const element = await toastController.create({
        ...looks[color],
        color,
        header,
        message,
        position: 'bottom',
        // What stands below the page, the present status for one, stays in view.
        positionAnchor: document.querySelector<HTMLElement>('ion-footer:not(.removed)') ?? undefined,
      });
      const dismissal = element.onDidDismiss();
      await element.present();
      const read = new Promise((resolve) => setTimeout(resolve, shortest));
      makeRoom = () => void read.then(() => element.dismiss());
      if (pending.size > 1) makeRoom();
      await dismissal;
    } catch (error) {
      console.error(`A toast could not be shown: ${message}`, error);
    }
    makeRoom = () => {};
    pending.delete(key);
  });
}

export const toastError = (message: string) => toast('danger', message);
export const toastErrorTitled = (message: string, title: string) => toast('danger', message, title);
export const toastSuccess = (message: string) => toast('success', message);

/** Does what may fail, such as storing a record. The driver is told if it does. True once it is done. */
export function attempt(logged: string, told: string, act: () => void): boolean {
  try {
    act();
    return true;
  } catch (error) {
    console.error(logged, error);
    toastError(told);
    return false;
  }
}
