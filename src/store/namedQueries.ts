/*
 * Builds a table of queries once, when the module loads, and offers it in two forms: to the
 * compiler as types, and at run time as a lookup by name. An entry starts with the record class
 * that `from` takes and adds its conditions: a bare string stands for an attribute and a parameter
 * of the same name, while helpers such as `is('zip', 'zipcode')` tell the two apart. `by` and
 * `byLatest` add an order where an entry has one. The names, parameters and results are all
 * derived from the entries, so a change to an entry changes what callers may pass and what they
 * get.
 */
import {
  Account,
  Address,
  AuditLogEntryStringId,
  CargoManifest,
  Carrier,
  CarrierSetting,
  Customer,
  Driver,
  DriverAuthorization,
  DriverCargoManifest,
  DriverCodriver,
  DriverContact,
  DriverLog,
  DriverSetting,
  DriverSyncAuthorization,
  DriverTerminal,
  DriverTrip,
  DriverVehicle,
  DutyStatusLogEvent,
  ELD,
  ExpenseLogEvent,
  FuelLogEvent,
  Locale,
  LocalImage,
  LocalUser,
  Location,
  LogEvent,
  MaintenanceLogEvent,
  Manager,
  MessagePost,
  Notification,
  RecordImage,
  ReportFile,
  RevenueLogEvent,
  ShareAuthorization,
  SyncLog,
  Terminal,
  Vehicle,
  VehicleInspectionLogEvent,
  VehicleIssue,
} from '../records/index.ts';
import {
  above,
  active,
  atLeast,
  atMost,
  below,
  either,
  from,
  is,
  isFalse,
  isNull,
  isTrue,
  type NamedQuery,
  spanning,
  within,
} from './NamedQuery.ts';

/**
 * Fixes the value within the query, so that callers have nothing to pass for it. An entry that
 * lists the bare string 'deleted' instead makes it a parameter: `findCarrierByAccountId` takes
 * just an account, while `findLatestCarrierByAccountId` takes an account and the value of
 * `deleted` to look for. Swapping one form for the other therefore changes the parameters that
 * callers have to give, and an entry with neither, such as `findAllLatestCarrierByAccountId`,
 * leaves deleted records in its result.
 */
const notDeleted = isFalse('deleted');
/**
 * Shared by the cargo manifest queries whose names end in DateRange, so that they all judge a
 * manifest by its planned times in the same way. `findCargoManifestByDriverUuidAndDate` is apart
 * from these: it has two dates of its own and joins its conditions with `either`, so that one of
 * them is enough. A manifest planned long before both dates is still found there as long as
 * `delivered` is null or false.
 */
const scheduled = spanning('scheduledPickupTime', 'scheduledDeliveryTime');
/**
 * Works on the times at which a driver took over and handed over a cargo, not on the planned ones
 * above. A null `deliveryTime` is what `findOpenDriverCargoManifestByDriverUuid` looks for, so the
 * second attribute can be empty in stored records. Of the three queries with this condition, just
 * `findDriverCargoManifestByDateRange` asks for an order; those by vehicle and by driver promise
 * none, and their callers have to sort if the order matters.
 */
const carried = spanning('pickupTime', 'deliveryTime');
/**
 * For trips, whose `endTime` is null while they are open, as the two findOpenDriverTrip queries
 * show. `findActiveDriverTripByDriverUuidAndDateRange` hands the same two attributes to `active`
 * instead, so a change made here reaches `findDriverTripByDateRange` and
 * `findDriverTripByDriverUuidAndDateRange` but not that one.
 */
const travelled = spanning('startTime', 'endTime');
/**
 * For the vehicles of a driver. It begins with `pickupTime` like `carried`, but ends with
 * `dropoffTime`, which is null as long as the driver has the vehicle. A condition holds names of
 * attributes and no record class, so these two are easily confused: this one belongs in entries
 * from `DriverVehicle`, the other in entries from `DriverCargoManifest`.
 */
const inUse = spanning('pickupTime', 'dropoffTime');

/**
 * Every way in which the store is read by condition. The names and those of the parameters are known to the server. No
 * query picks the newest version of a record, whatever its name says: see `latestVersions`.
 */
