/*
 * Describes entries of a driver's log as record classes: weighings, state line crossings, yard
 * work, documents, locations and vehicle inspections. `record` gets a type name, a table of fields
 * and mostly `LogEvent` as the base, from which these events inherit shared fields such as
 * `comments`. `VehicleIssue` has no such base and points to its inspection through
 * `vehicleInspectionLogEventUuid`. The constraints on a field carry the message for a value that
 * fails them. Texts and the scale total are worked out from the fields at each read, so they
 * follow later changes.
 */
import { min, notNull } from './constraints.ts';
import { type ConstantOf, enumeration } from './enumeration.ts';
import { LogEvent } from './LogEvent.ts';
import {
  constant,
  double,
  goesWith,
  initially,
  instant,
  long,
  notCopied,
  notStored,
  partOf,
  place,
  record,
  set,
  text,
  together,
} from './record.ts';

export const ScaleType = enumeration(
  'com.kovrelin.transportation.assets.data.log.ScaleType',
  'SingleAxle',
  'Tandem',
);
/**
 * The type has the same name as the constant above. TypeScript keeps types and values apart, so
 * one import of the name gives both.
 */
export type ScaleType = ConstantOf<typeof ScaleType>;

export const YardWorkType = enumeration(
  'com.kovrelin.transportation.assets.data.log.YardWorkType',
  'Loading',
  'LoadingDetention',
  'Unloading',
  'UnloadingDetention',
  'Scale',
  'Wash',
  'WashDetention',
  'DropAndHook',
  'Other',
);
export type YardWorkType = ConstantOf<typeof YardWorkType>;

export const CommentType = enumeration(
  'com.kovrelin.transportation.assets.data.log.CommentType',
  'AccidentReport',
  'WashTicket',
  'Fine',
  'Permit',
  'Remark',
  'Other',
);
export type CommentType = ConstantOf<typeof CommentType>;

/**
 * The load and the type are required, but no axle weight is, so a weighing with only some of the
 * eight axles filled in meets the constraints.
 */
export class ScaleLogEvent extends record(
  'com.kovrelin.transportation.assets.data.log.ScaleLogEvent',
  {
    location: text(place),
    manifestUuid: text(notNull('Load is required')),
    type: constant(ScaleType, notNull('Type is required')),
    pictureBase64: text(),
    ...together('weights', {
      axleOne: double(),
      axleTwo: double(),
      axleThree: double(),
      axleFour: double(),
      axleFive: double(),
      axleSix: double(),
      axleSeven: double(),
      axleEight: double(),
    }),
    latitude: double(place),
    longitude: double(place),
    units: text(goesWith('weights')),
  },
  LogEvent,
) {
  get total() {
    const { axleOne, axleTwo, axleThree, axleFour, axleFive, axleSix, axleSeven, axleEight } = this;
    const axles = [axleOne, axleTwo, axleThree, axleFour, axleFive, axleSix, axleSeven, axleEight];
    // Only absent weights drop out; an axle entered as 0 stays in, which changes nothing in the
    // sum.
    const weights = axles.filter((weight) => weight !== null);
    // The starting 0 matters: without it, `reduce` would throw when no axle has a weight. With it,
    // the total is then 0.
    const total = weights.reduce((total, weight) => total + weight, 0);
    // 0.1 and 0.2 make more than 0.3 to a computer.
    const decimals = weights.map((weight) => `${weight}`.split('.')[1]?.length ?? 0);
    // Rounds to the longest fraction among the weights: 12000.5 and 11000.25 have one and two
    // decimals, so the sum is kept to two, 23000.75. The extra 0 covers the empty list, where
    // `Math.max` would give minus infinity and `toFixed` would throw. `Number` turns the text back
    // and drops trailing zeros.
    return Number(total.toFixed(Math.max(0, ...decimals)));
  }
  override toString() {
    return `SCALE - ${this.type}`;
  }
}

/**
 * `min` lets null pass, so the odometer needs `notNull` beside it to be mandatory. A reading of 0
 * is accepted.
 */
