/*
 * Lists the carriers a driver could still join and leads from a tapped one to its terminals. The
 * rows are worked out from the cache and the current time whenever `rows` is called.
 */
import { Carrier, DriverTerminal } from '../../records/index.ts';
import { ListPage } from '../../ui/forms/ListPage.ts';

/** The known carriers for which the driver does not work at present. */
export class CarrierItemSelectPage extends ListPage {
  override readonly header = { title: 'Account', done: null };
  protected override readonly headings = { carriers: 'Select Carrier' };

  protected rows() {
    const { cache, clock, history, selectedCarrier } = this.app;
    const now = clock.now();
    // Work without an end date or with one still ahead counts as present; an end exactly now no
    // longer does.
    const present = cache
      .list(DriverTerminal)
      .filter(({ dateTerminated }) => dateTerminated === null || dateTerminated > now)
      .map(({ carrierUuid }) => carrierUuid);
    const carriers = cache
      .list(Carrier)
      .filter(
        ({ accountId, deleted, uuid }) =>
          !deleted && !present.includes(uuid) && cache.isAuthorised(accountId),
      );
    this.setHeader({ title: carriers.length === 0 ? 'No Carriers' : 'Account' });
    return {
      carriers: carriers.map((carrier) => ({
        title: carrier.name,
        // The terminal page is opened only after the carrier is selected, so it can find it there.
        open() {
          selectedCarrier.carrier = carrier;
          history.goTo('TerminalSelectPage');
        },
      })),
    };
  }
}
