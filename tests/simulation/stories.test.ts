import { beforeEach, expect, test, vi } from 'vitest';
import { registerDriver } from '../../server/accounts.ts';
import { storeNotification } from '../../server/messages.ts';
import { registrationOf } from '../../server/testing/accounts.ts';
import { TestServer } from '../../server/testing/TestServer.ts';
import type { Http } from '../../src/platform/http.ts';
import { Random } from '../../src/platform/testing/Random.ts';
import { slowLine } from '../../src/platform/testing/slowLine.ts';
import {
  CargoManifest,
  DriverCargoManifest,
  DriverLog,
  DutyStatusLogEvent,
  DutyStatusNotification,
  FuelLogEvent,
  LogEvent,
  Vehicle,
} from '../../src/records/index.ts';
import { NotificationManager } from '../../src/sync/NotificationManager.ts';
import { breakCalls, brokenAnswers } from './breakdowns.ts';
import { type App, Phone } from './Phone.ts';
import { SimulatedTime } from './SimulatedTime.ts';

const email = 'ann@example.com';
const assetUuid = `${email}@${email}`;
const second = 1000;
const minute = 60 * second;

let time: SimulatedTime;
let server: TestServer;
let phone: Phone;
/** Two phones of one driver, on which nothing is left to do. */
let first: App;
let other: App;
beforeEach(async () => {
  for (const method of ['info', 'error'] as const) vi.spyOn(console, method).mockImplementation(() => {});
  time = new SimulatedTime('2026-03-02T12:00:00Z');
  server = new TestServer({ clock: time });
  server.operator.change((services) => registerDriver(services, registrationOf(email)));
  const random = new Random(1);
  phone = new Phone('1', time, random, server.http);
  [first, other] = [phone.app, new Phone('2', time, random, server.http).app];
  for (const app of [first, other]) {
    app.start();
    app.signIn(email, 'secret');
    await time.pass(minute);
  }
});

test('every change shows on the other phone within two seconds, however soon it follows the one before', async () => {
  for (let pause = 0; pause <= 1000; pause += 50) {
    const records = [1, 2].map(
      () => new FuelLogEvent({ assetUuid, uuid: `${Math.random()}`, time: time.now() }),
    );
    for (const record of records) {
      first.cache.add(record);
      await time.pass(pause);
    }
    await time.pass(2 * second);
    const shown = records.filter(({ uuid }) => other.cache.findByUuid(FuelLogEvent, uuid));
    expect(shown, `${pause} ms`).toHaveLength(2);
  }
});

test('what the server has noticed is in the log once, though each phone enters it by itself', async () => {
  for (const app of [first, other]) new NotificationManager(app).registerTask();
  first.settings.setSetting('automatic.logging', 'Automatic');
  await time.pass(minute);
  const noticed = new DutyStatusNotification({ time: time.now(), timezone: 'UTC', status: 'Driving' });
  server.operator.change((services) => storeNotification(services, email, noticed));
  await time.pass(2 * minute);
  for (const { cache } of [first, other]) expect(cache.list(DutyStatusLogEvent)).toHaveLength(1);
});

test('a reported drive that the driver has deleted does not come back with a new phone', async () => {
  new NotificationManager(first).registerTask();
  first.settings.setSetting('automatic.logging', 'Automatic');
  await time.pass(minute);
  const noticed = new DutyStatusNotification({ time: time.now(), timezone: 'UTC', status: 'Driving' });
  server.operator.change((services) => storeNotification(services, email, noticed));
  await time.pass(2 * minute);
  const [drive] = first.cache.list(DutyStatusLogEvent);
  if (drive) first.cache.remove(drive);
  await time.pass(minute);

  const { app } = new Phone('3', time, new Random(3), server.http);
  new NotificationManager(app).registerTask();
  const entered = vi.fn();
  app.events.on('CacheEntityAdded', ({ entity }) => entity instanceof DutyStatusLogEvent && entered());
  app.start();
  app.signIn(email, 'secret');
  await time.pass(5 * minute);
  expect(entered).toHaveBeenCalledOnce();
  for (const { cache } of [first, other, app]) expect(cache.list(DutyStatusLogEvent)).toEqual([]);
});

test('over a slow line everything arrives, however long it takes, and what the driver does meanwhile goes out', async () => {
  const log = Array.from(
    { length: 170 },
    (_, index) => new FuelLogEvent({ assetUuid, uuid: `${index}`, time: time.now() - index * minute }),
  );
  server.operator.change(({ records }) => log.map((event) => records.put(event)));
  const picture = `data:image/jpeg;base64,${'A'.repeat(130_000)}`;
  first.remote.ask('addOrUpdate', `1-${email}`, picture);
  await time.pass(minute);

  // A tenth of what a phone gets at a truck stop, for a tenth of a driver's log and of a picture.
  const { app } = new Phone('slow', time, new Random(2), slowLine(server.http, time, 1000));
  const toasts: string[] = [];
  const toast = (text: string) => toasts.push(text);
  Object.assign(app, { toastError: toast, toastSuccess: toast });
  const secondsUntil = async (isDone: () => boolean) => {
    const start = time.now();
    while (!isDone() && time.now() - start < 10 * minute) await time.pass(second);
    return (time.now() - start) / second;
  };
  const addVehicle = (assetId: string) =>
    app.cache.add(new Vehicle({ accountId: email, uuid: assetId, assetId }));
  const isOnServer = (assetId: string) =>
    server.operator.services.records.all(Vehicle).some((vehicle) => vehicle.assetId === assetId);

  app.start();
  app.signIn(email, 'secret');
  await secondsUntil(() => app.sync.isExchanging(LogEvent));
  await time.pass(10 * second);
  addVehicle('during-log');
  expect(await secondsUntil(() => app.cache.list(FuelLogEvent).length === log.length)).toBeGreaterThan(90);
  expect(await secondsUntil(() => isOnServer('during-log'))).toBeLessThan(5);
  await time.pass(minute);

  let shown: string | null = null;
  app.remote.call('getRecordImageByRecordId', [`1-${email}`], (found) => {
    shown = found?.image ?? null;
  });
  await time.pass(10 * second);
  addVehicle('during-picture');
  expect(await secondsUntil(() => isOnServer('during-picture'))).toBeLessThan(5);
  expect(await secondsUntil(() => shown !== null)).toBeGreaterThan(90);
  await time.pass(minute);
  expect(shown).toBe(picture);
  expect(toasts).toEqual(['Sync complete!', 'Sync complete!']);
});

