import { IdGenerator } from '../../records/IdGenerator.ts';
import type { LogEvent } from '../../records/LogEvent.ts';
import type { RecordClass } from '../../records/record.ts';
import { truncateToMinute } from '../../time/zones.ts';
import type { DateTimePickerTextBox } from '../fields/datePickers.ts';
import { timeOfNewRecord } from './proposedTimes.ts';
import { RecordPage, type RecordView } from './RecordPage.ts';

/** The form of one kind of log event: the one in `SelectedLogEvents`, or a new one. */
export abstract class LogEventPage<T extends LogEvent> extends RecordPage<T> {
  protected abstract override readonly view: RecordView<T> & { readonly time: DateTimePickerTextBox };
  protected abstract readonly type: RecordClass<T>;

  protected override open(): T {
    const record = this.app.selectedLogEvents.get(this.type)?.copy() ?? new this.type();
    if (record.id === null) {
      const now = timeOfNewRecord(this.app);
      const time = truncateToMinute(record.time ?? now.time);
      Object.assign(record, { time, timezone: record.timezone ?? now.timezone });
    }
    return record;
  }

  protected override store(): void | Promise<void> {
    const { account, clock } = this.app;
    const { record } = this.form;
    record.assetUuid = account.driverUuid();
    record.uuid ??= IdGenerator.newId(record.assetUuid);
    record.lastModified = clock.now();
    return super.store();
  }
}
