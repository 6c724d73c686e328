import { afterSilence, type Clock } from '../platform/clock.ts';
import {
  DriverSetting,
  DriverVehicle,
  LogEvent,
  type RecordClass,
  simpleName,
  Vehicle,
} from '../records/index.ts';
import type { Remote } from '../remote/Remote.ts';
import type { AccountService } from '../services/AccountService.ts';
import type { LogCache } from '../services/cache/LogCache.ts';
import type { DefaultExceptionHandler } from '../services/DefaultExceptionHandler.ts';
import type { AppEvents } from '../services/events.ts';
import type { StillToCome } from '../services/StillToCome.ts';
import type { StorageKeys } from '../services/StorageKeys.ts';
import type { RepeatingTask, TaskManager } from '../services/TaskManager.ts';
import { hasPassed, minuteMs } from '../time/zones.ts';
import { errorTypes, ServerError } from '../wire/index.ts';
import { DataSync, type DataSyncSurroundings, type ExchangeEnd } from './DataSync.ts';
import { type SyncQueueItem, type SyncType, type SyncTypeSurroundings, syncTypes } from './syncTypes.ts';

/** What it needs of the other services. */
interface SyncSurroundings {
  readonly clock: Clock;
  readonly events: AppEvents;
  readonly keys: StorageKeys;
  readonly stores: DataSyncSurroundings['stores'];
  readonly storedSize: DataSyncSurroundings['storedSize'];
  readonly toCome: StillToCome;
  readonly remote: DataSyncSurroundings['remote'] & Pick<Remote, 'isOnline' | 'isTransferring'>;
  readonly account: SyncTypeSurroundings['account'] & Pick<AccountService, 'reLogin'>;
  readonly cache: SyncTypeSurroundings['cache'] &
    DataSyncSurroundings['cache'] &
    Pick<LogCache, 'findByUuid'>;
  readonly dates: SyncTypeSurroundings['dates'];
  readonly tasks: TaskManager;
  readonly exceptions: DefaultExceptionHandler;
  readonly toastError: (message: string) => void;
  readonly toastSuccess: (message: string) => void;
}

/** What a driver who has just signed in waits for. */
const awaitedParts = new Map([
  [DriverSetting.type, 'settings'],
  [LogEvent.type, 'log'],
] as const);

const pokeDelay = 150;
const syncInterval = 30 * minuteMs;
/** Where the phone may have missed something. */
const catchUpInterval = 5 * minuteMs;
/** The tasks are asked at each full minute, and the driver may have just cancelled. */
const shortestRest = minuteMs / 2;

/** A type with all its items, or the one at which a run has failed. */
type Turn = SyncType | SyncQueueItem;

/** From the first request for a synchronisation until there is nothing left to do, or a failure. */
interface Run {
  /** The item most recently begun; its end is followed by a pause. */
  current: SyncQueueItem | null;
  isWorking: boolean;
  /** The server has answered, and the driver waits for his log all the same: another try will hardly change that. */
  isInVain: boolean;
  /** The server doesn't know the driver, and may say so about every item: once is enough to tell. */
  isRefused: boolean;
}

const placeOf = (item: SyncQueueItem) =>
  syncTypes.findIndex(({ entityType }) => entityType === item.entityType);

/**
 * Decides which records are exchanged with the server, and when. What has changed goes at once; everything has its turn each
 * half hour, or soon after the server may have announced something that nobody heard. What a lost line keeps from its turn
 * has it with the next run. A type at which a run has failed comes last, or whatever is behind it would never have its turn.
 *
 * One item is exchanged at a time. Whatever is still heard of a run after its end concerns no later one.
 */
export class SyncManager implements RepeatingTask {
  readonly name = 'SyncRepeatingTask';
  readonly #with: SyncSurroundings;
  readonly #dataSync: DataSync;
  readonly #types = new Map(syncTypes.map((type) => [type.entityType.type, type]));
  /** What has changed, and the items of the type whose turn it is. */
  #itemQueue: SyncQueueItem[] = [];
  /** What only gets its turn. Between two runs, it is what a failure has left. */
  #typeQueue: Turn[] = [];
  /** Whether everything is exchanged once both are empty, and not only what has changed. */
  #isFull = false;
  #run: Run | null = null;
  /** Types at which a run has failed, the latest last. */
  readonly #failed = new Set<RecordClass>();
  #failureShown = false;
  /** When everything was asked for last. */
  #lastSyncAll = 0;
  /** In which the server answered first after that: what it has announced there since, the phone has heard. */
  #heardSession: string | null = null;
  #lastFullEnd = 0;
  /** Full synchronisations in a row that were in vain. */
  #vainRuns = 0;

