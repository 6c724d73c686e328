import { isReported } from '../../hos/reports.ts';
import type { Clock } from '../../platform/clock.ts';
import {
  CargoManifest,
  DriverCargoManifest,
  DriverCodriver,
  DriverLog,
  DutyStatusLogEvent,
} from '../../records/index.ts';
import { dateInZone, endOfDayInZone, hourMs, startOfDate } from '../../time/zones.ts';
import type { AccountService } from '../AccountService.ts';
import type { LogCache } from '../cache/LogCache.ts';
import type { AppEventDetails } from '../events.ts';
import type { DateManager } from '../hours/DateManager.ts';
import type { StillToCome } from '../StillToCome.ts';
import type { StorageKeys } from '../StorageKeys.ts';
import { type DayHeads, names, unsigned } from './DayHeads.ts';
import { namesIn } from './nameLists.ts';

/** What it needs of the other services. */
export interface NameSurroundings {
  readonly account: Pick<AccountService, 'driverUuid' | 'getLocalUser'>;
  readonly cache: LogCache;
  readonly clock: Clock;
  readonly dates: Pick<DateManager, 'dayStartDaysAgo' | 'getTerminalTimeZone'>;
  readonly keys: StorageKeys;
  readonly toCome: Pick<StillToCome, 'has'>;
}
type Change = AppEventDetails['RecordChanges'];

/**
 * A phone can name a load or co-driver without a record only from the head of the day. So the heads have these names before
 * the record goes, and bring them to the driver's other phones. A delivered load may go at any time. Where a load that was
 * forgotten brings a new name, the signature ends.
 */
export function keepNames(surroundings: NameSurroundings, heads: DayHeads, change: Change): void {
  const { account, cache, clock, keys, toCome } = surroundings;
  const isDriver = change.changedBy === 'driver';
  // A phone that was off enters by itself what an engine device has reported meanwhile. Nor does it know yet with whom the
  // driver goes to work: only the changes before the last hour tell that it was in use.
  if (isDriver && change.entity instanceof DutyStatusLogEvent && !isReported(change.entity))
    keys.putLong('last.own.change', cache.dutyStatusAt(clock.now() - hourMs)?.time ?? 0);
  if (toCome.has('log') || !account.getLocalUser() || !mayChangeNames(cache, change)) return;
  for (const { dayStart, zone } of openDays(surroundings, heads, change)) {
    const { log, typed } = heads.asOfNow(dayStart, zone, pairingsUntilNow(cache, change));
    const stored = cache.driverLogsForDay(dayStart, zone);
    const isWrong = names.some((entry) => {
      const [present, before] = [namesIn(log[entry]), stored.flatMap((head) => namesIn(head[entry]))];
      const isMissing = present.some((name) => !before.includes(name));
      return isMissing || (isDriver && before.some((name) => !present.includes(name)));
    });
    // What needs no change overrules no signature that another phone has not sent yet.
    if (isWrong) heads.store(Object.assign(log, unsigned), typed);
  }
}

function mayChangeNames(cache: LogCache, { changedBy, entity, isGone }: Change): boolean {
  const isDriver = changedBy === 'driver';
  if (entity instanceof CargoManifest) {
    const links = cache.driverCargoManifestsOfManifest(entity.uuid);
    // The phone on which it was delivered has stored its name already.
    return isGone && (isDriver || links.some(({ deliveryTime }) => deliveryTime === null));
  }
  if (entity instanceof DriverCargoManifest) return !isGone && isDriver;
  // One that was signed on another phone may have taken the place of one that had the names.
  if (entity instanceof DriverLog) return !isGone && !isDriver;
  return entity instanceof DriverCodriver && (isGone || entity.accepted === false);
}

/** The cache's record says no already: the pairing stood until then. */
function pairingsUntilNow(cache: LogCache, { entity, isGone }: Change): readonly DriverCodriver[] {
  const pairings = cache.list(DriverCodriver);
  if (!(entity instanceof DriverCodriver) || isGone) return pairings;
  const before = Object.assign(entity.copy(), { accepted: null });
  return pairings.map((link) => (link.id === entity.id ? before : link));
}

/** Today and the kept days that nobody has signed. A load that is entered opens the days that were signed without it. */
function openDays({ cache, dates, keys }: NameSurroundings, heads: DayHeads, { changedBy, entity }: Change) {
  const zone = dates.getTerminalTimeZone();
  // A phone that was off learns late of what others do: it answers for the time until it was last in use.
  const lastContact = keys.getLong('SyncManager.lastSyncComplete') ?? Number.POSITIVE_INFINITY;
  const lastInUse = Math.max(lastContact + hourMs, keys.getLong('last.own.change') ?? 0);
  const until = changedBy === 'driver' ? Number.POSITIVE_INFINITY : lastInUse;
  const days = Array.from({ length: cache.minDays }, (_, daysAgo) => dates.dayStartDaysAgo(daysAgo));
  const ofHead =
    entity instanceof DriverLog && startOfDate(dateInZone(entity.time ?? 0, entity.timezone), zone);
  const isPickup = entity instanceof DriverCargoManifest && entity.deliveryTime === null;
  return days
    .filter((dayStart) => dayStart <= until && (ofHead === false || dayStart === ofHead))
    .filter((dayStart) => {
      const isSigned = heads.signed(dayStart, zone) !== null;
      if (isPickup) return isSigned && endOfDayInZone(dayStart, zone) >= (entity.pickupTime ?? 0);
      return dayStart === days[0] || !isSigned;
    })
    .map((dayStart) => ({ dayStart, zone }));
}
