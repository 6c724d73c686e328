/*
 * Describes the parties and equipment that accounts keep: carriers, terminals, drivers, managers,
 * customers, vehicles and logging devices. An asset is named by its `assetId` within an
 * `accountId`, and `assetUuid` joins the two with an "@" for the login names of managers and
 * customers. The classes share `AssetStatus`, and several also share the `version` and `deleted`
 * fields declared once above them. Getters derive names, display texts and the tax category from
 * the current fields and store nothing.
 */
import { email, min, notBlank, notNull, pattern } from './constraints.ts';
import { type ConstantOf, enumeration } from './enumeration.ts';
import {
  bool,
  constant,
  constants,
  date,
  double,
  goesWith,
  initially,
  instant,
  int,
  long,
  notStored,
  partOf,
  record,
  secret,
  storedAs,
  text,
  together,
} from './record.ts';
import { isBlank, placeText } from './texts.ts';

/**
 * Not exported: other modules meet these constants only through the `status` fields here.
 */
const AssetStatus = enumeration('com.corvalt.assets.AssetStatus', 'Active', 'OutOfService', 'Decomissioned');

const TransportationRole = enumeration(
  'com.kovrelin.transportation.assets.TransportationRole',
  'admin',
  'driver',
  'mechanic',
  'manager',
  'vehicleManager',
  'driverManager',
  'cargoManager',
  'accountManager',
);

export const VehicleType = enumeration(
  'com.kovrelin.transportation.assets.VehicleType',
  'SemiTruck',
  'StraightTruck',
  'Trailer',
  'Bus',
);
export type VehicleType = ConstantOf<typeof VehicleType>;
/**
 * A vehicle of unknown type counts as a power unit, because only "Trailer" is ruled out.
 */
export const isPowerUnit = (type: VehicleType | null) => type !== 'Trailer';
/**
 * Here null gives false, the opposite of `isPowerUnit`. The two tests also overlap: a straight
 * truck passes both, a bus only the first.
 */
export const carriesLoads = (type: VehicleType | null) => type === 'Trailer' || type === 'StraightTruck';

/**
 * `as const` keeps the exact names in the type, so the enumerations spread from this list know
 * each constant. A fuel added here becomes available for vehicles and, through `FuelType` in
 * costEvents.ts, for fuel purchases.
 */
export const fuels = [
  'Diesel',
  'Gasoline',
  'Gasohol',
  'Propane',
  'LNG',
  'CNG',
  'Ethanol',
  'Methanol',
  'E85',
  'M85',
  'A55',
  'Biodiesel',
] as const;
/**
 * "None" is added here and not in `fuels`, so that a vehicle can have it but a fuel purchase
 * cannot.
 */
export const VehicleFuelType = enumeration(
  'com.kovrelin.transportation.assets.VehicleFuelType',
  ...fuels,
  'None',
);
export type VehicleFuelType = ConstantOf<typeof VehicleFuelType>;

const EngineLinkType = enumeration('com.kovrelin.transportation.assets.EngineLinkType', 'WVA');

/**
 * One field definition used by several classes, so a change here reaches them all. It has to stand
 * above them, because their `extends` clauses read it while the module loads. The number starts at
 * 0 and may be neither null nor negative.
 */
const version = int(initially(0), min(0), notNull());
/**
 * Starts as false but, unlike `version`, has no `notNull`, so code that reads it has to allow for
 * null.
 */
const deleted = bool(initially(false));

/** The uuid of an asset that is made on the device. */
export const assetUuid = (asset: { assetId: string | null; accountId: string | null }) =>
  `${asset.assetId}@${asset.accountId}`;
/** The uuid of a driver as the driver's own account keeps them. */
export const ownDriverUuid = (accountId: string | null) => assetUuid({ assetId: accountId, accountId });

