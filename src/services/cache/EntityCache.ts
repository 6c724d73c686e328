import type { Clock } from '../../platform/clock.ts';
import { isStorageFull } from '../../platform/storage.ts';
import {
  Address,
  classOf,
  Driver,
  DriverSetting,
  earliestPickupFirst,
  type Long,
  latestEventFirst,
  latestVersions,
  merged,
  Notification,
  originOf,
  type RecordBase,
  type RecordClass,
  type StoredRecord,
  setOrigin,
  simpleName,
} from '../../records/index.ts';
import type { Daos } from '../../store/daos.ts';
import type { EntityDao } from '../../store/EntityDao.ts';
import { EntityRemovedError } from '../../store/EntityStore.ts';
import { type Stores, unsentRecords } from '../../store/unsentRecords.ts';
import type { AppEvents, ChangedBy } from '../events.ts';
import type { StorageKeys } from '../StorageKeys.ts';
import { ItemCache, type ItemTraits, uuidOf } from './ItemCache.ts';

/** What it needs of the other services. Those that work with its records know the cache, not the other way round. */
interface CacheSurroundings {
  readonly clock: Clock;
  readonly events: AppEvents;
  readonly keys: StorageKeys;
  readonly stores: Stores;
  /** Of the live store. */
  readonly daos: Daos;
  readonly account: { driverUuid(): string; getLocalUser(): { readonly accountId: string | null } | null };
  readonly dates: { dayEndDaysAhead(days: number): number; dayStartDaysAgo(days: number): number };
}

/** Long enough for the page that made a change to be done with it. */
const noticeDelay = 100;

/** The server learns of these in other ways, or never. */
const notExchanged: readonly RecordClass[] = [Notification, Address];

/**
 * The records that the driver works with, in memory. Every change of one goes through here: it is stored when the call
 * returns, and told a moment later. What the lists hold belongs to the cache; whoever edits a record edits a copy.
 */
export class EntityCache {
  /** Days of history that are kept and loaded. Only low storage lessens them. */
  minDays = 15;
  protected readonly with: CacheSurroundings;
  readonly #itemCaches: readonly ItemCache[];
  #eventsEnabled = true;
  /** Stands for the driver whose records these are: no notice outlasts the sign-out. */
  #session = {};

  constructor(surroundings: CacheSurroundings) {
    this.with = surroundings;
    this.#itemCaches = this.#createItemCaches();
  }

  /**
   * One row for each type, in the order of loading: the settings name the zone in which days are counted, and the head of
   * a day is held against its records.
   */
  #createItemCaches(): ItemCache[] {
    const { account, daos, dates, stores } = this.with;
    const start = () => dates.dayStartDaysAgo(this.minDays);
    const end = () => dates.dayEndDaysAhead(1);
    const driver = () => account.driverUuid();
    const hauls = () => daos.DriverCargoManifest.findByDateRange(start(), dates.dayEndDaysAhead(30));

