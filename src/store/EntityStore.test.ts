/*
 * Exercises the entity stores from the outside, through a simulated phone whose storage outlives
 * each start of the app. A test usually changes records through one start and reads them through a
 * second one, because only the second has empty memory and must rely on the stored text. The
 * storage counts its changes and can be made to refuse them, which shows both needless writes and
 * what a failed write leaves behind. Ids depend on random draws that the tests supply, so expected
 * ids are exact numbers. The tests cover the text of entries, the life of a record, ids, full
 * storage, damaged entries and credentials.
 */
import { afterEach, describe, expect, test, vi } from 'vitest';
import { FailingStorage } from '../platform/testing/FailingStorage.ts';
import {
  Account,
  CargoLogEvent,
  Carrier,
  DutyStatusLogEvent,
  DutyStatusNotification,
  type Field,
  FuelLogEvent,
  LocalImage,
  LocalUser,
  Location,
  LogEvent,
  Notification,
  type RecordBase,
  ReportFile,
  ScaleLogEvent,
  SyncLog,
  storedTypes,
} from '../records/index.ts';
import { EntityDao } from './EntityDao.ts';
import { EntityExistsError, type EntityStore, openStores } from './EntityStore.ts';
import { createCipher } from './secrets.ts';

/**
 * Shared by the starts of a phone, so that a credential encrypted in one start can be read in the
 * next.
 */
const cipher = createCipher(new Uint8Array(32));

/** A phone whose app can be started again. */
class Phone {
  /**
   * Belongs to the phone and not to a start: a second `start` finds the entries of the first, but
   * none of its held objects, removal marks or unflushed changes.
   */
  readonly storage = new FailingStorage();

  /** The first id is 1, unless chance has it otherwise. */
  start(chance = [0]) {
    // Draws are taken from the front of the list, then 0.5 for good. The default list is made anew
    // for each call, so each start without an argument draws 0 first.
    return openStores(this.storage, cipher, () => chance.shift() ?? 0.5);
  }
  /** All but the room that is reserved for notes. */
  entries(): [string, string][] {
    const keys = Array.from({ length: this.storage.length }, (_, index) => this.storage.key(index) ?? '');
    return keys.filter((key) => key !== 'reserved-room').map((key) => [key, this.storage.getItem(key) ?? '']);
  }
}

// Without this the silenced `console.error` of the damaged-entry test would stay silent in the
// tests after it.
afterEach(() => vi.restoreAllMocks());

/** A value of the field's kind that shows whether anything is lost on the way. */
function sample({ kind, name, enumeration }: Field): unknown {
  // The values sit where a careless conversion shows: text with characters that need escaping, a
  // long beyond 2 ** 53 that a detour through a number would print as 4611686018427388000, a
  // double that prints with an exponent, and bytes at both ends of their range.
  switch (kind) {
    case 'text':
      return `${name} "é\\\n\u2028\u0001`;
    case 'long':
      return 2n ** 62n;
    case 'instant':
    case 'date':
      return -1_700_000_000_123;
    case 'int':
      return -7;
    case 'double':
      return 1.5e-7;
    case 'boolean':
      return true;
    case 'enumeration':
      return enumeration?.names.at(-1);
    case 'bytes':
      return Uint8Array.of(0, 200, 255, 7);
    default:
      return null;
  }
}

test.each(storedTypes.map((type) => [type.type, type] as const))('%s comes back whole', (_name, type) => {
  // A field without a store name is not written, so a value in it could not come back and the
  // comparison would fail for no reason.
  const stored = type.fields.filter((field) => field.storeName !== null);
  const full = new type(Object.fromEntries(stored.map((field) => [field.name, sample(field)])));
  const id = Reflect.get(full, type.identifier?.name ?? '');
  const phone = new Phone();
  phone.start().live.persist(full);
  // The second start has no held object for this id, so `find` has to build the record from the
  // entry's text.
  const back = phone.start().live.find(type, id);
  expect(back).toEqual(full);
  expect(back?.copy()).toEqual(full);

  const empty = new type(Object.fromEntries(stored.map(({ name }) => [name, null])));
  const { identifier } = type;
  // The identifier must be set again after everything became null, since the store treats a null
  // id as a request for a new one.
  if (identifier) Object.assign(empty, { [identifier.name]: identifier.kind === 'long' ? 5 : '5' });
  const other = new Phone();
  const held = other.start().live.merge(empty);
  // `held` already has the values as read back from the written text, defaults in place of nulls
  // included. A restart must arrive at the same ones.
  expect(other.start().live.heldFor(empty)).toEqual(held);
});

