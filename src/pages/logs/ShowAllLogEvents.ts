import { ListPage } from '../../ui/forms/ListPage.ts';
import { recordRows } from '../../ui/records/recordRows.ts';
import { selectedLog } from '../../ui/records/selectedLog.ts';
import { recordsOfLog } from './selectedDay.ts';

/** Everything recorded on the selected day, changes of duty status included. */
export class ShowAllLogEvents extends ListPage {
  override readonly header = { done: null };
  protected override readonly order = 'as given';

  protected rows() {
    const records = recordsOfLog(this.app, selectedLog(this.app));
    return { logEvents: recordRows(this.app, records) };
  }
}
