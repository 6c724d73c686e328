/*
 * Makes calls from a phone and checks the answers, the errors of refused calls and what is left in
 * the records and the outbox. Each test starts with a freshly seeded server, the clock at noon UTC
 * and Ann signed in on `phone`; others come in through `signIn`, or through `TestPhone.connect`
 * when they are to stay nobody. Mails and faxes are read from the outbox, where they end up.
 * Several tests pick records by position and so depend on the order in which they were stored.
 */
import { beforeEach, describe, expect, test } from 'vitest';
import { FakeClock } from '../src/platform/testing/FakeClock.ts';
import {
  Address,
  Driver,
  DriverContact,
  DriverLog,
  DriverLogPost,
  DriverRegistration,
  DutyStatusLogEvent,
  DutyStatusNotification,
  Manager,
  MessagePost,
  ownDriverUuid,
} from '../src/records/index.ts';
import { errorTypes, RoleImpl, SyncableDataSet, UserImpl } from '../src/wire/index.ts';
import { demoDrivers, seed } from './seed.ts';
import { signInNamePrefix } from './testing/accounts.ts';
import { TestPhone } from './testing/TestPhone.ts';
import { TestServer } from './testing/TestServer.ts';

const [ann, ben] = [demoDrivers[0].email, demoDrivers[1].email];
const minute = 60_000;

let clock: FakeClock;
let server: TestServer;
let phone: TestPhone;
beforeEach(async () => {
  clock = new FakeClock('2026-03-02T12:00:00Z');
  server = new TestServer({ clock });
  seed(server.operator, 'secret');
  phone = await TestPhone.signIn(server, ann, 'secret');
});

const {
  AccountAlreadyExistsRegistrationException,
  FailedAuthenticationException,
  IllegalArgumentException,
  RegistrationException,
  UnauthenticatedException,
  UnauthorizedException,
} = errorTypes;
/**
 * This returns the promise of the check, so a caller has to await it. Otherwise the test could end
 * before a call that wrongly succeeds is noticed.
 */
const fails = (call: Promise<unknown>, type: object) => expect(call).rejects.toMatchObject({ type });
const signIn = (email: string, password: string) => TestPhone.signIn(server, email, password);
const outbox = () => server.operator.services.outbox.all();

describe('signing up', () => {
  const form = (values: Partial<DriverRegistration> = {}) =>
    new DriverRegistration({
      email: ' Cleo@Example.com ',
      firstName: 'Cleo',
      lastName: 'Day',
      password: 'secret',
      agreedToTerms: true,
      ...values,
    });

  test('makes an account and the row of its driver', async () => {
    const account = await phone.call('registerDriver', form());
    expect(account).toMatchObject({ accountId: 'cleo@example.com', accountType: 'Driver' });
    const cleo = await signIn('CLEO@example.com', 'secret');
    const user = await cleo.call('getUser');
    expect(user?.name).toBe('cleo@example.com');
    expect(user?.roles).toEqual(new Set([new RoleImpl({ name: 'driver' })]));
    expect(Object.fromEntries(user?.properties ?? [])).toEqual({
      firstName: 'Cleo',
      lastName: 'Day',
      email: 'cleo@example.com',
      'account.id': 'cleo@example.com',
      'account.token': expect.stringMatching(/^[0-9a-f]{64}$/),
    });
    const rows = server.operator.services.records.all(Driver);
    expect(rows.at(-1)).toMatchObject({ uuid: 'cleo@example.com@cleo@example.com', status: 'Active' });
  });

  // The known address is found in spite of its capitals and the blank at its end, since it is
  // normalised before the search. The blank address is normalised to null and fails as a missing
  // entry.
  test.each([
    ['a known address', { email: 'ANN@example.com ' }, AccountAlreadyExistsRegistrationException],
    ['a blank address', { email: ' ' }, RegistrationException],
    ['a short password', { password: 'four' }, RegistrationException],
    ['no consent', { agreedToTerms: false }, RegistrationException],
    ['a name that would fill the phones of others', { lastName: 'x'.repeat(1000) }, RegistrationException],
  ])('with %s is refused', async (_name, values, type) => {
    await fails(phone.call('registerDriver', form(values)), type);
  });
});

