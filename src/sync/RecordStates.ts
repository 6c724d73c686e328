import {
  classOf,
  haveSameState,
  type Long,
  merged,
  type RecordBase,
  type RecordClass,
  type StoredRecord,
} from '../records/index.ts';
import type { LogCache } from '../services/cache/LogCache.ts';
import type { Stores } from '../store/unsentRecords.ts';
import { SyncRequestOperation } from '../wire/index.ts';

/** What it needs of the other services. */
export interface StateSurroundings {
  readonly stores: Stores;
  readonly cache: Pick<LogCache, 'add' | 'update' | 'remove' | 'idChanged'>;
}

/** What the server has made of one record. */
export interface Outcome {
  /** What the phone had said about the record; null: nothing. */
  readonly operation: SyncRequestOperation | null;
  /** The record's id on the phone. */
  readonly id: Long;
  /** The record as the server has it; null: it has none. */
  readonly agreed: StoredRecord | null;
  readonly isConflict: boolean;
}

/** Ids are a matter of each side. */
const isSame = (a: RecordBase | null, b: RecordBase | null) =>
  a === null || b === null ? a === b : haveSameState(a, b, ['id']);

/** The record as the phone wanted the server to have it. */
const wantedBy = (operation: SyncRequestOperation | null) =>
  (operation?.type === 'UNCHANGED' ? operation.expectedState : operation?.newState) ?? null;

/**
 * Knows of each record what the driver has, what the server had when phone and server last agreed, and what was sent
 * without an answer so far. A type is named by the one whose records share their ids.
 */
export class RecordStates {
  readonly #with: StateSurroundings;
  /** Every record that has got another id since the start of the app, in their order. */
  readonly #moves: { readonly type: RecordClass; readonly from: Long; readonly to: Long }[] = [];

  constructor(surroundings: StateSurroundings) {
    this.#with = surroundings;
  }

  get moveCount(): number {
    return this.#moves.length;
  }

  /** The id that a record has now and had before the moves from a certain one on. */
  presentId(type: RecordClass, id: Long, firstMove: number): Long {
    return this.#moves
      .slice(firstMove)
      .reduce((present, move) => (move.type === type && move.from === present ? move.to : present), id);
  }

  /**
   * What to tell the server about a record. What was sent without an answer is sent again as it was, whatever the driver
   * has done since: nobody knows whether it arrived, and only the answer tells on what the next change builds.
   */
  operationOn(type: RecordClass, id: Long): SyncRequestOperation {
    const { expected, sent } = this.#with.stores;
    const known = expected.find(type, id);
    // Its answer may have been taken in, but not to the end.
    if (known) this.forgetSent(type, id, known);
    const local = this.#local(type, id);
    const unanswered = sent.find(type, id);
    // The driver's own object also has what is sent but never stored.
    const isAsSent = local !== null && unanswered !== null && haveSameState(local, unanswered);
    const state = isAsSent ? local : (unanswered ?? local);

    const expectedState = known?.copy() ?? null;
    if (!state) return new SyncRequestOperation({ type: 'DELETED', expectedState });
    if (known && haveSameState(state, known))
      return new SyncRequestOperation({ type: 'UNCHANGED', expectedState });
    const newState = state.copy();
    if (!unanswered) this.#rememberSent(newState);
    return new SyncRequestOperation({ type: known ? 'UPDATED' : 'NEW', newState, expectedState });
  }

