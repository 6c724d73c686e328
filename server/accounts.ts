/*
 * Turns a sign-up form into a password, a Driver row and an Account, and builds the user that a
 * session presents. The normalised e-mail address serves as account id, as `assetId` and as the
 * name of the user, which is how later lookups find what the sign-up stored. The checks come
 * before the first write, so a refused form leaves nothing behind.
 */
import {
  Account,
  Driver,
  DriverRegistration,
  ownDriverUuid,
  validateProperty,
} from '../src/records/index.ts';
import { errorTypes, RoleImpl, ServerError, UserImpl } from '../src/wire/index.ts';
import { emailOf } from './Outbox.ts';
import type { Services } from './Services.ts';

/** Names and addresses reach the phones of other drivers, who need the room there for their logs. */
const longestEntry = 254;

/** Creates a driver's account, with the row under which it keeps the driver. */
export function registerDriver({ clock, credentials, records }: Services, sent: DriverRegistration): Account {
  const registration = Object.assign(sent.copy(), { email: emailOf(sent.email) });
  const violations = DriverRegistration.fields.flatMap(({ name }) => validateProperty(registration, name));
  if (violations.length > 0) {
    const messages = violations.map(({ message }) => message).join(' ');
    throw new ServerError(errorTypes.RegistrationException, messages);
  }
  const { email, firstName, lastName, phone } = registration;
  // Null and empty entries pass here. An entry of 254 characters passes too, one of 255 does not.
  if ([email, firstName, lastName, phone].some((entry) => entry && entry.length > longestEntry))
    throw new ServerError(errorTypes.RegistrationException, 'An entry is too long.');
  // The cast counts on the validation above to have refused a null address.
  const accountId = email as string;
  if (records.all(Account).some((account) => account.accountId === accountId))
    throw new ServerError(
      errorTypes.AccountAlreadyExistsRegistrationException,
      'There is an account with this e-mail address.',
    );

  const { agreedToTerms, password, subscription } = registration;
  const createdDate = clock.now();
  credentials.set(accountId, password as string);
  records.put(
    new Driver({
      assetId: accountId,
      accountId,
      uuid: ownDriverUuid(accountId),
      firstName,
      lastName,
      email: accountId,
      phone,
      status: 'Active',
      createdDate,
    }),
  );
  return records.put(
    new Account({
      accountId,
      accountType: 'Driver',
      email: accountId,
      phoneNumber: phone,
      agreedToTerms,
      allowedCorrespondence: subscription,
      createdDate,
    }),
  );
}

/**
 * A carrier's row for the same driver has another `accountId`, such as 'northline', and is passed
 * over.
 */
export const ownRowOf = ({ records }: Services, accountId: string | null) =>
  records
    .all(Driver)
    .find((row) => row.assetId === accountId && row.accountId === accountId && !row.deleted) ?? null;

/** The user whom a session belongs to. */
export function userOf(services: Services, accountId: string | null): UserImpl {
  if (accountId === null) return UserImpl.anonymous();
  const row = ownRowOf(services, accountId);
  return new UserImpl({
    name: accountId,
    roles: new Set([new RoleImpl({ name: 'driver' })]),
    groups: new Set(),
    properties: new Map([
      ['firstName', row?.firstName ?? ''],
      ['lastName', row?.lastName ?? ''],
      ['email', accountId],
      ['account.id', accountId],
      ['account.token', services.credentials.tokenOf(accountId)],
    ]),
  });
}
