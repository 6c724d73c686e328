import type { LocalNotificationsPlugin } from '@capacitor/local-notifications';
import { platformName } from './device.ts';

type Plugin = Pick<
  LocalNotificationsPlugin,
  | 'cancel'
  | 'checkPermissions'
  | 'getPending'
  | 'removeAllDeliveredNotifications'
  | 'requestPermissions'
  | 'schedule'
>;
interface Module {
  readonly LocalNotifications: Plugin;
}

/** Phones number their notifications. The same text always gives the same number, also after a restart. */
export function notificationNumber(id: string): number {
  let number = 0;
  for (const character of id) number = (Math.imul(number, 31) + (character.codePointAt(0) as number)) | 0;
  return number;
}

/**
 * Notifications that appear at their time even when the app is not in front. A browser shows them only while the app
 * is open in it.
 */
export class LocalNotification {
  /** Withdrawing and scheduling take several steps: one waits for the other, or the new ones would be withdrawn too. */
  #last: Promise<void> = Promise.resolve();

  constructor(
    private readonly load: () => Promise<Module> = () => import('@capacitor/local-notifications'),
  ) {}

  /** A notification with an id that is already scheduled takes its place. */
  schedule(at: number, id: string, title: string, text: string): Promise<void> {
    return this.#next('schedule a notification', async ({ LocalNotifications }) => {
      let { display } = await LocalNotifications.checkPermissions();
      // Android shows one question at a time, and `DevicePermissions` asks them all.
      if (display === 'prompt' && platformName() !== 'android') {
        ({ display } = await LocalNotifications.requestPermissions());
      }
      if (display !== 'granted') return console.warn('Notifications are not allowed on this phone.');
      await LocalNotifications.schedule({
        notifications: [
          {
            id: notificationNumber(id),
            title,
            body: text,
            // An iPhone has no sound but one that is named. It takes its own where no file has that name.
            sound: 'default',
            // Else Android waits until somebody takes up the phone.
            schedule: { at: new Date(at), allowWhileIdle: true },
            ongoing: false,
          },
        ],
      });
    });
  }

  /** Withdraws all that are still to be shown, but for those with these ids. */
  withdraw(except: readonly string[] = []): Promise<void> {
    return this.#next('withdraw the notifications', (module) => withdrawPending(module, except));
  }

  /** Withdraws all that are still to be shown, and takes away those that are. */
  cancelAll(): Promise<void> {
    return this.#next('withdraw the notifications', async (module) => {
      await withdrawPending(module);
      await module.LocalNotifications.removeAllDeliveredNotifications();
    });
  }

  #next(what: string, action: (module: Module) => Promise<void>): Promise<void> {
    this.#last = this.#last
      .then(async () => action(await this.load()))
      .catch((error) => console.warn(`Failed to ${what}.`, error));
    return this.#last;
  }
}

async function withdrawPending({ LocalNotifications }: Module, except: readonly string[] = []) {
  const kept = except.map(notificationNumber);
  const pending = (await LocalNotifications.getPending()).notifications;
  const notifications = pending.filter(({ id }) => !kept.includes(id));
  if (notifications.length > 0) await LocalNotifications.cancel({ notifications });
}