const queries = {
  findAccountAll: from(Account),
  findAccountByAccountId: from(Account, 'accountId'),

  findAddressAll: from(Address),
  findAddressAllByAccountIdAndType: from(Address, 'type', 'accountId'),
  findAddressAllByAccountId: from(Address, 'accountId'),

  findCarrierAll: from(Carrier),
  findCarrierAllByAccountId: from(Carrier, 'accountId'),
  findCarrierByAccountId: from(Carrier, 'accountId', notDeleted),
  findCarrierByAssetIdAndAccountId: from(Carrier, 'accountId', 'assetId'),
  findCarrierAllByUUID: from(Carrier, 'uuid'),
  findLatestCarrierByAccountId: from(Carrier, 'accountId', 'deleted'),
  findAllLatestCarrierByAccountId: from(Carrier, 'accountId'),

  findCustomerAll: from(Customer),
  findCustomerAllByAccountId: from(Customer, 'accountId'),
  findCustomerByAccountId: from(Customer, 'accountId'),
  findLatestCustomerByAccountId: from(Customer, 'accountId'),
  findCustomerByAssetIdAndAccountId: from(Customer, 'accountId', 'assetId'),
  findCustomerAllByUUID: from(Customer, 'uuid'),

  findDriverAll: from(Driver),
  findDriverAllByAccountId: from(Driver, 'accountId'),
  findDriverByEmail: from(Driver, 'email', 'deleted'),
  findLatestDriverByEmail: from(Driver, 'email', 'deleted'),
  findLatestDriverByAssetId: from(Driver, 'assetId', 'deleted'),
  findLatestDriverByEmailAndAccountId: from(Driver, 'email', 'accountId', 'deleted'),
  findDriverByAccountId: from(Driver, 'accountId'),
  findLatestDriverByAccountId: from(Driver, 'accountId', 'deleted'),
  findDriverByAssetIdAndAccountId: from(Driver, 'accountId', 'assetId'),
  findLatestDriverByAssetIdAndAccountId: from(Driver, 'accountId', 'assetId', 'deleted'),
  findDriverAllByUUID: from(Driver, 'uuid'),

  findDriverAuthorizationAll: from(DriverAuthorization),
  findDriverAuthorizationByDriverAccountId: from(DriverAuthorization, 'driverAccountId'),
  findDriverAuthorizationByAccountIdAndAssetId: from(DriverAuthorization, 'accountId', 'assetId'),
  findDriverAuthorizationByAccountIdAndDriverAccountId: from(
    DriverAuthorization,
    'driverAccountId',
    'accountId',
  ),
  findOpenDriverAuthorizationByDriverAccountId: from(
    DriverAuthorization,
    'driverAccountId',
    isNull('endDate'),
  ),
  findOpenDriverAuthorizationByAccountIdAndDriverAccountId: from(
    DriverAuthorization,
    'driverAccountId',
    'accountId',
    isNull('endDate'),
  ),
  findOpenDriverAuthorizationByAccountIdAndAssetId: from(
    DriverAuthorization,
    'accountId',
    'assetId',
    isNull('endDate'),
  ),

  findELDAll: from(ELD),
  findELDAllByAccountId: from(ELD, 'accountId'),
  findELDyAccountId: from(ELD, 'accountId'),
  findELDByAssetIdAndAccountId: from(ELD, 'accountId', 'assetId'),
  findELDAllByUUID: from(ELD, 'uuid'),

  findLocaleAll: from(Locale),
  findLocaleByZip: from(Locale, is('zip', 'zipcode')),
  findLocaleByCityState: from(Locale, 'city', 'state'),
  findLocaleByBoundingBox: from(
    Locale,
    below('latitude', 'maxLatitude'),
    above('latitude', 'minLatitude'),
    below('longitude', 'maxLongitude'),
    above('longitude', 'minLongitude'),
  ),

  findManagerAll: from(Manager),
  findManagerAllByAccountId: from(Manager, 'accountId'),
  findManagerByAccountId: from(Manager, 'accountId'),
  findLatestManagerByAccountId: from(Manager, 'accountId', 'deleted'),
  findManagerByAssetIdAndAccountId: from(Manager, 'accountId', 'assetId'),
  findManagerAllByUUID: from(Manager, 'uuid'),

  findTerminalAll: from(Terminal),
  findTerminalAllByAccountId: from(Terminal, 'accountId'),
  findTerminalByAccountId: from(Terminal, 'accountId', notDeleted),
  findTerminalByAccountIdAndCarrierUuid: from(Terminal, 'accountId', 'carrierUuid'),
  findTerminalByAssetIdAndAccountId: from(Terminal, 'accountId', 'assetId'),
  findTerminalAllByUUID: from(Terminal, 'uuid'),

  findVehicleAll: from(Vehicle),
  findVehicleAllByAccountId: from(Vehicle, 'accountId'),
  findVehicleByAccountId: from(Vehicle, 'accountId', notDeleted),
  findVehicleByAssetIdAndAccountId: from(Vehicle, 'accountId', 'assetId'),
  findVehicleByAccountIdAndType: from(Vehicle, 'accountId', 'type'),
  findLatestVehicleByAccountId: from(Vehicle, 'accountId', notDeleted),
  findVehicleAllByUUID: from(Vehicle, 'uuid'),

  findCargoManifestAll: from(CargoManifest),
  findCargoManifestAllByUUID: from(CargoManifest, 'uuid'),
  findCargoManifestByAccountId: from(CargoManifest, 'accountId'),
  findCargoManifestByAccountIdStatusAndDateRange: from(CargoManifest, scheduled, 'accountId', 'status').by(
    'scheduledPickupTime',
  ),
  findCargoManifestByAccountIdAndDateRange: from(CargoManifest, scheduled, 'accountId').by(
    'scheduledPickupTime',
  ),
  findCargoManifestByDriverUuidAndDateRange: from(CargoManifest, scheduled, 'driverUuid').by(
    'scheduledPickupTime',
  ),
  findLatestCargoManifestByVehicleUuidAndDateRange: from(CargoManifest, scheduled, 'vehicleUuid'),
  findLatestCargoManifestByDateRange: from(CargoManifest, scheduled).by('scheduledPickupTime'),
  findCargoManifestByDriverUuidAndDate: from(
    CargoManifest,
    'driverUuid',
    either(
      atLeast('scheduledPickupTime', 'dateOne'),
      atLeast('scheduledDeliveryTime', 'dateTwo'),
      isNull('delivered'),
      isFalse('delivered'),
    ),
  ).by('scheduledPickupTime'),
  findLatestCargoManifestByDriverUuidAndDateRange: from(CargoManifest, scheduled, 'driverUuid').by(
    'scheduledPickupTime',
  ),
  findCargoManifestByCustomerUuidAndDateRange: from(CargoManifest, scheduled, 'customerUuid').by(
    'scheduledPickupTime',
  ),

  findCarrierSettingAll: from(CarrierSetting),
  findCarrierSettingByCarrierAccountIdAndCarrierAssetId: from(
    CarrierSetting,
    'carrierAccountId',
    'carrierAssetId',
  ),
  findCarrierSettingByCarrierAccountIdAndCarrierAssetIdAndKey: from(
    CarrierSetting,
    'carrierAccountId',
    'carrierAssetId',
    'key',
  ),

  findDriverCargoManifestAll: from(DriverCargoManifest).by('pickupTime'),
  findOpenDriverCargoManifestByDriverUuid: from(DriverCargoManifest, 'driverUuid', isNull('deliveryTime')).by(
    'pickupTime',
  ),
  findDriverCargoManifestByCargoManifestUuid: from(DriverCargoManifest, 'cargoManifestUuid'),
  findDriverCargoManifestByDateRange: from(DriverCargoManifest, carried).by('pickupTime'),
  findDriverCargoManifestByVehicleUuidAndDateRange: from(DriverCargoManifest, carried, 'vehicleUuid'),
  findDriverCargoManifestByDriverUuidAndDateRange: from(DriverCargoManifest, carried, 'driverUuid'),

  findDriverCodriverAll: from(DriverCodriver),
  findDriverCodriverByDriverUuid: from(DriverCodriver, 'driverUuid'),
  findDriverCodriverByDriverUuidOrCodriverUuid: from(DriverCodriver, either('driverUuid', 'codriverUuid')),
  findDriverCodriverByDriverUuidAndCodriverUuid: from(DriverCodriver, 'driverUuid', 'codriverUuid'),
  findDriverCodriverByAccountId: from(DriverCodriver, 'accountId'),
  findDriverCodriverByCodriverUuid: from(DriverCodriver, 'codriverUuid'),

  findDriverContactAll: from(DriverContact),
  findDriverContactByDriverUuid: from(DriverContact, 'driverUuid'),
  findDriverContactByDriverUuidAndContactUuid: from(DriverContact, 'driverUuid', 'contactUuid'),

  findDriverSettingAll: from(DriverSetting),
  findDriverSettingByDriverAccountId: from(DriverSetting, 'driverAccountId'),
  findDriverSettingByDriverAccountIdAndKey: from(DriverSetting, 'driverAccountId', 'key'),

  findDriverSyncAuthorizationAll: from(DriverSyncAuthorization),
  findDriverSyncAuthorizationByAccountId: from(DriverSyncAuthorization, 'accountId'),
  findDriverSyncAuthorizationByAccountIdAndDataType: from(DriverSyncAuthorization, 'accountId', 'dataType'),

  findDriverTerminalAll: from(DriverTerminal),
  findDriverTerminalByDriverUuid: from(DriverTerminal, 'driverUuid'),
  findDriverTerminalByDriverUuidAndTerminalUuid: from(DriverTerminal, 'driverUuid', 'terminalUuid'),
  findDriverTerminalByDriverUuidAndCarrierUuid: from(DriverTerminal, 'driverUuid', 'carrierUuid'),
  findDriverTerminalByCarrierUuid: from(DriverTerminal, 'carrierUuid'),
  findDriverTerminalByTerminalUuid: from(DriverTerminal, 'terminalUuid'),

  findDriverTripAll: from(DriverTrip),
  findDriverTripByDriverUuid: from(DriverTrip, 'driverUuid'),
  findOpenDriverTripByDriverUuid: from(DriverTrip, 'driverUuid', isNull('endTime')).by('startTime'),
  findOpenDriverTripByAccountId: from(DriverTrip, 'accountId', isNull('endTime')).by('startTime'),
  findDriverTripByDateRange: from(DriverTrip, travelled).by('startTime'),
  findDriverTripByDriverUuidAndDateRange: from(DriverTrip, travelled, 'driverUuid'),
  findActiveDriverTripByDriverUuidAndDateRange: from(
    DriverTrip,
    active('startTime', 'endTime'),
    'driverUuid',
  ),

  findDriverVehicleAll: from(DriverVehicle),
  findDriverVehicleByDriverUuid: from(DriverVehicle, 'driverUuid'),
  findDriverVehicleByVehicleUuid: from(DriverVehicle, 'vehicleUuid'),
  findOpenDriverVehicleByDriverUuid: from(DriverVehicle, 'driverUuid', isNull('dropoffTime')).by(
    'pickupTime',
  ),
  findOpenDriverVehicleByVehicleUuid: from(DriverVehicle, 'vehicleUuid', isNull('dropoffTime')).by(
    'pickupTime',
  ),
  findOpenDriverVehicleByDriverUuidAndVehicleUuid: from(
    DriverVehicle,
    'driverUuid',
    'vehicleUuid',
    isNull('dropoffTime'),
  ).by('pickupTime'),
  findOpenDriverVehicleByAccountId: from(DriverVehicle, 'accountId', isNull('dropoffTime')).by('pickupTime'),
  findDriverVehicleByDateRange: from(DriverVehicle, inUse).by('pickupTime'),
  findDriverVehicleByDriverUuidAndDateRange: from(DriverVehicle, inUse, 'driverUuid'),
  findActiveDriverVehicleByDriverUuidAndDateRange: from(
    DriverVehicle,
    active('pickupTime', 'dropoffTime'),
    'driverUuid',
  ),

  findMessagePostAll: from(MessagePost),
  findMessagePostByAssetUuid: from(MessagePost, 'assetUuid'),
  findMessagePostByPending: from(MessagePost, isTrue('pending')),
  findMessagePostByAssetUuidAndDateRange: from(
    MessagePost,
    'assetUuid',
    atLeast('time', 'startDate'),
    atMost('time', 'endDate'),
  ),
  findMessagePostByAssetUuidOrRecipientUuid: from(MessagePost, either('assetUuid', 'recipientUuid')).byLatest(
    'time',
  ),
  findNewMessagePostByAssetUuidOrRecipientUuid: from(
    MessagePost,
    either('assetUuid', 'recipientUuid'),
    above('time', 'lastUpdate'),
  ).byLatest('time'),
  findMessagePostByAssetUuidAndRecipientUuid: from(MessagePost, 'assetUuid', 'recipientUuid').byLatest(
    'time',
  ),
  findNewMessagePostByAssetUuidAndRecipientUuid: from(
    MessagePost,
    'assetUuid',
    'recipientUuid',
    above('time', 'lastUpdate'),
  ).byLatest('time'),

  findNotificationAll: from(Notification),

  findRecordImageAll: from(RecordImage),
  findRecordImageByRecordId: from(RecordImage, 'recordId'),

  findReportFileByAccountIdAndName: from(ReportFile, 'accountId', 'name'),

  findShareAuthorizationAll: from(ShareAuthorization),
  findShareAuthorizationByDriverAccountId: from(ShareAuthorization, 'driverAccountId'),
  findShareAuthorizationByAccountIdAndAssetId: from(ShareAuthorization, 'accountId', 'assetId'),
  findOpenShareAuthorizationByAccountIdAndAssetId: from(
    ShareAuthorization,
    'accountId',
    'assetId',
    isNull('endTime'),
  ),
  findOpenShareAuthorizationByAccountIdAssetIdAndDataType: from(
    ShareAuthorization,
    'accountId',
    'assetId',
    'dataType',
    isNull('endTime'),
  ),

  findDriverLogByDateRange: from(DriverLog, within('time'), notDeleted).by('time'),
  findDriverLogByAssetUuidAndDateRange: from(DriverLog, within('time'), 'assetUuid', notDeleted).by('time'),
  findAllDriverLogByAssetUuidAndDateRange: from(DriverLog, within('time'), 'assetUuid').by('time'),
  findDriverLogAllByUUID: from(DriverLog, 'uuid'),
  findDriverLogByUuidAndVersion: from(DriverLog, 'uuid', 'version'),
  findDriverLogByAssetUuidTimeAndVersion: from(DriverLog, 'assetUuid', 'time', 'version'),
  findDriverLogAll: from(DriverLog).by('time'),

  findLogEventByAssetUuidAndDateRange: from(LogEvent, within('time'), 'assetUuid', notDeleted).by('time'),
  findAllLogEventByAssetUuidAndDateRange: from(LogEvent, within('time'), 'assetUuid').by('time'),
  findLogEventByAssetUuidAndDateRangeAndLastModified: from(
    LogEvent,
    within('time'),
    'assetUuid',
    atLeast('lastModified'),
  ).by('time'),
  findLogEventByAssetUuidAndLastModified: from(LogEvent, atLeast('lastModified'), 'assetUuid').by('time'),
  findLogEventAllByUUID: from(LogEvent, 'uuid'),
  findLogEventAll: from(LogEvent).by('time'),

  findDutyStatusLogEventAll: from(DutyStatusLogEvent),
  findDutyStatusLogEventAllByUUID: from(DutyStatusLogEvent, 'uuid'),
  findDutyStatusLogEventByAssetUuidAndTime: from(DutyStatusLogEvent, 'assetUuid', 'time'),
  findDutyStatusLogEventByAssetUuidAndDateRange: from(
    DutyStatusLogEvent,
    within('time'),
    'assetUuid',
    notDeleted,
  ).by('time'),
  findLatestDutyStatusLogEventByAssetUuidAndDateRange: from(
    DutyStatusLogEvent,
    within('time'),
    'assetUuid',
  ).by('time'),
  findLatestDutyStatusLogEventByAssetUuid: from(DutyStatusLogEvent, 'assetUuid', notDeleted).byLatest('time'),

  findAllExpenseEventByAssetUuidAndDateRange: from(ExpenseLogEvent, within('time'), 'assetUuid').by('time'),

  findAllFuelLogEventByAssetUuidAndDateRange: from(FuelLogEvent, within('time'), 'assetUuid').by('time'),
  findAllFuelLogEventByVehicleUuidAndDateRange: from(FuelLogEvent, within('time'), 'vehicleUuid').by('time'),

  findAllMaintenanceLogEventByAssetUuidAndDateRange: from(
    MaintenanceLogEvent,
    within('time'),
    'assetUuid',
  ).by('time'),
  findAllMaintenanceLogEventByVehicleUuidAndDateRange: from(
    MaintenanceLogEvent,
    within('time'),
    'vehicleUuid',
  ).by('time'),

  findRevenueLogEventByManifestUuid: from(RevenueLogEvent, 'manifestUuid'),

  findVehicleInspectionLogEventByVehicleUuid: from(
    VehicleInspectionLogEvent,
    either(
      is('vehicleOneUuid', 'uuidOne'),
      is('vehicleTwoUuid', 'uuidTwo'),
      is('vehicleThreeUuid', 'uuidThree'),
      is('vehicleFourUuid', 'uuidFour'),
    ),
  ).byLatest('time'),

  findVehicleIssueAll: from(VehicleIssue).by('time'),
  findVehicleIssueByDriverUuidAndDateRange: from(VehicleIssue, within('time'), 'driverUuid').by('time'),
  findVehicleIssueByVehicleUuidAndDateRange: from(VehicleIssue, within('time'), 'vehicleUuid').by('time'),
  findVehicleIssueByVehicleInspectionLogEventUuid: from(
    VehicleIssue,
    is('vehicleInspectionLogEventUuid', 'uuid'),
  ),
  findVehicleIssueByVehicleInspectionLogEventUuidAndVehicleUuid: from(
    VehicleIssue,
    is('vehicleInspectionLogEventUuid', 'uuid'),
    'vehicleUuid',
  ),

  findLocalUserAll: from(LocalUser),

  findLocalImageAll: from(LocalImage),
  findLocalImageByRecordId: from(LocalImage, 'recordId'),

  findLocationAll: from(Location),

  findSyncLogAll: from(SyncLog).by('lastSyncAttempt'),

  findAuditLogEntryStringIdAll: from(AuditLogEntryStringId),
  findAuditLogEntryStringIdByPersistableTypeAndUUID: from(
    AuditLogEntryStringId,
    'persistableType',
    'persistableUuid',
  ),
  findAuditLogEntryStringIdByPersistableTypeAndChangedBy: from(
    AuditLogEntryStringId,
    'persistableType',
    'changedBy',
  ),
  findAuditLogEntryStringIdByChangedBy: from(AuditLogEntryStringId, 'changedBy'),
};

