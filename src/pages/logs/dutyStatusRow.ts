import '../../ui/records/logRows.css';
import { statusBadge } from '../../graph/statusBadge.ts';
import { type LogEventItem, placeText } from '../../records/index.ts';
import { durationText } from '../../time/durations.ts';
import { formatInZone, zoneAbbreviation } from '../../time/formats.ts';
import type { ZoneId } from '../../time/zones.ts';
import type { AppServices } from '../../ui/AppServices.ts';
import { onTap, Template, text } from '../../ui/binder.ts';
import type { Owner } from '../../ui/owner.ts';
import { deleteRecord } from '../../ui/records/deleteRecord.ts';
import { openRecord } from '../../ui/records/recordForms.ts';
import { toastError } from '../../ui/shell/toasts.ts';
import html from './DutyStatusRow.html?raw';

const template = new Template('DutyStatusRow', html);

export const lengthText = (duration: number | null) => (duration ? durationText(duration) : '0 s');

/** A duty status of the day and how long it lasted. A tap shows it on the graph, a swipe how to edit or delete it. */
export function dutyStatusRow(
  app: AppServices,
  period: LogEventItem,
  zone: ZoneId,
  owner: Owner,
): HTMLElement {
  const { cache, history, selectedDutyStatusEvent } = app;
  const { dutyStatusLogEvent: event, duration, status } = period;
  const time = period.time ?? 0;
  const records = period.remarkEvents?.length ?? 0;
  const edit = () => {
    const stored = event && cache.findCached(event);
    if (stored) openRecord(app, stored, null);
    else toastError('Could not find duty status.');
  };
  return template.bind(owner, {
    'duty-status-item': onTap(() => {
      selectedDutyStatusEvent.setSelected(event);
      history.goTo('EditLogsPage');
    }),
    row: (element) => element.prepend(statusBadge(status ?? 'OffDuty')),
    time: text(`${formatInZone('hh:mm A', time, zone)} ${zoneAbbreviation(time, zone)}`),
    place: text(placeText(period)),
    duration: text(lengthText(duration)),
    more: text(records > 0 ? `${records} More` : ''),
    editButton: onTap(edit),
    deleteButton: onTap(() => event && deleteRecord(cache, event)),
  }).element;
}
