import { Carrier, type DriverTerminal } from '../../records/index.ts';
import { byTitle, ListPage } from '../../ui/forms/ListPage.ts';
import type { Row } from '../../ui/records/ListRow.ts';
import { terminalsOfRange } from './sendLogs.ts';

/** Which of several carriers the logs are sent for. */
export class DriverTerminalsPage extends ListPage {
  override readonly header = { done: null };
  protected override readonly headings = { driverTerminals: 'Select Carrier' };
  protected override readonly order = 'as given';

  protected rows() {
    const { cache } = this.app;
    const carriers = terminalsOfRange(this.app).map((terminal) =>
      this.#row(cache.findByUuid(Carrier, terminal.carrierUuid)?.name ?? 'Missing carrier', terminal),
    );
    return { driverTerminals: [this.#row('All Carriers', null), ...byTitle(carriers)] };
  }

  #row(title: string, terminal: DriverTerminal | null): Row {
    const { history, sendLogParameters } = this.app;
    return {
      title,
      open() {
        sendLogParameters.terminal = terminal;
        history.goTo('EmailFaxPage');
      },
    };
  }
}
