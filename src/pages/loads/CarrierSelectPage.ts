import { Carrier, DriverTerminal } from '../../records/index.ts';
import { ListPage } from '../../ui/forms/ListPage.ts';

/** For which of their carriers the driver enters a load. */
export class CarrierSelectPage extends ListPage {
  override readonly header = { title: 'Loads', done: null };
  protected override readonly headings = { carrierList: 'Select Carrier' };

  protected rows() {
    const { cache, dates, history, selected } = this.app;
    const [start, end] = [dates.selectedDayStart(), dates.selectedDayEnd()];
    const assignments = cache
      .list(DriverTerminal)
      // A load may still have to be entered on the day with whose beginning the work ended.
      .filter((assignment) => assignment.isInForce(start, end) || assignment.dateTerminated === start);
    return {
      carrierList: assignments.map((assignment) => ({
        title: cache.findByUuid(Carrier, assignment.carrierUuid)?.name ?? '',
        open() {
          selected.put('DriverTerminal', assignment);
          // One that was begun for another carrier and left again.
          selected.put('CargoManifest', null);
          history.goTo('CargoFormPage');
        },
      })),
    };
  }
}
