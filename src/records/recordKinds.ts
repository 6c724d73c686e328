import {
  CommentLogEvent,
  ScaleLogEvent,
  StateLineLogEvent,
  VehicleInspectionLogEvent,
  YardWorkLogEvent,
} from './activityEvents.ts';
import type { VehicleType } from './assets.ts';
import { DriverTrip, DriverVehicle, TripLogEvent, VehicleLogEvent } from './assignments.ts';
import { ExpenseLogEvent, FuelLogEvent, MaintenanceLogEvent, RevenueLogEvent } from './costEvents.ts';
import { type DutyStatus, statusTitle } from './DutyStatus.ts';
import { DutyStatusLogEvent } from './DutyStatusLogEvent.ts';
import { LogEvent } from './LogEvent.ts';
import { CargoLogEvent, DriverCargoManifest, loadProgresses } from './loads.ts';
import { type RecordClass, simpleName } from './record.ts';
import { joined, placeText, toDisplayWords, twoDecimals } from './texts.ts';

/** How sheets, lists, the timeline and warnings show one kind of log event. */
interface RecordKind<E extends LogEvent = LogEvent> {
  /** On the sheets from which a new one is made. */
  readonly name: string;
  /** The name of an icon of the app's icon set. */
  readonly icon: string;
  /** The status in which such a record belongs; null where any will do. */
  readonly belongsIn: DutyStatus | null;
  /** The status under which it is listed, if that began or ended within minutes; null where only the time counts. */
  readonly listedIn: DutyStatus | null;
  /** Where its id is looked up: ids repeat between types, and a derived event carries that of its record. */
  readonly source: RecordClass<LogEvent | DriverCargoManifest | DriverTrip | DriverVehicle>;
  /** The heading of its row. */
  title(event: E): string;
  /** Its row's second line, left and right. */
  details(event: E): readonly [string, string];
  /** Among the remarks that an officer reads. */
  remark(event: E): string;
  /** In the warning that it was recorded under an unsuitable status. */
  warning(event: E): string;
  /** Its icon on the timeline and the word under it; null leaves the place empty. */
  timeline(event: E): { readonly icon: string; readonly label: string } | null;
}

const vehicleIcons: Record<VehicleType, string> = {
  SemiTruck: 'truck',
  StraightTruck: 'truck-delivery',
  Trailer: 'semi-trailer',
  Bus: 'bus',
};
export const vehicleIcon = (type: VehicleType) => vehicleIcons[type];

const dollars = (amount: number | null) => (amount === null ? '' : `$${twoDecimals(amount)}`);
const words = (name: string | null) => toDisplayWords(name) ?? '';

const kinds = new Map<unknown, RecordKind>();

/** What a kind doesn't say is its name. */
function kind<E extends LogEvent>(
  type: RecordClass<E>,
  name: string,
  icon: string,
  special: Partial<RecordKind<E>>,
): void {
  const said = () => name;
  const texts = { title: said, remark: said, warning: said, details: () => ['', ''] as const };
  const timeline = () => ({ icon, label: name });
  const listedIn = special.belongsIn ?? null;
  const base = { name, icon, belongsIn: null, listedIn, source: LogEvent, ...texts, timeline };
  kinds.set(type, { ...base, ...special } as RecordKind);
}

const onDuty = 'OnDutyNotDriving';

