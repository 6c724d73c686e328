import { toDisplayWords, VehicleInspectionLogEvent, VehicleIssue } from '../../records/index.ts';
import type { AppServices } from '../../ui/AppServices.ts';
import { plain, Template } from '../../ui/binder.ts';
import { CheckBox } from '../../ui/fields/CheckBox.ts';
import { validationPanel } from '../../ui/fields/ValidationPanel.ts';
import { FormPage } from '../../ui/forms/FormPage.ts';
import { toastError } from '../../ui/shell/toasts.ts';
import html from './IssueChecklist.html?raw';

const template = new Template('IssueChecklist', html);

/** "Brakes" for "trailerBrakes": the page is about one vehicle. */
const labelOf = (key: string) => toDisplayWords(key.replace(/^(tractor|trailer)/, ''));

/** The checklist for the defects of one vehicle in the inspection under edit. "Done" stores them at once. */
export abstract class IssueChecklist extends FormPage {
  override readonly header = { title: 'Mark Issues' };
  protected readonly view = template.bind(this.owner, { issues: plain, validationPanel });
  readonly #inspection = this.app.selectedLogEvents.get(VehicleInspectionLogEvent);
  readonly #vehicleUuid = this.app.selected.get('DriverVehicle')?.vehicleUuid ?? null;
  readonly #boxes: readonly CheckBox[];

  constructor(app: AppServices, keys: readonly string[]) {
    super(app);
    this.#boxes = keys.map((key) => {
      const row = document.createElement('ion-item');
      row.dataset.field = key;
      row.setAttribute('label', labelOf(key));
      const box = new CheckBox(row);
      box.value = this.#issuesOf(key).length > 0;
      return box;
    });
    this.view.issues.append(...this.#boxes.map(({ row }) => row));
  }

  /** As a rule one; the same defect may have been marked on two phones. */
  #issuesOf(key: string): VehicleIssue[] {
    return this.app.cache
      .vehicleIssuesOfInspection(this.#inspection?.uuid ?? null)
      .filter(({ issue, vehicleUuid }) => issue === key && vehicleUuid === this.#vehicleUuid);
  }

  protected check(): boolean {
    return true;
  }

  /** One that fails keeps none of the others from being stored. */
  protected store(): void {
    const { cache } = this.app;
    const inspection = this.#inspection;
    if (inspection === null) {
      console.error('Tried to save VehicleIssue, but no VehicleInpsection was found.');
      return;
    }
    const failures = new Set<string>();
    for (const { name, value: isMarked } of this.#boxes) {
      const issues = this.#issuesOf(name);
      try {
        if (!isMarked) for (const issue of issues) cache.remove(issue);
        else if (issues.length === 0) cache.add(this.#newIssue(name, inspection));
      } catch (error) {
        const failure = isMarked ? 'Failed to save vehicle issue.' : 'Failed to delete issue.';
        console.error(failure, error);
        failures.add(failure);
      }
    }
    if (failures.size > 0) throw new Error([...failures].join(' '));
  }

  #newIssue(issue: string, inspection: VehicleInspectionLogEvent): VehicleIssue {
    const { clock, dates } = this.app;
    return new VehicleIssue({
      issue,
      vehicleUuid: this.#vehicleUuid,
      vehicleInspectionLogEventUuid: inspection.uuid,
      driverUuid: inspection.assetUuid,
      time: clock.now(),
      timezone: dates.getDeviceTimeZone(),
    });
  }

  protected override reportFailure(error: unknown): void {
    toastError(error instanceof Error ? error.message : String(error));
  }

  /** Past the list of vehicles, to the inspection. */
  protected override leave(): void {
    this.app.history.back(2);
  }
}
