/*
 * Holds two tables that map the name of a call to its handler: openCalls works with any visit,
 * driversCalls with a visit that also carries the driver as `me`. Signing in writes the account id
 * into the session and signing out clears it; getUser and getUncachedUser read it from there.
 * Handlers receive the values of the phone, many of which may be null, so they check or default
 * them first. They then pass on to the accounts, messages, records, database or outbox, and a
 * refused request leaves by a thrown error.
 */
import { Carrier, Driver, type DriverLogPost, type Notification, RecordImage } from '../src/records/index.ts';
import {
  type Arguments,
  type CallName,
  decodeValue,
  errorTypes,
  type Reply,
  ServerError,
} from '../src/wire/index.ts';
import { ownRowOf, registerDriver, userOf } from './accounts.ts';
import { invalid, unauthorized } from './answers.ts';
import { coldSync } from './coldSync.ts';
import { logsText } from './logs.ts';
import {
  acceptContact,
  addContact,
  deleteContact,
  managersOf,
  markAsRead,
  postMessage,
  postsOf,
} from './messages.ts';
import { checkedEmail, emailOf } from './Outbox.ts';
import type { DriverVisit, Visit } from './Services.ts';

/** What a call without a reply returns goes nowhere. */
type Result<Name extends CallName> = [Reply<Name>] extends [null] ? unknown : Reply<Name>;
/**
 * A mapped type over the names, so a table that lacks a handler for one of them does not compile.
 * The values of a handler get their types from the wire definition of that call.
 */
type Calls<Context, Names extends CallName> = {
  readonly [Name in Names]: (visit: Context, ...values: Arguments<Name>) => Result<Name>;
};

export type OpenCall =
  | 'getUncachedUser'
  | 'getUser'
  | 'isAlive'
  | 'login'
  | 'logout'
  | 'registerDriver'
  | 'resetDriverPasswordByEmail';

/**
 * Whatever is not listed as open needs a driver. A name added to CallName lands here by default,
 * and driversCalls then fails to compile until it has a handler for it.
 */
export type DriversCall = Exclude<CallName, OpenCall>;

/** Stands before the address of everybody who signs in with the app. */
const signInPrefixLength = 23;
/**
 * Counted by string length in changePassword: "abcd" is refused, "abcde" is accepted.
 */
const shortestPassword = 5;

/**
 * Shared by login and changePassword. In login an unusable name, a missing password and a failed
 * check all give this same error, so the answer does not tell which it was.
 */
const wrongPassword = () =>
  new ServerError(errorTypes.FailedAuthenticationException, 'Name and password do not match.');

/** What anybody may ask. */
export const openCalls: Calls<Visit, OpenCall> = {
  isAlive: () => true,
  getUser: (visit) => userOf(visit, visit.session.accountId),
  getUncachedUser: (visit) => userOf(visit, visit.session.accountId),
  login(visit, name, password) {
    // Cuts off the first 23 characters: a name of 30 characters leaves its last 7 for emailOf.
    const accountId = emailOf(name?.slice(signInPrefixLength) ?? null);
    if (accountId === null || password === null || !visit.credentials.check(accountId, password))
      throw wrongPassword();
    // Written only after the check has passed, so a failed attempt leaves the session as it was.
    visit.session.accountId = accountId;
    return userOf(visit, accountId);
  },
  logout({ session }) {
    session.accountId = null;
  },
  registerDriver(visit, registration) {
    if (!registration) throw invalid('A registration is needed.');
    return registerDriver(visit, registration);
  },
  // Answers true whether or not a mail went out, so the caller cannot learn from it which
  // addresses have an account.
  resetDriverPasswordByEmail({ credentials, outbox }, typedEmail) {
    const address = emailOf(typedEmail);
    const password = address && credentials.makeMailedPassword(address);
    if (password)
      outbox.mail(
        address,
        'Your new password',
        `You can sign in with this password during the next hour: ${password}\n` +
          'Your old password stays valid as long as you do not use it.',
      );
    return true;
  },
};

/** The name of a picture is made of digits and its owner's account id. */
function checkRecordId({ me }: DriverVisit, recordId: string | null): string {
  const [name, owner] = /^\d+-(.*)$/s.exec(recordId ?? '') ?? [];
  if (name === undefined || owner !== me.accountId) throw unauthorized();
  return name;
}

/**
 * One log of an asset that is not the driver's refuses the whole list, and so does null. An empty
 * list passes.
 */
function checkLogs({ me }: DriverVisit, posts: DriverLogPost[] | null): { subject: string; text: string } {
  if (!posts?.every(({ log }) => me.uuids.has(log?.assetUuid))) throw unauthorized();
  return { subject: `Driver logs of ${me.name}`, text: logsText(posts) };
}

