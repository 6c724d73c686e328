import { placeText } from '../../records/index.ts';
import { ListPage } from '../../ui/forms/ListPage.ts';

/** The terminals of the selected carrier. */
export class TerminalSelectPage extends ListPage {
  override readonly header = { title: 'Account', done: null };
  protected override readonly headings = { terminalList: 'Select Terminal' };

  protected rows() {
    const { cache, history, selected, selectedCarrier } = this.app;
    const terminals = cache.terminalsOfCarrier(selectedCarrier.carrier?.uuid ?? null);
    this.setHeader({ title: terminals.length === 0 ? 'No Terminals' : 'Account' });
    return {
      terminalList: terminals.map((terminal) => ({
        title: placeText(terminal),
        open() {
          selected.put('Terminal', terminal);
          history.goTo('DriverTerminalFormPage');
        },
      })),
    };
  }
}