/**
 * The names stay literal because `queries` has no type annotation. Were it declared as a record of
 * string keys, this would widen to `string`, misspelt names would compile, and the types below
 * could no longer tell one entry from another.
 */
export type QueryName = keyof typeof queries;
/**
 * Takes the two type arguments of an entry apart, so that the types below need not repeat the
 * inference. The first is the record type, the second a union with one member for each parameter.
 * For 'findDriverLogByUuidAndVersion' that gives `DriverLog` and the descriptions of `uuid` and
 * `version`. This depends on the entries keeping their own type arguments; an entry widened to a
 * plain `NamedQuery` would lose both.
 */
type Parts<N extends QueryName> = (typeof queries)[N] extends NamedQuery<infer R, infer P> ? [R, P] : never;
/**
 * A single record, not a list: for 'findLogEventAll' it is `LogEvent`, and whoever runs the query
 * adds the array. `ParametersOf` also needs it, to look up the types of the attributes.
 */
export type ResultOf<N extends QueryName> = Parts<N>[0];
/** The values that a query takes, each of the kind of the attribute that it is compared with. */
export type ParametersOf<N extends QueryName> = {
  /**
   * Goes through the union of parameters and not through keys, which is why the `as` clause is
   * needed: the parameter's name becomes the key, while its attribute decides the type. For
   * 'findLocaleByZip' the result is `{ readonly zipcode: Locale['zip'] }`. In
   * 'findLocaleByBoundingBox' the attribute `latitude` serves two keys, `maxLatitude` and
   * `minLatitude`, both with its type. A query without parameters yields an empty object type, so
   * its callers pass `{}`. An attribute that the record type lacks makes the value `never`, and a
   * call with such a parameter doesn't compile.
   */
  readonly [P in Parts<N>[1] as P['name']]: P['attribute'] extends keyof ResultOf<N>
    ? ResultOf<N>[P['attribute']]
    : never;
};

/**
 * Filled once, after the table is complete, and not changed afterwards. A map finds nothing but
 * the entries themselves, whereas indexing `queries` with a free string would also find inherited
 * members such as 'toString'. The values are held as plain `NamedQuery`, so the record and
 * parameter types of an entry are lost on this path.
 */
const byName = new Map<string, NamedQuery>(Object.entries(queries));

/**
 * Takes any string and not a `QueryName`, so a name that is known only at run time can be looked
 * up, too. The price is that neither the name nor the parameters are checked by the compiler;
 * typed callers get that from `QueryName`, `ParametersOf` and `ResultOf`. The match is exact,
 * including upper and lower case: 'findLocaleByZip' is found, 'findLocaleByZIP' is not.
 */
export function namedQuery(name: string): NamedQuery {
  const query = byName.get(name);
  // An unknown name has to fail loudly. If it led to an empty result, a mistyped name would look
  // just like a store without matching records. Entries are objects and so never falsy, which
  // means that this check catches missing names and nothing else.
  if (!query) throw new Error(`No named query "${name}"`);
  // The entry itself and no copy: two calls with the same name return the same object, so callers
  // share it.
  return query;
}
