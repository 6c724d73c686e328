import { ListPage } from '../../ui/forms/ListPage.ts';
import { recordRow } from '../../ui/records/recordRow.ts';
import { recordsOfSelectedDay } from './selectedDay.ts';

/** Everything recorded on the selected day, changes of duty status included. */
export class ShowAllLogEvents extends ListPage {
  override readonly header = { done: null };
  protected override readonly order = 'as given';

  protected rows() {
    return { logEvents: recordsOfSelectedDay(this.app).map((record) => recordRow(this.app, record)) };
  }
}
