import { wrongStatusOf } from '../../hos/recordChecks.ts';
import {
  DriverTrip,
  type DutyStatus,
  type LogEvent,
  recordKind,
  statusTitle,
  TripLogEvent,
  toDisplayWords,
  VehicleInspectionLogEvent,
  VehicleLogEvent,
} from '../../records/index.ts';
import { durationText } from '../../time/durations.ts';
import { formatInZone } from '../../time/formats.ts';
import { dateInZone, getOrAdd, type ZoneId } from '../../time/zones.ts';
import type { AppServices } from '../AppServices.ts';
import { Owner } from '../owner.ts';
import { alert } from '../shell/popups.ts';
import { deleteRecord } from './deleteRecord.ts';
import type { Row } from './ListRow.ts';
import { openRecord } from './recordForms.ts';

/** Tells the zone in which the driver's log of a record's day is kept: only a signed one keeps its own. */
function logZones({ cache, dates }: AppServices): (record: LogEvent) => ZoneId {
  const zones = new Map<string, ZoneId>();
  return ({ time, timezone }) =>
    getOrAdd(zones, `${dateInZone(time ?? 0, timezone)}`, () => {
      const head = cache.driverLogForDay(time ?? 0, timezone);
      return (head?.driverSignature && head.timezone) || dates.getTerminalTimeZone();
    });
}

/** Tells the time of a record, which says its day only where the list has several. */
function timeTexts(app: AppServices, isOfOneDay: boolean): (record: LogEvent) => string {
  const today = app.dates.dayStartDaysAgo(0);
  const zoneOf = logZones(app);
  return (record) => {
    const time = record.time ?? 0;
    const pattern = isOfOneDay ? 'hh:mm A' : time >= today ? 'h:mm A' : 'MMM Do, h:mm A';
    return formatInZone(pattern, time, zoneOf(record));
  };
}

/** What a record's kind can't tell without the other records. */
function details({ cache }: AppServices, record: LogEvent): readonly [string, string] {
  const kind = recordKind(record);
  if (record instanceof VehicleInspectionLogEvent) {
    const vehicleIssues = new Set(cache.vehicleIssuesOfInspection(record.uuid));
    return kind.details(Object.assign(record.copy(), { vehicleIssues }));
  }
  if (record instanceof TripLogEvent && record.eventType === 'End') {
    const { startTime = null, endTime = null } = cache.find(DriverTrip, record.id) ?? {};
    const isKnown = startTime !== null && endTime !== null;
    return [kind.details(record)[0], isKnown ? durationText(endTime - startTime) : ''];
  }
  return kind.details(record);
}

function wrongStatusText(time: string, status: DutyStatus | null, suitable: DutyStatus | null): string {
  return (
    `Your duty status on ${time}, when this record was created, was ${toDisplayWords(status) ?? ''}. ` +
    `We recommend changing it to  ${statusTitle(suitable)}, or changing the date & time of this record.`
  );
}

/** Records in a list. A tap opens the form of one. */
export function recordRows(app: AppServices, records: readonly LogEvent[], isOfOneDay = true): Row[] {
  const timeText = timeTexts(app, isOfOneDay);
  return records.map((record) => recordRow(app, record, timeText(record)));
}

function recordRow(app: AppServices, record: LogEvent, time: string): Row {
  const { belongsIn, title } = recordKind(record);
  const [description, additional] = details(app, record);
  const status = wrongStatusOf(record, app.cache.statusesBetween(0, Number.POSITIVE_INFINITY));
  // The list may be drawn anew while the driver reads.
  const warn = () => alert(new Owner(), 'Wrong duty status.', wrongStatusText(time, status, belongsIn));
  return {
    title: title(record),
    description,
    figure: time,
    note: additional,
    warn: status === null ? null : warn,
    open() {
      // A vehicle's form is not about a day.
      if (!(record instanceof VehicleLogEvent)) app.dates.showDay(record.time ?? 0);
      openRecord(app, record, 'History');
    },
    actions: { Delete: () => deleteRecord(app.cache, record) },
  };
}