  #rememberSent(state: RecordBase): void {
    try {
      this.#with.stores.sent.put(state);
    } catch (error) {
      // A full phone must not keep the driver's records from the server.
      console.error('What is sent could not be noted.', error);
    }
  }

  /** The server has answered, or has carried out nothing. */
  forgetSent(type: RecordClass, id: Long, state: RecordBase | null): void {
    const { sent } = this.#with.stores;
    const unanswered = sent.find(type, id);
    if (unanswered && isSame(unanswered, state)) sent.drop(unanswered);
  }

  /** The driver's record. One whose entry is damaged counts as unchanged, never as deleted. */
  #local(type: RecordClass, id: Long): StoredRecord | null {
    const { live, expected } = this.#with.stores;
    const record = live.find(type, id);
    if (record) return record as StoredRecord;
    const known = expected.find(type, id) as StoredRecord | null;
    return known && live.hasEntry(classOf(known), id) ? known : null;
  }

  /** Takes in what the server says. Returns whether phone and server then have the record alike. */
  settle(type: RecordClass, outcome: Outcome): boolean {
    const isSettled = this.#takeIn(type, outcome);
    // At last: as long as something of the answer can't be stored, it counts as not received.
    if (outcome.operation?.newState) this.forgetSent(type, outcome.id, outcome.operation.newState);
    return isSettled;
  }

  #takeIn(type: RecordClass, outcome: Outcome): boolean {
    const { operation, id, agreed, isConflict } = outcome;
    const { expected } = this.#with.stores;
    const hasOtherId = agreed !== null && agreed.id !== id;
    // A record that was made here may have the same id.
    if (agreed && (operation === null || hasOtherId) && !expected.find(type, agreed.id))
      this.#makeRoom(type, agreed.id as Long);

    const local = this.#local(type, id);
    const known = hasOtherId ? null : expected.find(type, id);
    const sent = operation?.newState ?? null;
    // The answer to an exchange that was given up may have come since the question, and the driver builds on that.
    const hasNews = !isSame(known, operation?.expectedState ?? null);
    const isUntouched = isSame(local, hasNews ? known : wantedBy(operation));

    if (isUntouched && (hasNews || !isConflict)) return this.#takeOver(type, outcome, local);
    // The driver has seen this already, and gone on from there.
    if (hasNews && isSame(known, agreed)) return false;
    // The next exchange tells the server what the driver is changing, and that settles both.
    if (!isConflict && (hasNews || sent === null || agreed === null)) return false;
    if (agreed === null || (isConflict && local === null)) return this.#takeOver(type, outcome, local);

    // A server that finds a conflict with what it had already has refused what was sent.
    const isOvertaken = isConflict && !isSame(known, agreed);
    const before = (isOvertaken ? known : null) ?? sent;
    const both = local && before && merged(local, agreed, before, hasNews ? null : sent);
    return isSame(both, agreed) ? this.#takeOver(type, outcome, local) : this.#goOn(type, id, agreed, both);
  }

  /** Keeps what the driver has changed, or deleted, on top of what the server has: that is sent next. */
  #goOn(type: RecordClass, id: Long, agreed: StoredRecord, both: StoredRecord | null): false {
    const { cache, stores } = this.#with;
    if (agreed.id !== id) this.#move(type, id, agreed.id);
    this.#expect(type, id, agreed);
    // It would go out once more, without what others have changed.
    const unanswered = stores.sent.find(type, id);
    if (unanswered) stores.sent.drop(unanswered);
    if (both && !isSame(both, stores.live.find(type, agreed.id)))
      cache.update(stores.live.put(Object.assign(both, { id: agreed.id })), 'server');
    return false;
  }

  /**
   * Gives the driver what the server has; both have it alike then. First the driver's record: one that only the expected
   * state is left of would count as deleted here.
   */
  #takeOver(type: RecordClass, outcome: Outcome, local: StoredRecord | null): true {
    const { operation, id, agreed, isConflict } = outcome;
    const { cache, stores } = this.#with;
    const keepsId = agreed?.id === id;
    const isMoved = agreed !== null && !keepsId && !isConflict;
    if (isMoved) this.#move(type, id, agreed.id);
    else if (local && !keepsId) stores.live.drop(local);
    if (agreed) stores.live.put(agreed);
    this.#expect(type, id, agreed);
    // Sent before this was known, and it would go out once more as if it were the driver's next change.
    const overruled = isConflict || agreed === null ? stores.sent.find(type, id) : null;
    if (overruled) stores.sent.drop(overruled);

    if (agreed && keepsId && operation && !isConflict) {
      cache.update(agreed, 'server');
    } else {
      if (local) cache.remove(isMoved ? agreed : local, 'server');
      if (agreed) cache.add(agreed, 'server');
    }
    return true;
  }

  #expect(type: RecordClass, id: Long, agreed: StoredRecord | null): void {
    const { expected } = this.#with.stores;
    const known = expected.find(type, id);
    if (agreed) expected.put(agreed);
    if (known && agreed?.id !== id) expected.drop(known);
  }

  /** A record that was made here leaves its id to one of the server's. */
  #makeRoom(type: RecordClass, id: Long): void {
    const { sent } = this.#with.stores;
    const unanswered = sent.find(type, id) as StoredRecord | null;
    const newId = this.#move(type, id, null);
    if (!unanswered) return;
    const moved = sent.move(unanswered, newId);
    if (newId === null) this.#moves.push({ type, from: id, to: moved.id as Long });
  }

  /** Gives the driver's record another id, or a new one for null. Returns it, or null if there is no such record. */
  #move(type: RecordClass, from: Long, newId: Long | null): Long | null {
    const { cache, stores } = this.#with;
    const record = stores.live.find(type, from) as StoredRecord | null;
    if (!record) return null;
    // An older exchange may have brought the same record as one that was new to the phone.
    const double = newId === null ? null : (stores.live.find(type, newId) as StoredRecord | null);
    if (double) cache.remove(double, 'server');
    const to = stores.live.move(record, newId).id as Long;
    this.#moves.push({ type, from, to });
    cache.idChanged(type, from, to);
    return to;
  }
}