describe('signing in', () => {
  // An unknown address and a wrong password fail with the same error, so the answer does not tell
  // which addresses have an account.
  test.each([
    [ann, 'Secret'],
    [ann, ''],
    ['nobody@example.com', 'secret'],
    ["' OR 1=1 --", 'secret'],
    ['', 'secret'],
  ])('as "%s" with "%s" is refused', async (email, password) => {
    await fails(signIn(email, password), FailedAuthenticationException);
  });

  test('makes the session that of the new user; the token stays the same', async () => {
    const token = async () => (await phone.call('getUser'))?.properties?.get('account.token');
    const first = await token();
    // The session is still Ann's at this point: a new sign-in replaces the user without signing
    // out first.
    await phone.call('login', `${signInNamePrefix}${ben}`, 'secret');
    expect((await phone.call('getUser'))?.name).toBe(ben);
    expect(await token()).not.toBe(first);
    await phone.call('login', `${signInNamePrefix}${ann}`, 'secret');
    // The token belongs to the account and not to the session or the sign-in, so Ann gets her
    // earlier one back.
    expect(await token()).toBe(first);
    await phone.call('logout');
    expect(await phone.call('getUncachedUser')).toEqual(UserImpl.anonymous());
  });

  test('with a changed password is needed on the other phones', async () => {
    const other = await signIn(ann, 'secret');
    // Neither refusal may change anything: the old password has to be still valid for the third
    // attempt, which succeeds.
    await fails(phone.call('changePassword', 'wrong', 'changed'), FailedAuthenticationException);
    await fails(phone.call('changePassword', 'secret', 'four'), IllegalArgumentException);
    await phone.call('changePassword', 'secret', 'changed');
    await fails(signIn(ann, 'secret'), FailedAuthenticationException);
    // The phone that made the change stays signed in. The other one keeps its session, but is
    // nobody there until it signs in anew.
    expect((await phone.call('getUser'))?.name).toBe(ann);
    expect((await other.call('getUser'))?.isAnonymous).toBe(true);
  });

  // Takes the password out of the latest mail: the characters after 'hour: ' up to the next white
  // space.
  const mailed = () => /hour: (\S+)/.exec(outbox().at(-1)?.text ?? '')?.[1] ?? '';
  test('with a mailed password works for an hour, beside the old one', async () => {
    // An unknown address gets the same true as a known one, and only the empty outbox shows the
    // difference. The answer therefore does not give away who has an account.
    expect(await phone.call('resetDriverPasswordByEmail', 'nobody@example.com')).toBe(true);
    expect(outbox()).toEqual([]);
    expect(await phone.call('resetDriverPasswordByEmail', ' Ann@example.com')).toBe(true);
    expect(outbox()).toMatchObject([{ kind: 'mail', recipient: ann }]);
    // Asking for a mail does not replace the old password, so nobody can lock a driver out by
    // asking in their name.
    await signIn(ann, 'secret');
    // One minute over the hour is enough to make an unused mailed password worthless.
    clock.advance(61 * minute);
    await fails(signIn(ann, mailed()), FailedAuthenticationException);
  });
  test('with a mailed password makes it the only one', async () => {
    await phone.call('resetDriverPasswordByEmail', ann);
    // Its first use within the hour makes the mailed password a lasting one. It still works after
    // 61 minutes, and from then on the old password is the one that fails.
    await signIn(ann, mailed());
    clock.advance(61 * minute);
    await signIn(ann, mailed());
    await fails(signIn(ann, 'secret'), FailedAuthenticationException);
  });
});

describe('without signing in', () => {
  // The arguments name real things, such as Ann's own uuid, so the refusal comes from the missing
  // sign-in and not from a search without result.
  const calls: [name: string, ask: (visitor: TestPhone) => Promise<unknown>][] = [
    ['findManagersForDriver', (visitor) => visitor.call('findManagersForDriver')],
    [
      'getMessagesForDrivers',
      (visitor) => visitor.call('getMessagesForDrivers', [ownDriverUuid(ann)], 0, 20),
    ],
    ['getNotificationsSince', (visitor) => visitor.call('getNotificationsSince', 0, 'UTC', null, 0, null)],
    ['coldSync', (visitor) => visitor.call('coldSync', new SyncableDataSet({ queryName: 'x' }), [])],
    ['getRecordImageByRecordId', (visitor) => visitor.call('getRecordImageByRecordId', `1-${ann}`)],
  ];
  test.each(calls)('%s answers nothing', async (_name, ask) => {
    await fails(ask(await TestPhone.connect(server)), UnauthenticatedException);
  });
});

