import {
  CargoLogEvent,
  CargoManifest,
  DriverCargoManifest,
  LogEvent,
  latestHaul,
  loadAfter,
  recordKind,
  simpleName,
  TripLogEvent,
  VehicleLogEvent,
} from '../../records/index.ts';
import type { LogCache } from '../../services/cache/LogCache.ts';
import { attempt } from '../shell/toasts.ts';

/**
 * Takes an event out of the log. One that was made from the driver's link to a vehicle, trip or load undoes its side of
 * it: without its beginning there is no link, without its end it is open again.
 */
export function deleteRecord(cache: LogCache, event: LogEvent): void {
  attempt(failureWith(event), 'Delete failed.', () => remove(cache, event));
}

/** What the log says, in the words that the support knows. */
function failureWith(event: LogEvent): string {
  const { source } = recordKind(event);
  if (source === LogEvent) return `Failed to delete duty status log event model.uuid = ${event.uuid}`;
  if (!(event instanceof CargoLogEvent)) return `Failed to delete or update ${simpleName(source)} record.`;
  return event.type === 'Pickup'
    ? 'Failed to properly delete cargo manifest.'
    : 'Error while trying to update driver cargo manifest.';
}

function remove(cache: LogCache, event: LogEvent): void {
  const { source } = recordKind(event);
  // A row that is open may be older than the record's id.
  const record = source === LogEvent ? cache.findCached(event) : cache.find(source, event.id);
  if (record === null) return;
  const end = endSetBy(event);
  const reopened = end && Object.assign(record.copy(), end);
  if (record instanceof DriverCargoManifest) {
    // The load first: where the link can't be stored afterwards, its row remains, to be deleted once more.
    const load = cache.findByUuid(CargoManifest, record.cargoManifestUuid);
    const links = cache.driverCargoManifestsOfManifest(record.cargoManifestUuid);
    const others = links.filter((link) => link !== record);
    const left = reopened instanceof DriverCargoManifest ? [...others, reopened] : others;
    if (load) cache.update(loadAfter(load, latestHaul(load, left)));
  }
  if (reopened) cache.update(reopened);
  else cache.remove(record);
}

/** The end that the event stands for, emptied; null for every other event. */
function endSetBy(event: LogEvent): object | null {
  if (event instanceof VehicleLogEvent && event.eventType !== 'Pickup') {
    return { dropoffTime: null, dropoffTimezone: null };
  }
  if (event instanceof TripLogEvent && event.eventType === 'End') return { endTime: null, endTimezone: null };
  if (event instanceof CargoLogEvent && event.type === 'Delivery') {
    return { deliveryTime: null, deliveryTimezone: null, deliveryType: null };
  }
  return null;
}