export class StateLineLogEvent extends record(
  'com.kovrelin.transportation.assets.data.log.StateLineLogEvent',
  {
    odometer: double(min(0, 'A valid number must be entered'), notNull('Odometer is required.')),
    stateEntering: text(place, notNull('State entering is required.')),
    stateExiting: text(place, notNull('State exiting is required.')),
    vehicleUuid: text(),
    odometerUnits: text(goesWith('odometer')),
    latitude: double(place),
    longitude: double(place),
  },
  LogEvent,
) {
  override toString() {
    return `STATE LINE ${this.stateExiting} into ${this.stateEntering}`;
  }
}

/** Work in a yard that is paid by the hour. */
export class YardWorkLogEvent extends record(
  'com.kovrelin.transportation.assets.data.log.YardWorkLogEvent',
  {
    tripId: text(),
    type: constant(YardWorkType, notNull('Yard work type is required.')),
    hours: double(min(0, 'A valid number is required for hours.'), notNull('Hours is required.')),
    hourlyRate: double(),
  },
  LogEvent,
) {
  override toString() {
    return `YARD WORK ${this.type} ${this.hours} hrs.`;
  }
}

/** A document or remark of the day; its text is in `comments`. */
export class CommentLogEvent extends record(
  'com.kovrelin.transportation.assets.data.log.CommentLogEvent',
  {
    type: constant(CommentType),
    location: text(place),
    pictureBase64: text(),
    latitude: double(place),
    longitude: double(place),
  },
  LogEvent,
) {
  override toString() {
    return `DOCUMENT - ${this.comments}`;
  }
}

/**
 * None of the four fields has a constraint, so coordinates without a city, or a city without
 * coordinates, are both accepted here.
 */
export class LocationLogEvent extends record(
  'com.kovrelin.transportation.assets.data.log.LocationLogEvent',
  {
    city: text(place),
    state: text(place),
    latitude: double(place),
    longitude: double(place),
  },
  LogEvent,
) {
  static override readonly identifier = null;
}

/** One defect of one vehicle, found in one inspection. */
export class VehicleIssue extends record('com.kovrelin.transportation.assets.data.log.VehicleIssue', {
  id: long(),
  vehicleUuid: text(notNull()),
  driverUuid: text(notNull()),
  vehicleInspectionLogEventUuid: text(notNull()),
  issue: text(notNull()),
  time: instant(notNull()),
  timezone: text(goesWith('time'), notNull()),
  comments: text(),
}) {}

/** A signed inspection of up to four vehicles. Its defects are stored as records of their own. */
export class VehicleInspectionLogEvent extends record(
  'com.kovrelin.transportation.assets.data.log.VehicleInspectionLogEvent',
  {
    vehicleIssues: set(
      () => VehicleIssue,
      notStored,
      notCopied,
      initially(() => new Set<VehicleIssue>()),
    ),
    ...together('vehicles', {
      vehicleOneUuid: text(),
      vehicleTwoUuid: text(),
      vehicleThreeUuid: text(),
      vehicleFourUuid: text(),
    }),
    driverSignature: text(),
    mechanicSignature: text(),
    driverApprovalSignature: text(),
    driverSignatureTime: instant(partOf('driverSignature')),
    driverSignatureTimezone: text(goesWith('driverSignature')),
    mechanicSignatureTime: instant(partOf('mechanicSignature')),
    mechanicSignatureTimezone: text(goesWith('mechanicSignature')),
    driverApprovalSignatureTime: instant(partOf('driverApprovalSignature')),
    driverApprovalSignatureTimezone: text(goesWith('driverApprovalSignature')),
  },
  LogEvent,
) {
  override toString() {
    // A null set leaves the count out, since nothing is known about the defects. An empty set is a
    // real answer and reads "0 issues."
    return this.vehicleIssues === null
      ? 'VEHICLE INSPECTION'
      : `VEHICLE INSPECTION - ${this.vehicleIssues.size} issues.`;
  }
}
