import type { AppServices } from '../../ui/AppServices.ts';
import type { Owner } from '../../ui/owner.ts';
import { toastError } from '../../ui/shell/toasts.ts';

const patience = 10_000;

/** The button that asks where the phone is. The place has a name soon; a street address may follow. */
export class LocationRefresh {
  #answers = 0;
  /** Null while nothing is asked. */
  #stopWaiting: (() => void) | null = null;

  constructor(
    private readonly app: Pick<AppServices, 'clock' | 'events' | 'location'>,
    private readonly button: HTMLIonButtonElement,
    owner: Owner,
    onAddress: () => void,
  ) {
    this.#showBusy(false);
    button.addEventListener('click', () => this.#start());
    owner.own(() => this.stop());
    owner.own(
      app.events.on('AddressChanged', () => {
        if (this.#stopWaiting === null) return;
        this.#answers++;
        if (!app.location.isOnlineAddressExpected) this.stop();
        onAddress();
      }),
    );
  }

  #start(): void {
    const { clock, location } = this.app;
    this.#answers = 0;
    this.#stopWaiting = clock.after(patience, () => this.#giveUp());
    this.#showBusy(true);
    location.refreshLocation();
  }

  /** Whatever is still to come changes nothing any more. */
  stop(): void {
    this.#stopWaiting?.();
    this.#stopWaiting = null;
    this.#showBusy(false);
  }

  #giveUp(): void {
    toastError(this.#answers === 0 ? 'Failed to refresh location' : 'Failed to lookup location using google');
    this.stop();
  }

  #showBusy(isBusy: boolean): void {
    const sign = document.createElement(isBusy ? 'ion-spinner' : 'ion-icon');
    sign.ariaHidden = 'true';
    sign.slot = 'start';
    if (!isBusy) sign.setAttribute('icon', 'refresh');
    this.button.disabled = isBusy;
    this.button.replaceChildren(sign, isBusy ? 'Refreshing Location' : 'Refresh Location');
  }
}
