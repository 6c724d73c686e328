import '../../ui/records/logRows.css';
import { Carrier, DriverTerminal, Terminal } from '../../records/index.ts';
import { onTap, Template, text, type Widgets } from '../../ui/binder.ts';
import { rowsFrom } from '../../ui/fields/RenderedList.ts';
import { LivePage } from '../../ui/forms/LivePage.ts';
import html from './CarrierSelectPage.html?raw';

const template = new Template('CarrierSelectPage', html);
const rowTemplate = template.row('carrier-item');

/** For which of their carriers the driver enters a load. */
export class CarrierSelectPage extends LivePage {
  override readonly header = { title: 'Loads', done: null };
  protected readonly changes = { types: [Carrier, Terminal, DriverTerminal], delay: 0, onLoad: true };
  protected readonly view = template.bind(this.owner, {
    carrierList: rowsFrom(rowTemplate, (assignment: DriverTerminal) => this.#row(assignment)),
  });

  protected refresh(): void {
    const { cache, dates } = this.app;
    // A load may still have to be entered on the day on which the driver was let go.
    const start = dates.selectedDayStart() - 1;
    this.view.carrierList.items = cache.driverTerminalsInRange(start, dates.selectedDayEnd());
  }

  #row(assignment: DriverTerminal): Widgets {
    const { cache, history, selected } = this.app;
    return {
      'carrier-item': onTap(() => {
        selected.put('DriverTerminal', assignment);
        // One that was begun for another carrier and left again.
        selected.put('CargoManifest', null);
        history.goTo('CargoFormPage');
      }),
      carrierName: text(cache.findByUuid(Carrier, assignment.carrierUuid)?.name ?? ''),
    };
  }
}