test('entries have exactly these texts', () => {
  const phone = new Phone();
  const { live, expected } = phone.start();
  // The id is part of the key, so its escaping decides whether an entry is found again: U+001F
  // becomes an escape with capital digits, U+00AD one with small digits, while U+007F and the
  // slash stay as they are.
  const image = new LocalImage({ recordId: 'a"\u001f\u007f\u00ad\t/é', dateStored: 42, savedRemote: true });
  live.persist(image);
  expected.merge(new Location({ id: 17, latitude: Number.NaN, speed: 1e21, timestamp: -3 }));
  live.persist(
    new Account({ accountType: 'Driver', createdDate: 1e21 / 1e9, agreedToTerms: false, email: '\u2028' }),
  );
  // Existing entries are found by these exact keys, so a changed space, member order or escape
  // would lose them. Longs and instants stand in quotes, doubles don't: the timestamp -3 is
  // written as "-3", the speed 1e21 as 1e+21 and the latitude NaN as 0.
  expect(phone.entries()).toEqual([
    [
      '{"entityType":"com.kovrelin.transportation.driver.client.LocalImage", "id":"a\\"\\u001F\u007f\\u00ad\\t/é"}',
      '{"recordId":"a\\"\\u001F\u007f\\u00ad\\t/é", "savedRemote":true, "dateStored":"42"}',
    ],
    [
      'expected-state:{"entityType":"com.kovrelin.transportation.driver.client.geolocation.Location", "id":"17"}',
      '{"id":"17", "latitude":0, "longitude":0, "accuracy":0, "timestamp":"-3", "altitude":0, "speed":1e+21, "bearing":0}',
    ],
    [
      '{"entityType":"com.kovrelin.transportation.assets.Account", "id":"1"}',
      '{"id":"1", "accountId":null, "accountType":"Driver", "phoneNumber":null, "email":"\\u2028", ' +
        '"createdDate":"1000000000000", "createdBy":null, "agreedToTerms":false, "allowedCorrespondence":null, ' +
        '"companyName":null}',
    ],
  ]);
});

test('an entry may lack members, name unknown ones, and hold null', () => {
  const phone = new Phone();
  const key = '{"entityType":"com.kovrelin.transportation.assets.Carrier", "id":"3"}';
  // The field `status` is stored under the name assetStatus, which makes the member "status" here
  // an unknown one that must not overwrite 'Active'. The member "toString" would hide the
  // inherited method if it were copied onto the record.
  phone.storage.setItem(key, '{"id":"3", "assetStatus":"Active", "version":null, "status":5, "toString":1}');
  const carrier = phone.start().live.find(Carrier, 3);
  expect(carrier).toMatchObject({ status: 'Active', version: null, deleted: false });
  expect(Object.hasOwn(carrier ?? {}, 'toString')).toBe(false);
  // The stored carrier has no accountId, yet a null parameter doesn't match it: no comparison with
  // null holds.
  expect(phone.start().live.query('findCarrierByAccountId', { accountId: null })).toEqual([]);
});

