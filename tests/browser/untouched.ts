import {
  CargoManifest,
  CommentLogEvent,
  DriverCargoManifest,
  DriverLog,
  DriverTrip,
  DriverVehicle,
  ExpenseLogEvent,
  FuelLogEvent,
  type LogEvent,
  MaintenanceLogEvent,
  type RecordBase,
  type RecordClass,
  RevenueLogEvent,
  ScaleLogEvent,
  StateLineLogEvent,
  type StoredRecord,
  Vehicle,
  VehicleInspectionLogEvent,
  YardWorkLogEvent,
} from '../../src/records/index.ts';
import type { Field } from '../../src/records/record.ts';
import type { PageName } from '../../src/services/PageName.ts';
import type { AppServices } from '../../src/ui/AppServices.ts';
import { Field as Row } from '../../src/ui/fields/Field.ts';
import { FormPage } from '../../src/ui/forms/FormPage.ts';
import { recordPages } from '../../src/ui/records/recordForms.ts';
import { openApp } from './appFixture.ts';

interface Form {
  readonly page: PageName;
  readonly type: RecordClass<StoredRecord>;
  /** Without these the form refuses a record. */
  readonly needs: readonly string[];
  /** What can't be made up. */
  readonly values?: object;
  /** Hands the stored record to the form; without it, through `SelectedLogEvents`. */
  readonly select?: (app: AppServices, record: never) => void;
}

const forms: readonly Form[] = [
  { page: 'CommentFormPage', type: CommentLogEvent, needs: [] },
  {
    page: 'DriverLogFormPage',
    type: DriverLog,
    needs: [],
    // An unsigned one goes on with the records of its day.
    values: { driverSignature: 'data:' },
    select: selectDay,
  },
  { page: 'ExpenseFormPage', type: ExpenseLogEvent, needs: ['cost'] },
  { page: 'FuelFormPage', type: FuelLogEvent, needs: ['totalCost', 'fuelAmount', 'odometer'] },
  {
    page: 'MaintenanceFormPage',
    type: MaintenanceLogEvent,
    needs: ['totalCost', 'odometer', 'maintenanceType'],
  },
  { page: 'RevenueFormPage', type: RevenueLogEvent, needs: ['type', 'hourlyRate', 'hours'] },
  { page: 'ScaleFormPage', type: ScaleLogEvent, needs: ['type', 'manifestUuid'] },
  {
    page: 'StateLineFormPage',
    type: StateLineLogEvent,
    needs: ['odometer', 'stateEntering', 'stateExiting'],
  },
  { page: 'YardWorkFormPage', type: YardWorkLogEvent, needs: ['hours', 'type'] },
  {
    page: 'TripStartFormPage',
    type: DriverTrip,
    needs: ['startTime', 'tripNumber'],
    select: ({ selected }, trip: DriverTrip) => selected.put('DriverTrip', trip),
  },
  {
    page: 'TripEndFormPage',
    type: DriverTrip,
    needs: ['startTime', 'endTime'],
    select: ({ selected }, trip: DriverTrip) => selected.put('DriverTrip', trip),
  },
  {
    page: 'CargoFormPage',
    type: CargoManifest,
    needs: ['billNumber', 'product', 'shipper', 'status'],
    select: ({ selected }, load: CargoManifest) => selected.put('CargoManifest', load),
  },
  {
    page: 'CargoPickupFormPage',
    type: DriverCargoManifest,
    needs: ['cargoManifestUuid', 'pickupTime', 'vehicleUuid'],
    select: selectHauledLoad,
  },
  {
    page: 'CargoDeliveryFormPage',
    type: DriverCargoManifest,
    needs: ['cargoManifestUuid', 'deliveryTime', 'deliveryType'],
    select: selectHauledLoad,
  },
  {
    page: 'VehicleFormPage',
    type: Vehicle,
    needs: ['type', 'fuelType', 'taxableGrossWeight'],
    values: { accountId: 'maria', assetId: 'B7', uuid: 'B7@maria' },
    select: ({ selected }, vehicle: Vehicle) => selected.put('Vehicle', vehicle),
  },
  {
    page: 'VehiclePickupFormPage',
    type: DriverVehicle,
    needs: ['vehicleUuid', 'pickupTime'],
    select: ({ selected }, link: DriverVehicle) => selected.put('DriverVehicle', link),
  },
  {
    page: 'VehicleDropoffFormPage',
    type: DriverVehicle,
    needs: ['vehicleUuid', 'dropoffTime'],
    select: ({ selected }, link: DriverVehicle) => selected.put('DriverVehicle', link),
  },
  { page: 'VehicleInspectionFormPage', type: VehicleInspectionLogEvent, needs: [] },
];

function selectHauledLoad({ cache, selected }: AppServices, link: DriverCargoManifest): void {
  cache.add(new CargoManifest({ uuid: link.cargoManifestUuid, driverUuid: link.driverUuid }));
  selected.put('DriverCargoManifest', link);
}

/** The form takes the log of the day, and a day has one. */
function selectDay({ cache, dates }: AppServices, log: DriverLog): void {
  for (const other of cache.list(DriverLog)) if (other !== log) cache.remove(other);
  dates.showDay(log.time ?? 0);
}

const alwaysThere = /^(uuid|assetUuid|driverUuid|accountId|version|deleted|time|timezone|.*units)$/i;

