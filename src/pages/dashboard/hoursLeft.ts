import { isDriving, isOnDuty, minutesIn } from '../../hos/duty.ts';
import type { HOSSummary } from '../../hos/HOSSummary.ts';
import type { TimeLeft } from '../../hos/lookAhead.ts';

/** All in whole minutes: what is cut off from hours and added up again is soon a minute short. */
interface HoursWorked {
  readonly driven: number;
  /** Driving included, as in the cycle. */
  readonly onDuty: number;
  readonly cycle: number;
}
export type HoursLeft = HoursWorked & TimeLeft;

/** What is shown where nothing can be counted: better no time than time that the driver doesn't have. */
export const nothingLeft: HoursLeft = {
  driven: 0,
  onDuty: 0,
  cycle: 0,
  drivingLeft: 0,
  onDutyLeft: 0,
  drivingLimit: 0,
  onDutyLimit: 0,
};

/** `windowStart`: where the cycle's first day began, from which it counts unless a restart came later. */
export function hoursWorked(summary: HOSSummary, windowStart: number, now: number): HoursWorked {
  const { dailyRestart, events, lastRestart } = summary;
  const periodStart = dailyRestart ?? windowStart;
  return {
    driven: minutesIn(isDriving, events, periodStart, now),
    onDuty: minutesIn(isOnDuty, events, periodStart, now),
    cycle: minutesIn(isOnDuty, events, Math.max(lastRestart ?? 0, windowStart), now),
  };
}

/** "7.5", "8.83", "0" */
export const decimalHours = (minutes: number): string => String(Math.round((minutes / 60) * 100) / 100);

export function drivingTimeText(minutes: number): string {
  if (minutes === 0) return 'No driving time remaining!';
  const [hours, rest] = [Math.trunc(minutes / 60), minutes % 60];
  const parts = [hours > 0 && `${hours} hrs`, rest > 0 && `${rest} mins`];
  return `${parts.filter(Boolean).join(' ')} of driving time remaining`;
}
