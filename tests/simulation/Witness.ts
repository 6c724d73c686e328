import type { Records } from '../../server/Records.ts';
import { DriverSetting, MessagePost, type StoredRecord } from '../../src/records/index.ts';
import type { Phone } from './Phone.ts';
import { accountOf, keyOf, kindOf, recordsOnServer, type Said, saidBy } from './subjects.ts';

/** One thing that a driver did to a record. */
interface Deed {
  /** What parts of the record said then; null: the driver deleted it. */
  readonly said: Said | null;
  readonly phone: string;
  /** The deeds behind what the driver had before the eyes, and those behind them. */
  readonly line: ReadonlySet<Deed>;
  /** `lost`: the phone was killed before it was stored. `unsure`: it may get lost, because the driver signed out. */
  fate: 'stored' | 'lost' | 'unsure';
}

const day = 24 * 3_600_000;
/** What is dated within these days is surely on every phone. */
const shared = { since: 14 * day, ahead: day };

interface Subject {
  readonly owner: string;
  readonly deeds: Deed[];
}

/**
 * Remembers what drivers did and what the server took, and judges at the end. It knows nothing of ids, exchanges or
 * expected states.
 */
export class Witness {
  readonly faults: string[] = [];
  readonly #subjects = new Map<string, Subject>();
  /** Every text that was ever on the server. */
  readonly #received = new Set<string>();
  readonly #gone = new Set<string>();
  readonly #posts = new Map<string, string>();
  changesOnServer = 0;

  /** The driver has stored or deleted a record. `shown`: what it said before. */
  note(phone: string, key: string, owner: string, shown: Said | null, said: Said | null): Deed {
    const subject = this.#subjects.get(key) ?? { owner, deeds: [] };
    this.#subjects.set(key, subject);
    const before = Object.entries(shown ?? {}).flatMap(
      ([part, text]) => subject.deeds.findLast((deed) => deed.said?.[part] === text) ?? [],
    );
    const line = new Set(before.flatMap((deed) => [...deed.line, deed]));
    const deed: Deed = { said, phone, line, fate: 'stored' };
    subject.deeds.push(deed);
    return deed;
  }

