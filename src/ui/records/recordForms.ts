import {
  CargoLogEvent,
  CargoManifest,
  CommentLogEvent,
  classOf,
  DriverCargoManifest,
  DriverTrip,
  DriverVehicle,
  DutyStatusLogEvent,
  ExpenseLogEvent,
  FuelLogEvent,
  type LogEvent,
  MaintenanceLogEvent,
  type RecordClass,
  RevenueLogEvent,
  ScaleLogEvent,
  StateLineLogEvent,
  TripLogEvent,
  VehicleInspectionLogEvent,
  VehicleLogEvent,
  YardWorkLogEvent,
} from '../../records/index.ts';
import type { PageName } from '../../services/PageName.ts';
import type { ActionType } from '../../services/selections.ts';
import type { AppServices } from '../AppServices.ts';
import { toastError } from '../shell/toasts.ts';

/** The forms that take their record from `SelectedLogEvents`. */
export const recordPages = new Map<RecordClass<LogEvent>, PageName>([
  [CommentLogEvent, 'CommentFormPage'],
  [ExpenseLogEvent, 'ExpenseFormPage'],
  [FuelLogEvent, 'FuelFormPage'],
  [MaintenanceLogEvent, 'MaintenanceFormPage'],
  [RevenueLogEvent, 'RevenueFormPage'],
  [ScaleLogEvent, 'ScaleFormPage'],
  [StateLineLogEvent, 'StateLineFormPage'],
  [VehicleInspectionLogEvent, 'VehicleInspectionFormPage'],
  [YardWorkLogEvent, 'YardWorkFormPage'],
]);

/** Opens the empty form of a kind of record. */
export function openNewRecord(app: AppServices, type: RecordClass<LogEvent>): void {
  openForm(app, type, null);
}

/** Opens a record in its form: a vehicle, load or trip event in that of the link from which it was made. */
export function openRecord(app: AppServices, event: LogEvent, reason: ActionType | null): void {
  const { cache, history, selected, selectedDutyStatusEvent, selectedLogEvents } = app;
  selected.put('ActionType', reason);
  if (event instanceof DutyStatusLogEvent) {
    selectedDutyStatusEvent.setSelected(event);
    history.goTo('DutyStatusFormPage');
  } else if (event instanceof TripLogEvent) {
    selected.put('DriverTrip', cache.find(DriverTrip, event.id));
    history.goTo(event.eventType === 'Start' ? 'TripStartFormPage' : 'TripEndFormPage');
  } else if (event instanceof VehicleLogEvent) {
    selectedLogEvents.put(VehicleInspectionLogEvent, null);
    selected.put('DriverVehicle', cache.find(DriverVehicle, event.id));
    // Saving leads back to where the record was opened.
    history.restartDepth();
    history.goTo(event.eventType === 'Pickup' ? 'VehiclePickupFormPage' : 'VehicleDropoffFormPage');
  } else if (event instanceof CargoLogEvent) {
    openLoad(app, event);
  } else {
    openForm(app, classOf(event), event);
  }
}

function openForm(
  { history, selectedLogEvents }: AppServices,
  type: RecordClass<LogEvent>,
  event: LogEvent | null,
): void {
  const page = recordPages.get(type);
  if (page === undefined) return;
  selectedLogEvents.put(type, event);
  history.goTo(page);
}

function openLoad({ cache, history, selected }: AppServices, event: CargoLogEvent): void {
  const link = cache.find(DriverCargoManifest, event.id);
  const load = cache.findByUuid(CargoManifest, link?.cargoManifestUuid ?? null);
  const isPickup = event.type === 'Pickup';
  if (link === null || (isPickup && load === null)) {
    console.error(`Could not find driver cargo manifest by id: ${event.id}`);
    toastError('Could not find load.');
    return;
  }
  selected.put('DriverCargoManifest', link);
  selected.put('CargoManifest', load);
  history.goTo(isPickup ? 'CargoPickupFormPage' : 'CargoDeliveryFormPage');
}
