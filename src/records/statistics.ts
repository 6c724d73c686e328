import { Carrier, Driver, Terminal, Vehicle } from './assets.ts';
import { DriverTerminal, DriverVehicle } from './assignments.ts';
import { CargoManifest } from './loads.ts';
import {
  bool,
  clearedWhenMissing,
  double,
  doubles,
  initially,
  instant,
  list,
  one,
  record,
  text,
} from './record.ts';

/** One figure over several periods. */
export class HistoryValue extends record('com.kovrelin.transportation.assets.data.HistoryValue', {
  values: doubles(),
  sevenDayValue: double(clearedWhenMissing),
  thirtyDayValue: double(clearedWhenMissing),
  sixtyDayValue: double(clearedWhenMissing),
  ninetyDayValue: double(clearedWhenMissing),
  yearValue: double(clearedWhenMissing),
}) {}

const history = one(
  () => HistoryValue,
  initially(() => new HistoryValue()),
);

/** What the server works out about a driver's work. */
export class DriverStatistics extends record('com.kovrelin.transportation.assets.data.DriverStatistics', {
  dateCollected: instant(initially(() => Date.now())),
  ownerOperator: bool(),
  drivingHoursOnly: bool(),
  drivingMilesOnly: bool(),
  revenueType: text(),
  revenuePerHour: double(),
  revenuePerMile: double(),
  daysOut: history,
  deductibleExpenses: history,
  fuelPurchasedAmount: history,
  fuelPurchasedCosts: history,
  maintenanceCosts: history,
  distanceDrivenLoaded: history,
  distanceDrivenUnloaded: history,
  hoursDriving: history,
  hoursOnDuty: history,
  revenue: history,
  loadsDelivered: history,
}) {}

/** Everything a driver is attached to, as the server bundles it. */
export class DriverAffiliations extends record('com.kovrelin.transportation.assets.data.DriverAffiliations', {
  driverUuid: text(),
  codriver: one(() => Driver),
  carriers: list(() => Carrier),
  terminals: list(() => Terminal),
  manifests: list(() => CargoManifest),
  vehicles: list(() => Vehicle),
  pendingCodrivers: list(() => Driver),
  requestedCodrivers: list(() => Driver),
  rejectedCodrivers: list(() => Driver),
  driverTerminals: list(() => DriverTerminal),
  driverVehicles: list(() => DriverVehicle),
}) {}
