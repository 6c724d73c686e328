/*
 * Adds two things to the shared carrier form: a search by DOT number that fills it in, and a check
 * that the number is still free in the driver's account. A number in use can lead to the terminals
 * of the carrier that has it, instead of a new carrier.
 */
import { Carrier, isBlank } from '../../records/index.ts';
import type { AppServices } from '../../ui/AppServices.ts';
import { confirm } from '../../ui/shell/popups.ts';
import { CarrierForm } from './CarrierForm.ts';
import { replaceStored } from './known.ts';
import { searchByNumber } from './searchByNumber.ts';

/** A carrier that the driver's account does not have yet. */
export class CarrierFormPage extends CarrierForm {
  override readonly header = { title: 'New Carrier', done: 'Next' };
  constructor(app: AppServices) {
    super(app);
    const { assetId, searchButton, validationPanel } = this.view;
    // Clears first, so that messages of repeated searches do not pile up.
    const say = (message: string) => {
      validationPanel.clear();
      validationPanel.addMessage(message);
    };
    searchByNumber(app, this.owner, assetId, searchButton, {
      found: (carrier) => {
        validationPanel.clear();
        this.fillIn(carrier);
      },
      // Hands the form an otherwise empty carrier that keeps the number searched for; a blank
      // number becomes null.
      notFound: (number) => {
        say('No match found.');
        this.fillIn(new Carrier({ assetId: isBlank(number) ? null : number }));
      },
      failed: () => say('No network connection'),
    });
  }

  protected open(): Carrier {
    return new Carrier();
  }

  /** A number that a deleted carrier had takes that one's place. */
  protected override async accept(carrier: Carrier): Promise<boolean> {
    const { cache, daos, history, selectedCarrier } = this.app;
    const { accountId, assetId } = carrier;
    const known = daos.Carrier.findAllLatestByAccountId(accountId).filter((one) => one.assetId === assetId);
    // One live carrier is enough to refuse the number, however many deleted ones share it.
    const live = known.find(({ deleted }) => !deleted);
    if (!live) {
      const deleted = known.at(-1);
      // Works on the carrier that `store` hands on afterwards, so it has to happen before this
      // returns.
      if (deleted) replaceStored(carrier, deleted);
      return true;
    }
    this.view.validationPanel.addMessage('DOT # already in use for another carrier.');
    // The driver already works for that carrier, so there is nothing to offer and the message is
    // all.
    if (cache.driverTerminalOfCarrier(live.uuid)) return false;
    // Selected before the question, so that the terminal page finds it after a yes.
    selectedCarrier.carrier = live;
    const question = `Carrier ${live.name} already exists with the same DOT # would you like to assign this existing carrier?`;
    if (await confirm(this.owner, 'Carrier Exists', question)) history.goTo('TerminalSelectPage');
    // False even after a yes: the carrier typed in here must not be stored.
    return false;
  }
}
