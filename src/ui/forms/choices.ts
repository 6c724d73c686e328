import {
  CargoManifest,
  Customer,
  DriverCargoManifest,
  type DriverVehicle,
  isPowerUnit,
  Vehicle,
  type VehicleInUse,
} from '../../records/index.ts';
import { compareNames } from '../../records/texts.ts';
import type { LogCache } from '../../services/cache/LogCache.ts';
import type { AppServices } from '../AppServices.ts';
import { listSelect } from '../fields/ListSelect.ts';

type App = Pick<AppServices, 'cache' | 'dates' | 'selected'>;

// Why a page was opened decides which of the driver's vehicles and loads it offers: those of the selected day, those
// that he has now, or all.

export function offeredDriverVehicles(
  { cache, dates, selected }: App,
  reason = selected.get('ActionType') ?? 'All',
): DriverVehicle[] {
  if (reason === 'WhatsNext') return cache.activeDriverVehicles();
  return reason === 'History'
    ? cache.driverVehiclesInRange(dates.selectedDayStart(), dates.selectedDayEnd())
    : cache.driverVehiclesInRange(dates.dayStartDaysAgo(cache.minDays), dates.dayEndDaysAhead(1));
}

export function offeredDriverCargoManifests({ cache, dates, selected }: App): readonly DriverCargoManifest[] {
  const reason = selected.get('ActionType');
  if (reason === 'WhatsNext') return cache.activeDriverCargoManifests();
  return reason === 'History'
    ? cache.driverCargoManifestsInRange(dates.selectedDayStart(), dates.selectedDayEnd())
    : cache.list(DriverCargoManifest);
}

/** The vehicles of the offered links, each once: first what the driver has now, a truck before its trailers. */
export function offeredVehicles(app: App): Vehicle[] {
  const rank = ({ link, vehicle }: VehicleInUse) =>
    2 * Number(link.dropoffTime !== null) + Number(!isPowerUnit(vehicle.type));
  const offered = app.cache.vehiclesInUse(offeredDriverVehicles(app)).sort((a, b) => rank(a) - rank(b));
  return [...new Map(offered.map(({ vehicle }) => [vehicle.uuid, vehicle])).values()];
}

/**
 * What the driver had when he went on from where he was at that time, the latest first: in a yard he may leave one vehicle
 * and take another.
 */
export function vehiclesAt({ cache, clock }: Pick<AppServices, 'cache' | 'clock'>, time: number): Vehicle[] {
  const wentOn = cache.dutyStatusEventsBetween(time + 1, clock.now()).at(-1)?.time;
  const links = wentOn == null ? cache.activeDriverVehicles() : cache.driverVehiclesInRange(wentOn, wentOn);
  return cache
    .vehiclesInUse(links)
    .map(({ vehicle }) => vehicle)
    .reverse();
}

const isTruck = ({ type }: Vehicle) => isPowerUnit(type);

/** The truck that a new record of that time is about, if its form offers any. */
export const truckAt = (app: App & Pick<AppServices, 'clock'>, time: number): Vehicle | undefined =>
  vehiclesAt(app, time).find(isTruck) ?? offeredVehicles(app).find(isTruck);

export const uuidsOf = (records: readonly { readonly uuid: string | null }[]): string[] =>
  records.flatMap(({ uuid }) => uuid ?? []);

// Rows that hold the uuid of a vehicle or load: two accounts may use the same vehicle id, and a record goes on naming
// what is no longer on the phone.

export const vehicleSelect = (cache: LogCache) =>
  listSelect<string>({
    text: (uuid) => cache.findByUuid(Vehicle, uuid)?.assetId ?? (uuid.split('@')[0] as string),
  });

/** Offers all of these records as a person looks them up: the cache has them in no order. */
const lookUp = (records: readonly { uuid: string | null }[], text: (uuid: string) => string) =>
  listSelect<string>({
    text,
    items: uuidsOf(records).sort((a, b) => compareNames(text(a), text(b))),
  });

export const loadSelect = (cache: LogCache) =>
  lookUp(cache.list(CargoManifest), (uuid) => {
    const load = cache.findByUuid(CargoManifest, uuid);
    return load ? (load.billNumber ?? '') : 'No longer on this phone';
  });

export const customerSelect = (cache: LogCache) =>
  lookUp(cache.list(Customer), (uuid) => cache.findByUuid(Customer, uuid)?.name ?? '');