/** A record made in another zone, in other units, with a vehicle and a load that are no longer on the phone. */
function recordFromElsewhere(
  { needs, page, type, values: given }: Form,
  isFull: boolean,
  driverUuid: string,
): StoredRecord {
  const fields = type.fields.filter(
    ({ name }) => name !== 'id' && (isFull || needs.includes(name) || alwaysThere.test(name)),
  );
  const values = fields.map((field, index) => [field.name, madeUp(field, index)]);
  const uuid = `${page}-${isFull}`;
  return new type({ ...Object.fromEntries(values), uuid, assetUuid: driverUuid, driverUuid, ...given });
}

function madeUp({ enumeration, kind, name }: Field, index: number): unknown {
  if (enumeration) return enumeration.names.at(-1);
  if (/timezone$/i.test(name)) return 'America/Denver';
  if (name === 'fuelAmountUnits') return 'GALLON';
  if (/units$/i.test(name)) return name === 'units' ? 'LBS' : 'MILE';
  if (/^state/.test(name)) return name === 'stateExiting' ? 'TX' : 'QE';
  if (kind === 'instant') return Date.parse('2026-10-12T14:30:20.5Z') + index * 86_400;
  if (kind === 'double') return 4321.0123456 + index;
  if (kind === 'int') return 0;
  if (kind === 'boolean') return name !== 'deleted';
  return ` ${name} ${index} `;
}

/** Which rows somebody listens to. */
const heard = new WeakSet<Row<unknown>>();
const { onChange } = Row.prototype;
Row.prototype.onChange = function (listener) {
  heard.add(this);
  onChange.call(this, listener);
};

/** The form that was opened last. */
let opened: {
  readonly view: object;
  readonly checked?: readonly Row<unknown>[];
  readonly form?: { readonly record: RecordBase };
} | null = null;
const { shown } = FormPage.prototype;
FormPage.prototype.shown = function () {
  opened = this as unknown as typeof opened;
  shown.call(this);
};

/** These can't be wrong: the form chooses a value itself, or it offers none that is refused. */
const neverWrong = ['time', 'vehicleUuid', 'category', 'provider'];

/** Rows whose entries would get lost, or be stored whatever they are. */
function oversights(type: RecordClass): string[] {
  const rows = Object.values(opened?.view ?? {}).filter((widget) => widget instanceof Row);
  return rows.flatMap((row) => {
    const isConstrained = type.fields.some(
      ({ constraints, name }) => name === row.name && constraints.length > 0,
    );
    if (!heard.has(row)) return [`nobody hears ${row.name}`];
    if (!isConstrained || neverWrong.includes(row.name) || opened?.checked?.includes(row)) return [];
    return [`${row.name} is not checked`];
  });
}

/**
 * Opens a stored record in each form and saves it as it is, on a phone far from the terminal whose driver has changed
 * the units since. Returns what has changed, by form.
 */
export async function saveUntouched(): Promise<Record<string, unknown>> {
  const app = await openApp('2026-10-12T00:00-05:00', 'OF 10:00 DR 2:00');
  const { cache, events, history, navigation, selectedLogEvents } = app;
  app.settings.setSetting('units.of.measure', 'Metric');
  const changes: Record<string, unknown> = {};
  for (const [type, page] of recordPages) {
    if (!forms.some((form) => form.type === type)) changes[page] = 'is not tried';
  }
  for (const form of forms) {
    for (const isFull of [true, false]) {
      const record = recordFromElsewhere(form, isFull, app.account.driverUuid());
      cache.add(record);
      const stored = cache.findCached(record) as StoredRecord;
      const before = stored.copy();
      if (form.select) form.select(app, stored as never);
      else selectedLogEvents.put(form.type as RecordClass<LogEvent>, stored as LogEvent);
      await history.goTo(form.page);
      const missed = oversights(form.type);
      if (opened?.form?.record === stored) missed.push('the stored record is edited itself');
      if (missed.length > 0) changes[form.page] = missed;
      events.fire('DoneButtonClicked');
      await settled(() => navigation.current !== form.page);
      if (navigation.current === form.page) {
        const messages = document.querySelector('[data-field="validationPanel"]')?.textContent;
        changes[`${form.page}, ${isFull ? 'full' : 'sparse'}`] = `not saved: ${messages}`;
        await history.goTo('DashboardPage');
        continue;
      }
      const found = differences(before, cache.findCached(record) as StoredRecord);
      if (found !== null) changes[`${form.page}, ${isFull ? 'full' : 'sparse'}`] = found;
    }
  }
  return changes;
}

async function settled(isSo: () => boolean): Promise<void> {
  for (let tries = 0; tries < 40 && !isSo(); tries++) await new Promise((later) => setTimeout(later, 25));
}

/** The time of saving, and defects, which are records of their own. */
const mayDiffer = ['lastModified', 'vehicleIssues'];

function differences(before: RecordBase, after: RecordBase): object | null {
  const names = Object.keys(before).filter(
    (name) => !mayDiffer.includes(name) && Reflect.get(before, name) !== Reflect.get(after, name),
  );
  const values = names.map((name) => [name, [Reflect.get(before, name), Reflect.get(after, name)]]);
  return names.length === 0 ? null : Object.fromEntries(values);
}
