import { type DutyStatus, latestFirst, statusTitle } from '../../records/index.ts';
import type { AppServices } from '../AppServices.ts';
import { onTap, plain, Template, type Widget } from '../binder.ts';
import type { Owner } from '../owner.ts';
import { rowList } from './ListRow.ts';
import html from './NonDutyStatusComponent.html?raw';
import { recordRows } from './recordRows.ts';
import { showRecordSheet } from './recordSheets.ts';

const template = new Template('NonDutyStatusComponent', html);

/** What was recorded while the selected duty status lasted, with the way to add more. */
class NonDutyStatusComponent {
  readonly #view;
  #status: DutyStatus | null = null;

  constructor(
    private readonly app: AppServices,
    readonly element: HTMLElement,
    owner: Owner,
  ) {
    this.#view = template.bind(owner, {
      headerTitle: plain,
      addEventButton: onTap(() => {
        if (this.#status !== null) showRecordSheet(app, owner, this.#status, 'History');
      }),
      nonDutyStatusItems: rowList,
    });
    element.replaceChildren(this.#view.element);
  }

  /** Lists the records anew, and offers to add those that suit the status. */
  setStatus(status: DutyStatus | null): void {
    this.#status = status;
    if (status === null) return;
    const records = this.app.selectedDutyStatusEvent.recordsOfSelected() ?? [];
    this.#view.headerTitle.textContent = `${statusTitle(status)} Records`;
    this.#view.nonDutyStatusItems.rows = recordRows(this.app, records.toSorted(latestFirst));
  }
}

export const nonDutyStatusComponent =
  (app: AppServices): Widget<NonDutyStatusComponent> =>
  (element, owner) =>
    new NonDutyStatusComponent(app, element, owner);
