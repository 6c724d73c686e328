/*
 * Describes the money side of a driver's log: fuel, other expenses, maintenance and revenue, all
 * built on `LogEvent`. Where a spending class has no field under one of the common names, a getter
 * supplies it from another field or a fixed text, so a list can treat the three alike. Revenue has
 * no stored total; `total`, `description` and `shownPay` each choose a formula by `type`. The
 * helpers `times` and `after` carry the handling of null for these calculations and texts.
 */
import { fuels } from './assets.ts';
import { min, notNull } from './constraints.ts';
import { type ConstantOf, enumeration } from './enumeration.ts';
import { LogEvent } from './LogEvent.ts';
import { bool, constant, double, goesWith, partOf, place, record, text } from './record.ts';

export const FuelType = enumeration('com.kovrelin.transportation.assets.data.log.FuelType', ...fuels);
export type FuelType = ConstantOf<typeof FuelType>;

export const ExpenseType = enumeration(
  'com.kovrelin.transportation.assets.data.log.ExpenseType',
  'Reimbursable',
  'NonReimbursable',
  'SettlementDeductible',
  'Deductible',
  'Other',
);
export type ExpenseType = ConstantOf<typeof ExpenseType>;

export const PaymentMethod = enumeration(
  'com.kovrelin.transportation.assets.data.log.PaymentMethod',
  'CreditCard',
  'Check',
  'Cash',
  'ETF',
);
export type PaymentMethod = ConstantOf<typeof PaymentMethod>;

/**
 * `total`, `description` and `shownPay` each branch on these names. A constant added here without
 * a branch of its own is treated as a flat gross by the first two and divided by the distance in
 * the third.
 */
export const RevenueType = enumeration(
  'com.kovrelin.transportation.assets.data.log.RevenueType',
  'RatePerMile',
  'PercentageOfGross',
  'FixedPay',
  'RatePerHour',
);
export type RevenueType = ConstantOf<typeof RevenueType>;

// The three spending kinds answer to the same names: `category`, `seller`, `totalCost` and `description`. Their
// `pictureBase64`, as everywhere but in `Driver`, is the name of a photo.

const paid = [notNull('Cost is required.'), min(0, 'A valid number is required for cost.')] as const;
/**
 * Shared by fuel and maintenance events. It must be declared before both classes, which read it
 * while the module loads.
 */
const odometer = double(notNull('Odometer is required.'), min(0, 'A valid number is required for odometer.'));

export class FuelLogEvent extends record(
  'com.kovrelin.transportation.assets.data.log.FuelLogEvent',
  {
    fuelFacility: text(place),
    fuelAmount: double(min(0, 'A valid number is required for amount.'), notNull('Amount is required.')),
    fuelAmountUnits: text(goesWith('fuelAmount'), notNull()),
    totalCost: double(...paid),
    receiptNumber: text(),
    vehicleUuid: text(notNull('Vehicle is required.')),
    type: constant(FuelType),
    taxable: bool(),
    fillUp: bool(),
    reeferFuel: bool(),
    odometer,
    odometerUnits: text(goesWith('odometer')),
    tripId: text(),
    pictureBase64: text(),
    latitude: double(place),
    longitude: double(place),
    state: text(place),
  },
  LogEvent,
) {
  get category() {
    return 'Fuel';
  }
  get seller() {
    return this.fuelFacility;
  }
  /**
   * Only the exact text "GALLON" reads as gallons; other units are shown as litres. 50 with
   * "GALLON" gives "Fuel 50 Gal."
   */
  get description() {
    return `Fuel ${this.fuelAmount} ${this.fuelAmountUnits === 'GALLON' ? 'Gal.' : 'Litre'}`;
  }
  override toString() {
    return `FUEL - ${this.fuelAmount} ${this.fuelAmountUnits}${after(' ', this.fuelFacility)}`;
  }
}

export class ExpenseLogEvent extends record(
  'com.kovrelin.transportation.assets.data.log.ExpenseLogEvent',
  {
    category: text(notNull('Category is required.')),
    tripId: text(),
    type: constant(ExpenseType),
    invoiceNumber: text(),
    pictureBase64: text(),
    cost: double(notNull('Cost is required.')),
    provider: text(place, notNull('Service provider is required.')),
    latitude: double(place),
    longitude: double(place),
    paymentMethod: constant(PaymentMethod),
  },
  LogEvent,
) {
  get seller() {
    return this.provider;
  }
  get totalCost() {
    return this.cost;
  }
  /**
   * The amount lives in `cost`. Without this setter, assigning `totalCost` on an expense would
   * throw, since a module runs in strict mode and the name would have only a getter.
   */
  set totalCost(cost) {
    this.cost = cost;
  }
  get description() {
    return `${this.category} ${this.comments}`;
  }
  override toString() {
    return `EXPENSE - $${this.cost}${after(' ', this.provider)}`;
  }
}