describe('the life of a record', () => {
  test('a new record is stored once, under an id of its own', () => {
    const phone = new Phone();
    const { live } = phone.start();
    // An id of 0 counts as none, just like null, so `persist` replaces it with 1.
    const first = new Carrier({ id: 0, name: 'First' });
    expect(live.persist(first)).toBe(first);
    expect(first.id).toBe(1);
    expect(live.persist(new Carrier()).id).toBe(2);
    // The store already holds this very object and returns it without writing, which leaves the
    // count at two changes. A copy with the same id is another object and is refused, after a
    // restart too.
    live.persist(first);
    expect(phone.storage.changes).toBe(2);
    expect(() => live.persist(first.copy())).toThrow(EntityExistsError);
    expect(() => phone.start().live.persist(first.copy())).toThrow(EntityExistsError);
  });

  test('merging a copy changes the held record and leaves the copy apart', () => {
    const phone = new Phone();
    const { live } = phone.start();
    const copy = new Carrier({ name: 'New' });
    const held = live.merge(copy);
    expect(held).not.toBe(copy);
    // The new id is set on the copy as well. That is why the second merge below finds the held
    // record instead of creating another.
    expect(held.id).toBe(copy.id);
    copy.name = 'Newer';
    expect(live.merge(copy)).toBe(held);
    expect(held.name).toBe('Newer');
    expect(phone.start().live.find(Carrier, 1)?.name).toBe('Newer');
  });

  test('changes of held records are written by flush, and only those', () => {
    const phone = new Phone();
    const { live } = phone.start();
    const [changed, moved] = [live.persist(new Carrier()), live.persist(new Carrier())];
    // NaN differs even from itself and would look modified at every flush. The held record gets
    // the value as read back, so the flush below finds nothing to write.
    live.persist(new Location({ speed: Number.NaN }));
    const written = phone.storage.changes;
    live.flush();
    expect(phone.storage.changes).toBe(written);

    changed.name = 'Changed';
    // Merging the held object itself writes nothing; its change waits for `flush`.
    live.merge(changed);
    expect(phone.storage.changes).toBe(written);
    moved.id = 77;
    live.persist(new Carrier()).name = 'Third';
    // The flush goes through all rows before it throws, so the moved id of the second carrier
    // keeps neither the first nor the third from being written. The entry under id 2 stays as it
    // was.
    expect(() => live.flush()).toThrow(
      'Detected ID attribute change in managed entity. Expected ID: 2; Actual ID: 77',
    );
    const names = phone
      .start()
      .live.query('findCarrierAll', {})
      .map(({ name }) => name);
    expect(names).toEqual(['Changed', null, 'Third']);
  });

  test('a removed record stays away until it is stored anew or forgotten', () => {
    const { live } = new Phone().start();
    const held = live.persist(new Carrier({ name: 'Old' }));
    const copy = held.copy();
    // Only the held object may be removed here; a copy with the same id is refused.
    expect(() => live.remove(copy)).toThrow("Entities can't transition from DETACHED to REMOVE");
    live.remove(held);
    expect(live.find(Carrier, 1)).toBeNull();
    expect(() => live.merge(copy)).toThrow('Cannot merge removed entity Old');
    // There is no held record left to let go of, so this merely forgets the removal, and the next
    // merge is accepted.
    live.detach(copy);
    const again = live.merge(copy);
    expect(live.heldFor(copy)).toBe(again);
    live.remove(again);
    // Unlike `merge`, `persist` doesn't ask whether the record was removed. It stores the object
    // and clears the mark.
    expect(live.persist(copy)).toBe(copy);
  });

  test('a state that is put replaces whatever is there', () => {
    const phone = new Phone();
    const { live } = phone.start();
    const stored = () => phone.start().live.find(Carrier, 1)?.name;
    const held = live.put(new Carrier({ id: 1, name: 'First' }));
    // Array elements are evaluated from left to right, so `stored()` reads the entry before the
    // next `put` replaces it.
    expect([stored(), live.put(new Carrier({ id: 1, name: 'Copy' }))]).toEqual(['First', held]);
    // `put` writes even the held object at once, where `merge` would leave its change to `flush`.
    expect([stored(), live.put(Object.assign(held, { name: 'Changed' }))]).toEqual(['Copy', held]);
    expect(stored()).toBe('Changed');
    // `drop` looks up the held record first, so a copy will do, and the removal mark it leaves
    // doesn't stop the `put` that follows.
    live.drop(held.copy());
    expect(stored()).toBeUndefined();
    live.put(new Carrier({ id: 1, name: 'Again' }));
    expect(stored()).toBe('Again');
  });

  test('a detached record is read afresh', () => {
    const { live } = new Phone().start();
    const held = live.persist(new Carrier({ name: 'Stored' }));
    // This change is lost on purpose: after `detach` the store no longer knows the object, and the
    // next lookup builds a new one from the stored values.
    held.name = 'Never written';
    live.detach(held);
    expect(live.heldFor(held)).not.toBe(held);
    expect(live.find(Carrier, held.id)?.name).toBe('Stored');
  });

  test('a base type finds its kinds', () => {
    const phone = new Phone();
    const { live } = phone.start();
    const scale = live.persist(new ScaleLogEvent());
    expect(live.find(LogEvent, scale.id)).toBe(scale);
    expect(live.find(FuelLogEvent, scale.id)).toBeNull();
    expect(phone.start().live.find(LogEvent, scale.id)).toBeInstanceOf(ScaleLogEvent);
  });

  // Each record fails at another step: no id can be generated, the type has no identifier, a value
  // has the wrong kind, an enum name is unknown, or the long is one above the 64-bit maximum of
  // 9223372036854775807. The message for a credential leaves out the value, while the one for a
  // name quotes it.
  test.each<[record: RecordBase, message: string]>([
    [new LocalUser(), 'Not a generated attribute'],
    [
      new CargoLogEvent({ id: 4 }),
      'com.kovrelin.transportation.assets.data.log.CargoLogEvent is not a known entity type',
    ],
    [new Carrier({ name: 5 as never }), "I don't know how JSONify 5 (number)"],
    [new Carrier({ status: 'Sold' as never }), 'Enum constant undefined: Sold'],
    [new Carrier({ id: 2n ** 63n }), 'For input string: "9223372036854775808"'],
    [
      new LocalUser({ accountId: '7', password: 123 as never }),
      "I don't know how JSONify a credential (number)",
    ],
  ])('%s cannot be stored', (record, message) => {
    const phone = new Phone();
    // An Error object makes `toThrow` compare the whole message; a string would be satisfied by a
    // part of it.
    expect(() => phone.start().live.persist(record)).toThrow(new Error(message));
    expect(() => phone.start().live.merge(record)).toThrow(new Error(message));
    expect(phone.entries()).toEqual([]);
  });
});

