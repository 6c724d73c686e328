import type { DayEdits } from '../../graph/DayEdits.ts';
import type { DutyEvent } from '../../hos/duty.ts';
import type { DutyStatusLogEvent } from '../../records/DutyStatusLogEvent.ts';
import { IdGenerator, isBlank, originOf, RegionTables } from '../../records/index.ts';
import type { AccountService } from '../../services/AccountService.ts';
import type { LogCache } from '../../services/cache/LogCache.ts';
import type { DriverSettingManager } from '../../services/DriverSettingManager.ts';
import { isSameMinute, truncateToMinute } from '../../time/zones.ts';

interface Surroundings {
  readonly account: Pick<AccountService, 'driverUuid'>;
  readonly cache: Pick<LogCache, 'findCached' | 'remove' | 'save'>;
  readonly settings: Pick<DriverSettingManager, 'distanceUnit'>;
}

const isComplete = ({ city, odometer, state }: DutyEvent) =>
  !isBlank(city) && !isBlank(state) && odometer !== null;

/** The first of the driver's changes that lacks what every change of status needs. */
export const findIncomplete = (edits: DayEdits): DutyEvent | null =>
  edits.unsavedEvents.find((event) => !isComplete(event)) ?? null;

/** The first of the driver's changes that shares its minute with another change of the day. */
export function findDuplicate(edits: DayEdits): DutyEvent | null {
  const hasTwin = (event: DutyEvent) =>
    edits.editedEvents.some((other) => other !== event && isSameMinute(other.time, event.time));
  return edits.unsavedEvents.find(hasTwin) ?? null;
}

/** What the form of the selected change has stored is no correction any more: all that was corrected here went with it. */
export function forgetStored({ changedEvents, selected }: DayEdits, inForm: DutyStatusLogEvent | null): void {
  if (selected && inForm && originOf(inForm) !== originOf(selected)) changedEvents.delete(selected);
}

/**
 * Stores every complete change and the deletions. What is stored leaves the edits at once: it is stored only once. Returns
 * whether all that was corrected is still in the log: the others are stored, whatever was deleted elsewhere.
 */
export function storeEdits({ account, cache, settings }: Surroundings, edits: DayEdits): boolean {
  const deleted = edits.unsavedEvents.filter((event) => event.id !== null && !cache.findCached(event));
  for (const event of deleted) edits.changedEvents.delete(event);
  for (const event of edits.unsavedEvents.filter(isComplete)) {
    event.time = truncateToMinute(event.time);
    event.odometerUnits ??= settings.distanceUnit();
    event.country ??= RegionTables.countryOfState(event.state);
    if (event.id === null) {
      event.assetUuid = account.driverUuid();
      event.uuid = IdGenerator.newId(event.assetUuid);
    }
    cache.save(event);
    edits.changedEvents.delete(event);
    edits.addedEvents.delete(event);
  }
  for (const event of edits.removedEvents) {
    const stored = cache.findCached(event);
    if (stored) cache.remove(stored);
    edits.changedEvents.delete(event);
    edits.removedEvents.delete(event);
  }
  return deleted.length === 0;
}