/** A motor carrier; its `assetId` is its DOT number. */
export class Carrier extends record('com.kovrelin.transportation.assets.Carrier', {
  id: long(),
  uuid: text(),
  name: text(notBlank('Name is required.')),
  accountId: text(notBlank('Account ID is required.')),
  assetId: text(notBlank('DOT Number is required.')),
  icon: text(),
  description: text(),
  version,
  deleted,
  status: constant(AssetStatus, storedAs('assetStatus')),
  timeZone: text(),
  ...together('place', {
    address1: text(notBlank('Street address is required.')),
    address2: text(),
    postalCode: text(notBlank('Postal Code is required.')),
    city: text(notBlank('City is required.')),
    state: text(notBlank('State is required.')),
    country: text(goesWith('place')),
  }),
  locale: text(),
  phone: text(),
  logsEmail: text(),
  logsFaxNumber: text(),
}) {
  override toString() {
    return `${this.name}`;
  }
}

/** A home base of a carrier; its zone is the one in which the driver's days are counted. */
export class Terminal extends record('com.kovrelin.transportation.assets.Terminal', {
  id: long(),
  uuid: text(),
  carrierUuid: text(notBlank('CarrierUuid is required.')),
  accountId: text(notBlank('AccountIs is required.')),
  assetId: text(notBlank('A unique Terminal name is required.')),
  description: text(),
  version,
  deleted,
  status: constant(AssetStatus, storedAs('assetStatus')),
  timeZone: text(),
  ...together('place', {
    address1: text(notBlank('Street address is required.')),
    address2: text(),
    postalCode: text(notBlank('ZIP code is required.')),
    city: text(notBlank('City is required.')),
    state: text(notBlank('State is required.')),
    country: text(goesWith('place')),
  }),
  phone: text(),
}) {
  /**
   * Made from the place and not from `assetId`, so two terminals in one city have the same name.
   * Use it for display, not as a key.
   */
  get name() {
    return `${this.city}, ${this.state}`;
  }
  override toString() {
    return this.name;
  }
}

/** A driver as one account knows him; his `assetId` is his sign-in name there. */
export class Driver extends record('com.kovrelin.transportation.assets.Driver', {
  id: long(),
  uuid: text(),
  assetId: text(notBlank("Driver ID is required, this will be the driver's login name.")),
  accountId: text(notBlank('Account ID is required.')),
  status: constant(AssetStatus),
  description: text(),
  firstName: text(notBlank('Driver first name is required.')),
  lastName: text(notBlank('Driver last name is required.')),
  email: text(
    email('Email address must be in the form of driver@example.com'),
    notBlank('Email address is required.'),
  ),
  driverLicenseNumber: text(),
  driverLicenseIssueState: text(partOf('driverLicenseNumber')),
  ...together('place', {
    address1: text(),
    address2: text(),
    postalCode: text(),
    city: text(),
    state: text(),
    country: text(goesWith('place')),
  }),
  phone: text(),
  dateOfBirth: date(),
  dateHired: date(),
  pictureBase64: text(),
  lastViewed: instant(),
  version,
  deleted,
  createdDate: date(),
  createdBy: text(),
  blockedByCarrier: bool(initially(false)),
}) {
  get name() {
    return `${this.firstName} ${this.lastName}`;
  }
  get UIFullName() {
    return this.name;
  }
  get UIUserName() {
    return this.assetId;
  }
  /**
   * This getter and the two below return a hint in place of a blank value. They are meant for the
   * screen: code that needs the data should read the fields, since a hint looks like any other
   * text.
   */
  get UIAddress() {
    return isBlank(this.address1) ? 'Address' : this.address1;
  }
  get UIPhone() {
    return isBlank(this.phone) ? '(xxx) xxx-xxxx' : this.phone;
  }
  get UICityStateZip() {
    // The `+` binds before the `||`, so the hint appears only when the place and the postal code
    // together give an empty text. If `placeText` gives "Reno, NV" and the code is 89501, the
    // result is "Reno, NV 89501".
    return placeText(this) + (isBlank(this.postalCode) ? '' : ` ${this.postalCode}`) || 'City, St. Zipcode';
  }
  override toString() {
    return this.name;
  }
}

