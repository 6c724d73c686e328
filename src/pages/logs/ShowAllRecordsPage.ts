import { countText, latestFirst } from '../../records/index.ts';
import { ListPage } from '../../ui/forms/ListPage.ts';
import { addButton } from '../../ui/Page.ts';
import { recordRows } from '../../ui/records/recordRows.ts';
import { showRecordSheet } from '../../ui/records/recordSheets.ts';

/** All that the driver has recorded on the days that the phone keeps, but for the changes of duty status. */
export class ShowAllRecordsPage extends ListPage {
  override readonly header = { title: 'Loading Records...', back: null, done: addButton, menus: true };
  protected override readonly order = 'as given';

  override shown(): void {
    this.app.history.clear();
    super.shown();
  }

  protected rows() {
    const { cache, dates } = this.app;
    const records = cache.nonDutyEventsInRange(0, dates.dayEndDaysAhead(1)).sort(latestFirst);
    this.setHeader({ title: countText(records.length, 'No Records', '1 Record', 'Records') });
    return { logEvents: recordRows(this.app, records, false) };
  }

  /** What is added is about today, whichever day or record was looked at before. */
  protected override onDone(): void {
    const { app } = this;
    app.dates.showDay(app.clock.now());
    app.selectedDutyStatusEvent.clear();
    showRecordSheet(app, this.owner, 'All', 'All');
  }
}
