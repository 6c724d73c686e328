import { DailySummary } from '../../graph/DailySummary.ts';
import type { LogDay } from '../../graph/DayGrid.ts';
import { LogGraph } from '../../graph/LogGraph.ts';
import { isOnDuty, latestChangeTime } from '../../hos/duty.ts';
import {
  type DriverLog,
  DutyStatusLogEvent,
  isBlank,
  shownNumber,
  VehicleInspectionLogEvent,
} from '../../records/index.ts';
import { endOfDayInZone } from '../../time/zones.ts';
import type { AppServices } from '../../ui/AppServices.ts';
import { onTap, plain, show, Template, tag } from '../../ui/binder.ts';
import { iconNamed } from '../../ui/icons.ts';
import { rowList } from '../../ui/records/ListRow.ts';
import { openNewRecord } from '../../ui/records/recordForms.ts';
import { DayView } from './DayView.ts';
import { dutyStatusRow } from './dutyStatusRow.ts';
import type { SelectedDay } from './selectedDay.ts';
import './logDay.css';
import './LogsPage.css';
import html from './LogsPage.html?raw';
import { sendLogs } from './sendLogs.ts';
import { violationBadges } from './violationStrip.ts';

const template = new Template('LogsPage', html);

/** The log of one day: its graph, what breaks the rules, what it is about, and each duty status with its records. */
export class LogsPage extends DayView {
  override readonly header = { back: null, done: ' Edit', menus: true, dates: 'days' } as const;
  protected readonly view = template.bind(this.owner, {
    loading: plain,
    canvasPanel: (panel) => new LogGraph(panel),
    dailySummary: (element) => new DailySummary(element),
    strip: plain,
    violationMessage: plain,
    badges: plain,
    certifiedIcon: plain,
    sendButton: onTap(() => sendLogs(this.app)),
    certifyButton: tag('ion-button', () => this.app.history.goTo('SignatureEdit')),
    'daily-log-item': onTap(() => this.app.history.goTo('DriverLogFormPage')),
    manifests: plain,
    vehicles: plain,
    codriver: plain,
    odometer: plain,
    showAllButton: onTap(() => this.app.history.goTo('ShowAllLogEvents')),
    addDutyStatusButton: onTap(() => this.#addDutyStatus()),
    dutyStatusList: rowList,
  });
  #judged: SelectedDay | null = null;
  readonly #widths = new ResizeObserver(() => this.#showViolations());

  constructor(app: AppServices) {
    super(app);
    this.owner.own(() => this.#widths.disconnect());
  }

  protected override onDone(): void {
    this.app.events.fire('LogPopoverVisibility', { visible: true });
  }

  override shown(): void {
    this.app.history.clear();
    super.shown();
  }

  protected drawDay(judged: SelectedDay): void {
    const { periods, records, summary, violations } = judged;
    const { addDutyStatusButton, badges, canvasPanel, certifiedIcon, dutyStatusList } = this.view;
    const { showAllButton, strip, violationMessage } = this.view;
    this.#showHeader(this.log);
    canvasPanel.drawViolations(violations);
    strip.classList.toggle('has-violations', violations.length > 0);
    show(badges, violations.length > 0);
    violationMessage.replaceChildren(badges, ...this.#missing(judged));
    this.#judged = judged;
    // At once: badges that only come when they are measured change their own height, an error of the page.
    this.#showViolations();
    // What stands beside them has no size yet. They are measured anew even if they end up as wide as before.
    this.#widths.disconnect();
    this.#widths.observe(badges);
    const isFaultless = summary !== null && violations.length === 0;
    show(certifiedIcon, !!this.log.driverSignature && isFaultless);
    dutyStatusList.rows = periods
      .toReversed()
      .map((period) => dutyStatusRow(this.app, period, this.log.timezone));
    const hasRecords = records.some((record) => !(record instanceof DutyStatusLogEvent));
    show(showAllButton, hasRecords);
    show(addDutyStatusButton, judged.day.start <= latestChangeTime(this.app.clock.now()));
  }

  #showHeader(log: DriverLog): void {
    const view = this.view;
    const { beginningOdometer: beginning, endingOdometer: ending } = log;
    view.manifests.textContent = log.manifestNumbers;
    view.codriver.textContent = log.codriverName;
    view.vehicles.textContent = [log.tractorNumbers, log.trailerNumbers]
      .filter((numbers) => !isBlank(numbers))
      .join(', ');
    view.odometer.textContent =
      beginning === null || ending === null ? '' : `${shownNumber(beginning)} to ${shownNumber(ending)}`;

    const isSigned = !!log.driverSignature;
    view.certifyButton.textContent = isSigned ? ' Re-Sign' : ' Sign';
    view.certifyButton.fill = isSigned ? 'outline' : 'solid';
    show(view.sendButton, isSigned);
  }

  /** As many as there is room for. */
  #showViolations(): void {
    if (this.#judged === null) return;
    const { day, violations } = this.#judged;
    const { badges } = this.view;
    badges.replaceChildren(...violationBadges(violations, badges.clientWidth, this.owner, day.zone));
  }

  /** What adds the vehicle or the inspection that the log of the day lacks. */
  #missing({ day, records, summary }: SelectedDay): HTMLElement[] {
    // Until a day is over, the driver may still come on duty.
    const isOver = day.start < this.app.dates.dayStartDaysAgo(0);
    const wasDayOff = isOver && summary?.onDutyHoursOfDay(day.start) === 0;
    const isInspected = records.some((record) => record instanceof VehicleInspectionLogEvent);
    if (summary === null || wasDayOff || isInspected) return [];
    const endOfDay = endOfDayInZone(day.start, day.zone);
    const hasVehicle = this.app.cache.powerUnitsInRange(day.start, endOfDay).length > 0;
    return [hasVehicle ? this.#addInspection() : this.#addVehicle(day)];
  }

  #addInspection(): HTMLElement {
    return addButton('Add DVIR', () => {
      this.#forgetSelection();
      openNewRecord(this.app, VehicleInspectionLogEvent);
    });
  }

  #addVehicle({ start, zone }: LogDay): HTMLElement {
    const { cache, dates, history, selected, selectedDutyStatusEvent } = this.app;
    return addButton('Add vehicle', () => {
      this.#forgetSelection();
      const changes = cache.dutyStatusEventsBetween(start, endOfDayInZone(start, zone));
      const isPast = start < dates.dayStartDaysAgo(0);
      // The driver had it from the beginning of that day's work on. Before he drives today, he may only be about to take it.
      if (isPast || changes.some(({ status }) => status === 'Driving')) {
        const begun = changes.findLast(({ status }) => isOnDuty(status)) ?? cache.dutyStatusAt(start);
        selectedDutyStatusEvent.setSelected(begun);
      }
      selected.put('VehicleEventType', null);
      history.waitHere();
      history.goTo('VehicleTypePage');
    });
  }

  #addDutyStatus(): void {
    this.#forgetSelection();
    this.app.history.goTo('DutyStatusFormPage');
  }

  /** What is added here begins without a reason and without a status change to go by. */
  #forgetSelection(): void {
    this.app.selected.put('ActionType', null);
    this.app.selectedDutyStatusEvent.clear();
  }
}

function addButton(text: string, add: () => void): HTMLElement {
  const button = document.createElement('ion-button');
  button.fill = 'clear';
  button.append(iconNamed('plus', 'start'), text);
  button.addEventListener('click', add);
  return button;
}