/** A dispatcher or other staff of a carrier. */
export class Manager extends record('com.kovrelin.transportation.assets.Manager', {
  id: long(),
  uuid: text(),
  assetId: text(notNull('Manager id is required.')),
  accountId: text(notNull('Manager account id is required.')),
  status: constant(AssetStatus),
  description: text(),
  firstName: text(notNull('Manager first name is required.')),
  lastName: text(notNull('Manager last name is required.')),
  email: text(),
  phone: text(),
  version,
  deleted,
  createdDate: date(initially(() => Date.now())),
  createdBy: text(),
  roles: constants(TransportationRole, notStored),
}) {
  get name() {
    return `${this.firstName} ${this.lastName}`;
  }
  /**
   * Joins the manager's id and account: "pat" in account "acme" gives "pat@acme". It is built from
   * those two fields and does not read `uuid`.
   */
  get loginName() {
    return assetUuid(this);
  }
  override toString() {
    return this.name;
  }
}

/** A company that a carrier hauls loads for, with one contact person. */
export class Customer extends record('com.kovrelin.transportation.assets.Customer', {
  id: long(),
  uuid: text(),
  name: text(notNull('Customer name is required.')),
  assetId: text(notNull('Customer id is required.')),
  accountId: text(notNull('Customer account id is required.')),
  firstName: text(notNull('Contact first name is required.')),
  lastName: text(notNull('Contact last name is required.')),
  email: text(),
  phone: text(),
  fax: text(),
  createdDate: date(),
  createdBy: text(),
  description: text(),
  status: constant(AssetStatus),
  addressId: text(),
  defaultShipperAddressId: text(),
  defaultConsigneeAddressId: text(),
}) {
  get loginName() {
    return assetUuid(this);
  }
  /**
   * Names the company; `firstName` and `lastName` belong to the contact person.
   */
  override toString() {
    return `${this.name}`;
  }
}

/** A truck, trailer or bus; its `assetId` is the number painted on it. */
export class Vehicle extends record('com.kovrelin.transportation.assets.Vehicle', {
  id: long(),
  uuid: text(),
  accountId: text(notNull()),
  assetId: text(
    notNull('Vehicle ID is required.'),
    pattern(/[^=,\s]+/, 'Vehicle ID name may not contain spaces, commas, or equals characters'),
  ),
  licensePlate: text(),
  vin: text(),
  make: text(),
  model: text(),
  year: text(),
  description: text(),
  taxableGrossWeight: double(),
  status: constant(AssetStatus),
  type: constant(VehicleType),
  fuelType: constant(VehicleFuelType),
  engineLinkType: constant(EngineLinkType),
  version,
  deleted,
}) {
  get name() {
    return `${this.assetId} (${this.licensePlate}) ${this.type}`;
  }
  /** The tax category: a letter for every 1,000 lb above 55,000, "V" above 75,000, "W" unweighed. */
  get category() {
    const pounds = this.taxableGrossWeight;
    // Has to come before the arithmetic, where null would count as 0 and end up as category "A".
    if (pounds === null) return 'W';
    // Rounding up puts a weight that is just over a limit in the next step: 55,000 gives 0 and
    // "A", 55,001 gives 1 and "B", 75,000 gives 20 and "U". The bounds hold lighter vehicles at
    // "A" and anything above 75,000 at step 21, "V", so that "W" stays free for a missing weight.
    const step = Math.min(21, Math.max(0, Math.ceil((pounds - 55000) / 1000)));
    return String.fromCharCode('A'.charCodeAt(0) + step);
  }
  override toString() {
    return this.name;
  }
}

/** The logging device of an account. */
export class ELD extends record('com.kovrelin.transportation.assets.ELD', {
  id: long(),
  uuid: text(),
  assetId: text(notNull('ELD id is required.')),
  accountId: text(notNull('ELD account id is required.')),
  adminPassword: text(secret, notNull('ELD admin password is required.')),
  status: constant(AssetStatus),
  description: text(),
}) {
  get name() {
    return this.assetId;
  }
  override toString() {
    // `name` is null while there is no `assetId`, and the template makes sure that a string is
    // returned even then.
    return `${this.name}`;
  }
}
