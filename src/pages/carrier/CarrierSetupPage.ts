import search from '@tabler/icons/outline/search.svg?raw';
import type { AppServices } from '../../ui/AppServices.ts';
import { onTap, Template, tag } from '../../ui/binder.ts';
import { textBox } from '../../ui/fields/textBoxes.ts';
import { registerIcons } from '../../ui/icons.ts';
import { Page } from '../../ui/Page.ts';
import { alert, notFound } from '../../ui/shell/popups.ts';
import html from './CarrierSetupPage.html?raw';
import { searchByNumber } from './searchByNumber.ts';

registerIcons({ search });

const template = new Template('CarrierSetupPage', html);

/** The first step of a new driver: for which carrier he works. */
export class CarrierSetupPage extends Page {
  override readonly header = { title: 'Carrier Settings', back: null, done: 'Skip' };
  protected readonly view = template.bind(this.owner, {
    assetId: textBox,
    search: tag('ion-button'),
    manual: onTap(() => this.#goOn()),
  });

  constructor(app: AppServices) {
    super(app);
    const { assetId, search } = this.view;
    searchByNumber(app, this.owner, assetId, search, {
      found: (carrier) => {
        app.selectedCarrier.carrier = carrier;
        this.#goOn();
      },
      notFound: (number) =>
        notFound(
          this.owner,
          `We could not find a carrier record with DOT# ${number}. Please try a different number or enter your carrier information manually.`,
        ),
      failed: () =>
        alert(
          this.owner,
          'No connection',
          'We could not establish a connection to our server to search for a carrier by DOT #.',
        ),
    });
  }

  /** The driver can name his carrier later, on the account page. */
  protected override onDone(): void {
    this.app.history.goTo('VehicleTypePage');
  }

  #goOn(): void {
    this.app.history.goTo('CarrierSetupFormPage');
  }

  /** The phone's back button leaves the set-up from here, not for the sign-in page. */
  override shown(): void {
    this.app.history.clear();
  }
}
