import { validationEnd } from '../../hos/validate.ts';
import type { Clock } from '../../platform/clock.ts';
import { DriverSetting, type DutyStatusLogEvent } from '../../records/index.ts';
import {
  copyTimeOfDay,
  dateInZone,
  deviceZone,
  endOfDate,
  quarterHour,
  startOfDate,
  truncateToMinute,
  type ZoneId,
  zoneOrDevice,
  zoneWallClockToZone,
} from '../../time/zones.ts';
import type { DriverSettingManager } from '../DriverSettingManager.ts';
import type { AppEvents } from '../events.ts';

/** What it needs of the other services. Those that are made after this one are fetched when they are needed. */
interface DateSurroundings {
  readonly clock: Clock;
  readonly events: AppEvents;
  readonly settings: Pick<DriverSettingManager, 'getSetting' | 'setSetting'>;
  readonly hos: { activeValidator(): { readonly cycleDays: number } | null };
  readonly alert: (title: string, text: string) => void;
}

/**
 * Knows the home terminal's zone, in which every log day is taken, and the log day that the driver looks at. A day is a
 * date on the terminal's calendar, wherever the phone is; "start" and "end" are its first and last instant.
 */
export class DateManager {
  readonly #with: DateSurroundings;
  /** Until the settings tell the terminal's zone, and with it the day, an instant of the day. */
  #selectedDay: Temporal.PlainDate | number;
  #selectedTime: number;
  #maxDaysBack = 14;
  /** While an officer looks at the logs: the days before today that he may ask for. */
  #cycleDaysBack: number | null = null;

  constructor(surroundings: DateSurroundings) {
    this.#with = surroundings;
    this.#selectedDay = this.#selectedTime = surroundings.clock.now();
    const { events } = surroundings;
    events.on('CacheLoaded', ({ entityType }) => {
      if (entityType !== DriverSetting.type) return;
      if (!this.#isZoneKnown) this.setTerminalTimeZone(deviceZone());
      const day = this.#selectedDay;
      if (typeof day === 'number' && this.#isZoneKnown) this.selectDay(day);
    });
    events.on('EnforcementViewEnabled', ({ enabled }) => this.#limitToCycle(enabled));
  }

  get #isZoneKnown(): boolean {
    return !!this.#with.settings.getSetting('terminal.timezone');
  }
  getTerminalTimeZone(): string {
    return zoneOrDevice(this.#with.settings.getSetting('terminal.timezone'));
  }
  /** Whether the zone has been stored. */
  setTerminalTimeZone(zone: string): boolean {
    return this.#with.settings.setSetting('terminal.timezone', zone);
  }
  getDeviceTimeZone(): string {
    return deviceZone();
  }

  // The selected day

  getSelectedDay(): Temporal.PlainDate {
    return this.#dayOf(this.#selectedDay);
  }
  #dayOf(selected: Temporal.PlainDate | number): Temporal.PlainDate {
    return typeof selected === 'number' ? this.#dayAt(selected) : selected;
  }

  /** Shows the day that holds the instant, and tells which arrows lead on from there. */
  selectDay(instant: number): void {
    this.#select(this.#isZoneKnown ? this.#dayAt(instant) : instant);
  }
  previousDay(): void {
    this.#select(this.getSelectedDay().subtract({ days: 1 }));
  }
  nextDay(): void {
    this.#select(this.getSelectedDay().add({ days: 1 }));
  }

  /** Whether there are days to show before and after the selected one. */
  daysBeside(day = this.getSelectedDay()): { previous: boolean; next: boolean } {
    return { previous: isBefore(this.firstAllowedDay(), day), next: isBefore(day, this.lastAllowedDay()) };
  }

  #select(selected: Temporal.PlainDate | number): void {
    const { next, previous } = this.daysBeside(this.#dayOf(selected));
    const showDate = previous || next;
    this.#with.events.fire('DateSelectionEnabled', {
      showDate,
      previousEnabled: previous,
      nextEnabled: next,
    });
    this.#show(selected);
  }

  /** Shows the day that holds the instant and leaves the arrows of the header alone. */
  showDay(instant: number): void {
    this.#show(this.#dayAt(instant));
  }

