import '../../ui/records/logRows.css';
import { Carrier, DriverTerminal } from '../../records/index.ts';
import { onTap, Template, text, type Widgets } from '../../ui/binder.ts';
import { rowsFrom } from '../../ui/fields/RenderedList.ts';
import { LivePage } from '../../ui/forms/LivePage.ts';
import html from './DriverTerminalsPage.html?raw';
import { terminalsOfRange } from './sendLogs.ts';

const template = new Template('DriverTerminalsPage', html);
const rowTemplate = template.row('driverTerminal');

/** Which of several carriers the logs are sent for. */
export class DriverTerminalsPage extends LivePage {
  override readonly header = { done: null };
  protected readonly changes = { types: [DriverTerminal, Carrier], delay: 100 };
  protected readonly view = template.bind(this.owner, {
    driverTerminals: rowsFrom(rowTemplate, (terminal: DriverTerminal | null) => this.#row(terminal)),
  });

  protected refresh(): void {
    this.view.driverTerminals.items = [null, ...terminalsOfRange(this.app)];
  }

  /** Without a terminal, the row of all carriers. */
  #row(terminal: DriverTerminal | null): Widgets {
    const { cache, history, sendLogParameters } = this.app;
    const carrier = cache.findByUuid(Carrier, terminal?.carrierUuid ?? null);
    return {
      driverTerminal: onTap(() => {
        sendLogParameters.terminal = terminal;
        history.goTo('EmailFaxPage');
      }),
      carrierName: text(terminal ? (carrier?.name ?? 'Missing carrier') : 'All Carriers'),
    };
  }
}
