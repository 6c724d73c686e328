import {
  CargoManifest,
  CommentLogEvent,
  carriesLoads,
  DriverTerminal,
  type DutyStatus,
  ExpenseLogEvent,
  FuelLogEvent,
  type LogEvent,
  loadProgresses,
  MaintenanceLogEvent,
  type RecordClass,
  RevenueLogEvent,
  recordKindOf,
  ScaleLogEvent,
  StateLineLogEvent,
  Vehicle,
  VehicleInspectionLogEvent,
  vehicleIcon,
  YardWorkLogEvent,
} from '../../records/index.ts';
import type { ActionType } from '../../services/selections.ts';
import type { AppServices } from '../AppServices.ts';
import type { Owner } from '../owner.ts';
import { confirm } from '../shell/popups.ts';
import { type SheetItem, showPagedActionSheet } from '../shell/sheets.ts';
import { openNewRecord } from './recordForms.ts';

/** Something that a driver can record next. */
interface Choice extends SheetItem {
  open(app: AppServices, owner: Owner): void;
}

const newRecord = (type: RecordClass<LogEvent>, text = recordKindOf(type).name): Choice => ({
  text,
  icon: recordKindOf(type).icon,
  open: (app) => openNewRecord(app, type),
});

/** `atOnce`: a vehicle that is entered on the way is picked up, too. */
const vehiclePickup = (atOnce: boolean): Choice => ({
  text: 'Vehicle Pickup',
  icon: vehicleIcon('SemiTruck'),
  open({ history, selected }) {
    selected.put('VehicleEventType', atOnce ? 'Pickup' : null);
    history.goTo('VehicleTypePage');
  },
});
const trailerPickup: Choice = {
  text: 'Trailer Pickup',
  icon: vehicleIcon('Trailer'),
  open({ history, selected }) {
    selected.put('VehicleType', 'Trailer');
    history.goTo('VehiclesPage');
  },
};
const vehicleDropoff: Choice = {
  text: 'Vehicle Dropoff',
  icon: vehicleIcon('SemiTruck'),
  open({ history, selectedLogEvents }) {
    selectedLogEvents.put(VehicleInspectionLogEvent, null);
    history.goTo('DriverVehiclesPage');
  },
};
const tripStart: Choice = {
  text: 'Trip Start',
  icon: 'route',
  open({ history, selected }) {
    selected.put('DriverTrip', null);
    history.goTo('TripStartFormPage');
  },
};
const tripEnd: Choice = {
  text: 'Trip End',
  icon: 'route',
  open: ({ history }) => void history.goTo('DriverTripsPage'),
};
const loadPickup: Choice = { text: 'Load Pickup', icon: loadProgresses.hauling.icon, open: pickUpLoad };
const loadDelivery: Choice = {
  text: 'Load Delivery',
  icon: loadProgresses.delivered.icon,
  open: deliverLoad,
};

async function pickUpLoad(app: AppServices, owner: Owner): Promise<void> {
  const { cache, history, selected } = app;
  const offered = cache.unassignedCargoManifests();
  const [free, another] = offered.filter((load) => cache.loadProgress(load) === 'waiting');
  const isOnly = free !== undefined && another === undefined;
  selected.put('CargoManifest', isOnly ? free : null);
  selected.put('DriverCargoManifest', null);
  if (offered.length > 0) {
    history.goTo(isOnly ? 'CargoPickupFormPage' : 'CargoManifestSelectPage');
    return;
  }
  const carriers = cache.currentDriverTerminals();
  if (carriers.length === 0) {
    await askForCarrier(app, owner);
    return;
  }
  selected.put('DriverTerminal', carriers.length === 1 ? (carriers[0] ?? null) : null);
  history.goTo(carriers.length === 1 ? 'CargoFormPage' : 'CarrierSelectPage');
}

function deliverLoad(app: AppServices): void {
  const { cache, history, selected } = app;
  const [link, another] = hauledLoads(app);
  if (link && !another) {
    selected.put('DriverCargoManifest', link);
    selected.put('CargoManifest', cache.findByUuid(CargoManifest, link.cargoManifestUuid));
    history.goTo('CargoDeliveryFormPage');
  } else {
    history.goTo('DriverCargoManifestSelectPage');
  }
}

/** Leads a driver without a carrier to the choice of one. */
export async function askForCarrier({ history, selectedCarrier }: AppServices, owner: Owner): Promise<void> {
  const question = 'We detected that you have no assigned carrier. Would you like to assign one now?';
  if (!(await confirm(owner, 'No assigned carrier!', question))) return;
  selectedCarrier.openCarrierChoice = true;
  await history.goTo('SettingsPage');
}

const selectedDay = ({ dates }: AppServices) => [dates.selectedDayStart(), dates.selectedDayEnd()] as const;
/** What was recorded a moment ago is about now; anything else, about the day that is looked at. */
const isAboutNow = ({ selected }: AppServices) => selected.get('ActionType') === 'WhatsNext';

