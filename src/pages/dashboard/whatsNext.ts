import { isResting } from '../../hos/duty.ts';
import {
  type DutyStatus,
  DutyStatusLogEvent,
  statusIcon,
  VehicleInspectionLogEvent,
  vehicleIcon,
} from '../../records/index.ts';
import { hasEngineDevice, statusAfterRest } from '../../services/hours/changeTimes.ts';
import type { AppServices } from '../../ui/AppServices.ts';
import { presentPlace } from '../../ui/forms/hereAndNow.ts';
import type { Owner } from '../../ui/owner.ts';
import { openNewRecord } from '../../ui/records/recordForms.ts';
import { showRecordSheet } from '../../ui/records/recordSheets.ts';
import { ask } from '../../ui/shell/popups.ts';
import { type SheetItem, showActionSheet } from '../../ui/shell/sheets.ts';

interface Choice extends SheetItem {
  choose(): void;
}

const statusNames: Record<DutyStatus, string> = {
  OffDuty: 'Off Duty',
  SleeperBerth: 'Sleeper Berth',
  Driving: 'Driving',
  OnDutyNotDriving: 'On Duty',
};

/** Lets the driver say what comes after the present status, and opens the form for it. */
export async function askWhatsNext(app: AppServices, owner: Owner, status: DutyStatus | null): Promise<void> {
  const { cache, clock, dates, selected, selectedDutyStatusEvent, toCome } = app;
  const choices: Choice[] = [];

  if (lacksPowerUnit(app)) {
    const icon = vehicleIcon('SemiTruck');
    choices.push({ text: 'Vehicle Pickup', icon, choose: () => pickUpVehicle(app) });
  } else if (
    status === 'OnDutyNotDriving' &&
    !toCome.has('log') &&
    cache.todaysVehicleInspections().length === 0
  ) {
    const choose = () => openNewRecord(app, VehicleInspectionLogEvent);
    choices.push({ text: 'Vehicle Inspection', icon: 'clipboard-check', choose });
  }
  for (const [next, text] of Object.entries(statusNames) as [DutyStatus, string][]) {
    if (next === status && !mayBeMissing(app, status)) continue;
    const choose = () => changeStatus(app, owner, next);
    choices.push({ text, icon: statusIcon(next), status: next, choose });
  }
  choices.push({
    text: 'Other',
    icon: 'dots',
    choose: () => showRecordSheet(app, owner, status ?? 'OffDuty', 'WhatsNext'),
  });

  const choice = await showActionSheet(owner, 'What next?', choices);
  if (!choice) return;
  selected.put('ActionType', 'WhatsNext');
  selectedDutyStatusEvent.clear();
  dates.selectDay(clock.now());
  choice.choose();
}

/** A drive that the engine device has noticed may have ended the rest, and the log not have it yet. */
const mayBeMissing = ({ cache, clock }: AppServices, status: DutyStatus) =>
  isResting(status) ? hasEngineDevice(cache) : statusAfterRest(cache, clock.now()) !== null;

/** As long as the log is still to come, nobody can say so. */
const lacksPowerUnit = ({ cache, toCome }: AppServices) =>
  !toCome.has('log') && cache.activePowerUnits().length === 0;

export async function pickUpVehicle({ history, selected }: AppServices): Promise<void> {
  selected.put('VehicleEventType', 'Pickup');
  await history.goTo('VehicleTypePage');
}

async function changeStatus(app: AppServices, owner: Owner, status: DutyStatus): Promise<void> {
  const { history, selected, selectedDutyStatusEvent } = app;
  selectedDutyStatusEvent.setSelected(newDutyStatusEvent(app, status));
  const question =
    'We detected that you have no assigned vehicle. Would you like to assign one now before switching your status to Driving?';
  const lacksVehicle = status === 'Driving' && lacksPowerUnit(app);
  const wantsVehicle = lacksVehicle && (await ask(owner, 'No assigned vehicle!', question));
  if (wantsVehicle === null) return;
  if (wantsVehicle) {
    selected.put('VehicleEventType', 'Pickup');
    history.goToFirst('VehicleTypePage', 'DutyStatusFormPage');
  } else {
    history.goTo('DutyStatusFormPage');
  }
}

/** A change that begins here, as far as the phone knows, and when its form opens: the driver may take a truck first. */
const newDutyStatusEvent = (app: AppServices, status: DutyStatus) =>
  new DutyStatusLogEvent({
    status,
    timezone: app.dates.getTerminalTimeZone(),
    ...presentPlace(app),
  });
