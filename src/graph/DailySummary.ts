import './graph.css';
import type { HOSSummary } from '../hos/HOSSummary.ts';
import { DutyStatus, shortStatus } from '../records/DutyStatus.ts';
import { statusBadge } from './statusBadge.ts';
import { roundedHoursByStatus } from './totals.ts';

const fields: Record<DutyStatus, string> = {
  OffDuty: 'offDutyHours',
  SleeperBerth: 'sleeperHours',
  Driving: 'drivingHours',
  OnDutyNotDriving: 'onDutyHours',
};

/** The day's hours in each status, below a graph that is too narrow to write them; beside a wider one it vanishes. */
export class DailySummary {
  readonly #hours = Object.fromEntries(
    DutyStatus.names.map((status) => {
      const hours = document.createElement('span');
      hours.dataset.field = fields[status];
      return [status, hours];
    }),
  ) as Record<DutyStatus, HTMLElement>;

  constructor(
    readonly element: HTMLElement,
    caption: (status: DutyStatus) => string = shortStatus,
  ) {
    element.classList.add('daily-summary');
    element.replaceChildren(
      ...DutyStatus.names.map((status) => {
        const total = document.createElement('div');
        total.append(statusBadge(status, caption(status)), this.#hours[status]);
        return total;
      }),
    );
  }

  update(summary: HOSSummary | null, dayStart: number, end: number): void {
    const hours = summary && roundedHoursByStatus(summary, dayStart, end);
    for (const status of DutyStatus.names) {
      this.#hours[status].textContent = (hours?.[status] ?? 0).toFixed(2);
    }
  }
}
