import { messagesEndingAfter } from '../../hos/messages.ts';
import { ruleSettingKeys } from '../../hos/ruleSets.ts';
import type { Clock } from '../../platform/clock.ts';
import type { LocalNotification } from '../../platform/LocalNotification.ts';
import {
  DriverCargoManifest,
  DriverSetting,
  DutyStatusLogEvent,
  DutyStatusNotification,
  LogEvent,
  type RecordBase,
} from '../../records/index.ts';
import { format } from '../../time/formats.ts';
import { hasPassed, minuteMs, sameDateInZone } from '../../time/zones.ts';
import type { LogCache } from '../cache/LogCache.ts';
import type { SettingKey } from '../DriverSettingManager.ts';
import type { AppEvents } from '../events.ts';
import type { RepeatingTask, TaskManager } from '../TaskManager.ts';
import type { DateManager } from './DateManager.ts';
import type { HoursOfServiceManager } from './HoursOfServiceManager.ts';

/** What it needs of the other services. */
interface RecapSurroundings {
  readonly clock: Clock;
  readonly events: AppEvents;
  readonly tasks: Pick<TaskManager, 'addTask'>;
  readonly notifications: Pick<LocalNotification, 'cancelAll' | 'schedule' | 'withdraw'>;
  readonly cache: Pick<LogCache, 'latestDutyStatus'>;
  readonly dates: Pick<DateManager, 'getTerminalTimeZone'>;
  readonly hos: Pick<HoursOfServiceManager, 'judgeDay' | 'nextViolation' | 'today'>;
}

const burstPause = 1000;
const repeatAfter = 5 * minuteMs;

const logEventTypes: readonly string[] = [LogEvent.type, DutyStatusLogEvent.type];
/** The settings on which the judgement of a day depends. */
const judgingSettings: ReadonlySet<string | null> = new Set<SettingKey>([
  'terminal.timezone',
  'government.regulations',
  'ZeroRecapOption',
  ...ruleSettingKeys,
]);

const nextBreak = 'Your next required break is at ';
const warnings = [
  { minutesBefore: 30, title: 'Required break in 30 mins', text: nextBreak },
  { minutesBefore: 15, title: 'Required break in 15 mins', text: nextBreak },
  { minutesBefore: 5, title: 'Violation in 5 minutes', text: nextBreak },
  { minutesBefore: 0, title: 'Driving violation', text: 'You are required to take a break at ' },
];

/** Keeps today's judgement current for everybody who shows it, and warns a driver at the wheel before a violation. */
export class RecapManager {
  readonly #with: RecapSurroundings;
  #lastDue: number;
  #callOff = () => {};
  #reminders: ReturnType<typeof remindersOf> = [];

  constructor(surroundings: RecapSurroundings) {
    this.#with = surroundings;
    this.#lastDue = surroundings.clock.now();
    const { events } = surroundings;
    events.on('CacheLoaded', ({ entityType }) => {
      if (logEventTypes.includes(entityType)) this.scheduleRecompute();
    });
    for (const type of ['CacheEntityAdded', 'CacheEntityUpdated', 'CacheEntityDeleted'] as const) {
      events.on(type, ({ entity }) => {
        if (decidesAboutToday(entity)) this.scheduleRecompute();
      });
    }
  }

  init(): void {
    const task: RepeatingTask = {
      name: 'RecapRepeatingTask',
      needsExecuted: () => this.#isDue(),
      execute: () => this.scheduleRecompute(),
    };
    this.#with.tasks.addTask(task);
  }

  /** A burst of changes is judged once, after the last of them. */
  scheduleRecompute(): void {
    this.#callOff();
    this.#callOff = this.#with.clock.after(burstPause, () => this.recompute());
  }

  /** At sign-out. */
  clear(): void {
    this.#callOff();
    this.#with.notifications.cancelAll();
  }

  #isDue(): boolean {
    const { clock, dates } = this.#with;
    const now = clock.now();
    const isDue =
      hasPassed(repeatAfter, this.#lastDue, now) ||
      !sameDateInZone(this.#lastDue, now, dates.getTerminalTimeZone());
    if (isDue) this.#lastDue = now;
    return isDue;
  }

  /** Judges at once, instead of what was scheduled. */
  recompute(): void {
    this.#callOff();
    const { cache, events, hos, notifications } = this.#with;
    const today = hos.today();
    const result = hos.judgeDay(today);
    if (!result) return;
    events.fire('RecapUpdateEvent', {
      dayStart: today.start,
      validationEnd: today.end,
      dutyStatusEvents: today.history,
      summary: result.summary,
      violations: messagesEndingAfter(result.messages, today.start).filter(
        ({ violation_type }) => violation_type !== 'Rule',
      ),
    });

    if (cache.latestDutyStatus()?.status === 'Driving') this.#remind();
    else notifications.cancelAll();
  }

  #remind(): void {
    const { clock, hos, notifications } = this.#with;
    const now = clock.now();
    const before = this.#reminders;
    const violation = hos.nextViolation();
    this.#reminders = violation === null ? [] : remindersOf(violation);
    // A phone may ring a moment late.
    const due = [...before, ...this.#reminders].filter(({ time }) => time <= now);
    notifications.withdraw(due.map(({ id }) => id));
    for (const { id, text, time, title } of this.#reminders) {
      if (time > now) notifications.schedule(time, id, title, text);
    }
  }
}

/** Each violation has ids of its own: a phone takes away what it shows under one that is scheduled again. */
const remindersOf = (violation: number) =>
  warnings.map(({ minutesBefore, text, title }) => ({
    id: `${minutesBefore} ${violation}`,
    time: violation - minutesBefore * minuteMs,
    title,
    text: text + format('h:mm A', violation),
  }));

/** Other records count, too: one that does not belong under its duty status is a violation. */
const decidesAboutToday = (entity: RecordBase | null) =>
  entity instanceof LogEvent ||
  entity instanceof DutyStatusNotification ||
  entity instanceof DriverCargoManifest ||
  (entity instanceof DriverSetting && judgingSettings.has(entity.key));
