import '../../ui/records/logRows.css';
import { type DriverVehicle, IdGenerator, VehicleInspectionLogEvent } from '../../records/index.ts';
import type { SelectedLogEvents } from '../../services/selections.ts';
import { endOfDayInZone, minuteMs, startOfDayInZone, truncateToMinute } from '../../time/zones.ts';
import { onTap, plain, show, Template } from '../../ui/binder.ts';
import { dateTimeBox } from '../../ui/fields/datePickers.ts';
import { textBox } from '../../ui/fields/textBoxes.ts';
import { formMessages } from '../../ui/forms/FormPage.ts';
import { LogEventPage } from '../../ui/forms/LogEventPage.ts';
import { attachTime } from '../../ui/forms/times.ts';
import { noteVehicles } from './inspectedVehicles.ts';
import html from './VehicleInspectionFormPage.html?raw';

const template = new Template('VehicleInspectionFormPage', html);

/** A report that the driver has inspected their vehicles, with the defects that were found and who signed it. */
export class VehicleInspectionFormPage extends LogEventPage<VehicleInspectionLogEvent> {
  override readonly header = { title: 'Vehicle Inspection' };
  protected readonly type = VehicleInspectionLogEvent;
  protected readonly view = template.bind(this.owner, {
    time: dateTimeBox,
    comments: textBox,
    reportIssues: onTap(() => this.#reportIssues()),
    issuesReported: plain,
    driverSignature: onTap(() => this.#sign('DriverSignature')),
    driverSigned: plain,
    mechanicSignature: onTap(() => this.#sign('MechanicSignature')),
    mechanicSigned: plain,
    reviewSignature: onTap(() => this.#sign('DriverApprovalSignature')),
    reviewSigned: plain,
    ...formMessages,
  });

  /** The record is held as a draft: the pages that open from here add to it, and the driver comes back to it. */
  protected override open(): VehicleInspectionLogEvent {
    const { account, selectedLogEvents } = this.app;
    const draft = super.open();
    if (draft.uuid === null) {
      // Defects name their inspection before it is stored.
      draft.uuid = IdGenerator.newId(account.driverUuid());
      draft.assetUuid = account.driverUuid();
      draft.time = this.#usualTime();
    }
    // They are records of their own and would be sent twice.
    draft.vehicleIssues = new Set();
    selectedLogEvents.put(this.type, draft);
    return draft;
  }

  /** A minute after the driver came on duty that day. */
  #usualTime(): number {
    const { cache, dates } = this.app;
    const dayStart = dates.selectedDayStart();
    const onDuty = cache.firstOnDutyOfDay(dayStart, dates.getTerminalTimeZone());
    return onDuty?.time == null ? dayStart : truncateToMinute(onDuty.time + minuteMs);
  }

  protected override fill(draft: VehicleInspectionLogEvent): void {
    const { view } = this;
    attachTime(this.app, this.form, view.time, 'time');
    this.form.attach(view, 'comments');
    this.enterOrder = [view.comments];
    const issues = this.app.cache.vehicleIssuesOfInspection(draft.uuid).length;
    view.issuesReported.textContent = `${issues} reported`;
    show(view.mechanicSignature, issues !== 0);
    show(view.reviewSignature, issues !== 0);
    for (const [note, signature] of [
      [view.driverSigned, draft.driverSignature],
      [view.mechanicSigned, draft.mechanicSignature],
      [view.reviewSigned, draft.driverApprovalSignature],
    ] as const) {
      note.textContent = signature ? 'Signed' : 'Not signed';
      note.classList.toggle('success', signature !== null);
    }
  }

  #sign(signature: SelectedLogEvents['signatureType']): void {
    this.app.selectedLogEvents.signatureType = signature;
    this.app.history.goTo('DVIRSignatureEdit');
  }

  /** Leads to the vehicles of the inspection's day. */
  #reportIssues(): void {
    const { dates, history, selected } = this.app;
    const { time } = this.form.record;
    selected.put('ActionType', 'History');
    if (time !== null) dates.showDay(time);
    history.goTo('DriverVehiclesPage');
  }

  protected override store(): void | Promise<void> {
    const { record } = this.form;
    noteVehicles(
      record,
      this.#inspectedVehicles(record).map(({ vehicleUuid }) => vehicleUuid),
    );
    return super.store();
  }

  /** Whoever signs days later has not inspected what the driver has by then. */
  #inspectedVehicles({ id, time }: VehicleInspectionLogEvent): DriverVehicle[] {
    const { cache, dates } = this.app;
    const zone = dates.getTerminalTimeZone();
    const [start, end] = [startOfDayInZone(time ?? 0, zone), endOfDayInZone(time ?? 0, zone)];
    if (start === dates.dayStartDaysAgo(0)) return cache.activeDriverVehicles();
    return id === null ? cache.driverVehiclesInRange(start, end) : [];
  }
}
