import { DailySummary } from '../../graph/DailySummary.ts';
import type { LogDay } from '../../graph/DayGrid.ts';
import { LogGraph } from '../../graph/LogGraph.ts';
import { cycleLabel } from '../../hos/HOSSummary.ts';
import {
  Carrier,
  commentsWithRecords,
  type DutyStatus,
  headTexts,
  type LogEventItem,
  placeText,
  shortStatus,
  statusTitle,
  Terminal,
} from '../../records/index.ts';
import { formatInZone, zoneAbbreviation } from '../../time/formats.ts';
import { plain, Template, tag } from '../../ui/binder.ts';
import { renderedList } from '../../ui/fields/RenderedList.ts';
import { lengthText } from './dutyStatusRow.ts';
import './logDay.css';
import './EnforcementView.css';
import { DayView } from './DayView.ts';
import html from './EnforcementView.html?raw';
import type { SelectedDay } from './selectedDay.ts';

const template = new Template('EnforcementView', html);

function part(tag: 'dt' | 'dd', name: string, textContent: string | null): HTMLElement {
  const element = Object.assign(document.createElement(tag), { textContent });
  element.dataset.field = name;
  return element;
}

/** A label with its text below. */
function headEntry([name, [label, text]]: [string, readonly [string, string | null]]): HTMLElement {
  const entry = document.createElement('div');
  entry.append(part('dt', `${name}Label`, label), part('dd', name, text));
  return entry;
}

const caption = (status: DutyStatus) => (status === 'SleeperBerth' ? 'SL:' : `${shortStatus(status)}:`);

/** The log of a day as an officer reads it on the driver's phone, with nothing that could be changed. */
export class EnforcementView extends DayView {
  override readonly header = { done: null, dates: 'days' } as const;
  protected readonly view = template.bind(this.owner, {
    loading: plain,
    head: renderedList(headEntry),
    canvasPanel: (panel) => new LogGraph(panel),
    dailySummary: (element) => new DailySummary(element, caption),
    dutyStatusList: renderedList((period: LogEventItem) => this.#row(period)),
    driverSignature: tag('img'),
  });

  override shown(): void {
    const { clock, dates, events } = this.app;
    // First the days are limited to those that an officer may see; then one of them is selected.
    events.fire('EnforcementViewEnabled', { enabled: true });
    dates.selectDay(clock.now());
    super.shown();
  }

  override hidden(): void {
    this.app.events.fire('EnforcementViewEnabled', { enabled: false });
  }

  protected drawDay({ day, periods }: SelectedDay): void {
    const { driverSignature, dutyStatusList, head } = this.view;
    head.items = Object.entries({ ...headTexts(this.log), ...this.#carriers(day) });
    dutyStatusList.items = periods.map((period, row) => Object.assign(period, { index: row + 1 }));
    const signature = this.log.driverSignature;
    if (signature?.startsWith('data:image/')) driverSignature.src = signature;
    else driverSignature.removeAttribute('src');
  }

  /** The carriers of the day with their main offices, and the cycle that the driver works by. */
  #carriers({ end, start }: LogDay) {
    const { cache } = this.app;
    const { certificationHoursOfService, certificationRules, time, timezone } = this.log;
    const links = cache.driverTerminalsInRange(start, end);
    const carriers = links.map((link) => cache.findByUuid(Carrier, link.carrierUuid));
    const names = carriers.map((carrier) => `${carrier?.name ?? 'Missing carrier\n'}\n`);
    const offices = links.map(({ terminalUuid }, index) => {
      const carrier = carriers[index];
      const isKnown = carrier && cache.findByUuid(Terminal, terminalUuid);
      return isKnown ? `${carrier.address1 ?? ''}\n${placeText(carrier)}` : '';
    });
    const cycle = certificationRules
      ? `${cycleLabel(certificationHoursOfService)} - ${zoneAbbreviation(time ?? 0, timezone)}`
      : '';
    return {
      carrierNameAddress: ['Carrier:', names.join('\n') + cycle],
      terminalAddress: ['Main Office:', offices.join('\n')],
    } as const;
  }

  #row({
    city,
    dutyStatusLogEvent,
    duration,
    index,
    remarkEvents,
    state,
    status,
    time,
  }: LogEventItem): HTMLElement {
    const texts = [
      String(index),
      statusTitle(status),
      formatInZone('hh:mm A', time ?? 0, this.log.timezone),
      lengthText(duration),
      placeText({ city, state }),
      dutyStatusLogEvent ? commentsWithRecords(dutyStatusLogEvent, remarkEvents ?? []) : '',
    ];
    const row = document.createElement('tr');
    for (const text of texts) row.insertCell().textContent = text;
    return row;
  }
}
