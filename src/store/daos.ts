/*
 * Builds one data-access object per record type, all working on the one EntityStore passed to
 * createDaos. Each starts as an EntityDao for its class and may get finders that turn plain
 * arguments into the parameters of a named query. The finders keep no state of their own. Some
 * narrow the list to one record or to the latest versions, and some are wrapped so that a failure
 * is logged before it goes on to the caller.
 */
import {
  Address,
  CargoManifest,
  Carrier,
  Customer,
  Driver,
  DriverAuthorization,
  DriverCargoManifest,
  DriverCodriver,
  DriverContact,
  DriverLog,
  DriverSetting,
  DriverTerminal,
  DriverTrip,
  DriverVehicle,
  LogEvent,
  latestVersions,
  MessagePost,
  Notification,
  type RecordBase,
  type RecordClass,
  Terminal,
  Vehicle,
  VehicleIssue,
} from '../records/index.ts';
import { EntityDao } from './EntityDao.ts';
import type { EntityStore } from './EntityStore.ts';
import { bothIn } from './NamedQuery.ts';

/** Leaves a line about a failure, which still reaches the caller: an empty list would pass for "no trips". */
function logged<A extends unknown[], R>(line: string, find: (...given: A) => R): (...given: A) => R {
  return (...given) => {
    try {
      // Only what find throws while it runs is caught here: the rejection of a returned promise
      // would pass unlogged, so a wrapped finder has to be synchronous.
      return find(...given);
    } catch (error) {
      console.error(line, error);
      throw error;
    }
  };
}

/**
 * An assignment without an end date counts as ending at infinity, so it outranks one with a date,
 * even a date in the future.
 */
const endOf = (assignment: DriverTerminal) => assignment.dateTerminated ?? Number.POSITIVE_INFINITY;

/** What the app reads and writes of each record type, by the type's name. */
export function createDaos(store: EntityStore) {
  // The finders are copied onto the EntityDao instance itself, so one named like an inherited
  // method would hide it. Without finders Object.assign adds nothing.
  const dao = <R extends RecordBase, F extends object>(recordClass: RecordClass<R>, finders?: F) =>
    Object.assign(new EntityDao(store, recordClass), finders);

  return {
    Address: dao(Address),
    Carrier: dao(Carrier, {
      findAllLatestByAccountId: (accountId: string | null) =>
        store.query('findAllLatestCarrierByAccountId', { accountId }),
    }),
    Customer: dao(Customer),
    Driver: dao(Driver),
    Terminal: dao(Terminal),
    Vehicle: dao(Vehicle),
    DriverAuthorization: dao(DriverAuthorization, {
      findOpenByAccountIdAndAssetId(accountId: string | null, assetId: string | null) {
        const open = store.query('findOpenDriverAuthorizationByAccountIdAndAssetId', { accountId, assetId });
        // Several open authorizations are reported but do not make the call fail: the first in the
        // order of the query is used, and an empty list gives null.
        if (open.length > 1) {
          console.error(
            `More than one driver authorization exists for accountId [${accountId}] with asset id [${assetId}] this should be resolved immediately.`,
          );
        }
        return open[0] ?? null;
      },
    }),
    CargoManifest: dao(CargoManifest, {
      /** The loads due at that instant or later, and all that are not delivered. */
      findByDriverUuidAndDate: (driverUuid: string | null, instant: number) =>
        store.query('findCargoManifestByDriverUuidAndDate', {
          driverUuid,
          dateOne: instant,
          dateTwo: instant,
        }),
    }),
    DriverCargoManifest: dao(DriverCargoManifest, {
      findByDateRange: logged('Failed to find assigned cargo by driver uuid.', (start: number, end: number) =>
        store.query('findDriverCargoManifestByDateRange', bothIn(start, end)),
      ),
    }),
    DriverCodriver: dao(DriverCodriver),
    DriverContact: dao(DriverContact),
    DriverSetting: dao(DriverSetting),
    DriverTerminal: dao(DriverTerminal, {
      /** The running assignment, else the one that ended last. */
      findByDriverUuidAndCarrierUuid: logged(
        'Failed to find assigned carrier by driver and carrier uuid.',
        (driverUuid: string | null, carrierUuid: string | null) => {
          const found = store.query('findDriverTerminalByDriverUuidAndCarrierUuid', {
            driverUuid,
            carrierUuid,
          });
          if (found.length > 1) {
            console.error(
              `More than one DriverTerminal with driverUuid [${driverUuid}] and carrierUuid [${carrierUuid}] is assigned.`,
            );
          }
          // An empty list gives the initial null. With ends 5, none, 9 the second replaces the
          // first, as 5 >= infinity is false, and then stays, as infinity >= 9 is true. At equal
          // ends the one that comes earlier in the list is kept.
          return found.reduce<DriverTerminal | null>(
            (last, each) => (last && endOf(last) >= endOf(each) ? last : each),
            null,
          );
        },
      ),
    }),
    DriverTrip: dao(DriverTrip, {
      findByDateRange: logged('Failed to find trips by date range.', (start: number, end: number) =>
        store.query('findDriverTripByDateRange', bothIn(start, end)),
      ),
    }),
    DriverVehicle: dao(DriverVehicle, {
      findByDateRange: logged(
        'Failed to find assigned vehicle by driver uuid.',
        (start: number, end: number) => store.query('findDriverVehicleByDateRange', bothIn(start, end)),
      ),
    }),
    MessagePost: dao(MessagePost, {
      findPending: () => store.query('findMessagePostByPending', {}),
      findByAssetUuidOrRecipientUuid: (uuid: string | null) =>
        store.query('findMessagePostByAssetUuidOrRecipientUuid', { assetUuid: uuid, recipientUuid: uuid }),
    }),
    Notification: dao(Notification),
    DriverLog: dao(DriverLog, {
      /** Judged with the deleted versions: a deleted log does not come back in an older one. */
      findByDateRange: (assetUuid: string | null, startDate: number, endDate: number) =>
        latestVersions(
          store.query('findAllDriverLogByAssetUuidAndDateRange', { assetUuid, startDate, endDate }),
        ),
    }),
    LogEvent: dao(LogEvent, {
      // The query has to hand out deleted events as well, or latestVersions would take an older
      // version for the newest.
      findAllByAssetUuidAndDateRange: (assetUuid: string | null, startDate: number, endDate: number) =>
        latestVersions(
          store.query('findAllLogEventByAssetUuidAndDateRange', { assetUuid, startDate, endDate }),
        ),
    }),
    VehicleIssue: dao(VehicleIssue, {
      findByDriverUuidAndDateRange: logged(
        'Failed to find assigned vehicle issue by driver uuid.',
        (driverUuid: string | null, startDate: number, endDate: number) =>
          store.query('findVehicleIssueByDriverUuidAndDateRange', { driverUuid, startDate, endDate }),
      ),
    }),
  };
}

/**
 * Derived from what createDaos returns, so a finder added there reaches callers with its exact
 * types and needs no second declaration.
 */
export type Daos = ReturnType<typeof createDaos>;