  /** What has not reached the server by now may get lost. */
  signsOut(phone: string): void {
    for (const [message, author] of this.#posts) {
      if (author === phone && !this.#received.has(message)) this.#posts.delete(message);
    }
    for (const [key, { deeds }] of this.#subjects) {
      for (const deed of deeds) {
        const isKnown = deed.said
          ? Object.values(deed.said).some((text) => this.#received.has(text))
          : this.#gone.has(key);
        if (deed.phone === phone && deed.fate === 'stored' && !isKnown) deed.fate = 'unsure';
      }
    }
  }

  /** The phone has stored a message that is to be sent. */
  notePost(phone: string, message: string): void {
    this.#posts.set(message, phone);
  }

  watch(records: Records): void {
    const transaction = records.transaction.bind(records);
    records.transaction = (work) => {
      const done = transaction(work);
      for (const { after } of done.changes) {
        if (after instanceof MessagePost && after.message !== null) this.#received.add(after.message);
      }
      const concerned = done.changes.filter(({ before, after }) => kindOf((after ?? before) as StoredRecord));
      this.changesOnServer += concerned.length;
      for (const { after } of concerned) {
        if (!after) continue;
        for (const text of Object.values(saidBy(after))) this.#received.add(text);
        if (this.#gone.has(keyOf(after)))
          this.faults.push(`${keyOf(after)} is back, although the server had accepted its deletion`);
      }
      for (const { before, after } of concerned) {
        if (before && !after && !recordsOnServer(records).some((one) => keyOf(one) === keyOf(before)))
          this.#gone.add(keyOf(before));
      }
      return done;
    };
  }

  judge(records: Records, phones: readonly Phone[], now: number): void {
    const onServer = recordsOnServer(records);
    for (const record of onServer) {
      const subject = this.#subjects.get(keyOf(record));
      if (subject?.owner !== accountOf(record))
        this.faults.push(`${keyOf(record)} of ${subject?.owner} is in the name of ${accountOf(record)}`);
    }
    const says = (record: StoredRecord) => `${keyOf(record)} "${inShort(saidBy(record))}"`;
    const isShared = (record: StoredRecord) => {
      const time = kindOf(record)?.ages ? Reflect.get(record, 'time') : now;
      return time > now - shared.since && time < now + shared.ahead;
    };
    for (const phone of phones) {
      const { accountId, app, name } = phone;
      const stored = (['live', 'expected', 'sent'] as const).flatMap((store) => phone.stored(store));
      if (stored.some((record) => accountOf(record) !== accountId))
        this.faults.push(`${name} keeps records of another driver`);
      const waiting = phone.stored('sent').length + app.daos.MessagePost.findPending().length;
      if (waiting > 0)
        this.faults.push(`${waiting} records and messages still wait for an answer on ${name}`);
      const own = onServer.filter((record) => accountOf(record) === accountId && isShared(record)).map(says);
      const held = phone.shown().filter(isShared).map(says);
      const settings = app.cache.list(DriverSetting);
      const ownSettings = records
        .all(DriverSetting)
        .filter(({ driverAccountId }) => driverAccountId === accountId);
      const inOrder = (some: readonly DriverSetting[]) =>
        some
          .map(({ key, value }) => `${key} ${value}`)
          .sort()
          .join();
      if (
        inOrder(settings) !== inOrder(ownSettings) ||
        new Set(settings.map(({ key }) => key)).size < settings.length
      )
        this.faults.push(`${name} has other settings than the server`);
      for (const each of new Set([...own, ...held])) {
        const counts = [own, held].map((list) => list.filter((one) => one === each).length);
        if (counts[0] !== counts[1] || counts[0] !== 1)
          this.faults.push(`${each} is ${counts[0]} times on the server and ${counts[1]} times on ${name}`);
      }
    }
    for (const [message, phone] of this.#posts) {
      if (phones.some(({ refusedPosts }) => refusedPosts.has(message))) continue;
      const count = records.all(MessagePost).filter((post) => post.message === message).length;
      if (count !== 1) this.faults.push(`${message} of ${phone} is ${count} times on the server`);
    }
    for (const [key, subject] of this.#subjects) {
      const found = onServer.filter((record) => keyOf(record) === key);
      if (found.length > 1) this.faults.push(`${key} is ${found.length} times on the server`);
      else this.#judgeEnd(key, subject, found[0] ? saidBy(found[0]) : null);
    }
  }

  /**
   * A driver's last word counts, unless another phone had its say on the same at the same time. Where one has deleted what
   * another was changing, only whether there is a record.
   */
  #judgeEnd(key: string, { deeds }: Subject, end: Said | null): void {
    const possible = deeds.filter(({ fate }) => fate !== 'lost');
    // A record of which nothing was surely stored need not exist.
    if (end === null && possible.every(({ fate }) => fate === 'unsure')) return;
    const parts = end && possible.every(({ said }) => said) ? Object.keys(end) : [null];
    for (const part of parts) {
      const concerned = possible.filter(({ said }) => part === null || (said && part in said));
      const isEnd = ({ said }: Deed) =>
        part ? said?.[part] === end?.[part] : (said === null) === (end === null);
      if (isAccepted(concerned.filter(isEnd), concerned)) continue;
      const story = deeds.map(({ phone, said, fate }) => `${phone}: ${inShort(said)} (${fate})`);
      this.faults.push(`${key} ends as ${inShort(end)} after ${story.join(', ')}`);
    }
  }
}

export const inShort = (said: Said | null) =>
  said
    ? Object.entries(said)
        .map(([part, text]) => `${part} ${text}`)
        .join(', ')
    : 'deleted';

/** Whether one of these deeds may have been the last of all. */
function isAccepted(ends: readonly Deed[], all: readonly Deed[]): boolean {
  const sure = all.filter(({ fate }) => fate === 'stored');
  return ends.some((last) => {
    if (sure.some(({ line }) => line.has(last))) return false;
    const apart = (other: Deed) =>
      all.filter((deed) => {
        const isIn = (end: Deed) => deed === end || end.line.has(deed);
        return isIn(last) !== isIn(other);
      });
    return sure
      .filter((other) => other !== last && !last.line.has(other))
      .every((other) => new Set(apart(other).map(({ phone }) => phone)).size > 1);
  });
}
