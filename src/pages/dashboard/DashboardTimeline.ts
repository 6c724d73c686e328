import { statusBadge } from '../../graph/statusBadge.ts';
import type { LogEventItem } from '../../records/DriverLog.ts';
import type { DutyStatus } from '../../records/DutyStatus.ts';
import type { LogEvent } from '../../records/LogEvent.ts';
import { recordKind } from '../../records/recordKinds.ts';
import { formatInZone, zoneAbbreviation } from '../../time/formats.ts';
import { iconNamed } from '../../ui/icons.ts';
import './DashboardTimeline.css';

/** A duty status period, and the records made in it. */
interface Period {
  readonly status: DutyStatus;
  readonly place: string;
  readonly time: string;
  readonly records: readonly { readonly icon: string; readonly label: string; open(): void }[];
  open(): void;
}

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

/** `open` gets the record whose icon was tapped, or null for the period itself. */
export function periodOf(item: LogEventItem, open: (record: LogEvent | null) => void): Period {
  const { city, remarkEvents, state, status } = item;
  const records = shownRecords(remarkEvents ?? [], document.documentElement.clientWidth);
  return {
    status: status ?? 'OffDuty',
    place: city && state ? `${city}, ${state}` : 'Location Unknown',
    time: timeText(item),
    records: records.map(({ record, ...look }) => ({ ...look, open: () => open(record) })),
    open: () => open(null),
  };
}

/** A period on the dashboard's timeline, an inset list. */
export class TimelineRow {
  readonly element = document.createElement('div');

  constructor(public row: Period) {
    const place = document.createElement('strong');
    place.textContent = row.place;
    const time = document.createElement('time');
    time.textContent = row.time;
    const texts = document.createElement('div');
    texts.append(place, time);
    const label = document.createElement('div');
    label.className = 'timeline-period';
    label.append(statusBadge(row.status), texts);

    const period = document.createElement('ion-item');
    period.button = true;
    period.lines = 'none';
    period.append(label);
    period.addEventListener('click', () => this.row.open());

    this.element.className = 'timeline-row';
    this.element.append(period);
    if (row.records.length === 0) return;
    const icons = document.createElement('div');
    icons.className = 'timeline-records';
    icons.role = 'listitem';
    for (const [index, { icon, label }] of row.records.entries()) {
      const button = document.createElement('button');
      button.type = 'button';
      button.append(iconNamed(icon), label);
      button.addEventListener('click', () => this.row.records[index]?.open());
      icons.append(button);
    }
    this.element.append(icons);
  }
}