const hauledLoads = (app: AppServices) =>
  isAboutNow(app)
    ? app.cache.activeDriverCargoManifests()
    : app.cache.driverCargoManifestsInRange(...selectedDay(app));

function canCarryLoads(app: AppServices): boolean {
  const { cache } = app;
  if (isAboutNow(app)) return cache.activeTrailersAndStraightTrucks().length > 0;
  return cache.driverVehiclesInRange(...selectedDay(app)).some(({ vehicleUuid }) => {
    const vehicle = cache.findByUuid(Vehicle, vehicleUuid);
    return vehicle === null || carriesLoads(vehicle.type);
  });
}

const isOwnerOperator = ({ settings }: AppServices) =>
  settings.getSetting('revenue.employment.type') === 'Owner Operator';

function isPaidForYardWork(app: AppServices): boolean {
  const employment = app.settings.getSetting('revenue.employment.type');
  const pay = app.settings.getSetting('revenue.type');
  return employment !== null && pay !== null && (isOwnerOperator(app) || pay === 'Per Mi/Km.');
}

/** A type of log event stands for a new record of it. */
type Offer = readonly [choice: Choice | RecordClass<LogEvent>, isOffered: boolean];
interface Sheet {
  readonly title: string;
  offers(app: AppServices): readonly Offer[];
}

const offDuty: Sheet = {
  title: 'Off duty events',
  offers: (app) => [
    [ExpenseLogEvent, true],
    [RevenueLogEvent, isOwnerOperator(app)],
    [CommentLogEvent, true],
  ],
};

const sheets: Record<DutyStatus | 'All', Sheet> = {
  All: {
    title: 'On duty events',
    offers(app) {
      const hasPowerUnit = app.cache.activePowerUnits().length > 0;
      return [
        [FuelLogEvent, hasPowerUnit],
        [vehiclePickup(false), true],
        [trailerPickup, hasPowerUnit],
        [vehicleDropoff, hasPowerUnit],
        [tripStart, true],
        [tripEnd, true],
        [loadPickup, hasPowerUnit],
        [loadDelivery, hasPowerUnit],
        [VehicleInspectionLogEvent, hasPowerUnit],
        [MaintenanceLogEvent, hasPowerUnit],
        [ScaleLogEvent, hasPowerUnit],
        [YardWorkLogEvent, isPaidForYardWork(app)],
        [ExpenseLogEvent, true],
        [RevenueLogEvent, isOwnerOperator(app)],
        [StateLineLogEvent, hasPowerUnit],
        [CommentLogEvent, true],
      ];
    },
  },
  OnDutyNotDriving: {
    title: 'On duty events',
    offers(app) {
      const { cache, toCome } = app;
      const hasPowerUnit = cache.activePowerUnits().length > 0;
      const hasCarrier = cache.list(DriverTerminal).length > 0;
      return [
        [FuelLogEvent, hasPowerUnit],
        [hasPowerUnit ? trailerPickup : vehiclePickup(true), hasPowerUnit || !toCome.has('log')],
        [vehicleDropoff, cache.driverVehiclesInRange(...selectedDay(app)).length > 0],
        [tripStart, true],
        [tripEnd, cache.activeDriverTrips().length > 0],
        [loadPickup, hasCarrier && canCarryLoads(app)],
        [loadDelivery, hasCarrier && hauledLoads(app).length > 0],
        [VehicleInspectionLogEvent, hasPowerUnit],
        [MaintenanceLogEvent, hasPowerUnit],
        [YardWorkLogEvent, isPaidForYardWork(app)],
        [ExpenseLogEvent, true],
        [RevenueLogEvent, isOwnerOperator(app)],
        [StateLineLogEvent, true],
        [CommentLogEvent, true],
      ];
    },
  },
  Driving: {
    title: 'Driving events',
    offers: () => [
      [StateLineLogEvent, true],
      [newRecord(CommentLogEvent, 'Comment'), true],
    ],
  },
  OffDuty: offDuty,
  SleeperBerth: offDuty,
};

/** What a sheet offers at the moment. */
export const recordChoices = (app: AppServices, sheet: keyof typeof sheets): Choice[] =>
  sheets[sheet]
    .offers(app)
    .filter(([, isOffered]) => isOffered)
    .map(([choice]) => (typeof choice === 'function' ? newRecord(choice) : choice));

/**
 * Lets the driver choose what to record, as it suits a duty status or anything at all, and opens the form for it. A new
 * record takes its time from the change in `selectedDutyStatusEvent`: clear it where there is none to take it from.
 */
export async function showRecordSheet(
  app: AppServices,
  owner: Owner,
  sheet: keyof typeof sheets,
  reason: ActionType,
): Promise<void> {
  app.selected.put('ActionType', reason);
  const choice = await showPagedActionSheet(owner, sheets[sheet].title, recordChoices(app, sheet));
  choice?.open(app, owner);
}
