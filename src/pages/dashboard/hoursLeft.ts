import { isDriving, isOnDuty, minutesIn } from '../../hos/duty.ts';
import type { HOSSummary } from '../../hos/HOSSummary.ts';
import type { RuleSet } from '../../hos/RuleSet.ts';

/** All in whole minutes: what is cut off from hours and added up again is soon a minute short. */
export interface HoursLeft {
  readonly driven: number;
  /** Driving included, as in the cycle. */
  readonly onDuty: number;
  readonly cycle: number;
  readonly drivingLeft: number;
  readonly onDutyLeft: number;
  /** What there was at the start of the duty period. Below 0 the cycle has been exceeded. */
  readonly drivingMaximum: number;
  readonly onDutyMaximum: number;
}

/** What is shown where nothing can be counted: better no time than time that the driver doesn't have. */
export const nothingLeft: HoursLeft = {
  driven: 0,
  onDuty: 0,
  cycle: 0,
  drivingLeft: 0,
  onDutyLeft: 0,
  drivingMaximum: 0,
  onDutyMaximum: 0,
};

type Limits = Pick<RuleSet, 'cycleHours' | 'drivingLimitHours' | 'onDutyWindowHours'>;

/** `windowStart`: where the cycle's first day began, from which it counts unless a restart came later. */
export function hoursLeft(summary: HOSSummary, limits: Limits, windowStart: number, now: number): HoursLeft {
  const { dailyRestart, events, lastRestart } = summary;
  const periodStart = dailyRestart ?? windowStart;
  const driven = minutesIn(isDriving, events, periodStart, now);
  const onDuty = minutesIn(isOnDuty, events, periodStart, now);
  const cycle = minutesIn(isOnDuty, events, Math.max(lastRestart ?? 0, windowStart), now);

  const window = limits.onDutyWindowHours * 60;
  const cycleLeft = limits.cycleHours * 60 - (cycle - onDuty);
  const onDutyMaximum = cycleLeft < window ? cycleLeft : onDuty >= window ? 0 : window;
  const otherWork = onDuty - driven;
  const drivingMaximum = Math.max(
    0,
    Math.min(limits.drivingLimitHours * 60, cycleLeft - otherWork, onDutyMaximum),
  );
  const onDutyLeft = Math.max(0, onDutyMaximum - onDuty);
  const drivingLeft = Math.min(onDutyLeft, Math.max(0, drivingMaximum - driven));
  return { driven, onDuty, cycle, drivingLeft, onDutyLeft, drivingMaximum, onDutyMaximum };
}

/** "7.5", "8.83", "0" */
export const decimalHours = (minutes: number): string => String(Math.round((minutes / 60) * 100) / 100);

export function drivingTimeText(minutes: number): string {
  if (minutes === 0) return 'No driving time remaining!';
  const [hours, rest] = [Math.trunc(minutes / 60), minutes % 60];
  const parts = [hours > 0 && `${hours} hrs`, rest > 0 && `${rest} mins`];
  return `${parts.filter(Boolean).join(' ')} of driving time remaining`;
}