    const item = <R extends StoredRecord>(dao: EntityDao<R>, traits: ItemTraits<R> = {}): ItemCache =>
      new ItemCache(dao, traits);
    return [
      item(daos.DriverSetting),
      item(daos.Driver),
      item(daos.DriverAuthorization),
      item(daos.Vehicle),
      item(daos.Carrier),
      item(daos.Terminal),
      item(daos.DriverTerminal),
      item(daos.DriverCodriver),
      item(daos.LogEvent, {
        load: () => daos.LogEvent.findAllByAssetUuidAndDateRange(driver(), start(), end()),
        arrange: (events) => latestVersions(events).sort(latestEventFirst),
        versionsOf: (uuid) => stores.live.query('findLogEventAllByUUID', { uuid }),
      }),
      item(daos.DriverVehicle, {
        load: () => daos.DriverVehicle.findByDateRange(start(), end()),
        arrange: (links) => [...links].sort(earliestPickupFirst(({ vehicleUuid }) => vehicleUuid)),
      }),
      item(daos.DriverContact),
      item(daos.DriverTrip, { load: () => daos.DriverTrip.findByDateRange(start(), end()) }),
      item(daos.DriverCargoManifest, {
        load: hauls,
        arrange: (links) => [...links].sort(earliestPickupFirst((link) => link.cargoManifestUuid)),
      }),
      item(daos.CargoManifest, {
        load() {
          const offered = new Set(daos.CargoManifest.findByDriverUuidAndDate(driver(), start()));
          const hauled = new Set(hauls().map(({ cargoManifestUuid }) => cargoManifestUuid));
          return daos.CargoManifest.findAll().filter((load) => offered.has(load) || hauled.has(load.uuid));
        },
      }),
      item(daos.DriverLog, {
        load: () => daos.DriverLog.findByDateRange(driver(), start(), end()),
        arrange: latestVersions,
        versionsOf: (uuid) => stores.live.query('findDriverLogAllByUUID', { uuid }),
      }),
      item(daos.VehicleIssue, {
        load: () => daos.VehicleIssue.findByDriverUuidAndDateRange(driver(), start(), end()),
      }),
      item(daos.Notification),
      item(daos.Address),
      item(daos.Customer),
    ];
  }

  /** Reads everything anew. What can't be read stays as it was. */
  loadAll(): void {
    for (const items of this.#itemCaches) {
      try {
        items.load();
      } catch (error) {
        console.error(`Exception in cache loader. [${simpleName(items.type)}]`, error);
        continue;
      }
      this.with.events.fire('CacheLoaded', { entityType: items.type.type });
    }
  }

  /** At sign-out. */
  clear(): void {
    for (const items of this.#itemCaches) items.clear();
    this.#session = {};
  }

  /** While the first synchronisation fills the cache, nobody is told of each record. */
  setEventsEnabled(enabled: boolean): void {
    this.#eventsEnabled = enabled;
  }

  /** All cached records of a type or kind, in cache order: log events newest first, pick-ups oldest first. */
  list<R extends RecordBase>(type: RecordClass<R>): readonly R[] {
    const { dao, records } = this.#itemsOf(type);
    const all = records as readonly RecordBase[] as readonly R[];
    return dao.recordClass === (type as unknown) ? all : all.filter((record) => record instanceof type);
  }

  /** Also finds a record whose id has changed since. */
  find<R extends StoredRecord>(type: RecordClass<R>, id: Long | null): R | null {
    const present = this.#itemsOf(type).presentId(id, null);
    return this.list(type).find((record) => record.id === present) ?? null;
  }

  /** The cached record of which this is a copy, as it is now. */
  findCached<R extends StoredRecord>(record: R): R | null {
    const items = this.#itemsOf(classOf(record));
    const id = items.presentId(record.id, uuidOf(record));
    return (items.records.find((other) => other.id === id) as R | undefined) ?? null;
  }

  findByUuid<R extends RecordBase & { uuid: string | null }>(
    type: RecordClass<R>,
    uuid: string | null,
  ): R | null {
    return uuid === null ? null : (this.list(type).find((record) => record.uuid === uuid) ?? null);
  }

  /** Stores a new record, which has its id from then on. */
  add(record: StoredRecord, changedBy: ChangedBy = 'driver'): void {
    const items = this.#itemsOf(classOf(record));
    if (changedBy === 'driver') {
      this.#requireDriver();
      if (record instanceof Driver) throw new Error(`Adding new DRIVER: ${record.id}`);
      if (record instanceof DriverSetting && this.#settingsLike(record).length > 0) {
        throw new Error(`Trying to save driver setting [${record.key}] which already exists.`);
      }
      const stored = this.#store(() => items.dao.persist(record.copy()));
      becomeLike(record, stored);
    }
    this.#takeOver(items, record, 'CacheEntityAdded', changedBy);
    this.with.events.fire('RecordChanges', { entity: record, isGone: false, changedBy });
  }

  /** Stores the state of a copy. */
  update(record: StoredRecord, changedBy: ChangedBy = 'driver'): void {
    const items = this.#itemsOf(classOf(record));
    if (changedBy === 'driver') {
      this.#requireDriver();
      record.id = items.presentId(record.id, uuidOf(record));
      const stored = this.#store(() => items.dao.merge(this.#withOthers(record)));
      becomeLike(record, stored);
    }
    this.with.events.fire('RecordChanges', { entity: record, isGone: false, changedBy });
    this.#takeOver(items, record, 'CacheEntityUpdated', changedBy);
  }

  /** What the driver has left alone in his copy is by now as others have made it. */
  #withOthers<R extends StoredRecord>(record: R): R {
    const [origin, present] = [originOf(record), this.with.stores.live.heldFor(record)];
    if (!origin || !present || origin === originOf(present)) return record;
    return merged(present, record, new (classOf(record))(origin));
  }

  /** Stores what the driver has entered: as a new record, unless it is one already. */
  save(record: StoredRecord): void {
    if (record.id === null) this.add(record);
    else this.update(record);
  }

  /** The driver deletes a record with all its versions, the server one of them. */
  remove(record: StoredRecord, changedBy: ChangedBy = 'driver'): void {
    const items = this.#itemsOf(classOf(record));
    this.with.events.fire('RecordChanges', { entity: record, isGone: true, changedBy });
    let gone = [record];
    if (changedBy === 'driver') {
      record.id = items.presentId(record.id, uuidOf(record));
      gone = items.allVersions(record);
      for (const version of gone) items.dao.remove(version);
    }
    const removed = items.drop([record, ...gone]);
    this.#notify(items, changedBy, () => this.with.events.fire('CacheEntityDeleted', { entity: removed }));
  }

  /**
   * A record has another id, under which the store holds it already. Forms that were opened before go on with the same
   * record.
   */
  idChanged(type: RecordClass, oldId: Long, newId: Long): void {
    this.#itemsOf(type).idChanged(oldId, newId);
  }

  /** The types whose records phone and server keep in agreement. */
  get exchangedTypes(): RecordClass[] {
    return this.#itemCaches.flatMap(({ type }) => (notExchanged.includes(type) ? [] : [type]));
  }

  /** The types of which the server lacks a change that the driver has made. */
  unsentTypes(): RecordClass[] {
    return this.exchangedTypes.filter((type) => unsentRecords(this.with.stores, type).length > 0);
  }

  hasUnsentChanges(): boolean {
    return this.unsentTypes().length > 0;
  }

  /** A form may still be at work when its driver has signed out; the next one must not find what it saves. */
  #requireDriver(): void {
    this.with.account.driverUuid();
  }

  /**
   * Says in a driver's words why a change is refused. Where there is no room for it, the next clean-up of the storage does
   * not wait for tomorrow.
   */
  #store<R>(change: () => R): R {
    try {
      return change();
    } catch (error) {
      if (error instanceof EntityRemovedError) {
        throw new Error('This record has been deleted.', { cause: error });
      }
      if (!isStorageFull(error)) throw error;
      this.with.keys.remove('last.db.cleanup');
      throw new Error('The storage is full. Try again in a minute.', { cause: error });
    }
  }

  /** Puts the record into its list as the store holds it. */
  #takeOver(
    items: ItemCache,
    record: StoredRecord,
    event: 'CacheEntityAdded' | 'CacheEntityUpdated',
    changedBy: ChangedBy,
  ): void {
    const held = this.with.stores.live.heldFor(record);
    if (!held) {
      items.drop([record]);
      return;
    }
    if (held instanceof DriverSetting) {
      // One that was made here before the server's own arrived.
      const doubles = this.#settingsLike(held);
      for (const double of doubles) items.dao.remove(double);
      items.drop(doubles);
    }
    items.put(held);
    this.#notify(items, changedBy, () => this.with.events.fire(event, { entity: held }));
  }

  #settingsLike({ id, key }: DriverSetting): DriverSetting[] {
    return this.list(DriverSetting).filter((other) => other.key === key && other.id !== id);
  }

  #notify(items: ItemCache, changedBy: ChangedBy, tell: () => void): void {
    const session = this.#session;
    this.with.clock.after(noticeDelay, () => {
      if (this.#session !== session) return;
      // The first synchronisation is told at its end, but what these accounts change meanwhile is announced once.
      if (this.#eventsEnabled || items.type === Driver) tell();
      if (changedBy === 'driver') this.with.events.fire('SyncRequired', { entityTypeName: items.type.type });
    });
  }

  #itemsOf(type: RecordClass): ItemCache {
    const items = this.#itemCaches.find(
      ({ dao }) => type === dao.recordClass || type.prototype instanceof dao.recordClass,
    );
    if (!items) throw new Error(`No log cache for type : ${type.type}`);
    return items;
  }
}

/** A copy that was stored says what is stored, and counts as made from that. */
function becomeLike(copy: StoredRecord, stored: StoredRecord): void {
  const state = originOf(stored);
  if (state) setOrigin(Object.assign(copy, state), state);
}