describe('ids', () => {
  test('no kind of log event takes the id of another, no notification that of another', () => {
    const { live } = new Phone().start();
    const events = [new FuelLogEvent(), new DutyStatusLogEvent(), new LogEvent(), new FuelLogEvent()];
    // `find` with the base type looks through all kinds for one id, so two kinds sharing an id
    // would hide one of the events.
    expect(new Set(events.map((event) => live.persist(event).id)).size).toBe(4);
    const notifications = [new Notification(), new DutyStatusNotification()];
    expect(new Set(notifications.map((each) => live.persist(each).id)).size).toBe(2);
    // The four events stored before don't push this up: notifications are numbered apart from log
    // events.
    expect(notifications[0]?.id).toBe(1);
  });

  test('after a restart they go on past those in use, here or in the expected state', () => {
    const phone = new Phone();
    const { live, expected } = phone.start();
    const held = live.persist(new Carrier());
    expected.merge(held);
    live.remove(held);
    // The restart has forgotten the removal, so the entry in the expected state is the only trace
    // of id 1. A draw of 0 would otherwise give 1 again.
    expect(phone.start([0, 0, 0.0015]).live.persist(new Carrier()).id).toBe(2);
  });

  test('each start of the app gives others', () => {
    // The draw decides where numbering begins: 0.25 leads to 250,000,000. A draw of 0 gives 1,
    // because 0 would count as no id.
    const ids = [0, 0.25, 0.999].map((chance) => new Phone().start([chance]).live.persist(new Carrier()).id);
    expect(ids).toEqual([1, 250_000_000, 999_000_000]);
  });

  test('a deleted record leaves its id to nobody while the app runs', () => {
    const phone = new Phone();
    phone.start().live.persist(new Carrier());
    const { live } = phone.start();
    live.remove(live.find(Carrier, 1) ?? new Carrier());
    // If 1 were given out again, storing the new carrier would clear the removal mark, and a late
    // copy of the deleted one could be merged into it.
    expect(live.persist(new Carrier()).id).toBe(501);
  });
});

test.each<[change: string, (store: EntityStore, held: Carrier) => unknown]>([
  ['a new record', (store) => store.persist(new Carrier({ name: 'New' }))],
  ['a new copy', (store) => store.merge(new Carrier({ name: 'New' }))],
  ['a changed copy', (store, held) => store.merge(new Carrier({ id: held.id, name: 'New' }))],
  ['a deletion', (store, held) => store.remove(held)],
  ['a deleted copy', (store, held) => new EntityDao(store, Carrier).remove(held.copy())],
  ['everything', (store) => store.removeAll()],
])('a full storage changes nothing: %s', (_name, change) => {
  const phone = new Phone();
  const { live } = phone.start();
  const held = live.persist(new Carrier({ name: 'Held' }));
  live.persist(new Carrier({ name: 'Other' }));
  // Copies are needed because the store hands out the same objects each time; a later change would
  // show in the remembered list too, and the comparison would prove nothing.
  const inMemory = () => live.query('findCarrierAll', {}).map((carrier) => carrier.copy());
  const [stored, known] = [phone.entries(), inMemory()];

  // From here the storage refuses the very next change. As memory follows only after the storage
  // has accepted, both must stay as they were.
  phone.storage.changesLeft = 0;
  expect(() => change(live, held)).toThrow('The storage is full.');
  expect(phone.entries()).toEqual(stored);
  expect(inMemory()).toEqual(known);

  phone.storage.changesLeft = Number.POSITIVE_INFINITY;
  // The same change must succeed once there is room, which shows that the refusal left no
  // half-made state in the way.
  change(live, live.find(Carrier, held.id) ?? held);
  expect(phone.entries()).not.toEqual(stored);
  expect(phone.start().live.query('findCarrierAll', {})).toEqual(inMemory());
});