  #show(selected: Temporal.PlainDate | number): void {
    const { alert, events } = this.#with;
    const day = this.#dayOf(selected);
    if (isBefore(day, this.firstAllowedDay()) || isBefore(this.lastAllowedDay(), day)) {
      alert(
        'Outside date range!',
        'The mobile app only supports displaying logs for the last 14 days, and does not allow logging in the future.  Please use the back office webapp for a wider date range.',
      );
      return;
    }
    this.#selectedDay = selected;
    events.fire('DateChanged', { date: this.selectedDayStart() });
  }

  selectedDayStart(): number {
    return this.dayStartBeforeSelected(0);
  }
  selectedDayEnd(): number {
    return this.dayEndAfterSelected(0);
  }
  dayStartBeforeSelected(days: number): number {
    return startOfDate(this.getSelectedDay().subtract({ days }), this.getTerminalTimeZone());
  }
  dayEndAfterSelected(days: number): number {
    return endOfDate(this.getSelectedDay().add({ days }), this.getTerminalTimeZone());
  }

  // The selected time

  /** Takes the time of day at the terminal and puts it on the selected day. */
  setSelectedTime(instant: number): void {
    const time = copyTimeOfDay(instant, this.selectedDayStart(), this.getTerminalTimeZone());
    if (truncateToMinute(time) === truncateToMinute(this.#selectedTime)) return;
    this.#selectedTime = time;
    this.#with.events.fire('TimeChanged');
  }
  selectedTimeToTerminalZone(): number {
    return this.#selectedTime;
  }

  // The phone's date and time as if the terminal's clocks showed them: neither the start of a day nor the present

  selectedDayToTerminalZone(): number {
    return zoneWallClockToZone(this.selectedDayStart(), null, this.getTerminalTimeZone());
  }
  nowToTerminalZone(): number {
    return zoneWallClockToZone(this.#with.clock.now(), null, this.getTerminalTimeZone());
  }

  // Days counted from today

  #dayAt(instant: number): Temporal.PlainDate {
    return dateInZone(instant, this.getTerminalTimeZone());
  }
  #today(): Temporal.PlainDate {
    return this.#dayAt(this.#with.clock.now());
  }
  dayStartDaysAgo(days: number): number {
    return startOfDate(this.#today().subtract({ days }), this.getTerminalTimeZone());
  }
  dayEndDaysAhead(days: number): number {
    return endOfDate(this.#today().add({ days }), this.getTerminalTimeZone());
  }

  // The days that may be shown

  firstAllowedDay(): Temporal.PlainDate {
    return this.#today().subtract({ days: this.#cycleDaysBack ?? this.#maxDaysBack });
  }
  lastAllowedDay(): Temporal.PlainDate {
    return this.#today().add({ days: this.#cycleDaysBack === null ? 1 : 0 });
  }
  /** The phone keeps that many days before today. */
  setMaxDaysBack(days: number): void {
    this.#maxDaysBack = days;
  }

  #limitToCycle(enabled: boolean): void {
    const rules = this.#with.hos.activeValidator();
    if (!enabled) this.#cycleDaysBack = null;
    else if (rules) this.#cycleDaysBack = Math.max(7, rules.cycleDays - 1);
  }

  // Times as they are entered and judged

  /** How finely the driver's log counts. */
  timeResolutionMinutes(): 1 | 15 {
    return this.#with.settings.getSetting('time.resolution') === '1 Minute' ? 1 : 15;
  }
  /** A quarter-hour log takes the nearest quarter, which may lie ahead; any other the minute that has begun. */
  roundTime(instant: number): number {
    return this.timeResolutionMinutes() === 1
      ? truncateToMinute(instant)
      : Math.round(instant / quarterHour) * quarterHour;
  }

  /** The instant up to which a day is judged. The events are in time order. */
  validationEnd(day: number, zone: ZoneId, events: readonly DutyStatusLogEvent[]): number {
    return validationEnd(day, zone, events, this.#with.clock.now());
  }
  validationEndInTerminalZone(day: number, events: readonly DutyStatusLogEvent[]): number {
    return this.validationEnd(day, this.getTerminalTimeZone(), events);
  }
}

const isBefore = (a: Temporal.PlainDate, b: Temporal.PlainDate) => Temporal.PlainDate.compare(a, b) < 0;