test.each(brokenAnswers)(
  'what the driver does next replaces what had arrived before the server broke (%#)',
  async (answer) => {
    let isBroken = true;
    breakCalls(server.operator, () => (isBroken ? { isCarriedOut: true, answer } : null));
    const link = new DriverCargoManifest({ driverUuid: assetUuid, pickupTime: time.now() });
    first.cache.add(link);
    await time.pass(10 * second);
    first.cache.update(Object.assign(link.copy(), { pickupComments: 'damaged' }));
    await time.pass(10 * second);
    isBroken = false;
    first.sync.syncAll();
    await time.pass(minute);
    other.sync.syncAll();
    await time.pass(minute);
    for (const { cache } of [first, other])
      expect(cache.list(DriverCargoManifest)).toMatchObject([{ pickupComments: 'damaged' }]);
  },
);

test('the server has everything that the driver has recorded, whenever it is dated', async () => {
  const { records } = server.operator.services;
  first.cache.add(new CargoManifest({ driverUuid: assetUuid, uuid: 'load', delivered: true }));
  first.cache.add(new FuelLogEvent({ assetUuid, uuid: 'fuel', time: time.now() + 100 * 60 * minute }));
  first.cache.add(new FuelLogEvent({ assetUuid, uuid: 'old', time: time.now() - 1000 * 60 * minute }));
  await time.pass(minute);
  expect([records.all(CargoManifest).length, records.all(FuelLogEvent).length]).toEqual([1, 2]);
  expect(first.cache.hasUnsentChanges()).toBe(false);
});

test('a truck that was deleted can be recorded again, whoever was restarted meanwhile', async () => {
  const truck = () => new Vehicle({ accountId: email, assetId: '12', uuid: `12@${email}` });
  first.cache.add(truck());
  await time.pass(10 * second);
  for (const known of first.cache.list(Vehicle)) first.cache.remove(known);
  await time.pass(10 * second);
  server.restart();
  phone.restart();
  phone.app.cache.add(truck());
  await time.pass(minute);
  other.sync.syncAll();
  await time.pass(minute);
  for (const { cache } of [phone.app, other]) expect(cache.list(Vehicle)).toHaveLength(1);
});

test('a truck that this app cannot read yet keeps nothing else from a new phone', async () => {
  server.operator.put(new Vehicle({ accountId: email, uuid: 'truck', fuelType: 'Diesel' }));
  server.operator.put(new FuelLogEvent({ assetUuid, uuid: 'fuel', time: time.now() }));
  const newerServer: Http = async (...request) => {
    const answer = await server.http(...request);
    if (answer.status !== 200) return answer;
    return new Response((await answer.text()).replaceAll('"Diesel"', '"Hydrogen"'), answer);
  };
  const { app } = new Phone('3', time, new Random(3), newerServer);
  app.start();
  app.signIn(email, 'secret');
  await time.pass(minute);
  expect([app.cache.list(Vehicle).length, app.cache.list(FuelLogEvent).length]).toEqual([0, 1]);
});

test('a truck at which the server breaks keeps nothing else from it', async () => {
  const { records } = server.operator.services;
  phone.network.quality = 'none';
  first.cache.add(new FuelLogEvent({ assetUuid, uuid: 'fuel', time: time.now() }));
  await time.pass(minute);
  const all = records.all.bind(records);
  records.all = (type) => {
    if (type === (Vehicle as unknown)) throw new Error('This truck is too much for me.');
    return all(type);
  };
  phone.network.quality = 'good';
  await time.pass(65 * minute);
  expect(all(FuelLogEvent)).toHaveLength(1);
});

test.each([
  ['without a line, after the other phone', 10, 'first'],
  ['without a line, before the other phone', 1, 'other'],
])('of two signatures under a day, the later one holds: %s', async (_, minutes, signedOn) => {
  const now = time.now();
  other.cache.add(new DriverLog({ assetUuid, uuid: 'head', time: now, trailerNumbers: 'T1' }));
  await time.pass(minute);
  phone.network.quality = 'none';
  const sign = (
    { cache }: App,
    driverSignature: string,
    certificationTime: number,
    trailerNumbers: string,
  ) => {
    const [head] = cache.list(DriverLog);
    if (head)
      cache.update(Object.assign(head.copy(), { driverSignature, certificationTime, trailerNumbers }));
  };
  sign(first, 'first', now + minutes * minute, 'T1, T2');
  sign(other, 'other', now + 5 * minute, 'T1, T3');
  await time.pass(minute);
  phone.network.quality = 'good';
  await time.pass(5 * minute);
  const trailerNumbers = signedOn === 'first' ? 'T1, T2' : 'T1, T3';
  for (const { cache } of [first, other])
    expect(cache.list(DriverLog)).toMatchObject([{ driverSignature: signedOn, trailerNumbers }]);
});
