import { email, isTrue, minLength, notNull, pattern } from './constraints.ts';
import { enumeration } from './enumeration.ts';
import {
  bool,
  bytes,
  clearedWhenMissing,
  constant,
  date,
  goesWith,
  identifier,
  initially,
  instant,
  long,
  record,
  secret,
  text,
} from './record.ts';

const AccountType = enumeration('com.kovrelin.transportation.assets.AccountType', 'Driver', 'Corporate');

/** What assets and records belong to: a carrier company or a single driver. */
export class Account extends record('com.kovrelin.transportation.assets.Account', {
  id: long(),
  accountId: text(notNull()),
  accountType: constant(AccountType, notNull()),
  phoneNumber: text(),
  email: text(),
  createdDate: date(),
  createdBy: text(),
  agreedToTerms: bool(),
  allowedCorrespondence: bool(),
  companyName: text(),
}) {}

const person = {
  email: text(notNull('Email address is required.'), email()),
  firstName: text(notNull('First name is required.')),
  lastName: text(notNull('Last name is required.')),
  password: text(
    secret,
    notNull('Password is required.'),
    minLength(5, 'Your password must be at least 5 characters long.'),
  ),
  subscription: bool(initially(false)),
};
const agreedToTerms = bool(initially(false), isTrue('You must agree to the terms and conditions.'));

/** The sign-up of a company. */
export class Registration extends record('com.kovrelin.transportation.assets.Registration', {
  accountName: text(
    pattern(/[^ @]+/, 'Account name may not contain spaces or the @ character'),
    notNull('Account name is required.'),
  ),
  ...person,
  dotNumber: text(),
  phone: text(),
  agreedToTerms,
}) {}

/** The sign-up of a driver, who then signs in with this address and password. */
export class DriverRegistration extends record('com.kovrelin.transportation.assets.DriverRegistration', {
  ...person,
  agreedToTerms,
  phone: text(),
}) {}

/** The signed-in user. */
export class LocalUser extends record('com.kovrelin.transportation.driver.client.LocalUser', {
  accountId: text(identifier),
  email: text(),
  password: text(secret),
  token: text(secret),
  firstName: text(),
  lastName: text(),
}) {}

/** A driver's grant to another account, a carrier's or a co-driver's; open while it has no end. */
export class DriverAuthorization extends record('com.kovrelin.transportation.assets.DriverAuthorization', {
  id: long(),
  accountId: text(notNull()),
  assetId: text(notNull()),
  driverAccountId: text(notNull()),
  authorized: bool(notNull(), initially(false)),
  startDate: instant(),
  startDateTimezone: text(goesWith('startDate')),
  endDate: instant(),
  endDateTimezone: text(goesWith('endDate')),
}) {}

/** A driver's consent that one account may receive one kind of data; open while it has no end. */
export class ShareAuthorization extends record('com.kovrelin.transportation.assets.data.ShareAuthorization', {
  id: long(),
  accountId: text(notNull()),
  assetId: text(notNull()),
  driverAccountId: text(notNull()),
  authorized: bool(notNull(), initially(false)),
  dataType: text(notNull()),
  startTime: instant(
    notNull(),
    initially(() => Date.now()),
    clearedWhenMissing,
  ),
  endTime: instant(clearedWhenMissing),
}) {}

/** Whether one kind of data of one account may be synchronised. */
export class DriverSyncAuthorization extends record(
  'com.kovrelin.transportation.assets.data.DriverSyncAuthorization',
  {
    id: long(),
    accountId: text(notNull()),
    dataType: text(notNull()),
    dataTypeDisplayName: text(notNull()),
    syncAuthorized: bool(notNull(), initially(true)),
  },
) {
  /** The name by which forms know `dataTypeDisplayName`. */
  get dataTypeDisplayType() {
    return this.dataTypeDisplayName;
  }
  set dataTypeDisplayType(name) {
    this.dataTypeDisplayName = name;
  }
}

/** A file that is held for an account. */
export class ReportFile extends record('com.kovrelin.transportation.assets.data.ReportFile', {
  id: long(),
  timestamp: instant(notNull()),
  name: text(notNull()),
  accountId: text(notNull()),
  fileData: bytes(notNull()),
}) {}
