import type { LogDay } from '../../graph/DayGrid.ts';
import type { HOSSummary } from '../../hos/HOSSummary.ts';
import type { DefaultViolationMessage } from '../../records/DefaultViolationMessage.ts';
import { type LogEvent, type LogEventItem, latestFirst, logEventItems } from '../../records/index.ts';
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
export function recordsOfSelectedDay({ cache, dates }: AppServices): LogEvent[] {
  const day = [dates.selectedDayStart(), dates.selectedDayEnd()] as const;
  return [...cache.nonDutyEventsInRange(...day), ...cache.dutyStatusEventsBetween(...day)].sort(latestFirst);
}

export function judgeSelectedDay(app: AppServices): SelectedDay {
  const { dates, hos, selectedDutyStatusEvents } = app;
  const day = hos.logDay(dates.selectedDayStart(), dates.getTerminalTimeZone());
  selectedDutyStatusEvents.setEvents(day.history);
  const { start, end } = day;
  const result = hos.judgeDay(day);
  const records = recordsOfSelectedDay(app);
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
