import bellFilled from '@tabler/icons/filled/bell.svg?raw';
import { CircleChart } from '../../graph/CircleChart.ts';
import { latestChangeTime } from '../../hos/duty.ts';
import {
  DriverCargoManifest,
  DriverSetting,
  DriverTerminal,
  DriverTrip,
  DriverVehicle,
  type DutyStatus,
  isWithin,
  LogEvent,
  type LogEventItem,
  logEventItems,
  Notification,
} from '../../records/index.ts';
import type { AppEventDetails } from '../../services/events.ts';
import { statusAfterRest } from '../../services/hours/changeTimes.ts';
import type { RepeatingTask } from '../../services/TaskManager.ts';
import { formatInZone, zoneAbbreviation } from '../../time/formats.ts';
import { endOfDayInZone, sameZone, startOfDate, startOfDayInZone } from '../../time/zones.ts';
import type { AppServices } from '../../ui/AppServices.ts';
import { onTap, plain, Template } from '../../ui/binder.ts';
import { refreshOnChange } from '../../ui/forms/refreshOnChange.ts';
import { offersSuggestions } from '../../ui/frame/headerMenus.ts';
import { registerIcons } from '../../ui/icons.ts';
import { Owner } from '../../ui/owner.ts';
import { Page } from '../../ui/Page.ts';
import { RowList } from '../../ui/records/RowList.ts';
import { openRecord } from '../../ui/records/recordForms.ts';
import { askForCarrier } from '../../ui/records/recordSheets.ts';
import { isPageCovered } from '../../ui/shell/overlays.ts';
import { showFooter } from '../../ui/shell/PageShell.ts';
import { confirm } from '../../ui/shell/popups.ts';
import { DashboardNotifications } from './DashboardNotifications.ts';
import { periodOf, TimelineRow } from './DashboardTimeline.ts';
import { endSetup } from './endSetup.ts';
import './DashboardPage.css';
import html from './DashboardPage.html?raw';
import { decimalHours, type HoursLeft, hoursWorked, nothingLeft } from './hoursLeft.ts';
import { askWhatsNext, pickUpVehicle } from './whatsNext.ts';

registerIcons({ 'bell-filled': bellFilled });

const template = new Template('DashboardPage', html);

const periodsShown = 51;
/** What a phone shows; on a larger screen the next ones follow at once. */
const periodsAtOnce = 6;
const refreshDelay = 200;
/** Minutes between two refreshes that nothing but the time asks for. */
const timelineInterval = 5;

const firstQuestions = [
  {
    type: DriverTerminal,
    key: 'carrier.prompt',
    isNeeded: ({ cache }: AppServices) => cache.currentDriverTerminals().length === 0,
    ask: askForCarrier,
  },
  {
    type: DriverVehicle,
    key: 'vehicle.prompt',
    isNeeded: ({ cache }: AppServices) => cache.activePowerUnits().length === 0,
    async ask(app: AppServices, owner: Owner) {
      const question = 'We detected that you have no assigned vehicle. Would you like to assign one now?';
      if (!(await confirm(owner, 'No assigned vehicle!', question))) return;
      app.selected.put('ActionType', null);
      app.selectedDutyStatusEvent.clear();
      await pickUpVehicle(app);
    },
  },
] as const;

