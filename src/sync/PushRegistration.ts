import type { settings } from '../platform/settings.ts';
import { shellPlugin } from '../platform/shellPlugins.ts';
import type { AccountService } from '../services/AccountService.ts';
import type { AppEvents } from '../services/events.ts';

/** What it needs of the other services and of the build. */
interface PushSurroundings {
  readonly events: AppEvents;
  readonly account: Pick<AccountService, 'getLocalUser'>;
  readonly push: (typeof settings)['push'];
}
const banner = (text: string) => ['', '='.repeat(20), text, '='.repeat(20), ''].join('\n');

/**
 * Tells the operator's push server whose phone this is. An incoming notification only wakes the phone: what the app has
 * to know comes over the message bus.
 */
export class PushRegistration {
  readonly #with: PushSurroundings;
  #hasFailed = false;

  constructor(surroundings: PushSurroundings) {
    this.#with = surroundings;
    surroundings.events.on('LocalUserAvailable', () => this.registerForUser());
  }

  registerForUser(): void {
    const accountId = this.#with.account.getLocalUser()?.accountId;
    if (accountId && !this.#hasFailed) this.register(accountId);
  }

  register(alias: string): void {
    const onNotification = ({ alert }: { readonly alert: string }) =>
      console.info(`Received a push notification ${alert}`);
    // The plug-in may call it by its name on the page.
    Object.assign(globalThis, { onNotification });
    const { serverAddress, senderId, android, ios } = this.#with.push;
    const plugin = shellPlugin('push');
    const needed = [serverAddress, senderId, ...Object.values(android), ...Object.values(ios)];
    if (!plugin || needed.includes(null)) {
      console.info('Push notifications are not available.');
      return;
    }
    const variant = ({ variantId, secret }: typeof android) => ({
      variantID: variantId,
      variantSecret: secret,
    });
    try {
      plugin.register(
        onNotification,
        () => console.info(banner('Push notification registration succeeded.')),
        () => {
          console.error(banner('Push notification registration failed.'));
          this.#hasFailed = true;
        },
        {
          pushServerURL: `${serverAddress}/ag-push/`,
          sendMetricInfo: true,
          alias,
          android: { senderID: senderId, ...variant(android) },
          ios: variant(ios),
        },
      );
    } catch (error) {
      console.error('\n\n\n\nFAILED TO REGISTER FOR PUSH NOTIFICATIONS.\n\n\n', error);
    }
  }

  /** At sign-out. The device stays registered until the next driver takes it over. */
  destroy(): void {
    console.info('The push registration is over.');
    this.#hasFailed = false;
  }
}