kind(DutyStatusLogEvent, 'Duty Status', 'clock', {
  title: (event) => statusTitle(event.status),
  details: (event) => [placeText(event), ''],
  warning: () => '',
  timeline: () => null,
});
kind(FuelLogEvent, 'Fuel', 'gas-station', {
  belongsIn: onDuty,
  title: () => 'Fueling',
  details: (event) => [
    event.fuelAmount === null ? '' : `${event.fuelAmount} ${event.fuelAmountUnits ?? ''}S`,
    dollars(event.totalCost),
  ],
  remark: () => 'Fueling',
  timeline: () => ({ icon: 'gas-station', label: 'Fueling' }),
});
kind(MaintenanceLogEvent, 'Vehicle Maintenance', 'tool', {
  belongsIn: onDuty,
  details: (event) => [event.maintenanceType ?? '', dollars(event.totalCost)],
  warning: () => 'Maintenance',
  timeline: () => ({ icon: 'tool', label: 'Maintenance' }),
});
kind(ExpenseLogEvent, 'Expense', 'receipt', {
  details: (event) => [event.category ?? '', dollars(event.cost)],
});
kind(RevenueLogEvent, 'Revenue', 'cash', {
  details: (event) => [payText(event), words(event.type)],
  timeline: () => null,
});
kind(ScaleLogEvent, 'Scale', 'scale', {
  belongsIn: onDuty,
  details: (event) => [event.location ?? '', joined(' ', `${event.total}`, event.units)],
  timeline: () => null,
});
kind(StateLineLogEvent, 'State Line', 'road-sign', {
  belongsIn: 'Driving',
  details: (event) => [joined(' into ', event.stateExiting, event.stateEntering), ''],
  remark: (event) => `State Line ${joined(' into ', event.stateExiting, event.stateEntering)}`,
});
kind(YardWorkLogEvent, 'Yard Work', 'crane', {
  belongsIn: onDuty,
  details: (event) => [words(event.type), event.hours === null ? '' : `${event.hours} hours`],
});
kind(CommentLogEvent, 'Document', 'file-text', {
  details: (event) => [event.comments ?? '', words(event.type)],
  remark: () => 'Comment',
  warning: () => '',
});
kind(VehicleInspectionLogEvent, 'Vehicle Inspection', 'clipboard-check', {
  belongsIn: onDuty,
  details: (event) => [`${event.vehicleIssues?.size ?? 0} issues detected.`, ''],
  timeline: () => ({ icon: 'clipboard-check', label: 'Inspection' }),
});
kind(CargoLogEvent, 'Load', 'package', {
  belongsIn: onDuty,
  source: DriverCargoManifest,
  title: (event) => joined(' ', 'Cargo', event.type),
  details: ({ manifest }) => [
    joined(' / ', manifest?.product ?? null, manifest?.shipper ?? null),
    manifest?.billNumber ?? '',
  ],
  remark: (event) => (event.type === 'Pickup' ? 'Cargo Pickup' : 'Cargo Delivery'),
  warning: (event) => `Cargo ${event.type}`,
  timeline: (event) => ({
    icon: loadProgresses[event.type === 'Pickup' ? 'hauling' : 'delivered'].icon,
    label: event.type ?? '',
  }),
});
kind(TripLogEvent, 'Trip', 'route', {
  listedIn: onDuty,
  source: DriverTrip,
  title: (event) => `${event.eventType} of trip`,
  details: (event) => [`Trip #: ${event.tripNumber ?? ''}`, ''],
  remark: () => '',
  warning: (event) => `${event.eventType} of Trip`,
  timeline: (event) => ({ icon: 'route', label: `Trip ${event.eventType}` }),
});
kind(VehicleLogEvent, 'Vehicle', 'truck', {
  listedIn: onDuty,
  source: DriverVehicle,
  title: (event) => joined(' ', event.eventType, event.vehicleType),
  details: (event) => [event.vehicleLicensePlate ?? '', event.vehicleId ?? ''],
  remark: (event) => (event.eventType === 'Pickup' ? 'Vehicle Pickup' : 'Vehicle Dropoff'),
  warning: (event) => `${event.eventType} ${event.vehicleType ?? ''}`.toUpperCase(),
  timeline: ({ eventType, vehicleType, vehicle }) => {
    const type = vehicleType ?? vehicle?.type;
    const isShown = eventType === 'Pickup' || eventType === 'DropOff';
    return type && isShown ? { icon: vehicleIcons[type], label: eventType } : null;
  },
});

const unknown: RecordKind = {
  name: 'Unknown',
  icon: 'help',
  belongsIn: null,
  listedIn: null,
  source: LogEvent,
  title: () => 'Unknown',
  details: (event) => [simpleName(event), ''],
  remark: () => '',
  warning: () => '',
  timeline: () => null,
};

/** Derived events show the load or vehicle itself where the caller has put it into `manifest` or `vehicle`. */
export const recordKind = (event: LogEvent): RecordKind => kinds.get(event.constructor) ?? unknown;
/** The kind that a sheet offers to add. */
export const recordKindOf = (type: RecordClass<LogEvent>): RecordKind => kinds.get(type) ?? unknown;

/** What a record is called in the warning about its duty status. */
export const recordLabel = (event: LogEvent) => recordKind(event).warning(event);

/** What stands beside a duty status on printed and shown logs: its remarks, then the records made meanwhile. */
export const commentsWithRecords = (event: LogEvent, records: readonly LogEvent[]) =>
  joined(', ', event.comments, ...records.map((record) => recordKind(record).remark(record)));

function payText(event: RevenueLogEvent): string {
  const pay = event.shownPay();
  if (pay === null) return '';
  const amount = dollars(pay);
  if (event.type === 'RatePerMile') return `Total revenue: ${amount}`;
  if (event.type === 'RatePerHour') return `${amount} total`;
  if (event.distanceUnits === null) return '';
  return amount + (event.distanceUnits === 'MILE' ? '/Mi.' : '/Km.');
}