test('a record that a full storage refused has no id yet, and a change waits for the next flush', () => {
  const phone = new Phone();
  const { live } = phone.start();
  const held = live.persist(new Carrier({ name: 'Held' }));
  phone.storage.changesLeft = 0;
  const refused = new Carrier();
  expect(() => live.persist(refused)).toThrow();
  // A new id is set before the write and taken back when it fails. Otherwise the record would look
  // as if it had been stored.
  expect(refused.id).toBeNull();
  held.name = 'Changed';
  // The row keeps its old values when the write fails, so the record still counts as modified and
  // the later flush writes it.
  expect(() => live.flush()).toThrow();
  phone.storage.changesLeft = Number.POSITIVE_INFINITY;
  live.flush();
  expect(phone.start().live.find(Carrier, held.id)?.name).toBe('Changed');
});

test('a phone without room starts again with all that it had when its app ended in the middle of a change', () => {
  // Twelve runs allow 0 to 11 further changes, so the storage gives out at a different point of
  // the double removal each time.
  const found = Array.from({ length: 12 }, (_, changesLeft) => {
    const phone = new Phone();
    phone.storage.roomLeft = 139_000;
    const { expected, live, together } = phone.start();
    const held = live.persist(new Carrier({ name: '.'.repeat(45_000) }));
    expected.put(held);
    phone.storage.changesLeft = changesLeft;
    try {
      together(() => {
        // `drop` suits both stores: the expected store holds an object of its own, and `remove`
        // would refuse the live one.
        expected.drop(held);
        live.drop(held);
      });
    } catch {}
    // The app is taken to have ended here. The next start needs a working storage to take back
    // what was unfinished.
    phone.storage.changesLeft = Number.POSITIVE_INFINITY;
    const next = phone.start();
    return [next.expected, next.live].map((store) => store.find(Carrier, held.id) !== null).join();
  });
  // Comparing sets demands both outcomes: some runs must stop too early and some must finish. A
  // mixed 'true,false' would mean that only half of the change survived.
  expect(new Set(found)).toEqual(new Set(['true,true', 'false,false']));
});

test('signing out empties a store and leaves what else is stored', () => {
  const phone = new Phone();
  const { live, expected } = phone.start();
  // Three kinds of key that name no known record type: plain text, broken JSON, and a well-formed
  // key of an unknown type.
  const foreign: [string, string][] = [
    ['last.db.cleanup', '5'],
    ['{no JSON', '{}'],
    ['{"entityType":"com.example.Unknown", "id":"1"}', '{}'],
  ];
  for (const [key, value] of foreign) phone.storage.setItem(key, value);
  const carrier = live.persist(new Carrier());
  expected.merge(carrier);
  live.removeAll();
  expect(live.find(Carrier, 1)).toBeNull();
  expect(expected.find(Carrier, 1)).toEqual(carrier);
  expected.removeAll();
  expect(phone.entries()).toEqual(foreign);
  // Emptying the store leaves no removal marks, so an old copy may be merged again, which `remove`
  // would have prevented.
  expect(live.merge(carrier)).toEqual(carrier);
});

