import { type DistanceUnit, inUnits, odometerInUnits } from '../../hos/distance.ts';
import { offsetFrom } from '../../location/distance.ts';
import {
  type DutyStatus,
  DutyStatusLogEvent,
  statusIcon,
  VehicleInspectionLogEvent,
  vehicleIcon,
} from '../../records/index.ts';
import type { AppServices } from '../../ui/AppServices.ts';
import { timeOfNewStatus } from '../../ui/forms/proposedTimes.ts';
import type { Owner } from '../../ui/owner.ts';
import { openNewRecord } from '../../ui/records/recordForms.ts';
import { showRecordSheet } from '../../ui/records/recordSheets.ts';
import { ask } from '../../ui/shell/popups.ts';
import { type SheetItem, showActionSheet } from '../../ui/shell/sheets.ts';

/** The state is a code. */
export interface Place {
  readonly city: string | null;
  readonly state: string | null;
}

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
export async function askWhatsNext(
  app: AppServices,
  owner: Owner,
  status: DutyStatus | null,
  place: Place,
): Promise<void> {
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
    if (next === status) continue;
    const choose = () => changeStatus(app, owner, next, place);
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

/** As long as the log is still to come, nobody can say so. */
const lacksPowerUnit = ({ cache, toCome }: AppServices) => !toCome.has('log') && !cache.hasActivePowerUnit();

export async function pickUpVehicle({ history, selected }: AppServices): Promise<void> {
  selected.put('VehicleEventType', 'Pickup');
  await history.goTo('VehicleTypePage');
}

async function changeStatus(app: AppServices, owner: Owner, status: DutyStatus, place: Place): Promise<void> {
  const { history, selected, selectedDutyStatusEvent } = app;
  selectedDutyStatusEvent.setSelected(Object.assign(newDutyStatusEvent(app, place), { status }));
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

/** A change that begins now and here, as far as the phone knows. */
function newDutyStatusEvent(app: AppServices, place: Place): DutyStatusLogEvent {
  const { dates, location, settings } = app;
  const latest = latestReading(app);
  const unit = settings.distanceUnit();
  const event = new DutyStatusLogEvent({
    ...place,
    time: timeOfNewStatus(app),
    timezone: dates.getTerminalTimeZone(),
    odometer: latest && readingIn(unit, latest),
    odometerUnits: unit,
  });
  const { currentAddress: address, lastLocation: position } = location;
  if (position) {
    event.latitude = position.latitude;
    event.longitude = position.longitude;
  }
  if (address?.local) {
    // It says itself how far away the place is; its coordinates are those of the phone.
    const { direction, distance, distanceUnits } = address;
    // The unit may have been chosen since: a new driver knows the place before the units.
    Object.assign(event, {
      direction,
      distance: inUnits(distance, distanceUnits, unit),
      distanceUnits: unit,
    });
  } else if (address && position && address.latitude !== null && address.longitude !== null) {
    const { latitude, longitude } = address;
    Object.assign(event, offsetFrom({ latitude, longitude }, position, unit));
  }
  return event;
}

/** The latest change with a reading, unless another vehicle was picked up since. */
function latestReading({ cache }: AppServices): DutyStatusLogEvent | null {
  const latest = cache.dutyStatusEvents().find(({ odometer }) => odometer !== null) ?? null;
  return (cache.changesOfPowerUnit().at(-1) ?? 0) >= (latest?.time ?? 0) ? null : latest;
}

/** A converted one has more digits than any odometer. */
function readingIn(unit: DistanceUnit, event: DutyStatusLogEvent): number | null {
  const reading = odometerInUnits(event, unit);
  return reading === event.odometer ? reading : Math.round(reading ?? 0);
}
