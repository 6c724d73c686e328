import type { LogDay } from '../../graph/DayGrid.ts';
import type { HOSSummary } from '../../hos/HOSSummary.ts';
import type { DefaultViolationMessage } from '../../records/DefaultViolationMessage.ts';
import {
  type DriverLog,
  type LogEvent,
  type LogEventItem,
  latestFirst,
  logEventItems,
} from '../../records/index.ts';
import { endOfDayInZone, startOfDayInZone } from '../../time/zones.ts';
import type { AppServices } from '../../ui/AppServices.ts';

/** The selected day with everything that its log shows. */
export interface SelectedDay {
  readonly day: LogDay;
  /** Null where the day could not be judged. */
  readonly summary: HOSSummary | null;
  readonly violations: readonly DefaultViolationMessage[];
  /** Everything recorded on the day, changes of status included. */
  readonly records: readonly LogEvent[];
  /** One for each duty status, in time order. */
  readonly periods: readonly LogEventItem[];
}

/**
 * Latest first. It goes on to the end of today, too: a record may follow a change whose time was rounded up. One that was
 * made at the instant of a change came after it.
 */
export function recordsOfLog({ cache }: AppServices, { time, timezone }: DriverLog): LogEvent[] {
  const day = [startOfDayInZone(time ?? 0, timezone), endOfDayInZone(time ?? 0, timezone)] as const;
  return [...cache.nonDutyEventsInRange(...day), ...cache.dutyStatusEventsBetween(...day)].sort(latestFirst);
}

export function judgeLog(app: AppServices, log: DriverLog): SelectedDay {
  const { hos, selectedDutyStatusEvents } = app;
  const day = hos.logDay(log.time ?? 0, log.timezone);
  selectedDutyStatusEvents.setEvents(day.history);
  const { start, end } = day;
  const result = hos.judgeDay(day);
  const records = recordsOfLog(app, log);
  // The rules take the present status to go on; but nobody has broken them on a day that is still to come.
  const hasBegun = end > start;
  return {
    day,
    summary: result?.summary ?? null,
    violations: result && hasBegun ? hos.violationsInRange(result, start, end) : [],
    records,
    periods: logEventItems(records, end + 1),
  };
}