test('a damaged entry is passed over but not taken for deleted, and a new copy mends it', () => {
  const log = vi.spyOn(console, 'error').mockImplementation(() => {});
  const phone = new Phone();
  phone.start().live.persist(new Carrier({ name: 'Sound' }));
  // Under the ids 2 to 5: text cut short, a long that is no number, an unknown enum name, and
  // valid JSON without an id. The word "private" stands for stored content that must not reach the
  // log.
  const damaged = [
    '{"id":"2", "name":',
    '{"id":"3", "version":"private"}',
    '{"id":"4", "assetStatus":"private"}',
    '[]',
  ];
  damaged.forEach((value, index) => {
    phone.storage.setItem(
      `{"entityType":"com.kovrelin.transportation.assets.Carrier", "id":"${index + 2}"}`,
      value,
    );
  });
  const { live } = phone.start();
  expect(live.query('findCarrierAll', {}).map(({ name }) => name)).toEqual(['Sound']);
  expect(log.mock.calls.flat().join()).toMatch(/Carrier", "id":"2"/);
  // One message for each damaged entry, although the entries are used several times: they are read
  // once per start.
  expect(log).toHaveBeenCalledTimes(4);
  expect(log.mock.calls.flat().join()).not.toContain('private');

  expect(live.find(Carrier, 2)).toBeNull();
  expect(live.hasEntry(Carrier, 2)).toBe(true);
  expect(() => live.persist(new Carrier({ id: 2 }))).toThrow(EntityExistsError);
  expect(live.merge(new Carrier({ id: 2, name: 'Mended' })).name).toBe('Mended');
  // Nobody can hold the record of a damaged entry, so any object with its id may remove it.
  live.remove(new Carrier({ id: 3 }));
  expect(live.hasEntry(Carrier, 3)).toBe(false);
});

describe('credentials', () => {
  const key = '{"entityType":"com.kovrelin.transportation.driver.client.LocalUser", "id":"7"}';

  test('stand in no entry in the clear', () => {
    const phone = new Phone();
    const { live } = phone.start();
    live.persist(new LocalUser({ accountId: '7', password: 'pässword', token: null }));
    const [, text = ''] = phone.entries()[0] ?? [];
    expect(text).toMatch(/"password":"enc1:[^"]+", "token":null/);
    expect(text).not.toContain('pässword');
    // Flush compares decrypted values, so the encrypted text doesn't make the record look changed.
    live.flush();
    expect(phone.storage.changes).toBe(1);
    expect(phone.start().live.find(LocalUser, '7')?.password).toBe('pässword');
  });

  test('an old plain one is encrypted at the next write', () => {
    const phone = new Phone();
    phone.storage.setItem(key, '{"accountId":"7", "password":"old"}');
    const { live } = phone.start();
    // The copy matters: merging the held object would write nothing, and the plain password would
    // stay in the entry.
    const user = live.find(LocalUser, '7')?.copy() ?? new LocalUser();
    expect(user.password).toBe('old');
    live.merge(user);
    expect(phone.storage.getItem(key)).not.toContain('old');
  });

  test('one that another key encrypted reads as none and stays until there is a new one', () => {
    const phone = new Phone();
    const other = createCipher(new Uint8Array(32).fill(1));
    const sealed = other.encrypt('secret');
    phone.storage.setItem(key, `{"accountId":"7", "password":"${sealed}"}`);
    const { live } = phone.start();
    const user = live.find(LocalUser, '7') ?? new LocalUser();
    expect(user.password).toBeNull();
    // The password is null here too, which must not be taken for a wish to delete it. The sealed
    // text is carried over from the entry being replaced, so the other key can still open it.
    live.merge(new LocalUser({ accountId: '7', firstName: 'Ann' }));
    expect(phone.storage.getItem(key)).toContain(sealed);
    expect(openStores(phone.storage, other).live.find(LocalUser, '7')).toMatchObject({
      firstName: 'Ann',
      password: 'secret',
    });
    live.merge(new LocalUser({ accountId: '7', password: 'new' }));
    expect(phone.storage.getItem(key)).not.toContain(sealed);
  });
});

test('a data-access object writes changes of held records at once and removes copies', () => {
  const phone = new Phone();
  const { live } = phone.start();
  const images = new EntityDao(live, LocalImage);
  const image = images.persist(new LocalImage({ recordId: 'r' }));
  // Changed but not flushed. The merge through the image object below must write the image alone,
  // so a restart still reads 0 here.
  live.persist(new SyncLog({ entityType: 'waits' })).failureCount = 3;
  image.savedRemote = true;
  expect(images.merge(image)).toBe(image);
  const restarted = phone.start().live;
  expect(restarted.find(LocalImage, 'r')?.savedRemote).toBe(true);
  expect(restarted.find(SyncLog, 'waits')?.failureCount).toBe(0);
  // The store itself refuses to remove a copy; the data-access object accepts one.
  images.remove(image.copy());
  expect(images.findAll()).toEqual([]);
});

test('bytes are not written again by every flush', () => {
  const phone = new Phone();
  const { live } = phone.start();
  // Arrays are compared by identity, so the held record must share its array with the stored
  // values. A separate one with equal bytes would count as a change at every flush.
  live.merge(new ReportFile({ fileData: Uint8Array.of(1, 2) }));
  live.flush();
  expect(phone.storage.changes).toBe(1);
});