/** What only a signed-in driver may ask. */
export const driversCalls: Calls<DriverVisit, DriversCall> = {
  // The old password is checked before the new one is looked at. Once the new one is set, the
  // other sessions of the account are signed out; the session that made the change stays signed
  // in.
  changePassword({ credentials, me, session, sessions }, old, changed) {
    if (old === null || !credentials.check(me.accountId, old)) throw wrongPassword();
    if (changed === null || changed.length < shortestPassword)
      throw invalid('The new password is too short.');
    credentials.set(me.accountId, changed);
    for (const other of sessions())
      if (other !== session && other.accountId === me.accountId) other.accountId = null;
  },

  findManagersForDriver: managersOf,
  searchForDriverByEmail(visit, typedEmail) {
    const row = ownRowOf(visit, emailOf(typedEmail));
    if (!row) return null;
    // Picks these fields one by one so that the rest of the row stays on the server.
    const { uuid, assetId, accountId, firstName, lastName, email } = row;
    return new Driver({ uuid, assetId, accountId, firstName, lastName, email });
  },
  inviteDriver({ me, outbox }, _inviter, typedEmail) {
    outbox.mail(
      checkedEmail(typedEmail),
      `${me.name} invites you`,
      `${me.name} keeps a driver's log with Kovrelin and invites you to do the same.`,
    );
  },
  // Finds only carriers without an account, by their trimmed number. The ids are cleared on the
  // copy, not on the stored record.
  searchForCarrierById({ records }, number) {
    const carrier = records
      .all(Carrier)
      .find(({ accountId, assetId }) => accountId === null && assetId === number?.trim());
    return carrier ? Object.assign(carrier.copy(), { id: null, uuid: null }) : null;
  },

  // An index of 20 and a count of 10 give the posts 20 to 29. Without a count the list is empty.
  getMessagesForDrivers: (visit, uuids, index, count) =>
    postsOf(visit, uuids).slice(index ?? 0, (index ?? 0) + (count ?? 0)),
  // Also those that were read since, perhaps on another phone.
  getNewMessagesForDrivers: (visit, uuids, since) =>
    postsOf(visit, uuids).filter(
      ({ time, timeViewed }) => Math.max(time ?? 0, timeViewed ?? 0) > (since ?? 0),
    ),
  postMessage(visit, post) {
    if (!post) throw invalid('A message is needed.');
    return postMessage(visit, post);
  },
  markAsRead: (visit, posts) => markAsRead(visit, posts ?? []),
  addDriverContact: (visit, email, firstName, lastName) =>
    addContact(visit, email, `${firstName ?? ''} ${lastName ?? ''}`.trim()),
  acceptDriverContact: acceptContact,
  deleteDriverContact: deleteContact,

  emailLogs(visit, posts, address) {
    const { subject, text } = checkLogs(visit, posts);
    visit.outbox.mail(checkedEmail(address), subject, text);
  },
  faxLogs(visit, posts, number) {
    const { subject, text } = checkLogs(visit, posts);
    // The mask of the box shows a digit that is still missing so.
    if (!number || number.includes('_')) throw invalid('The fax number is incomplete.');
    visit.outbox.fax(number, subject, text);
  },

  // A picture sent again under the same recordId replaces the image and its time, while the row
  // keeps its first id. The account cannot differ, as checkRecordId ties it to the recordId.
  addOrUpdate(visit, sentId, image) {
    const recordId = checkRecordId(visit, sentId);
    if (!image?.startsWith('data:image/')) throw invalid('This is no picture.');
    const { clock, database, me, records } = visit;
    database.run(
      `INSERT INTO images (recordId, id, accountId, time, image) VALUES (?, ?, ?, ?, ?)
        ON CONFLICT (recordId) DO UPDATE SET time = excluded.time, image = excluded.image`,
      [recordId, records.newId(), me.accountId, clock.now(), image],
    );
  },
  getRecordImageByRecordId(visit, sentId) {
    const row = visit.database.get('SELECT * FROM images WHERE recordId = ?', [checkRecordId(visit, sentId)]);
    return row && new RecordImage(row);
  },

  // Strictly later than the given time, so a phone can pass the last time it saw without getting
  // that notification again. The id settles the order of equal times.
  getNotificationsSince({ database, me }, time) {
    const rows = database.all(
      'SELECT value FROM notifications WHERE accountId = ? AND time > ? ORDER BY time, id',
      [me.accountId, time ?? 0],
    );
    return rows.map(({ value }) => decodeValue(value as string) as Notification);
  },
  updateDestination: (_visit, address) => address,

  // Without operations the sync still runs, with an empty list.
  coldSync(visit, dataSet, operations) {
    if (!dataSet) throw invalid('A data set is needed.');
    return coldSync(visit.records, visit.me, dataSet, operations ?? []);
  },
};
