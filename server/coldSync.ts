import {
  DriverSetting,
  haveSameState,
  type Long,
  type StoredRecord,
  valuesOf,
} from '../src/records/index.ts';
import type { Values } from '../src/store/NamedQuery.ts';
import { namedQuery } from '../src/store/namedQueries.ts';
import {
  ConflictResponse,
  DeleteResponse,
  fits,
  IdChangeResponse,
  NewRemoteEntityResponse,
  type SyncableDataSet,
  type SyncRequestOperation,
  type SyncResponse,
  UpdateResponse,
} from '../src/wire/index.ts';
import { invalid, unauthorized } from './answers.ts';
import type { Records } from './Records.ts';
import type { Rights } from './Rights.ts';
import { isMine, type SharedType, sharedTypeOf } from './sharedTypes.ts';

/**
 * Settles what a phone did to the records of one query with what the server has. Every change gets its answer, or the
 * phone would send it for ever.
 */
export function coldSync(
  records: Records,
  me: Rights,
  dataSet: SyncableDataSet,
  operations: readonly SyncRequestOperation[],
): SyncResponse[] {
  return new Exchange(records, me, dataSet).settle(operations);
}

class Exchange {
  readonly #records: Records;
  readonly #me: Rights;
  readonly #type: SharedType;
  readonly #isInResult: (values: Values) => boolean;
  /** The ids of the server's records about which the phone learns something by an answer. */
  readonly #answered = new Set<Long | null>();

  constructor(records: Records, me: Rights, { queryName, params, resultTypeFqcn }: SyncableDataSet) {
    const type = sharedTypeOf(queryName, resultTypeFqcn);
    if (!queryName || !type) throw invalid('There is no such data set.');
    const query = namedQuery(queryName);
    const bound = Object.fromEntries(
      query.condition.parameters.map(({ name }) => {
        const value = params?.get(name) ?? null;
        // A missing one finds nothing, and the phone would delete its records.
        if (value === null || !fits(query.fieldOf(name), value)) throw invalid(`"${name}" is missing.`);
        return [name, value];
      }),
    );
    if (!type.owners.every((owner) => me[type.ownedBy].has(bound[owner]))) throw unauthorized();
    this.#records = records;
    this.#me = me;
    this.#type = type;
    this.#isInResult = query.filter(bound);
  }

  settle(operations: readonly SyncRequestOperation[]): SyncResponse[] {
    // New records come last: one may be the same as another that the phone has deleted.
    const isNew = ({ type }: SyncRequestOperation) => type === 'NEW';
    const added = operations.filter(isNew).map(({ newState }) => this.#state(newState));
    const responses = [
      ...operations.filter((operation) => !isNew(operation)).map((operation) => this.#answer(operation)),
      ...added.map((record) => this.#add(record)),
    ].filter((response) => response !== null);
    const unknownToPhone = this.#records
      .all(this.#type.recordClass)
      .filter((record) => this.#isInResult(valuesOf(record)) && !this.#answered.has(record.id));
    return [...responses, ...unknownToPhone.map((entity) => new NewRemoteEntityResponse({ entity }))];
  }

  #answer({ type, expectedState, newState }: SyncRequestOperation): SyncResponse | null {
    const expected = this.#state(expectedState);
    const stored = this.#find(expected.id);
    this.#answered.add(expected.id);
    const isAsExpected = stored !== null && haveSameState(stored, expected);
    switch (type) {
      case 'UNCHANGED':
        if (isAsExpected) return null;
        return stored && this.#isInResult(valuesOf(stored))
          ? new UpdateResponse({ entity: stored })
          : new DeleteResponse({ entity: expected });
      case 'UPDATED': {
        const wanted = Object.assign(this.#state(newState).copy(), { id: expected.id });
        if (stored && haveSameState(stored, wanted)) return new UpdateResponse({ entity: stored });
        return isAsExpected && this.#allows(stored, wanted)
          ? new UpdateResponse({ entity: this.#records.put(wanted) })
          : new ConflictResponse({ expected, actualNew: stored, requestedNew: wanted });
      }
      case 'DELETED':
        if (stored && !(isAsExpected && this.#allows(stored, null)))
          return new ConflictResponse({ expected, actualNew: stored });
        if (stored) this.#remove(stored);
        return new DeleteResponse({ entity: expected });
      default:
        throw invalid('An operation has no type.');
    }
  }

  /** What belongs to somebody else is gone for this driver. */
  #find(id: Long | null): StoredRecord | null {
    const found = this.#records.find(this.#type.recordClass, id);
    return found && isMine(this.#type, this.#me, found) ? found : null;
  }

  /** The id of a new record is the phone's own: here it may be that of another record, or of none. */
  #add(sent: StoredRecord): SyncResponse {
    const oldId = sent.id;
    const { arrivals } = this.#records;
    const knownId = arrivals.idOf(sent);
    if (knownId !== null) {
      this.#answered.add(knownId);
      const entity = this.#find(knownId);
      return entity ? new IdChangeResponse({ entity, oldId }) : new ConflictResponse({ requestedNew: sent });
    }
    const response = this.#addFirst(sent);
    if (response instanceof IdChangeResponse) arrivals.add(sent, (response.entity as StoredRecord).id);
    return response;
  }

  #addFirst(sent: StoredRecord): SyncResponse {
    const oldId = sent.id;
    const wanted = Object.assign(sent.copy(), { id: null });
    this.#type.accept?.(wanted, this.#me);
    // The answer to an earlier exchange may have been lost, or another phone was first.
    const same = isMine(this.#type, this.#me, wanted) ? this.#sameAs(wanted) : null;
    this.#answered.add(same?.id ?? null);
    if (same) return new IdChangeResponse({ entity: same, oldId });
    if (!this.#allows(null, wanted)) return new ConflictResponse({ requestedNew: sent });
    const entity = this.#records.put(wanted);
    this.#answered.add(entity.id);
    return new IdChangeResponse({ entity, oldId });
  }

  #sameAs(wanted: StoredRecord): StoredRecord | null {
    const isSame =
      uuidOf(wanted) !== null
        ? (record: StoredRecord) =>
            uuidOf(record) === uuidOf(wanted) &&
            Reflect.get(record, 'version') === Reflect.get(wanted, 'version')
        : wanted instanceof DriverSetting
          ? (record: StoredRecord) => (record as DriverSetting).key === wanted.key
          : // To a co-driver who has been asked already, a proposal of another day is the same one.
            (record: StoredRecord) => haveSameState(record, wanted, ['id', 'accepted', 'dateAssigned']);
    return (
      this.#records
        .all(this.#type.recordClass)
        .find((record) => isMine(this.#type, this.#me, record) && isSame(record)) ?? null
    );
  }

  #allows(before: StoredRecord | null, after: StoredRecord | null): boolean {
    const areMine = [before, after].every((state) => state === null || isMine(this.#type, this.#me, state));
    return areMine && (this.#type.allows?.(this.#me, before, after) ?? true);
  }

  #remove(record: StoredRecord): void {
    for (const other of this.#type.deletesToo?.(this.#records, record) ?? []) this.#records.remove(other);
    this.#records.remove(record);
  }

  /** A state that came with an operation: it may be anything. */
  #state(state: unknown): StoredRecord {
    const record = state instanceof this.#type.recordClass ? (state as StoredRecord) : null;
    if (record === null || record.id === null)
      throw invalid('An operation lacks a state, or has one of another type.');
    return record;
  }
}

const uuidOf = (record: StoredRecord) => (Reflect.get(record, 'uuid') as string | null | undefined) ?? null;
