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

/** Everything from the first request for a synchronisation until there is nothing left to do. */
interface Run {
  /** The item most recently begun; its end is followed by a pause. */
  current: SyncQueueItem | null;
  isWorking: boolean;
  /** Whether everything is exchanged, and not only what has changed. */
  isFull: boolean;
  /** The server has answered, and the driver waits for his log all the same: another try will hardly change that. */
  isInVain: boolean;
  /** The server doesn't know the driver, and may say so about every item: once is enough to tell. */
  isRefused: boolean;
  /** Of which types something had not had its turn when the run failed. */
  left: readonly RecordClass[];
}

const placeOf = (item: SyncQueueItem) =>
  syncTypes.findIndex(({ entityType }) => entityType === item.entityType);

/**
 * Decides which records are exchanged with the server, and when: one item at a time, what the driver has just changed
 * before what only gets its turn. A run ends when there is nothing left, when it fails or when it is cancelled; whatever
 * is still heard of it then concerns no later one.
 */
export class SyncManager implements RepeatingTask {
  readonly name = 'SyncRepeatingTask';
  readonly #with: SyncSurroundings;
  readonly #dataSync: DataSync;
  readonly #types = new Map(syncTypes.map((type) => [type.entityType.type, type]));
  #typeQueue: SyncType[] = [];
  #itemQueue: SyncQueueItem[] = [];
  #run: Run | null = null;
  #failureShown = false;
  #lastSyncAll = 0;
  #lastFullEnd = 0;
  /** In which everything had its turn last. What the server announces in it is heard. */
  #heardSession: string | null = null;
  /**
   * Types at which a run has failed, the latest last. So they are exchanged, too, or whatever comes after one of them would
   * never have its turn.
   */
  readonly #failed = new Set<RecordClass>();
  /** Types that a failure has kept from their turn. */
  readonly #missed = new Set<RecordClass>();
  /** Whether they are what a lost line has left of a full synchronisation. */
  #isCutOff = false;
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
    return parts.includes(true);
  }

  /** Exchanges everything. */
  syncAll(): void {
    const { clock, keys, remote } = this.#with;
    if (!remote.isOnline()) {
      this.#handleSyncFailure('L3');
      return;
    }
    if (this.#typeQueue.length >= 2 * syncTypes.length) return;
    this.#queue(syncTypes);
    this.#lastSyncAll = clock.now();
    keys.putLong('SyncManager.lastSyncAll', this.#lastSyncAll);
    this.#begin(true);
  }

  /** Those at which a run has failed come last. */
  #queue(types: readonly SyncType[]): void {
    const failed = [...this.#failed];
    const place = ({ entityType }: SyncType) => failed.indexOf(entityType);
    this.#typeQueue.push(...types.toSorted((a, b) => place(a) - place(b)));
    this.#forgetMissed();
  }

  #forgetMissed(): void {
    this.#missed.clear();
    this.#isCutOff = false;
  }

  /** The driver doesn't want to wait, or signs out. */
  cancel(): void {
    if (this.#run) this.#end();
    this.#vainRuns = 0;
    this.#forgetMissed();
  }

  /** Due every 30 minutes, sooner where the phone is behind, and every minute while the driver waits for his log. */
  needsExecuted(): boolean {
    const { clock, remote, toCome } = this.#with;
    if (!this.#run && toCome.isAnything) {
      const pause = Math.min(minuteMs * 2 ** Math.max(0, this.#vainRuns - 1), syncInterval);
      return hasPassed(pause - shortestRest, this.#lastFullEnd, clock.now());
    }
    const lacksSome = this.#missed.size > 0 && remote.session !== null;
    const isBehind = !this.#run && (this.#isNewSession() || lacksSome);
    return hasPassed(isBehind ? catchUpInterval : syncInterval, this.#lastSyncAll, clock.now());
  }

  /** What was announced between two sessions, nobody has heard. */
  #isNewSession(): boolean {
    const { session } = this.#with.remote;
    return session !== null && session !== this.#heardSession;
  }

  execute(): void {
    const { account, remote } = this.#with;
    if (!remote.isOnline()) return;
    remote.call('getUser', [], (user) => {
      if (user?.isAnonymous) account.reLogin();
      else if (!this.#syncMissed()) this.syncAll();
      console.info(`Running data sync for user : ${user?.name}`);
    });
  }

  /** Returns whether that is enough for now. Over a bad line, everything would never come to its end. */
  #syncMissed(): boolean {
    const { clock, toCome } = this.#with;
    const isFull = toCome.isAnything;
    const isEnough = isFull
      ? this.#isCutOff
      : this.#missed.size > 0 && !hasPassed(syncInterval, this.#lastSyncAll, clock.now());
    if (!isEnough || this.#isNewSession()) return false;
    this.#queue(syncTypes.filter(({ entityType }) => this.#missed.has(entityType)));
    this.#begin(isFull);
    return true;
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

  #begin(isFull = false): void {
    this.#with.events.fire('SyncStart');
    const run = this.#run ?? {
      current: null,
      isWorking: false,
      isFull: false,
      isInVain: false,
      isRefused: false,
      left: [],
    };
    run.isFull ||= isFull;
    if (!this.#run) {
      this.#run = run;
      this.#watch(run);
    }
    if (!run.current) this.#poke(run);
  }

  #poke(run: Run): void {
    this.#with.clock.after(pokeDelay, () => {
      if (this.#run === run && !run.isWorking) this.#processNext(run);
    });
  }

  #processNext(run: Run): void {
    const { account, events, remote } = this.#with;
    if (run.isFull) this.#heardSession = remote.session ?? this.#heardSession;
    while (this.#itemQueue.length === 0 && this.#typeQueue.length > 0) {
      const type = this.#typeQueue.shift() as SyncType;
      try {
        this.#itemQueue.push(...type.createQueueItems(this.#with));
      } catch (error) {
        console.error(`Nothing can be asked of the server about ${simpleName(type.entityType)}s.`, error);
      }
    }
    if (this.#itemQueue.length === 0) {
      this.#complete(run);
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
  #onExchanged(
    run: Run,
    { entityType }: SyncQueueItem,
    { error, isIncomplete, isUnsettled }: ExchangeEnd,
  ): void {
    const isPresent = this.#run === run;
    const part = awaitedParts.get(entityType.type);
    if (!error) {
      this.#failed.delete(entityType);
      if (!run.left.includes(entityType)) this.#missed.delete(entityType);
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
      if (run.current) this.#missed.add(run.current.entityType);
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
    if (this.#run?.current) this.#noteFailure(this.#run, this.#run.current);
    this.#end();
  }

  #noteFailure(run: Run, { entityType }: SyncQueueItem): void {
    const { isFull } = run;
    const left = [...this.#itemQueue, ...this.#typeQueue].map((one) => one.entityType);
    run.left = left;
    const isOfServer = this.#with.remote.session !== null;
    const isLasting = isOfServer && this.#failed.has(entityType);
    // Nobody can wait for what the server breaks at each time. All the rest has had its turn by then.
    if (isFull && isLasting && left.every((type) => this.#failed.has(type))) this.#noteContact(isFull);
    this.#failed.delete(entityType);
    this.#failed.add(entityType);
    // A server in trouble is left alone.
    if (isFull && isOfServer) return;
    this.#isCutOff ||= isFull;
    for (const type of isLasting ? left : [...left, entityType]) this.#missed.add(type);
  }

  #complete({ isFull }: Run): void {
    this.#noteContact(isFull);
    this.#end();
    if (!this.#failureShown) this.#with.toastSuccess('Sync complete!');
    this.#failureShown = false;
  }

  /** The phone has what the server can tell. */
  #noteContact(isFull: boolean): void {
    const { clock, keys, toCome } = this.#with;
    if (isFull && this.#missed.size === 0) toCome.hasCome('rest');
    keys.putLong('SyncManager.lastSyncComplete', clock.now());
  }

  #end(): void {
    if (this.#run?.isFull) {
      this.#lastFullEnd = this.#with.clock.now();
      this.#vainRuns = this.#run.isInVain ? this.#vainRuns + 1 : 0;
    }
    this.#typeQueue = [];
    this.#itemQueue = [];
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