  constructor(surroundings: SyncSurroundings) {
    this.#with = surroundings;
    this.#dataSync = new DataSync(surroundings);
    surroundings.events.on('SyncRequired', ({ entityTypeName }) => this.#onSyncRequired(entityTypeName));
    surroundings.events.on('CacheEntityAdded', ({ entity }) => {
      // There may have been no room for a vehicle before the driver took it, on another phone.
      const isMissing =
        entity instanceof DriverVehicle && !this.#with.cache.findByUuid(Vehicle, entity.vehicleUuid);
      if (isMissing) this.#onSyncRequired(Vehicle.type);
    });
    surroundings.events.on('BusError', () => {
      if (this.#run?.current) this.#handleSyncFailure('L5');
    });
  }

  init(): void {
    const { keys, tasks } = this.#with;
    const begun = keys.getLong('SyncManager.lastSyncAll') ?? 0;
    // One that never came to its end is due again at once.
    this.#lastSyncAll = begun > (this.lastSyncComplete() ?? 0) ? 0 : begun;
    tasks.addTask(this);
  }

  /** When the app is taken down. */
  removeSyncTask(): void {
    this.#with.tasks.removeTask(this);
  }

  currentItem(): SyncQueueItem | null {
    return this.#run?.current ?? null;
  }

  /** Until the answer has come: what the server announces before it is in it, and what it announces later is not. */
  isExchanging(type: RecordClass): boolean {
    return this.#run?.isWorking === true && this.#run.current?.entityType === type;
  }

  lastSyncComplete(): number | null {
    return this.#with.keys.getLong('SyncManager.lastSyncComplete');
  }

  /** The current item alone does not count. */
  isSyncInProgress(): boolean {
    const parts = [this.#dataSync.isInProgress, this.#itemQueue.length > 0, this.#typeQueue.length > 0];
    console.info(`isSyncInProgress() ? ${parts.join(', ')}`);
    return this.#run !== null && parts.includes(true);
  }

  /** Exchanges everything. */
  syncAll(): void {
    const { clock, keys, remote } = this.#with;
    if (!remote.isOnline()) {
      this.#handleSyncFailure('L3');
      return;
    }
    if (!this.#run) this.#typeQueue = [];
    if (this.#typeQueue.length >= 2 * syncTypes.length) return;
    this.#typeQueue.push(...this.#inTurn(syncTypes));
    this.#isFull = true;
    this.#heardSession = null;
    this.#lastSyncAll = clock.now();
    keys.putLong('SyncManager.lastSyncAll', this.#lastSyncAll);
    this.#begin();
  }

  /** Those at which a run has failed come last. */
  #inTurn(types: readonly SyncType[]): SyncType[] {
    const failed = [...this.#failed];
    const place = ({ entityType }: SyncType) => failed.indexOf(entityType);
    return types.toSorted((a, b) => place(a) - place(b));
  }

  /** The driver doesn't want to wait, or signs out. */
  cancel(): void {
    if (this.#run) this.#end();
    this.#typeQueue = [];
    this.#isFull = false;
    this.#vainRuns = 0;
  }

  /** Due every 30 minutes, sooner where the phone is behind, and every minute while the driver waits for his log. */
  needsExecuted(): boolean {
    const { clock, remote, toCome } = this.#with;
    if (this.#run) return false;
    if (toCome.isAnything) {
      const pause = Math.min(minuteMs * 2 ** Math.max(0, this.#vainRuns - 1), syncInterval);
      return hasPassed(pause - shortestRest, this.#lastFullEnd, clock.now());
    }
    const isBehind = this.#hasMissedNews || (this.#hasRest && remote.session !== null);
    return hasPassed(isBehind ? catchUpInterval : syncInterval, this.#lastSyncAll, clock.now());
  }

  /** What was announced between two sessions, nobody has heard. */
  get #hasMissedNews(): boolean {
    const { session } = this.#with.remote;
    return session !== null && session !== this.#heardSession;
  }

  /** Late answers may have left nothing to ask of a full synchronisation but its end. */
  get #hasRest(): boolean {
    return this.#isFull || this.#typeQueue.length > 0;
  }

  execute(): void {
    const { account, remote } = this.#with;
    if (!remote.isOnline()) return;
    remote.call('getUser', [], (user) => {
      if (user?.isAnonymous) account.reLogin();
      else if (this.#isRestEnough()) this.#begin();
      else this.syncAll();
      console.info(`Running data sync for user : ${user?.name}`);
    });
  }

  /** Whether to go on where the last run failed. Over a bad line, everything would never come to its end. */
  #isRestEnough(): boolean {
    const { clock, toCome } = this.#with;
    const isAllDue = !toCome.isAnything && hasPassed(syncInterval, this.#lastSyncAll, clock.now());
    return this.#hasRest && !this.#hasMissedNews && !isAllDue;
  }

  #onSyncRequired(entityTypeName: string): void {
    const type = this.#types.get(entityTypeName);
    if (!type || !this.#with.remote.isOnline()) return;
    const items = type.createQueueItems(this.#with);
    if (items.length === 0) return;
    // In the order of a full run: a load goes once it is delivered, and its links have to tell of that first.
    this.#itemQueue = [...this.#itemQueue, ...items].sort((a, b) => placeOf(a) - placeOf(b));
    this.#begin();
  }

  #begin(): void {
    this.#with.events.fire('SyncStart');
    if (!this.#run) {
      this.#run = { current: null, isWorking: false, isInVain: false, isRefused: false };
      this.#watch(this.#run);
    }
    if (!this.#run.current) this.#poke(this.#run);
  }

  #poke(run: Run): void {
    this.#with.clock.after(pokeDelay, () => {
      if (this.#run === run && !run.isWorking) this.#processNext(run);
    });
  }

  #processNext(run: Run): void {
    const { account, events, remote } = this.#with;
    while (this.#itemQueue.length === 0 && this.#typeQueue.length > 0) {
      const next = this.#typeQueue.shift() as Turn;
      try {
        this.#itemQueue.push(...('queryName' in next ? [next] : next.createQueueItems(this.#with)));
      } catch (error) {
        console.error(`Nothing can be asked of the server about ${simpleName(next.entityType)}s.`, error);
      }
    }
    if (this.#itemQueue.length === 0) {
      this.#complete();
      return;
    }
    if (!remote.isOnline()) {
      this.#handleSyncFailure('L2');
      return;
    }
    const item = this.#itemQueue.shift() as SyncQueueItem;
    run.current = item;
    run.isWorking = true;
    events.fire('SyncEvent', { entityType: item.entityType.type });
    remote.call('getUser', [], (user) => {
      if (this.#run !== run || run.current !== item) return;
      if (user?.isAnonymous) account.reLogin();
      try {
        this.#dataSync.start(item, (end) => this.#onExchanged(run, item, end));
      } catch (error) {
        this.#dataSync.giveUp();
        this.#onExchanged(run, item, { error: error as Error, isIncomplete: false, isUnsettled: false });
      }
    });
  }

  /** Also told when the answer to an exchange comes that was given up. */
  #onExchanged(run: Run, item: SyncQueueItem, { error, isIncomplete, isUnsettled }: ExchangeEnd): void {
    const { entityType } = item;
    const isPresent = this.#run === run;
    const part = awaitedParts.get(entityType.type);
    if (isPresent && this.#isFull && !run.isRefused) this.#heardSession ??= this.#with.remote.session;
    if (!error) {
      this.#failed.delete(entityType);
      this.#typeQueue = this.#typeQueue.filter((waiting) => waiting !== item);
    }
    if (error) this.#onError(error, isPresent ? run : null);
    else if (isIncomplete) this.#onIncomplete(isPresent ? run : null);
    else if (part) this.#hasCome(part);
    if (isUnsettled) this.#onSyncRequired(entityType.type);
    if (this.#run !== run) return;
    run.isWorking = false;
    this.#poke(run);
  }

  /** The driver's hours can be told from his log, long before the last vehicle of his carrier is there. */
  #hasCome(part: 'settings' | 'log'): void {
    const { events, toCome } = this.#with;
    const wasMissing = toCome.has('log');
    toCome.hasCome(part);
    if (wasMissing && !toCome.has('log')) events.fire('CacheLoaded', { entityType: LogEvent.type });
  }

  /** Some errors cost one item, those of the server mostly the run. */
  #onError(error: Error, run: Run | null): void {
    console.error(`syncError [${error.name}]`, error);
    const isUnauthenticated = this.#with.exceptions.handle(error);
    if (!run) return;
    if (isUnauthenticated) {
      if (!run.isRefused) this.#showSyncFailure();
      run.isRefused = true;
      // Everything is asked for again soon.
      this.#heardSession = null;
    } else if (error instanceof ServerError && error.type === errorTypes.NullPointerException) {
      // The item is passed over without a word, but "Sync complete!" would be untrue.
      this.#failureShown = true;
    } else if (error instanceof ServerError) {
      run.isInVain = true;
      this.#handleSyncFailure('F10');
    } else this.#onIncomplete(run);
  }

  /** A record that can't be sent, read or stored keeps only its own type from the driver. */
  #onIncomplete(run: Run | null): void {
    if (!run?.current) return;
    run.isInVain ||= awaitedParts.has(run.current.entityType.type);
    this.#showSyncFailure();
  }

  #showSyncFailure(): void {
    const item = this.currentItem();
    this.#with.toastError(
      item ? `Failed to sync ${simpleName(item.entityType)}s` : 'Failed to sync, no connection to server',
    );
    this.#failureShown = true;
  }

  #handleSyncFailure(code: string): void {
    console.info(`handleSyncFailure() was called... [${code}].`);
    this.#showSyncFailure();
    this.#end(this.#restOfFailure());
  }

  /** Notes at which type the run has failed. Returns what the next one goes on with, each type once. */
  #restOfFailure(): Turn[] {
    const left = new Set([...this.#itemQueue, ...this.#typeQueue].map(({ entityType }) => entityType));
    const item = this.#run?.isWorking ? this.#run.current : null;
    const isOfServer = this.#with.remote.session !== null;
    const isLasting = isOfServer && item !== null && this.#failed.has(item.entityType);
    if (item) {
      this.#failed.delete(item.entityType);
      this.#failed.add(item.entityType);
    }
    // Nobody can wait for what the server breaks at each time. All the rest has had its turn by then.
    if (this.#isFull && isLasting && [...left].every((type) => this.#failed.has(type))) this.#noteContact();
    // A server in trouble is left alone until everything is due again.
    if (this.#isFull && isOfServer) {
      this.#heardSession = this.#with.remote.session;
      return [];
    }
    const rest = this.#inTurn(syncTypes.filter(({ entityType }) => left.has(entityType)));
    return item === null || isLasting || left.has(item.entityType) ? rest : [...rest, item];
  }

  #complete(): void {
    this.#noteContact();
    this.#end();
    if (!this.#failureShown) this.#with.toastSuccess('Sync complete!');
    this.#failureShown = false;
  }

  /** The phone has what the server can tell. */
  #noteContact(): void {
    const { clock, keys, toCome } = this.#with;
    if (this.#isFull && !this.#run?.isRefused) toCome.hasCome('rest');
    keys.putLong('SyncManager.lastSyncComplete', clock.now());
  }

  #end(rest: Turn[] = []): void {
    if (this.#isFull) {
      this.#lastFullEnd = this.#with.clock.now();
      this.#vainRuns = this.#run?.isInVain ? this.#vainRuns + 1 : 0;
    }
    this.#itemQueue = [];
    this.#typeQueue = rest;
    // Only after a sign-in does anybody wait for the end of it all.
    this.#isFull &&= rest.length > 0 && this.#with.toCome.isAnything;
    this.#run = null;
    this.#dataSync.giveUp();
    this.#with.events.fire('SyncComplete');
  }

  /**
   * Gives up an item that is still current a minute after it was seen. Over a slow line an answer takes longer, and so
   * does what waits behind it: as long as anything moves, nothing hangs.
   */
  #watch(run: Run, seen: SyncQueueItem | null = null): void {
    const { clock, remote } = this.#with;
    afterSilence(clock, minuteMs, () => {
      if (this.#run !== run) return;
      const item = remote.isTransferring ? null : run.current;
      if (item === null || item !== seen) {
        this.#watch(run, item);
        return;
      }
      const name = simpleName(item.entityType);
      console.error(`Clearing sync ${name} because it did not complete in 1 minute.`);
      this.#handleSyncFailure('L4');
    });
  }
}