describe('people', () => {
  test('a driver is found by the address, with no more than a contact needs', async () => {
    const found = await phone.call('searchForDriverByEmail', ' BEN@example.com');
    const { firstName, lastName } = demoDrivers[1];
    const row = { uuid: ownDriverUuid(ben), assetId: ben, accountId: ben, email: ben, firstName, lastName };
    // The whole record is compared, so anything beyond these six values, such as a phone number or
    // a status, would fail the test.
    expect(found).toEqual(new Driver(row));
    expect(await phone.call('searchForDriverByEmail', 'nobody@example.com')).toBeNull();
  });

  test('managers are those of the carriers that keep the driver', async () => {
    expect(await phone.call('findManagersForDriver')).toMatchObject([{ accountId: 'northline' }]);
    // No carrier keeps Ben, which gives him an empty list and no error.
    expect(await (await signIn(ben, 'secret')).call('findManagersForDriver')).toEqual([]);
  });

  test('an invitation names who is signed in, whoever the argument says', async () => {
    await phone.call('inviteDriver', new Driver({ firstName: 'Eve' }), 'dan@example.com');
    expect(outbox()).toMatchObject([{ recipient: 'dan@example.com', subject: 'Ann Miller invites you' }]);
    // In a mail a line break after the address would start another header line, here one with
    // further recipients, so such an address is not accepted.
    await fails(
      phone.call('inviteDriver', null, 'dan@example.com\nBcc: all@example.com'),
      IllegalArgumentException,
    );
  });

  test('a contact is asked, and accepts', async () => {
    const other = await signIn(ben, 'secret');
    const asked = await phone.call('addDriverContact', 'Ben@example.com', 'Ben', 'C.');
    // Asking again with other names gives the contact that is already there, unchanged: it is
    // still called 'Ben C.' afterwards.
    expect(await phone.call('addDriverContact', ben, 'Benjamin', 'Carter')).toEqual(asked);
    const contacts = () => server.operator.services.records.all(DriverContact);
    // The side that is asked is stored first, hence Ben's contact comes before Ann's. `requested`
    // is true on the side of the one who asked.
    const [theirs, mine] = contacts() as [DriverContact, DriverContact];
    expect(mine).toMatchObject({ driverUuid: ownDriverUuid(ann), contactName: 'Ben C.', requested: true });
    expect(theirs).toMatchObject({
      driverUuid: ownDriverUuid(ben),
      contactName: 'Ann Miller',
      requested: false,
    });

    // Ann can accept neither of the two: her own is the request itself, and the other one is
    // Ben's. When Ben accepts his, both sides become accepted at once.
    await fails(phone.call('acceptDriverContact', mine), UnauthorizedException);
    await fails(phone.call('acceptDriverContact', theirs), UnauthorizedException);
    await other.call('acceptDriverContact', theirs);
    expect(contacts().map(({ accepted }) => accepted)).toEqual([true, true]);
    await fails(other.call('deleteDriverContact', mine), UnauthorizedException);
    await other.call('deleteDriverContact', theirs);
    // The first deletion removed both sides. Deleting again passes without an error, so a phone
    // may repeat a call whose answer it missed.
    await other.call('deleteDriverContact', theirs);
    expect(contacts()).toEqual([]);
  });
});

