import { FailingStorage } from '../../platform/testing/FailingStorage.ts';
import { FakeClock } from '../../platform/testing/FakeClock.ts';
import {
  classOf,
  LocalUser,
  type LogEvent,
  type Long,
  type RecordBase,
  type StoredRecord,
  simpleName,
} from '../../records/index.ts';
import { createDaos } from '../../store/daos.ts';
import { openStores } from '../../store/EntityStore.ts';
import { createCipher } from '../../store/secrets.ts';
import { dateInZone, endOfDate, startOfDate } from '../../time/zones.ts';
import { LogCache } from '../cache/LogCache.ts';
import { AppEvents, type AppEventType } from '../events.ts';
import { StillToCome } from '../StillToCome.ts';
import { StorageKeys } from '../StorageKeys.ts';

export const zone = 'America/Chicago';
export const driverUuid = '77@77';

/** An instant of May 2024 at the home terminal: "20 13:30". */
export const at = (time: string): number =>
  Temporal.PlainDateTime.from(`2024-05-${time.replace(' ', 'T')}`).toZonedDateTime(zone).epochMilliseconds;

/** One run of the app with its cache. The next run finds what this one stored. */
export class TestPhone {
  readonly storage;
  readonly clock = new FakeClock(at('20 12:00'));
  readonly events = new AppEvents();
  readonly keys;
  readonly toCome: StillToCome;
  readonly stores;
  readonly daos;
  readonly cache: LogCache;
  readonly told: string[] = [];
  readonly dates = {
    getTerminalTimeZone: () => zone,
    dayStartDaysAgo: (days: number) => startOfDate(this.#today().subtract({ days }), zone),
    dayEndDaysAhead: (days: number) => endOfDate(this.#today().add({ days }), zone),
  };
  readonly account = {
    getLocalUser: () => this.stores.live.find(LocalUser, '77'),
    driverUuid: () => {
      if (!this.account.getLocalUser()) throw new Error('Nobody is signed in.');
      return driverUuid;
    },
  };

  /** A new phone has a driver signed in. */
  constructor(storage: FailingStorage | null = null) {
    this.storage = storage ?? new FailingStorage();
    this.keys = new StorageKeys(this.storage);
    this.toCome = new StillToCome(this.storage);
    this.stores = openStores(this.storage, createCipher(new Uint8Array(32)));
    this.daos = createDaos(this.stores.live);
    if (!storage) this.stores.live.persist(new LocalUser({ accountId: '77' }));
    this.cache = new LogCache(this);
  }

  /** Kills the app and starts it again. */
  restart(): TestPhone {
    this.storage.changesLeft = Number.POSITIVE_INFINITY;
    const phone = new TestPhone(this.storage);
    phone.cache.loadAll();
    return phone;
  }

  /** Notes what pages and synchronisation hear from now on, as "CacheEntityAdded FuelLogEvent". */
  listen(...types: AppEventType[]): void {
    for (const type of types) {
      this.events.on(type, (detail) => {
        const { entity, entityType, entityTypeName } = (detail ?? {}) as Record<string, unknown>;
        const about = entity ?? entityType ?? entityTypeName ?? '';
        this.told.push(`${type} ${simpleName(about as string | RecordBase)}`.trim());
      });
    }
  }

  /** Puts a record there as the synchronisation does when the server has it. */
  receive<R extends RecordBase>(record: R): R {
    const held = this.stores.live.put(record);
    this.stores.expected.put(held.copy());
    return held;
  }

  /** One that the server has under an id that was given to another record here, which gets a new one. */
  receiveWithIdOf(taken: StoredRecord, record: StoredRecord): void {
    const id = taken.id as Long;
    const moved = this.stores.live.move(taken, null);
    this.cache.idChanged(classOf(taken), id, moved.id as Long);
    this.cache.add(this.receive(Object.assign(record, { id })), 'server');
  }

  #today(): Temporal.PlainDate {
    return dateInZone(this.clock.now(), zone);
  }
}

let made = 0;
/** An event of the driver. */
export const event = <E extends LogEvent>(type: new (values: object) => E, values: Partial<E> = {}): E =>
  new type({
    uuid: `event-${++made}`,
    assetUuid: driverUuid,
    timezone: zone,
    time: at('20 08:00'),
    ...values,
  });
