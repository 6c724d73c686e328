import {
  CargoManifest,
  DriverCargoManifest,
  DriverCodriver,
  DriverLog,
  fullName,
  pairingsInForce,
} from '../records/index.ts';
import { dateInZone, endOfDate, hourMs, startOfDate } from '../time/zones.ts';
import type { AccountService } from './AccountService.ts';
import type { DateManager } from './DateManager.ts';
import { type DayHeads, names, unsigned } from './DayHeads.ts';
import { namesOfLoad } from './DayRecords.ts';
import type { AppEventDetails } from './events.ts';
import type { LogCache } from './LogCache.ts';
import { isListed } from './nameLists.ts';
import type { StillToCome } from './StillToCome.ts';
import type { StorageKeys } from './StorageKeys.ts';

/** What it needs of the other services. */
export interface NameSurroundings {
  readonly account: Pick<AccountService, 'driverUuid' | 'getLocalUser'>;
  readonly cache: LogCache;
  readonly dates: Pick<DateManager, 'dayStartDaysAgo' | 'getTerminalTimeZone'>;
  readonly keys: StorageKeys;
  readonly toCome: Pick<StillToCome, 'has'>;
}

/** Loads or co-drivers whose records may go. */
interface Leaving {
  /** What the heads of their days say of each. */
  readonly said: readonly Partial<Pick<DriverLog, (typeof names)[number]>>[];
  /** The one day that it is about. */
  readonly day?: number;
  /** All pairings as they stood until now. */
  readonly pairings?: readonly DriverCodriver[];
}

/**
 * A phone can name a load or co-driver without a record only from the head of the day. So the heads have these names before
 * the record goes, and bring them to the driver's other phones. A delivered load may go at any time.
 */
export function keepNames(
  surroundings: NameSurroundings,
  heads: DayHeads,
  change: AppEventDetails['RecordChanges'],
): void {
  const { account, toCome } = surroundings;
  if (toCome.has('log') || !account.getLocalUser()) return;
  const leaving = leavingWith(surroundings, change);
  if (leaving) storeNames(surroundings, heads, leaving, change.changedBy === 'driver');
}

function leavingWith(
  surroundings: NameSurroundings,
  { changedBy, entity, isGone }: AppEventDetails['RecordChanges'],
): Leaving | null {
  const { cache } = surroundings;
  const isDriver = changedBy === 'driver';
  if (entity instanceof CargoManifest && isGone) {
    const links = cache.driverCargoManifestsOfManifest(entity.uuid);
    // The phone on which it was delivered has stored its name already.
    const isHauled = links.some(({ deliveryTime }) => deliveryTime === null);
    return isDriver || isHauled ? { said: [namesOfLoad(entity)] } : null;
  }
  if (entity instanceof DriverCargoManifest && !isGone && isDriver && entity.deliveryTime !== null) {
    const load = cache.findByUuid(CargoManifest, entity.cargoManifestUuid);
    return load && { said: [namesOfLoad(load)] };
  }
  // One that was signed on another phone may have taken the place of one that had the names.
  if (entity instanceof DriverLog && !isGone && !isDriver) return deliveredOn(surroundings, entity);
  if (entity instanceof DriverCodriver && (isGone || entity.accepted === false)) {
    // The cache's record says no already: the pairing stood until then.
    const link = isGone ? entity : Object.assign(entity.copy(), { accepted: null });
    return endOfPairing(surroundings, link);
  }
  return null;
}

function deliveredOn({ cache, dates }: NameSurroundings, { time, timezone }: DriverLog): Leaving {
  const zone = dates.getTerminalTimeZone();
  const date = dateInZone(time ?? 0, timezone);
  const said = cache
    .driverCargoManifestsInRange(startOfDate(date, zone), endOfDate(date, zone))
    .filter(({ deliveryTime }) => deliveryTime !== null)
    .flatMap(({ cargoManifestUuid }) => cache.findByUuid(CargoManifest, cargoManifestUuid) ?? [])
    .map(namesOfLoad);
  return { said, day: startOfDate(date, zone) };
}

function endOfPairing({ account, cache }: NameSurroundings, link: DriverCodriver): Leaving | null {
  const others = cache.list(DriverCodriver).filter(({ id }) => id !== link.id);
  const pairings = [...others, link];
  const remaining = pairingsInForce(others, account.driverUuid());
  const ended = pairingsInForce(pairings, account.driverUuid()).find(
    ({ codriverUuid }) => !remaining.some((pairing) => pairing.codriverUuid === codriverUuid),
  );
  if (!ended) return null;
  return { said: [{ codriverName: fullName(ended.codriverFirstName, ended.codriverLastName) }], pairings };
}

/** A phone that was off learns late of what others do: it answers for the time until it was last in use. */
function lastInUse({ cache, keys }: NameSurroundings): number {
  const lastContact = keys.getLong('SyncManager.lastSyncComplete') ?? Number.POSITIVE_INFINITY;
  return Math.max(lastContact + hourMs, cache.latestDutyStatus()?.time ?? 0);
}

/** Stores the heads that lack such a name, or have it still though the driver has taken it out of their day. */
function storeNames(
  surroundings: NameSurroundings,
  heads: DayHeads,
  { day, pairings, said }: Leaving,
  isDriver: boolean,
): void {
  if (said.length === 0) return;
  const { cache, dates } = surroundings;
  const until = isDriver ? Number.POSITIVE_INFINITY : lastInUse(surroundings);
  const zone = dates.getTerminalTimeZone();
  const keptDays = Array.from({ length: cache.minDays }, (_, daysAgo) => dates.dayStartDaysAgo(daysAgo));
  for (const dayStart of day === undefined ? keptDays : [day]) {
    if (dayStart > until || (dayStart !== keptDays[0] && heads.signed(dayStart, zone))) continue;
    const { log, typed } = heads.asOfNow(dayStart, zone, pairings);
    const stored = cache.driverLogsForDay(dayStart, zone);
    const isWrong = (entry: (typeof names)[number], name: string) => {
      const isStored = stored.some((head) => isListed(name, head[entry]));
      return isListed(name, log[entry]) ? !isStored : isStored && isDriver;
    };
    // What needs no change overrules no signature that another phone has not sent yet.
    if (said.some((one) => names.some((entry) => one[entry] && isWrong(entry, one[entry]))))
      heads.store(Object.assign(log, unsigned), typed);
  }
}
