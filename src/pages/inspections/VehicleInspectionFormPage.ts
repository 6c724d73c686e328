import { type DriverVehicle, IdGenerator, isWithin, VehicleInspectionLogEvent } from '../../records/index.ts';
import type { SelectedLogEvents } from '../../services/selections.ts';
import { endOfDayInZone, minuteMs, startOfDayInZone, truncateToMinute } from '../../time/zones.ts';
import { textBox } from '../../ui/fields/textBoxes.ts';
import { formOf, ownList, row } from '../../ui/forms/formOf.ts';
import { LogEventPage } from '../../ui/forms/LogEventPage.ts';
import { timeRow } from '../../ui/forms/times.ts';
import { type Row, rowList } from '../../ui/records/ListRow.ts';
import { noteVehicles } from './inspectedVehicles.ts';

/** A report that the driver has inspected their vehicles, with the defects that were found and who signed it. */
export class VehicleInspectionFormPage extends LogEventPage<VehicleInspectionLogEvent> {
  override readonly header = { title: 'Vehicle Inspection' };
  protected readonly type = VehicleInspectionLogEvent;
  protected readonly view = formOf(this.owner, 'vehicleInspectionFormContent', {
    time: timeRow(this.app),
    comments: row('Comments', textBox),
    steps: ownList(rowList),
  });

  /** The record is held as a draft: the pages that open from here add to it, and the driver comes back to it. */
  protected override open(): VehicleInspectionLogEvent {
    const { account, selectedDutyStatusEvent, selectedLogEvents } = this.app;
    const draft = super.open();
    if (draft.uuid === null) {
      // Defects name their inspection before it is stored.
      draft.uuid = IdGenerator.newId(account.driverUuid());
      draft.assetUuid = account.driverUuid();
      // One that is added to the records of a change of status belongs there.
      const isOfStatus = selectedDutyStatusEvent.getSelected() !== null;
      if (!isOfStatus && this.#isFirstOfDay()) draft.time = this.#usualTime() ?? draft.time;
    }
    // They are records of their own and would be sent twice.
    draft.vehicleIssues = new Set();
    selectedLogEvents.put(this.type, draft);
    return draft;
  }

  /** A further one of the day is about another vehicle, or the end of the trip. */
  #isFirstOfDay(): boolean {
    const { cache, dates } = this.app;
    return !cache.list(this.type).some(isWithin(dates.selectedDayStart(), dates.selectedDayEnd()));
  }

  /** A minute after the driver came on duty that day. Whoever inspects before that does it now. */
  #usualTime(): number | null {
    const { cache, dates } = this.app;
    const dayStart = dates.selectedDayStart();
    const onDuty = cache.firstOnDutyOfDay(dayStart, dates.getTerminalTimeZone());
    if (onDuty?.time != null) return truncateToMinute(onDuty.time + minuteMs);
    return dayStart === dates.dayStartDaysAgo(0) ? null : dayStart;
  }

  protected override fill(draft: VehicleInspectionLogEvent): void {
    const issues = this.app.cache.vehicleIssuesOfInspection(draft.uuid).length;
    const steps: Row[] = [
      { title: 'Report Issues', note: `${issues} reported`, open: () => this.#reportIssues() },
      this.#signature('Driver Signature', 'DriverSignature', draft.driverSignature),
    ];
    // Only what was repaired is signed for.
    if (issues > 0) {
      steps.push(
        this.#signature('Mechanic Signature', 'MechanicSignature', draft.mechanicSignature),
        this.#signature(
          'Repair Approval Signature',
          'DriverApprovalSignature',
          draft.driverApprovalSignature,
        ),
      );
    }
    this.view.steps.rows = steps;
  }

  #signature(title: string, type: SelectedLogEvents['signatureType'], image: string | null): Row {
    const open = () => {
      this.app.selectedLogEvents.signatureType = type;
      this.app.history.goTo('DVIRSignatureEdit');
    };
    return image === null
      ? { title, note: 'Not signed', open }
      : { title, note: 'Signed', tone: 'good', open };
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
    const inUse = start === dates.dayStartDaysAgo(0) ? cache.activeDriverVehicles() : [];
    // A new one may be made after everything was given back; one that is corrected keeps its vehicles.
    return inUse.length > 0 || id !== null ? inUse : cache.driverVehiclesInRange(start, end);
  }
}
