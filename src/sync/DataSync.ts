import type { Clock } from '../platform/clock.ts';
import {
  type Long,
  type RecordBase,
  type RecordClass,
  type StoredRecord,
  SyncLog,
  Vehicle,
} from '../records/index.ts';
import type { Remote } from '../remote/Remote.ts';
import type { Values } from '../store/NamedQuery.ts';
import { namedQuery } from '../store/namedQueries.ts';
import { unsentRecords } from '../store/unsentRecords.ts';
import { dayMs, hasPassed } from '../time/zones.ts';
import {
  ConflictResponse,
  DeleteResponse,
  IdChangeResponse,
  isRefusal,
  isUnauthenticated,
  NewRemoteEntityResponse,
  ServerError,
  SyncableDataSet,
  type SyncRequestOperation,
  type SyncResponse,
  Typed,
  UpdateResponse,
} from '../wire/index.ts';
import { type Outcome, RecordStates, type StateSurroundings } from './RecordStates.ts';
import { RoomForVehicles, type RoomSurroundings } from './RoomForVehicles.ts';
import type { SyncQueueItem } from './syncTypes.ts';

/** What it needs of the other services. */
export interface DataSyncSurroundings extends Omit<RoomSurroundings, 'cache'>, StateSurroundings {
  readonly cache: RoomSurroundings['cache'] & StateSurroundings['cache'];
  readonly clock: Clock;
  readonly remote: Pick<Remote, 'call' | 'session' | 'signInNumber'>;
}

export interface ExchangeEnd {
  readonly error: Error | null;
  /** Something of the answer could not be stored. */
  readonly isIncomplete: boolean;
  /** The driver has made changes that the server must see next. */
  readonly isUnsettled: boolean;
}

interface Exchange {
  readonly question: string;
  readonly entityType: RecordClass;
  readonly parameters: Values;
  readonly operations: ReadonlyMap<Long, SyncRequestOperation>;
  /** How many records had got another id before it began. */
  readonly firstMove: number;
  /** Whether it could: what has left may arrive. */
  takeBack: () => boolean;
  ended: (end: ExchangeEnd) => void;
}

const idOf = (record: RecordBase | null) => (record as StoredRecord | null)?.id ?? null;

/** Brings the records of this phone and those of the server into agreement, one named query at a time. */
export class DataSync {
  readonly #with: DataSyncSurroundings;
  readonly #states: RecordStates;
  #running: Exchange | null = null;
  /** Exchanges that were given up when the line was lost, by their questions. Their answers come once there is one again. */
  readonly #underWay = new Map<string, Exchange>();

  constructor(surroundings: DataSyncSurroundings) {
    this.#with = surroundings;
    this.#states = new RecordStates(surroundings);
  }

  get isInProgress(): boolean {
    return this.#running !== null;
  }

