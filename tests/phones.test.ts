import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { registrationOf } from '../server/testing/accounts.ts';
import { TestServer } from '../server/testing/TestServer.ts';
import { systemClock } from '../src/platform/clock.ts';
import { MemoryStorage } from '../src/platform/storage.ts';
import { DriverSetting, FuelLogEvent, Manager, MessagePost } from '../src/records/index.ts';
import { serverAddress } from '../src/remote/serverAddress.ts';
import { App } from './simulation/Phone.ts';

const email = 'ann@example.com';
const driver = `${email}@${email}`;
const manager = new Manager({ accountId: email, assetId: 'Max', uuid: 'manager', firstName: 'Max' });

let server: TestServer;
let apps: App[];
beforeEach(async () => {
  server = new TestServer();
  const address = serverAddress(await server.listen(), 'bus');
  apps = Array.from({ length: 2 }, () => {
    const app = new App({ clock: systemClock, http: fetch, storage: new MemoryStorage() }, address);
    app.start();
    return app;
  });
});
afterEach(() => {
  for (const app of apps) {
    app.tasks.stop();
    app.remote.stop();
  }
  server.close();
});

/** On a busy machine, too. */
const soon = { timeout: 60_000, interval: 20 };

test('a driver signs up, has the same records on both phones, and answers a message', async () => {
  const [first, second] = apps as [App, App];
  await first.remote.ask('registerDriver', registrationOf(email));
  server.operator.put(manager);
  for (const app of apps) await app.signIn(email, 'secret');
  // A new driver's settings are written after the first synchronisation, and go to the server one by one.
  await vi.waitFor(() => {
    const hasSettings = ({ cache, sync }: App) =>
      cache.list(DriverSetting).length > 0 && !cache.hasUnsentChanges() && sync.currentItem() === null;
    expect(apps.every(hasSettings)).toBe(true);
  }, soon);

  const event = new FuelLogEvent({ assetUuid: driver, uuid: 'one', time: Date.now(), comments: 'Omaha' });
  first.cache.add(event);
  const onSecond = () => second.cache.findByUuid(FuelLogEvent, 'one');
  await vi.waitFor(() => expect(onSecond()?.comments).toBe('Omaha'), soon);
  second.cache.update(Object.assign(onSecond()?.copy() ?? event, { comments: 'Lincoln' }));
  await vi.waitFor(() => expect(first.cache.findByUuid(FuelLogEvent, 'one')?.comments).toBe('Lincoln'), soon);

  const texts = ({ daos }: App) =>
    daos.MessagePost.findByAssetUuidOrRecipientUuid(driver).map(({ message }) => message);
  const post = { assetUuid: 'manager', recipientUuid: driver, message: 'Where are you?', time: Date.now() };
  server.operator.post(new MessagePost(post));
  await vi.waitFor(() => expect(texts(first)).toEqual(['Where are you?']), soon);
  const answer = { assetUuid: driver, recipientUuid: 'manager', message: 'In Lincoln.', time: Date.now() };
  first.messages.postMessage(new MessagePost(answer));
  await vi.waitFor(() => {
    expect(server.operator.services.records.all(MessagePost).map(({ message }) => message)).toEqual(
      texts(first).toReversed(),
    );
  }, soon);
});
