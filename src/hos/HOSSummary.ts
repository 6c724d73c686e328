import type { DefaultViolationMessage } from '../records/DefaultViolationMessage.ts';
import type { DutyStatus } from '../records/DutyStatus.ts';
import { endOfDayInZone, sameDateInZone, startOfDayInZone } from '../time/zones.ts';
import { type Belongs, boundaryEvent, type DutyEvent, hoursInStatus, isDriving, isOnDuty } from './duty.ts';
import { sameMessage } from './messages.ts';

/** A judged day: its duty status changes, the restarts found in them, and the hours they add up to. */
export class HOSSummary {
  /** Where the current duty period began. */
  dailyRestart: number | null = null;
  /** The end of the restart from which the cycle is counted. */
  lastRestart: number | null = null;

  constructor(
    readonly day: number,
    readonly timeZoneId: string | null,
    /** Oldest first, with an event that opens the day where none was known before, and one that closes it. */
    readonly events: readonly DutyEvent[],
    readonly statusAtDayStart: DutyStatus | null,
    readonly cycleDays: number,
    readonly cycleHours: number,
    /** Hours before the last restart read as 0. */
    readonly zeroRecap: boolean,
  ) {}

  /**
   * The changes between two instants, both of them included, with the statuses in force there. Without a second one
   * after the first, to the end of the first one's day.
   */
  windowEvents(from: number, to: number | null = null): DutyEvent[] {
    const { events, timeZoneId: zone } = this;
    if (events.length === 0) return [];
    const end = to !== null && to > from ? to : endOfDayInZone(from, zone);
    const window = events.filter(({ time }) => time >= from && time <= end);
    if (window[0]?.time !== from) {
      const before = events.findLast(({ time }) => time < from);
      window.unshift(boundaryEvent(from, zone, before?.status ?? 'OffDuty'));
    }
    window.push(boundaryEvent(end, zone, window.at(-1)?.status ?? null));
    return window;
  }

  private hours(belongs: Belongs, from: number, to: number | null): number {
    return hoursInStatus(belongs, this.statusAtDayStart, this.windowEvents(from, to));
  }

  private workedHours(belongs: Belongs, from: number, to: number | null): number {
    const restart = this.lastRestart;
    const until = to ?? from;
    if (
      this.zeroRecap &&
      restart !== null &&
      restart > until &&
      !sameDateInZone(restart, until, this.timeZoneId)
    )
      return 0;
    return this.hours(belongs, from, to);
  }

  drivingHours(from: number, to: number | null = null): number {
    return this.workedHours(isDriving, from, to);
  }

  onDutyHours(from: number, to: number | null = null): number {
    return this.workedHours((status) => status === 'OnDutyNotDriving', from, to);
  }

  offDutyHours(from: number, to: number | null = null): number {
    return this.hours((status) => status === 'OffDuty', from, to);
  }

  sleeperHours(from: number, to: number | null = null): number {
    return this.hours((status) => status === 'SleeperBerth', from, to);
  }

  // Driving and other work together:

  onDutyHoursOfDay(instant: number): number {
    return this.hours(isOnDuty, startOfDayInZone(instant, this.timeZoneId), null);
  }

  onDutyHoursSinceDailyRestart(to: number): number {
    return this.hours(isOnDuty, this.dailyRestart ?? this.day, to);
  }
}

export class HOSValidationResult {
  /** Violations and notices in the order in which they were found, each once. */
  readonly messages: DefaultViolationMessage[] = [];
  private readonly byStart = new Map<number | null, DefaultViolationMessage[]>();

  constructor(readonly summary: HOSSummary) {}

  add(found: readonly DefaultViolationMessage[]): void {
    for (const one of found) {
      const known = this.byStart.get(one.violation_start_time);
      if (known?.some((other) => sameMessage(other, one))) continue;
      if (known) known.push(one);
      else this.byStart.set(one.violation_start_time, [one]);
      this.messages.push(one);
    }
  }
}

const cycleLabels = new Map([
  ['60 Hrs / 7 Days', '60h/7d'],
  ['70 Hrs / 7 Days', '70h/7d'],
  ['70 Hrs / 8 Days', '70h/8d'],
  ['80 Hrs / 8 Days', '80h/8d'],
  ['120 Hrs / 14 Days', '120h/14d'],
]);

export const cycleLabel = (setting: string | null): string => cycleLabels.get(setting ?? '') ?? '';
