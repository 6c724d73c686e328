import { statusBadge } from '../../graph/statusBadge.ts';
import type { LogEventItem } from '../../records/DriverLog.ts';
import type { LogEvent } from '../../records/LogEvent.ts';
import { recordKind } from '../../records/recordKinds.ts';
import { formatInZone, zoneAbbreviation } from '../../time/formats.ts';
import { iconNamed } from '../../ui/icons.ts';
import './DashboardTimeline.css';

/** The records of a period that its row has room for. One without an icon uses up its place all the same. */
function shownRecords(records: readonly LogEvent[], viewportWidth: number) {
  const half = Math.trunc((viewportWidth - 90) / 2);
  const room = Math.max(Math.trunc((half - 10) / 70), 0);
  return records.slice(0, room).flatMap((record) => {
    const look = recordKind(record).timeline(record);
    return look === null ? [] : [{ record, ...look }];
  });
}

function timeText({ fake, time, timezone }: LogEventItem): string {
  if (fake || time === null) return 'Right Now';
  return `${formatInZone('ddd, MMM DD, hh:mm A', time, timezone)} ${zoneAbbreviation(time, timezone)}`;
}

/**
 * A duty status period of the dashboard's timeline, to be rendered in an inset list. `onTap` gets the record whose
 * icon was tapped, or null for the period itself.
 */
export function timelineRow(item: LogEventItem, onTap: (record: LogEvent | null) => void): HTMLElement {
  const { city, state, status } = item;
  const place = document.createElement('strong');
  place.textContent = city && state ? `${city}, ${state}` : 'Location Unknown';
  const time = document.createElement('time');
  time.textContent = timeText(item);
  const label = document.createElement('div');
  label.className = 'timeline-period';
  label.append(place, time);

  const period = document.createElement('ion-item');
  period.button = true;
  period.lines = 'none';
  const badge = statusBadge(status ?? 'OffDuty');
  badge.slot = 'start';
  period.append(badge, label);
  period.addEventListener('click', () => onTap(null));

  const row = document.createElement('div');
  row.className = 'timeline-row';
  row.append(period);
  const records = shownRecords(item.remarkEvents ?? [], document.documentElement.clientWidth);
  if (records.length > 0) {
    const icons = document.createElement('div');
    icons.className = 'timeline-records';
    icons.role = 'listitem';
    icons.append(
      ...records.map(({ record, icon, label }) => {
        const button = document.createElement('button');
        button.type = 'button';
        button.append(iconNamed(icon), label);
        button.addEventListener('click', () => onTap(record));
        return button;
      }),
    );
    row.append(icons);
  }
  return row;
}