/** Where the driver stands: the hours that are left, what comes next, and what was recorded last. */
export class DashboardPage extends Page {
  override readonly header = { title: 'KOVRELIN', back: null, menus: true };
  protected readonly view = template.bind(this.owner, {
    driveTimeRemaining: (element) => new CircleChart(element, 'Driving'),
    onDutyTimeRemaining: (element) => new CircleChart(element, 'OnDutyNotDriving'),
    dailyDrivingTotal: plain,
    dailyOnDutyTotal: plain,
    weeklyTotal: plain,
    actionButton: onTap(() => askWhatsNext(this.app, this.#session, this.#status)),
    connectELD: onTap(() => this.app.history.goTo('ZR48DevicesPage')),
    timeline: (element, owner) => new RowList(element, owner, TimelineRow, periodsAtOnce),
  });
  readonly #cards: DashboardNotifications;
  readonly #clock: RepeatingTask = {
    name: 'ClockRepeatingTask',
    needsExecuted: () => true,
    execute: () => this.#onMinute(),
  };
  #minutes = 0;
  /** Null while another page is shown. */
  #visit: Owner | null = null;
  /** Goes when the driver signs out. */
  #session = new Owner();
  #questions: Promise<void> = Promise.resolve();
  #onFree = () => {};
  #recap: AppEventDetails['RecapUpdateEvent'] | null = null;
  #status: DutyStatus | null = null;

  constructor(app: AppServices) {
    super(app);
    this.#cards = new DashboardNotifications(app);
    this.#showMenuButton();
    this.#showTotals(nothingLeft);

    const { events } = app;
    events.on('RecapUpdateEvent', (recap) => {
      this.#recap = recap;
      this.#showHours();
      this.#cards.showViolations(recap.violations);
    });
    events.on('AddressChanged', () => this.#cards.showLocation());
    events.on('CacheLoaded', ({ entityType }) => this.#askOnce(entityType));
    const changes = { types: [Notification, DriverSetting], delay: refreshDelay };
    refreshOnChange(events, this.owner, changes, () => this.#showMenuButton());
  }

  protected override onDone(): void {
    this.app.events.fire('PopoverVisibility', { visible: true });
  }

  /** Signing out leaves nothing of the driver here. */
  clear(): void {
    this.leaving();
    this.#session.end();
    this.#session = new Owner();
    this.#recap = null;
    this.#status = null;
    this.view.driveTimeRemaining.clear();
    this.view.onDutyTimeRemaining.clear();
    this.#showTotals(nothingLeft);
    this.view.timeline.rows = [];
    this.#cards.clear();
  }

  override shown(): void {
    const { clock, dates, history, tasks } = this.app;
    const visit = new Owner();
    this.#visit = visit;
    if (history.initialSetup) endSetup(this.app);
    history.clear();
    dates.selectDay(clock.now());
    tasks.addTask(this.#clock);
    visit.own(() => tasks.removeTask(this.#clock));
    const refresh = () => this.#refreshTimeline();
    visit.listen(window, 'resize', visit.debounce(refreshDelay, refresh));
    // A phone that has slept shows the status of the evening before.
    visit.listen(document, 'visibilitychange', refresh);
    const types = [LogEvent, DriverVehicle, DriverTrip, DriverCargoManifest, Notification];
    refreshOnChange(this.app.events, visit, { types, delay: refreshDelay }, refresh);

    visit.own(showFooter('footer-2', this.#cards.element));
    this.#cards.slide(visit);

    this.#showClock();
    // The phone is where it was, whoever signs in.
    this.#cards.showLocation();
    this.#showHours();
    this.#refreshTimeline();
    this.#askWhenFree();
  }

  override leaving(): void {
    this.#visit?.end();
    this.#visit = null;
  }

  #onMinute(): void {
    this.#showClock();
    this.#showHours();
    this.#minutes = (this.#minutes + 1) % timelineInterval;
    if (this.#minutes === 0) this.#refreshTimeline();
    this.#askWhenFree();
  }

  /** The title is the home terminal's clock wherever the phone shows another time. */
  #showClock(): void {
    const { clock, dates } = this.app;
    const zone = dates.getTerminalTimeZone();
    const now = clock.now();
    const isElsewhere = !sameZone(zone, dates.getDeviceTimeZone());
    this.element.classList.toggle('with-clock', isElsewhere);
    const time = () => `${formatInZone('h:mm A', now, zone)} ${zoneAbbreviation(now, zone)}`;
    this.setHeader({ title: isElsewhere ? time() : 'KOVRELIN' });
  }

  #showMenuButton(): void {
    const { app } = this;
    const hasSuggestions = offersSuggestions(app) && app.cache.list(Notification).length > 0;
    this.setHeader({ done: { label: '', icon: hasSuggestions ? 'bell-filled' : 'dots-vertical' } });
  }

  // The hours

  #showHours(): void {
    this.#cards.showNextLoad();
    if (!this.#recap) {
      this.#showTotals(nothingLeft);
      this.#cards.showViolations(null);
      return;
    }
    const hours = this.#hoursLeft(this.#recap);
    const { driveTimeRemaining, onDutyTimeRemaining } = this.view;
    driveTimeRemaining.setMaxValue(hours.drivingLimit / 60);
    driveTimeRemaining.setCurrentValue(hours.drivingLeft / 60);
    onDutyTimeRemaining.setMaxValue(hours.onDutyLimit / 60);
    onDutyTimeRemaining.setCurrentValue(hours.onDutyLeft / 60);
    this.#showTotals(hours);
    this.#cards.showTimeRemaining(hours.drivingLeft);
  }

  #hoursLeft({ summary, validationEnd }: AppEventDetails['RecapUpdateEvent']): HoursLeft {
    const { clock, dates, hos } = this.app;
    const left = hos.timeLeft();
    if (!left) return nothingLeft;
    const windowStart = dates.dayStartDaysAgo(summary.cycleDays - 1);
    // A change may have been recorded for the next full quarter of an hour.
    return { ...hoursWorked(summary, windowStart, Math.max(clock.now(), validationEnd)), ...left };
  }

  #showTotals({ cycle, driven, drivingLeft, onDuty }: HoursLeft): void {
    const { dailyDrivingTotal, dailyOnDutyTotal, weeklyTotal } = this.view;
    const note = this.app.toCome.noteOn('log');
    dailyDrivingTotal.classList.toggle('badge-assertive', this.#recap !== null && drivingLeft === 0);
    this.element.classList.toggle('without-log', note !== '');
    if (note) {
      dailyDrivingTotal.textContent = note;
      dailyOnDutyTotal.textContent = weeklyTotal.textContent = '';
      return;
    }
    dailyDrivingTotal.textContent = `DR: ${decimalHours(driven)}`;
    dailyOnDutyTotal.textContent = `ON: ${decimalHours(onDuty)}`;
    weeklyTotal.textContent = `WEEK: ${decimalHours(cycle)}`;
  }

  // The latest periods

  #refreshTimeline(): void {
    if (!this.#visit) return;
    const { cache, clock, dates, toCome } = this.app;
    const firstDay = startOfDate(dates.firstAllowedDay(), dates.getTerminalTimeZone());
    const oldestShown = cache.dutyStatusEvents()[periodsShown - 1]?.time ?? 0;
    const from = Math.max(firstDay, oldestShown);
    const events = cache.allLogEvents().filter(isWithin(from, latestChangeTime(clock.now())));
    const periods = logEventItems(events, clock.now()).reverse();
    this.view.timeline.rows = periods.map((period) =>
      periodOf(period, (record) => (record ? openRecord(this.app, record, null) : this.#openDay(period))),
    );
    const logged = periods[0]?.status ?? (toCome.has('log') ? null : 'OffDuty');
    // Whoever reads that he still rests would not log that he rests again.
    this.#status = statusAfterRest(cache, clock.now()) ?? logged;
    this.#cards.showDutyStatus(this.#status);
  }

  /** Shows the graph of the day on which a period began. */
  #openDay({ dutyStatusLogEvent: event }: LogEventItem): void {
    if (!event || event.time === null) return;
    const { cache, dates, history, selectedDutyStatusEvent, selectedDutyStatusEvents } = this.app;
    const { time, timezone } = event;
    dates.selectDay(time);
    selectedDutyStatusEvents.setEvents(
      cache.dutyStatusEventsBetween(startOfDayInZone(time, timezone), endOfDayInZone(time, timezone)),
    );
    selectedDutyStatusEvent.setSelected(event);
    history.goTo('EditLogsPage');
  }

  /** A driver without a carrier or a vehicle is asked for it once, one question after the other. */
  #askOnce(entityType: string): void {
    const { clock, history, keys, toCome } = this.app;
    // The set-up asks for both.
    if (history.initialSetup || toCome.isAnything) return;
    const session = this.#session;
    for (const { ask, isNeeded, key, type } of firstQuestions) {
      if (type.type !== entityType || keys.getLong(key) !== null) continue;
      keys.putLong(key, clock.now());
      if (!isNeeded(this.app)) continue;
      this.#questions = this.#questions.then(async () => {
        await this.#whenFree();
        if (!session.gone && isNeeded(this.app)) await ask(this.app, session);
      });
    }
  }

  /** Ends when the driver is here, and not in the middle of a form or where a question has led him. */
  #whenFree(): Promise<void> {
    return new Promise((resolve) => {
      this.#onFree = resolve;
      this.#askWhenFree();
    });
  }

  #askWhenFree(): void {
    if (this.#visit && !isPageCovered()) this.#onFree();
  }
}
