import { Driver, DriverAuthorization, type RecordClass } from '../records/index.ts';
import type { AccountService } from '../services/AccountService.ts';
import type { LogCache } from '../services/cache/LogCache.ts';
import type { DateManager } from '../services/hours/DateManager.ts';
import { bothIn, type Values } from '../store/NamedQuery.ts';
import { namedQuery, type ParametersOf, type QueryName } from '../store/namedQueries.ts';

/** One exchange with the server: about the records that a named query finds. */
export interface SyncQueueItem {
  readonly entityType: RecordClass;
  readonly queryName: QueryName;
  readonly parameters: Values;
}

/** A record type that phone and server keep in agreement. */
export interface SyncType {
  readonly entityType: RecordClass;
  /** Asked when the type's turn comes: days and accounts are those of that moment. */
  readonly createQueueItems: (here: SyncTypeSurroundings) => SyncQueueItem[];
}

/** What it needs of the other services. */
export interface SyncTypeSurroundings {
  readonly account: Pick<AccountService, 'getLocalUser' | 'driverUuid'>;
  readonly cache: Pick<LogCache, 'list' | 'isAuthorised' | 'minDays'>;
  readonly dates: Pick<DateManager, 'dayStartDaysAgo' | 'dayEndDaysAhead'>;
}

function exchange<N extends QueryName>(
  queryName: N,
  parameters: (here: SyncTypeSurroundings) => readonly ParametersOf<N>[],
): SyncType {
  const entityType = namedQuery(queryName).recordClass;
  return {
    entityType,
    createQueueItems: (here) =>
      parameters(here).map((values) => ({ entityType, queryName, parameters: values as Values })),
  };
}

const one = <N extends QueryName>(
  queryName: N,
  parameters: (here: SyncTypeSurroundings) => ParametersOf<N>,
): SyncType => exchange(queryName, (here) => [parameters(here)]);

function accountIdOf({ account }: SyncTypeSurroundings): string {
  const accountId = account.getLocalUser()?.accountId;
  if (!accountId) throw new Error('Nobody is signed in.');
  return accountId;
}

/** One for each account that lists the driver, as long as he allows it; or has allowed it since some instant. */
const accountsOf = (
  { cache }: SyncTypeSurroundings,
  since = Number.POSITIVE_INFINITY,
  rejected: (accountId: string | null) => void = () => {},
) =>
  cache.list(Driver).flatMap(({ accountId }) => {
    const wasAllowed = (one: DriverAuthorization) =>
      one.accountId === accountId && (one.endDate ?? 0) >= since;
    if (cache.isAuthorised(accountId) || cache.list(DriverAuthorization).some(wasAllowed))
      return [{ accountId }];
    rejected(accountId);
    return [];
  });

function days({ cache, dates }: SyncTypeSurroundings, ahead = 1) {
  return { startDate: dates.dayStartDaysAgo(cache.minDays), endDate: dates.dayEndDaysAhead(ahead) };
}

/** For what has a beginning and an end. */
function spanOfDriver(here: SyncTypeSurroundings, ahead = 1) {
  const { startDate, endDate } = days(here, ahead);
  return { ...bothIn(startDate, endDate), driverUuid: here.account.driverUuid() };
}

/** In the order of a full synchronisation: an account's assets can only be asked for when the account is known. */
export const syncTypes: readonly SyncType[] = [
  one('findDriverSettingByDriverAccountId', (here) => ({ driverAccountId: accountIdOf(here) })),
  one('findLatestDriverByAssetId', (here) => ({ assetId: accountIdOf(here), deleted: false })),
  one('findDriverAuthorizationByDriverAccountId', (here) => ({ driverAccountId: accountIdOf(here) })),
  // The logs of the kept days name the carriers of that time.
  exchange('findCarrierAllByAccountId', (here) => accountsOf(here, days(here).startDate)),
  exchange('findTerminalAllByAccountId', (here) =>
    accountsOf(here, days(here).startDate, (accountId) =>
      console.info(`Sync rejected not authorized: ${accountId}`),
    ),
  ),
  one('findDriverTerminalByDriverUuid', ({ account }) => ({ driverUuid: account.driverUuid() })),
  one('findDriverVehicleByDriverUuidAndDateRange', spanOfDriver),
  one('findDriverCodriverByDriverUuidOrCodriverUuid', ({ account }) => ({
    driverUuid: account.driverUuid(),
    codriverUuid: account.driverUuid(),
  })),
  one('findDriverTripByDriverUuidAndDateRange', spanOfDriver),
  one('findDriverContactByDriverUuid', ({ account }) => ({ driverUuid: account.driverUuid() })),
  one('findLatestCustomerByAccountId', (here) => ({ accountId: accountIdOf(here) })),
  one('findDriverCargoManifestByDriverUuidAndDateRange', (here) => spanOfDriver(here, 30)),
  one('findAllLogEventByAssetUuidAndDateRange', (here) => ({
    ...days(here),
    assetUuid: here.account.driverUuid(),
  })),
  one('findVehicleIssueByDriverUuidAndDateRange', (here) => ({
    ...days(here),
    driverUuid: here.account.driverUuid(),
  })),
  one('findAllDriverLogByAssetUuidAndDateRange', (here) => ({
    ...days(here),
    assetUuid: here.account.driverUuid(),
  })),
  // Loads go once they are delivered. When, and in which heads they are named, is known by then.
  one('findCargoManifestByDriverUuidAndDate', (here) => {
    const { startDate } = days(here);
    return { dateOne: startDate, dateTwo: startDate, driverUuid: here.account.driverUuid() };
  }),
  // A carrier may have more of them than the phone has room for.
  exchange('findVehicleByAccountId', accountsOf),
];
