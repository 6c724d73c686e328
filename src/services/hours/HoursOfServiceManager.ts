import type { LogDay } from '../../graph/DayGrid.ts';
import { type DutyEvent, inTimeOrder, lastEventBefore, latestChangeTime } from '../../hos/duty.ts';
import type { HOSValidationResult } from '../../hos/HOSSummary.ts';
import { nextViolation, type TimeLeft, timeLeft } from '../../hos/lookAhead.ts';
import { messagesInRange } from '../../hos/messages.ts';
import { type RuleSet, type Settings, withAllLimits } from '../../hos/RuleSet.ts';
import { recordViolations, speedViolations } from '../../hos/recordChecks.ts';
import { chosenRuleSet } from '../../hos/ruleSets.ts';
import { validate, validationEnd } from '../../hos/validate.ts';
import type { Clock } from '../../platform/clock.ts';
import {
  type DefaultViolationMessage,
  type DutyStatus,
  type DutyStatusLogEvent,
  isWithin,
} from '../../records/index.ts';
import {
  dayStartAfter,
  endOfDayInZone,
  quarterHour,
  startOfDayInZone,
  type ZoneId,
} from '../../time/zones.ts';
import type { LogCache } from '../cache/LogCache.ts';
import type { DriverSettingManager } from '../DriverSettingManager.ts';
import type { StillToCome } from '../StillToCome.ts';
import type { DateManager } from './DateManager.ts';

/** What it needs of the other services. */
interface JudgingSurroundings {
  readonly clock: Clock;
  readonly settings: Pick<DriverSettingManager, 'getSetting' | 'isMetricUnits'>;
  readonly dates: Pick<DateManager, 'getTerminalTimeZone'>;
  readonly cache: Pick<
    LogCache,
    'dutyStatusEventsBetween' | 'handovers' | 'minDays' | 'nonDutyEventsInRange' | 'statusesBetween'
  >;
  readonly toCome: Pick<StillToCome, 'has'>;
}

/** A day as it is drawn, with all that it is judged by. */
export interface JudgeableDay extends LogDay {
  /** The changes of duty as far back as the rules look, those of the day included. Oldest first. */
  readonly history: readonly DutyEvent[];
}

/**
 * Judges days by the rules that the driver's settings name at that moment. It takes changes of duty as the cache lists
 * them: of two at one instant the first one is in force.
 */
export class HoursOfServiceManager {
  readonly #with: JudgingSurroundings;

  constructor(surroundings: JudgingSurroundings) {
    this.#with = surroundings;
  }