  /** `ended` also hears of an exchange that was given up, if its answer still comes. */
  start({ entityType, queryName, parameters }: SyncQueueItem, ended: (end: ExchangeEnd) => void): void {
    if (this.#running) throw new Error('A data sync operation is already in progress');
    const { remote, stores } = this.#with;
    const query = namedQuery(queryName);
    // These are only the candidates: a record that was edited out of the query is still there.
    const found = new Set(
      [stores.live, stores.expected, stores.sent].flatMap((store) => store.run(query, parameters)).map(idOf),
    );
    const unsent = unsentRecords(stores, entityType).map(idOf);
    const question = JSON.stringify([remote.signInNumber, queryName, parameters]);
    const earlier = this.#underWay.get(question);
    const hasTold = (id: Long | null) =>
      (earlier?.operations.get(id as Long)?.type ?? 'UNCHANGED') !== 'UNCHANGED';
    if (earlier && unsent.every(hasTold)) {
      // Asked again, the server would say it all once more, and over a bad line nothing would ever arrive.
      this.#underWay.delete(question);
      this.#running = Object.assign(earlier, { ended });
      return;
    }
    const operations = Array.from(
      new Set([...found, ...unsent]) as Set<Long>,
      (id) => [id, this.#states.operationOn(entityType, id)] as const,
    );
    const exchange: Exchange = {
      question,
      entityType,
      parameters,
      // The server has no use for what is unchanged and out of the query, and would say that it is deleted.
      operations: new Map(operations.filter(([id, { type }]) => found.has(id) || type !== 'UNCHANGED')),
      firstMove: this.#states.moveCount,
      takeBack: () => false,
      ended,
    };
    const bound = Object.entries(parameters).map(
      ([name, value]) => [name, new Typed(query.fieldOf(name), value)] as const,
    );
    const dataSet = new SyncableDataSet({
      queryName,
      params: new Map(bound),
      resultTypeFqcn: entityType.type,
    });
    this.#running = exchange;
    exchange.takeBack = remote.call(
      'coldSync',
      [dataSet, [...exchange.operations.values()]],
      (responses) => exchange.ended(this.#onReply(exchange, responses ?? [])),
      (error) => exchange.ended(this.#onError(exchange, error)),
    );
  }

  /** The server may carry it out all the same; then its answer still counts. */
  giveUp(): void {
    const exchange = this.#running;
    this.#running = null;
    const hasLeft = exchange?.takeBack() === false;
    if (hasLeft && this.#with.remote.session === null) this.#underWay.set(exchange.question, exchange);
  }

  #end(exchange: Exchange): void {
    if (this.#running === exchange) this.#running = null;
    if (this.#underWay.get(exchange.question) === exchange) this.#underWay.delete(exchange.question);
  }

  #onError(exchange: Exchange, error: Error): ExchangeEnd {
    this.#end(exchange);
    // An earlier try may have arrived, whatever went wrong with this one: the same goes out again.
    if (isRefusal(error) || this.#breaksAllDay(exchange.entityType, error)) {
      for (const [id, { newState }] of exchange.operations)
        this.#states.forgetSent(exchange.entityType, this.#presentId(exchange, id), newState);
    }
    return { error, isIncomplete: false, isUnsettled: false };
  }

  /**
   * Notes an error of the server. Returns whether it has answered a type with nothing else for a whole day: then the
   * driver's newer state gets its chance, or a record at which the server breaks could never be corrected.
   */
  #breaksAllDay({ type: entityType }: RecordClass, error: Error): boolean {
    if (!(error instanceof ServerError) || isUnauthenticated(error)) return false;
    const { clock, stores } = this.#with;
    const now = clock.now();
    const log = stores.live.find(SyncLog, entityType);
    // Nothing is noted while all is well, and a day without any answer is no day of errors.
    const isFirst = log === null || Math.abs(now - (log.lastSyncAttempt ?? 0)) > dayMs;
    const lastSyncSuccess = isFirst ? now : log.lastSyncSuccess;
    try {
      stores.live.put(new SyncLog({ entityType, lastSyncSuccess, lastSyncAttempt: now }));
    } catch (failure) {
      console.error('An error of the server could not be noted.', failure);
    }
    return hasPassed(dayMs, lastSyncSuccess ?? 0, now);
  }

  #onReply(exchange: Exchange, responses: readonly (SyncResponse | null)[]): ExchangeEnd {
    this.#end(exchange);
    const errors = this.#with.stores.live.find(SyncLog, exchange.entityType.type);
    if (errors) this.#with.stores.live.drop(errors);
    let isIncomplete = false;
    let isUnsettled = false;
    // An id that is given away may be one that another answer is about.
    const isIdChange = (response: SyncResponse | null) => Number(response instanceof IdChangeResponse);
    const room = new RoomForVehicles(this.#with);
    for (const response of responses.toSorted((a, b) => isIdChange(b) - isIdChange(a))) {
      const added = response instanceof NewRemoteEntityResponse ? response.entity : null;
      if (added instanceof Vehicle && !room.takes(added)) continue;
      const outcome = this.#outcomeOf(exchange, response);
      if (!outcome) {
        console.info(`Received response of type: ${response} but ignoring it.`);
        continue;
      }
      try {
        const isSettled = this.#with.stores.together(() => this.#states.settle(exchange.entityType, outcome));
        isUnsettled ||= !isSettled;
      } catch (error) {
        isIncomplete = true;
        console.error('Failed to update cache with sync reponse.', error);
      }
    }
    if (exchange.entityType === Vehicle) room.end(exchange.parameters.accountId as string);
    return { error: null, isIncomplete, isUnsettled };
  }

  #outcomeOf(exchange: Exchange, response: SyncResponse | null): Outcome | null {
    const about = (id: Long | null, agreed: RecordBase | null, isConflict = false): Outcome | null =>
      id === null
        ? null
        : {
            operation: exchange.operations.get(id) ?? null,
            id,
            agreed: agreed as StoredRecord | null,
            isConflict,
          };
    /** The server names a new record by the id that it was sent with. */
    const aboutNew = (sentId: Long | null, agreed: RecordBase | null, isConflict = false) => {
      const outcome = about(sentId, agreed, isConflict);
      return outcome && { ...outcome, id: this.#presentId(exchange, outcome.id) };
    };

    if (response instanceof ConflictResponse) {
      const { expected, actualNew, requestedNew } = response;
      return expected
        ? about(idOf(expected), actualNew, true)
        : aboutNew(idOf(requestedNew), actualNew, true);
    }
    if (response instanceof DeleteResponse) return about(idOf(response.entity), null);
    if (response instanceof UpdateResponse) return about(idOf(response.entity), response.entity);
    if (response instanceof IdChangeResponse)
      return response.entity && aboutNew(response.oldId, response.entity);
    if (response instanceof NewRemoteEntityResponse) {
      const outcome = about(idOf(response.entity), response.entity);
      // What the phone said was about a record of its own with the same id.
      return outcome && { ...outcome, operation: null };
    }
    return null;
  }

  #presentId({ entityType, firstMove }: Exchange, sentId: Long): Long {
    return this.#states.presentId(entityType, sentId, firstMove);
  }
}
