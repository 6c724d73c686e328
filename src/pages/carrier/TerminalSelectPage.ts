import { placeText, Terminal } from '../../records/index.ts';
import { onTap, Template, text, type Widgets } from '../../ui/binder.ts';
import { rowsFrom } from '../../ui/fields/RenderedList.ts';
import { ListPage } from '../../ui/forms/ListPage.ts';
import '../../ui/records/logRows.css';
import html from './TerminalSelectPage.html?raw';

const template = new Template('TerminalSelectPage', html);
const rowTemplate = template.row('terminalListItem');

/** The terminals of the selected carrier. */
export class TerminalSelectPage extends ListPage {
  override readonly header = { title: 'Account', done: null };
  protected readonly changes = { types: [Terminal], delay: 100, onLoad: true };
  protected readonly view = template.bind(this.owner, {
    terminalList: rowsFrom(rowTemplate, (terminal: Terminal) => this.#row(terminal)),
  });

  protected refresh(): void {
    const { cache, selectedCarrier } = this.app;
    const terminals = cache.terminalsOfCarrier(selectedCarrier.carrier?.uuid ?? null);
    this.view.terminalList.items = terminals;
    this.setHeader({ title: terminals.length === 0 ? 'No Terminals' : 'Account' });
  }

  #row(terminal: Terminal): Widgets {
    return {
      terminalListItem: onTap(() => {
        this.app.selected.put('Terminal', terminal);
        this.app.history.goTo('DriverTerminalFormPage');
      }),
      address: text(placeText(terminal)),
    };
  }
}