  /** Null while the settings name no known rules. */
  activeValidator(): RuleSet | null {
    return chosenRuleSet(this.#with.settings);
  }

  /** The day with its violations and notices, or null when it can't be judged. */
  validate(
    day: number,
    zone: ZoneId,
    events: readonly DutyStatusLogEvent[],
    statusAtDayStart: DutyStatus | null,
  ): HOSValidationResult | null {
    const { cache, clock, settings } = this.#with;
    return this.#judge(settings, (rules) => {
      const result = validate(rules, day, zone, events, statusAtDayStart, clock.now());

      const [start, end] = [startOfDayInZone(day, zone), endOfDayInZone(day, zone)];
      const isMetric = settings.isMetricUnits();
      // A later odometer tells whether the last one of the day was mistyped.
      const known = [...cache.dutyStatusEventsBetween(end + 1, latestChangeTime(clock.now())), ...events];
      const speeding = speedViolations(known, isMetric ? 121 : 75, isMetric, cache.handovers());
      result.add(speeding.filter((violation) => (violation.violation_end_time ?? 0) <= end));

      const records = cache.nonDutyEventsInRange(start, end);
      // The status of the last one may have been rounded up past midnight.
      result.add(recordViolations(records, cache.statusesBetween(0, end + quarterHour)));
      return result;
    });
  }

  /** Half a judgement would mislead, and so would that of half a log. */
  #judge<T>(settings: Settings, judge: (rules: RuleSet) => T): T | null {
    if (this.#with.toCome.has('log')) return null;
    try {
      const rules = chosenRuleSet(settings);
      if (!rules) throw new Error('The settings name no known rules');
      return judge(rules);
    } catch (error) {
      const reason = error instanceof Error ? error.message : String(error);
      console.error(`All or nothing, and we have nothing.. [${reason}].`, error);
      return null;
    }
  }

  /** What the driver has left, also by limits that are switched off in his log; null when it can't be judged. */
  timeLeft(): TimeLeft | null {
    return this.#lookAhead(withAllLimits(this.#with.settings), timeLeft);
  }

  /** Where the log will show the next violation after that instant if the driver stays at the wheel. */
  nextViolation(after = this.#with.clock.now()): number | null {
    return this.#lookAhead(this.#with.settings, nextViolation, after);
  }

  #lookAhead<T>(
    settings: Settings,
    look: (...of: Parameters<typeof timeLeft>) => T,
    now = this.#with.clock.now(),
  ): T | null {
    const zone = this.#with.dates.getTerminalTimeZone();
    const history = this.#historyOf(now, zone, latestChangeTime(now));
    return this.#judge(settings, (rules) => look(rules, history, zone, now));
  }

  /** The changes of duty as far back as the rules look from the day that holds the instant. */
  #historyOf(instant: number, zone: ZoneId, end: number): DutyStatusLogEvent[] {
    const { cache } = this.#with;
    return cache.dutyStatusEventsBetween(dayStartAfter(instant, -cache.minDays, zone), end);
  }

  /** Today's log as it counts now: without what is stored for later. */
  today(): JudgeableDay {
    const { clock, dates } = this.#with;
    return this.logDay(clock.now(), dates.getTerminalTimeZone(), latestChangeTime(clock.now()));
  }

  /** The log of the day that holds the instant, with the changes up to `latest`. */
  logDay(instant: number, zone: ZoneId, latest = Number.POSITIVE_INFINITY): JudgeableDay {
    const start = startOfDayInZone(instant, zone);
    const changes = this.#historyOf(start, zone, Math.min(endOfDayInZone(start, zone), latest));
    const history = inTimeOrder(changes);
    return {
      start,
      zone,
      end: validationEnd(start, zone, history, this.#with.clock.now()),
      statusAtStart: this.statusAtDayStart(start, changes),
      events: history.filter(({ time }) => time >= start),
      history,
    };
  }

  /** As `validate`, of a day as `logDay` answers it. */
  judgeDay({ start, zone, history, statusAtStart }: JudgeableDay): HOSValidationResult | null {
    return this.validate(start, zone, history.toReversed(), statusAtStart);
  }

  /** The status that the day began with, before any change at its first instant. Null: the log is still to come. */
  statusAtDayStart(dayStart: number, events: readonly DutyStatusLogEvent[]): DutyStatus | null {
    const before = lastEventBefore(dayStart, events)?.status;
    return before ?? (this.#with.toCome.has('log') ? null : 'OffDuty');
  }

  /** The events of the terminal's day that holds the instant, wherever they were made. */
  eventsOfDay<E extends DutyStatusLogEvent>(instant: number, events: readonly E[]): E[] {
    const zone = this.#with.dates.getTerminalTimeZone();
    return events.filter(isWithin(startOfDayInZone(instant, zone), endOfDayInZone(instant, zone)));
  }

  /**
   * What ended as the range began, like a drive until midnight, belongs to the time before; what begins as it ends, with
   * a change that was rounded up, is still to come.
   */
  violationsInRange(result: HOSValidationResult, from: number, to: number): DefaultViolationMessage[] {
    return messagesInRange(result.messages, from, to).filter(
      ({ violation_type, violation_start_time: start, violation_end_time: end }) =>
        violation_type !== 'Rule' && (start === from || end !== from) && start !== to,
    );
  }

  /** The violations of the terminal's day that holds the instant, up to `end`. */
  violationsOfDay(instant: number, end: number): DefaultViolationMessage[] {
    const day = this.logDay(instant, this.#with.dates.getTerminalTimeZone());
    const result = this.judgeDay(day);
    return result ? this.violationsInRange(result, day.start, end) : [];
  }
}
