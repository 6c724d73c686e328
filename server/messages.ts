import {
  DriverContact,
  latestFirst,
  Manager,
  MessagePost,
  type Notification,
  ownDriverUuid,
} from '../src/records/index.ts';
import { encodeValue } from '../src/wire/index.ts';
import { invalid, unauthorized } from './answers.ts';
import { checkedEmail } from './Outbox.ts';
import type { DriverVisit, Services } from './Services.ts';
import { otherSideOf } from './sharedTypes.ts';

/** What was written by or to those of the uuids that are the driver's, latest first. */
export function postsOf(
  { me, records }: DriverVisit,
  uuids: readonly (string | null)[] | null,
): MessagePost[] {
  const mine = new Set(uuids?.filter((uuid) => me.uuids.has(uuid)));
  return records
    .all(MessagePost)
    .filter((post) => mine.has(post.assetUuid) || mine.has(post.recipientUuid))
    .sort(latestFirst);
}

/** Stores a post, once however often it is sent. */
export function storePost(
  { clock, database, records }: Services,
  post: MessagePost,
  senderDisplayName: string,
): MessagePost {
  const sent = JSON.stringify([post.assetUuid, post.recipientUuid, post.time, post.message]);
  const known = database.get('SELECT id FROM postsReceived WHERE sent = ?', [sent]);
  const earlier = records.find(MessagePost, (known?.id ?? null) as number | null);
  if (earlier) return earlier;
  const newest = records.all(MessagePost).sort(latestFirst)[0]?.time ?? 0;
  // Phones ask for what is newer than the newest they have, so a post written long ago counts from its arrival.
  const time = Math.max(clock.now(), newest + 1);
  const values = { id: null, time, timeViewed: null, pending: false, senderDisplayName };
  const stored = records.change(post, values);
  database.run('REPLACE INTO postsReceived VALUES (?, ?)', [sent, stored.id as number]);
  return stored;
}

/** A notification doesn't say by itself whose it is. */
export function storeNotification(
  { database, records }: Services,
  accountId: string,
  notification: Notification,
): void {
  const stored = Object.assign(notification.copy(), { id: records.newId() });
  database.run('INSERT INTO notifications VALUES (?, ?, ?, ?)', [
    stored.id,
    accountId,
    stored.time,
    encodeValue(stored),
  ]);
}

/** In characters as it travels. Whoever gets it needs the room on the phone for their log. */
const longestPost = 20_000;

export function postMessage(visit: DriverVisit, post: MessagePost): MessagePost {
  if (encodeValue(post).length > longestPost) throw invalid('The message is too long.');
  const { me, records } = visit;
  const sender = me.rows.find(({ uuid }) => uuid === post.assetUuid);
  const mayReceive =
    managersOf(visit).some(({ uuid }) => uuid === post.recipientUuid) ||
    records
      .all(DriverContact)
      .some(
        ({ accepted, contactUuid, driverUuid }) =>
          accepted && me.uuids.has(driverUuid) && contactUuid === post.recipientUuid,
      );
  if (!sender || !mayReceive) throw unauthorized();
  return storePost(visit, post, sender.name);
}

export function markAsRead({ clock, me, records }: DriverVisit, posts: readonly MessagePost[]): void {
  const now = clock.now();
  for (const { id, timeViewed } of posts) {
    const post = records.find(MessagePost, id);
    // A phone may have had no connection since the driver read it.
    if (post && post.timeViewed === null && me.uuids.has(post.recipientUuid))
      records.change(post, { timeViewed: Math.min(timeViewed ?? now, now) });
  }
}

export const managersOf = ({ me, records }: DriverVisit): Manager[] =>
  records.all(Manager).filter((manager) => me.accounts.has(manager.accountId) && !manager.deleted);

/** Asks another driver, who may not have an account yet, to become a contact. */
export function addContact(
  { clock, me, records }: DriverVisit,
  typedEmail: string | null,
  contactName: string,
): DriverContact {
  const contactAccountId = checkedEmail(typedEmail);
  if (contactAccountId === me.accountId) throw invalid('This is your own address.');
  const [driverUuid, contactUuid] = [ownDriverUuid(me.accountId), ownDriverUuid(contactAccountId)];
  const existing = records
    .all(DriverContact)
    .find((contact) => contact.driverUuid === driverUuid && contact.contactUuid === contactUuid);
  if (existing) return existing;
  const dateAdded = clock.now();
  records.put(
    new DriverContact({
      driverUuid: contactUuid,
      accountId: contactAccountId,
      contactUuid: driverUuid,
      contactAccountId: me.accountId,
      contactName: me.name,
      dateAdded,
    }),
  );
  return records.put(
    new DriverContact({
      driverUuid,
      accountId: me.accountId,
      contactUuid,
      contactAccountId,
      contactName,
      dateAdded,
      requested: true,
    }),
  );
}

/** The driver's own row of a contact, or null when it is gone. */
function ownContact({ me, records }: DriverVisit, contact: DriverContact | null): DriverContact | null {
  const stored = records.find(DriverContact, contact?.id ?? null);
  if (stored && !me.uuids.has(stored.driverUuid)) throw unauthorized();
  return stored;
}

export function acceptContact(visit: DriverVisit, sent: DriverContact | null): void {
  const contact = ownContact(visit, sent);
  if (!contact) throw invalid('The request was withdrawn.');
  if (contact.requested) throw unauthorized();
  for (const side of [contact, ...otherSideOf(visit.records, contact)])
    visit.records.change(side, { accepted: true });
}

export function deleteContact(visit: DriverVisit, sent: DriverContact | null): void {
  const contact = ownContact(visit, sent);
  if (!contact) return;
  for (const side of [contact, ...otherSideOf(visit.records, contact)]) visit.records.remove(side);
}
