import { beforeEach, expect, test, vi } from 'vitest';
import { registerDriver } from '../../server/accounts.ts';
import { storeNotification } from '../../server/messages.ts';
import { registrationOf } from '../../server/testing/accounts.ts';
import { TestServer } from '../../server/testing/TestServer.ts';
import { Random } from '../../src/platform/testing/Random.ts';
import { DutyStatusLogEvent, DutyStatusNotification, FuelLogEvent } from '../../src/records/index.ts';
import { NotificationManager } from '../../src/sync/NotificationManager.ts';
import { type App, Phone } from './Phone.ts';
import { SimulatedTime } from './SimulatedTime.ts';

const email = 'ann@example.com';
const assetUuid = `${email}@${email}`;
const second = 1000;
const minute = 60 * second;

let time: SimulatedTime;
let server: TestServer;
/** Two phones of one driver, on which nothing is left to do. */
let first: App;
let other: App;
beforeEach(async () => {
  for (const method of ['info', 'error'] as const) vi.spyOn(console, method).mockImplementation(() => {});
  time = new SimulatedTime('2026-03-02T12:00:00Z');
  server = new TestServer({ clock: time });
  server.operator.change((services) => registerDriver(services, registrationOf(email)));
  const random = new Random(1);
  [first, other] = ['1', '2'].map((name) => new Phone(name, time, random, server.http).app) as [App, App];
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
