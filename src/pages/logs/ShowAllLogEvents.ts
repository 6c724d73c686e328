import type { LogEvent } from '../../records/index.ts';
import { renderedList } from '../../ui/fields/RenderedList.ts';
import { LivePage } from '../../ui/forms/LivePage.ts';
import { recordRow } from '../../ui/records/recordRow.ts';
import { recordListTemplate } from './recordList.ts';
import { loggedTypes, recordsOfSelectedDay } from './selectedDay.ts';

/** Everything recorded on the selected day, changes of duty status included. */
export class ShowAllLogEvents extends LivePage {
  override readonly header = { done: null };
  protected readonly changes = { types: loggedTypes, delay: 10, onLoad: true };
  protected readonly view = recordListTemplate.bind(this.owner, {
    logEvents: renderedList((record: LogEvent, owner) => recordRow(this.app, record, owner)),
  });

  protected refresh(): void {
    this.view.logEvents.items = recordsOfSelectedDay(this.app);
  }
}