describe('messages', () => {
  const rowOfAnn = `${ann}@northline`;
  const manager = () => server.operator.services.records.all(Manager)[0]?.uuid ?? null;
  // A post as a phone holds it that wrote it 90 minutes ago without a connection: with an id of
  // its own, an old time, still pending, and with a sender's name that is not Ann's. The server
  // has to replace all four.
  const post = (values: Partial<MessagePost> = {}) =>
    new MessagePost({
      id: 7,
      assetUuid: rowOfAnn,
      recipientUuid: manager(),
      message: 'Late',
      time: clock.now() - 90 * minute,
      pending: true,
      senderDisplayName: 'The boss',
      ...values,
    });

  test('written offline arrive as new ones, once', async () => {
    const stored = await phone.call('postMessage', post());
    expect(stored).toMatchObject({ time: clock.now(), pending: false, senderDisplayName: 'Ann Miller' });
    expect(stored?.id).not.toBe(7);
    // The same post sent again leads to the stored one and not to a second, which a phone needs
    // that never got the first answer.
    expect(await phone.call('postMessage', post())).toEqual(stored);
    const next = await phone.call('postMessage', post({ message: 'Later' }));
    // The clock has not moved, so both messages would have the same time. The later one gets a
    // millisecond more, and that is why asking for what came after `stored.time` finds it and
    // nothing else.
    expect(next?.time).toBe(clock.now() + 1);
    expect(await phone.call('getNewMessagesForDrivers', [rowOfAnn], stored?.time ?? 0)).toEqual([next]);
  });

  test('go only to managers and accepted contacts, and in the own name', async () => {
    await fails(
      phone.call('postMessage', post({ recipientUuid: ownDriverUuid(ben) })),
      UnauthorizedException,
    );
    await fails(phone.call('postMessage', post({ assetUuid: ownDriverUuid(ben) })), UnauthorizedException);
    await phone.call('addDriverContact', ben, 'Ben', 'Carter');
    const toBen = post({ assetUuid: ownDriverUuid(ann), recipientUuid: ownDriverUuid(ben) });
    // A request alone is not enough. The very same post is refused here and goes through once Ben
    // has accepted.
    await fails(phone.call('postMessage', toBen), UnauthorizedException);
    const other = await signIn(ben, 'secret');
    // The first contact is Ben's, as the side that is asked is stored first, and only he can
    // accept it.
    const [request] = server.operator.services.records.all(DriverContact);
    await other.call('acceptDriverContact', request ?? null);
    await phone.call('postMessage', toBen);
    expect(await other.call('getMessagesForDrivers', [ownDriverUuid(ben)], 0, 20)).toHaveLength(1);
  });

  test('are too short to fill a phone', async () => {
    // A side entry such as `timezone` has a limit as well. With one on the message alone, 30,000
    // characters could still get through there.
    for (const name of ['message', 'timezone'] as const)
      await fails(phone.call('postMessage', post({ [name]: 'x'.repeat(30_000) })), IllegalArgumentException);
  });

  test('are given to those who wrote or got them, latest first, a page at a time', async () => {
    const texts = async (reader: TestPhone, index: number, count: number) =>
      (await reader.call('getMessagesForDrivers', [rowOfAnn, ownDriverUuid(ann)], index, count))?.map(
        ({ message }) => message,
      );
    const all = (await texts(phone, 0, 20)) ?? [];
    expect(all).toHaveLength(3);
    expect(all[0]).toBe('T204, it stands at dock 3.');
    expect(await texts(phone, 1, 1)).toEqual([all[1]]);
    // Ben names Ann's rows and gets an empty list, not an error: posts are picked by who is
    // asking, whatever uuids the call names.
    expect(await texts(await signIn(ben, 'secret'), 0, 20)).toEqual([]);
  });

  test('are read only by whom they are for', async () => {
    const posts = (await phone.call('getMessagesForDrivers', [rowOfAnn], 0, 20)) ?? [];
    // This call does not fail, but it must not mark anything either, since the posts are not for
    // Ben.
    await (await signIn(ben, 'secret')).call('markAsRead', posts);
    const latestReadAt = async () =>
      (await phone.call('getMessagesForDrivers', [rowOfAnn], 0, 1))?.map(({ timeViewed }) => timeViewed);
    expect(await latestReadAt()).toEqual([null]);
    // The phone tells when the post was read, here a minute ago, and that time is kept instead of
    // the time at which the call arrives.
    const timeViewed = clock.now() - minute;
    await phone.call(
      'markAsRead',
      posts.map((one) => Object.assign(one.copy(), { timeViewed })),
    );
    expect(await latestReadAt()).toEqual([timeViewed]);
    // The driver's other phone has them, and counts them as new.
    const news = await phone.call('getNewMessagesForDrivers', [rowOfAnn], posts[0]?.time ?? 0);
    // The question starts at the time of this very post, which would not be enough to get it, as a
    // post of exactly that time is otherwise left out. It comes because it has been read.
    expect(news).toMatchObject([{ id: posts[0]?.id, timeViewed }]);
  });
});

