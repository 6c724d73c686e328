import { isOnDuty, minutesIn } from '../../hos/duty.ts';
import type { HOSSummary } from '../../hos/HOSSummary.ts';
import type { AppEventDetails } from '../../services/events.ts';
import { formatInZone } from '../../time/formats.ts';
import type { AppServices } from '../AppServices.ts';
import { plain, show, showNote, Template } from '../binder.ts';
import { Owner } from '../owner.ts';
import { closeMenus } from '../shell/PageShell.ts';
import { Badge } from './Badge.ts';
import html from './LogsNavigationPanel.html?raw';

const template = new Template('LogsNavigationPanel', html);
const dayTemplate = template.row('day');

/** The longest cycle. */
const dayCount = 14;
/** Judging a day takes a while, so each gets a turn of its own. */
const judgingPause = 50;

/** "11.5 HRS", ".75 HRS", "0 HRS" */
function hoursText(hours: number): string {
  const rounded = Math.round(hours * 100 + 1e-6) / 100;
  return `${String(rounded).replace(/^(-?)0\./, '$1.')} HRS`;
}

/** On-duty hours that the cycle allowed when today began. What is older than the cycle no longer counts. */
function availableToday(summary: HOSSummary, cycleStart: number, today: number): number {
  const from = Math.max(summary.lastRestart ?? 0, cycleStart);
  return summary.cycleHours - minutesIn(isOnDuty, summary.events, from, today) / 60;
}

/** The days of the cycle, today first: hours on duty, violations, and the way to each day's log. */
export class LogsNavigationPanel {
  readonly #owner = new Owner();
  readonly #view = template.bind(this.#owner, {
    note: plain,
    days: plain,
    totalLabel: plain,
    totalHours: plain,
    availableHours: plain,
  });
  readonly element = this.#view.element;
  readonly #days = Array.from({ length: dayCount }, (_, daysAgo) => this.#makeDay(daysAgo));

  constructor(private readonly app: AppServices) {
    app.events.on('RecapUpdateEvent', (recap) => this.#draw(recap));
    app.events.on('LocalUserAvailable', () => this.#showNote());
    this.clear();
  }

  clear(): void {
    for (const day of this.#days) {
      show(day.element, false);
      day.label.textContent = '';
      day.hours.textContent = '';
      day.violations.show(0);
    }
    this.#view.totalHours.textContent = '';
    this.#view.availableHours.textContent = '';
    this.#showNote();
  }

  #showNote(): void {
    showNote(this.#view.note, this.app.toCome.noteOn('log'));
  }

  #makeDay(daysAgo: number) {
    const { element, ...row } = dayTemplate.bind(this.#owner, { label: plain, hours: plain });
    element.dataset.field = `day${daysAgo}`;
    const violations = new Badge(`badge${daysAgo}`);
    element.append(violations.element);
    element.addEventListener('click', () => this.#openDay(daysAgo));
    this.#view.days.append(element);
    return { ...row, element, violations };
  }

  #draw({ dutyStatusEvents, summary }: AppEventDetails['RecapUpdateEvent']): void {
    this.#showNote();
    const { clock, dates, hos } = this.app;
    const zone = dates.getTerminalTimeZone();
    const worked = this.#days.map((row, daysAgo) => {
      const start = dates.dayStartDaysAgo(daysAgo);
      const end = dates.validationEndInTerminalZone(start, dutyStatusEvents);
      const hours = summary.drivingHours(start, end) + summary.onDutyHours(start, end);
      const pattern = daysAgo === 0 ? '[TODAY] MM/DD' : 'ddd MM/DD';
      row.label.textContent = formatInZone(pattern, start, zone).toUpperCase();
      row.hours.textContent = hoursText(hours);
      show(row.element, daysAgo < summary.cycleDays);
      clock.after(judgingPause * (daysAgo + 1), () =>
        row.violations.show(hos.violationsOfDay(start, end).length),
      );
      return hours;
    });
    const before = worked.slice(1, summary.cycleDays);
    const cycleStart = dates.dayStartDaysAgo(summary.cycleDays - 1);
    const available = availableToday(summary, cycleStart, dates.dayStartDaysAgo(0));
    this.#view.totalLabel.textContent = `Last ${summary.cycleDays - 1} days`;
    this.#view.totalHours.textContent = hoursText(before.reduce((sum, hours) => sum + hours, 0));
    this.#view.availableHours.textContent = hoursText(available);
  }

  #openDay(daysAgo: number): void {
    const { account, dates, events, history } = this.app;
    closeMenus();
    if (account.getLocalUser() !== null) {
      dates.selectDay(dates.dayStartDaysAgo(daysAgo));
      events.fire('LinkEvent', { link: 'Logs' });
    }
    history.goTo('LogsPage');
  }
}