export class MaintenanceLogEvent extends record(
  'com.kovrelin.transportation.assets.data.log.MaintenanceLogEvent',
  {
    repairShop: text(place),
    totalCost: double(...paid),
    invoiceNumber: text(),
    vehicleUuid: text(notNull('Vehicle is required.')),
    odometer,
    odometerUnits: text(goesWith('odometer')),
    tripId: text(),
    maintenanceType: text(notNull('Type is required.')),
    latitude: double(place),
    longitude: double(place),
    pictureBase64: text(),
  },
  LogEvent,
) {
  get category() {
    return 'Maintenance';
  }
  get seller() {
    return this.repairShop;
  }
  get description() {
    return this.maintenanceType;
  }
  override toString() {
    return `VEHICLE MAINTENANCE ${after(' - ', this.maintenanceType)}`;
  }
}

/** Pay earned; `type` says which of the figures it is worked out from. */
export class RevenueLogEvent extends record(
  'com.kovrelin.transportation.assets.data.log.RevenueLogEvent',
  {
    tripId: text(),
    manifestUuid: text(),
    type: constant(RevenueType, notNull('Revenue type is required.')),
    gross: double(),
    percentage: double(),
    distanceRate: double(partOf('totalDistance')),
    totalDistance: double(),
    distanceUnits: text(goesWith('totalDistance')),
    hourlyRate: double(),
    hours: double(),
  },
  LogEvent,
) {
  /** The pay in dollars; the gross where a figure of the formula is missing. */
  get total() {
    switch (this.type) {
      case 'RatePerMile':
        // `??` steps in only for null: a distance of 0 gives a pay of 0, while a missing distance
        // or rate gives the gross.
        return times(this.totalDistance, this.distanceRate) ?? this.gross;
      case 'RatePerHour':
        return times(this.hourlyRate, this.hours) ?? this.gross;
      case 'PercentageOfGross':
        // A missing percentage counts as the whole: 25 percent of 2,000 is 500, and no percentage
        // gives 2,000. A missing gross leaves the result null.
        return times(this.gross, (this.percentage ?? 100) / 100);
      default:
        return this.gross;
    }
  }
  get description() {
    switch (this.type) {
      case 'RatePerMile':
        return `${this.totalDistance} ${this.distanceUnits} * ${this.distanceRate}/${this.distanceUnits}`;
      case 'RatePerHour':
        return `$${this.hourlyRate}/hr * ${this.hours} hrs.`;
      case 'PercentageOfGross':
        return `${this.percentage ?? 100}% of gross $${this.gross}`;
      default:
        return `Flat rate $${this.gross}`;
    }
  }

  /** What forms and lists show: the pay of a rate; of a gross, what each mile or kilometre brings. */
  shownPay(): number | null {
    const { type, gross, totalDistance } = this;
    // Unlike `total`, the two rates do not fall back on the gross here, so a missing figure gives
    // null.
    if (type === 'RatePerMile') return times(totalDistance, this.distanceRate);
    if (type === 'RatePerHour') return times(this.hourlyRate, this.hours);
    // `!totalDistance` catches 0 as well as null, which keeps the division below from giving
    // infinity.
    if (type === null || gross === null || !totalDistance) return null;
    // The form hides the percentage of a fixed pay, and a hidden figure must not count.
    const percentage = type === 'FixedPay' ? 100 : (this.percentage ?? 100);
    // A gross of 2,000 at 25 percent over 1,000 miles gives 0.5 a mile. As a fixed pay, the same
    // gross gives 2, whatever percentage is still stored.
    return (gross * percentage) / 100 / totalDistance;
  }
}

/**
 * Adds the separator only when there is a text to follow it, so a null leaves no stray separator.
 * As a `const` below the classes, it can be used inside their methods but not while they are being
 * defined.
 */
const after = (separator: string, text: string | null) => (text === null ? '' : separator + text);
/**
 * Null means that a factor is missing, and callers build their fallbacks on it. A factor of 0 is a
 * real figure and gives 0.
 */
const times = (a: number | null, b: number | null) => (a === null || b === null ? null : a * b);
