import { Carrier, DriverTerminal } from '../../records/index.ts';
import { onTap, Template, text, type Widgets } from '../../ui/binder.ts';
import { rowsFrom } from '../../ui/fields/RenderedList.ts';
import { ListPage } from '../../ui/forms/ListPage.ts';
import '../../ui/records/logRows.css';
import html from './CarrierItemSelectPage.html?raw';

const template = new Template('CarrierItemSelectPage', html);
const rowTemplate = template.row('carrier-item');

/** The known carriers for which the driver does not work at present. */
export class CarrierItemSelectPage extends ListPage {
  override readonly header = { title: 'Account', done: null };
  protected readonly changes = { types: [Carrier], delay: 100, onLoad: true };
  protected readonly view = template.bind(this.owner, {
    carriers: rowsFrom(rowTemplate, (carrier: Carrier) => this.#row(carrier)),
  });

  protected refresh(): void {
    const { cache, clock } = this.app;
    const now = clock.now();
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
    this.view.carriers.items = carriers;
    this.setHeader({ title: carriers.length === 0 ? 'No Carriers' : 'Account' });
  }

  #row(carrier: Carrier): Widgets {
    return {
      'carrier-item': onTap(() => {
        this.app.selectedCarrier.carrier = carrier;
        this.app.history.goTo('TerminalSelectPage');
      }),
      name: text(carrier.name),
    };
  }
}
