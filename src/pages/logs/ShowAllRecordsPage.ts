import { countText, type LogEvent, latestFirst } from '../../records/index.ts';
import { renderedList } from '../../ui/fields/RenderedList.ts';
import { LivePage } from '../../ui/forms/LivePage.ts';
import { addButton } from '../../ui/Page.ts';
import { recordRow } from '../../ui/records/recordRow.ts';
import { showRecordSheet } from '../../ui/records/recordSheets.ts';
import { recordListTemplate } from './recordList.ts';
import { loggedTypes } from './selectedDay.ts';

/** All that the driver has recorded on the days that the phone keeps, but for the changes of duty status. */
export class ShowAllRecordsPage extends LivePage {
  override readonly header = { title: 'Loading Records...', back: null, done: addButton, menus: true };
  protected readonly changes = { types: loggedTypes, delay: 10, onLoad: true };
  protected readonly view = recordListTemplate.bind(this.owner, {
    logEvents: renderedList((record: LogEvent, owner) => recordRow(this.app, record, owner, false)),
  });

  override shown(): void {
    this.app.history.clear();
    super.shown();
  }

  protected refresh(): void {
    const { cache, dates } = this.app;
    const records = cache.nonDutyEventsInRange(0, dates.dayEndDaysAhead(1)).sort(latestFirst);
    this.view.logEvents.items = records;
    this.setHeader({ title: countText(records.length, 'No Records', '1 Record', 'Records') });
  }

  /** What is added is about today, whichever day or record was looked at before. */
  protected override onDone(): void {
    const { app } = this;
    app.dates.showDay(app.clock.now());
    app.selectedDutyStatusEvent.clear();
    showRecordSheet(app, this.owner, 'All', 'All');
  }
}
