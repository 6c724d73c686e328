import { platformName } from '../platform/device.ts';
import { settings } from '../platform/settings.ts';
import { type SupportDeskPlugin, shellPlugin } from '../platform/shellPlugins.ts';
import { fullName, type LocalUser } from '../records/index.ts';
import type { PageHistory } from './PageHistory.ts';

type PhoneName = 'ios' | 'android';

interface Phone {
  readonly platform: PhoneName;
  readonly desk: SupportDeskPlugin;
}

/** The support desk's plug-in where there is one: on a phone whose shell has it. */
function phoneWithDesk(): Phone | null {
  const platform = platformName();
  const desk = shellPlugin('supportDesk');
  return platform === 'web' || desk === null ? null : { platform, desk };
}

/** The customer service on the phone. Nothing of it can disturb the app: its failures are only logged. */
export class SupportDesk {
  #installed = false;
  #receiveCount: (count: number) => void = () => {};

  constructor(
    private readonly history: Pick<PageHistory, 'goTo'>,
    private readonly findPhone: () => Phone | null = phoneWithDesk,
    private readonly identity = settings.supportDesk,
    private readonly storeAddress = settings.storeAddress,
  ) {}

  /** Once the shell is ready. Whoever is signed in by then has to be named with `login` right afterwards. */
  install(): void {
    const phone = this.findPhone();
    const { domain, key } = this.identity;
    const appId = phone && this.identity.appId[phone.platform];
    if (this.#installed || !phone || !key || !domain || !appId) return;
    this.#installed = true;
    guarded('install the support desk', () => {
      phone.desk.install(key, domain, appId);
      const nothing = () => {};
      const count = (waiting: number) => this.#receiveCount(waiting);
      phone.desk.registerConversationCallbacks(nothing, nothing, nothing, count, count);
    });
  }

  login({ firstName, lastName, email }: LocalUser): void {
    const desk = this.#installedDesk();
    if (!desk) return;
    guarded('set customer name and email in help desk', () => {
      desk.setNameAndEmail(fullName(firstName, lastName), email ?? '');
      desk.setUserIdentifier(email ?? '');
    });
  }

  /** The app's own help page serves wherever the support desk does not. */
  showFaqs(): void {
    const desk = this.#installedDesk();
    if (!desk || !guarded('show FAQs', () => desk.showFAQs())) {
      this.history.goTo('HelpPage');
    }
  }

  showConversation(): void {
    const desk = this.#installedDesk();
    if (desk) guarded('show conversation window', () => desk.showConversation());
  }

  /** Where the driver can be asked for a rating. */
  canRateApp(): boolean {
    const phone = this.findPhone();
    return phone !== null && this.storeAddress[phone.platform] !== null;
  }

  rateApp(): void {
    const phone = this.findPhone();
    const address = phone && this.storeAddress[phone.platform];
    if (phone && address) guarded('show rate app', () => phone.desk.showRateAlert(address));
  }

  /** Who shows how many answers wait for the driver. */
  setCountReceiver(receive: (count: number) => void): void {
    this.#receiveCount = receive;
  }

  #installedDesk(): SupportDeskPlugin | null {
    return this.#installed ? (this.findPhone()?.desk ?? null) : null;
  }
}

function guarded(what: string, action: () => void): boolean {
  try {
    action();
    return true;
  } catch (error) {
    console.error(`Failed to ${what}.`, error);
    return false;
  }
}