describe('logs', () => {
  // The log begins at 06:00Z, which is midnight in Chicago. The first event, at 05:59Z, therefore
  // falls at 23:59 on the day before, and the second, at 14:30Z, at 08:30 on the day itself.
  const day = (assetUuid: string) =>
    new DriverLogPost({
      log: new DriverLog({ assetUuid, time: Date.parse('2026-03-02T06:00Z'), timezone: 'America/Chicago' }),
      startingStatus: 'SleeperBerth',
      events: [['2026-03-02T05:59Z', 'SleeperBerth'] as const, ['2026-03-02T14:30Z', 'Driving'] as const].map(
        ([time, status]) =>
          new DutyStatusLogEvent({ time: Date.parse(time), status, city: 'Joliet', state: 'IL' }),
      ),
    });

  test('are mailed and faxed in the time of their terminal, each with the changes of its own day', async () => {
    await phone.call('emailLogs', [day(ownDriverUuid(ann))], 'officer@example.com');
    await phone.call('faxLogs', [day(ownDriverUuid(ann))], '(312) 555-0140');
    expect(outbox().map(({ kind, recipient }) => [kind, recipient])).toEqual([
      ['mail', 'officer@example.com'],
      ['fax', '(312) 555-0140'],
    ]);
    const [heading, ...lines] = outbox()[0]?.text.split('\n') ?? [];
    expect(heading).toContain('Monday, March 2, 2026');
    // The event of the day before is left out. The line at 00:00 comes from `startingStatus`,
    // which is why it names no place, while the 08:30 line has the city and state of its event.
    expect(lines).toEqual(['00:00  SLEEPER', '08:30  DRIVING  Joliet, IL']);
  });

  test('of others are not, and none go to half a number', async () => {
    await fails(
      phone.call('emailLogs', [day(ownDriverUuid(ben))], 'officer@example.com'),
      UnauthorizedException,
    );
    // Two digits of this number are still open, and a fax to it is refused before anything reaches
    // the outbox.
    await fails(phone.call('faxLogs', [day(ownDriverUuid(ann))], '(312) 555-01__'), IllegalArgumentException);
    expect(outbox()).toEqual([]);
  });
});

describe('pictures', () => {
  const picture = 'data:image/jpeg;base64,AAAA';
  test('are kept under the name that the phone gave them', async () => {
    await phone.call('addOrUpdate', `17-${ann}`, 'data:image/png;base64,BBBB');
    // The second picture replaces the first, because the name is the same.
    await phone.call('addOrUpdate', `17-${ann}`, picture);
    const found = await phone.call('getRecordImageByRecordId', `17-${ann}`);
    expect(found).toMatchObject({ recordId: `17-${ann}`, image: picture, accountId: ann });
    expect(await phone.call('getRecordImageByRecordId', `18-${ann}`)).toBeNull();
  });
  // A name has to be one number, a hyphen and the driver's own address. These have another
  // driver's address, no number, a letter for the number, something after the address, and a
  // second number.
  test.each([`17-${ben}`, ann, `x-${ann}`, `17-${ann}/..`, `17-9-${ann}`])(
    'named %s belong to nobody here',
    async (id) => {
      await fails(phone.call('addOrUpdate', id, picture), UnauthorizedException);
      await fails(phone.call('getRecordImageByRecordId', id), UnauthorizedException);
    },
  );
  test('that are none are refused', async () => {
    // The name is a good one here, so it is the content that is refused: a text that is no
    // picture.
    await fails(phone.call('addOrUpdate', `17-${ann}`, 'javascript:alert(1)'), IllegalArgumentException);
  });
});

test('a carrier is found in the register alone', async () => {
  const found = await phone.call('searchForCarrierById', ' 1234567 ');
  // The id is found in spite of the blanks around it. The answer has no id, uuid or account, so it
  // can not be taken for a stored record.
  expect(found).toMatchObject({ name: 'Northline Freight', id: null, uuid: null, accountId: null });
  expect(await phone.call('searchForCarrierById', "' OR ''='")).toBeNull();
});

test('notifications are those of the driver since the given time, oldest first', async () => {
  const since = async (reader: TestPhone, time: number) =>
    (await reader.call('getNotificationsSince', time, 'UTC', 'OffDuty', 0, 'MILE'))?.map(
      (notification) => notification.constructor.name,
    );
  const kinds = ['DutyStatusNotification', 'StateLineNotification'];
  expect(await since(phone, 0)).toEqual(kinds);
  // Going back only five hours leaves out the first of the two, which is older than that.
  expect(await since(phone, clock.now() - 5 * 60 * minute)).toEqual(kinds.slice(1));
  const other = await signIn(ben, 'secret');
  expect(await since(other, 0)).toEqual([]);
  // Ben had no notifications before, so the single one he gets next is this one and none of Ann's.
  server.operator.notify(ben, new DutyStatusNotification({ time: clock.now() }));
  expect(await since(other, 0)).toEqual(kinds.slice(0, 1));
});

test('a destination comes back as it was sent', async () => {
  // The address brings an id along, and that comes back too instead of a new one from the server's
  // counter.
  const address = new Address({ id: 4, city: 'Muncie', state: 'IN' });
  expect(await phone.call('updateDestination', address)).toEqual(address);
});
