import { type LogEventItem, placeText } from '../../records/index.ts';
import { durationText } from '../../time/durations.ts';
import { formatInZone, zoneAbbreviation } from '../../time/formats.ts';
import type { ZoneId } from '../../time/zones.ts';
import type { AppServices } from '../../ui/AppServices.ts';
import { deleteRecord } from '../../ui/records/deleteRecord.ts';
import type { Row } from '../../ui/records/ListRow.ts';
import { openRecord } from '../../ui/records/recordForms.ts';
import { toastError } from '../../ui/shell/toasts.ts';

export const lengthText = (duration: number | null) => (duration ? durationText(duration) : '0 s');

/** A duty status of the day and how long it lasted. A tap shows it on the graph. */
export function dutyStatusRow(app: AppServices, period: LogEventItem, zone: ZoneId): Row {
  const { cache, history, selectedDutyStatusEvent } = app;
  const { dutyStatusLogEvent: event, duration, status } = period;
  const time = period.time ?? 0;
  const records = period.remarkEvents?.length ?? 0;
  return {
    status: status ?? 'OffDuty',
    title: `${formatInZone('hh:mm A', time, zone)} ${zoneAbbreviation(time, zone)}`,
    description: placeText(period),
    figure: lengthText(duration),
    note: records > 0 ? `${records} More` : null,
    open() {
      selectedDutyStatusEvent.setSelected(event);
      history.goTo('EditLogsPage');
    },
    actions: {
      Edit() {
        const stored = event && cache.findCached(event);
        if (stored) openRecord(app, stored, null);
        else toastError('Could not find duty status.');
      },
      Delete: () => event && deleteRecord(cache, event),
    },
  };
}
