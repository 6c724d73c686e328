import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { registrationOf, signInNamePrefix } from '../server/testing/accounts.ts';
import { TestServer } from '../server/testing/TestServer.ts';
import { type Clock, systemClock } from '../src/platform/clock.ts';
import { MemoryStorage } from '../src/platform/storage.ts';
import { DriverContact, MessagePost } from '../src/records/index.ts';
import { Remote } from '../src/remote/Remote.ts';
import { serverAddress } from '../src/remote/serverAddress.ts';

let server: TestServer;
let address: string;
const remotes: Remote[] = [];
beforeEach(async () => {
  server = new TestServer();
  address = serverAddress(await server.listen(), 'bus');
});
afterEach(() => {
  for (const remote of remotes.splice(0)) remote.stop();
  server.close();
});

/** Nobody wants to wait for the pauses between two attempts. */
const hastyClock: Clock = {
  now: systemClock.now,
  after: (delay, action) => systemClock.after(delay / 20, action),
};

/** The connection of a driver's phone, who has just signed up. */
async function signUp(email: string): Promise<Remote> {
  const remote: Remote = new Remote({
    http: fetch,
    clock: hastyClock,
    storage: new MemoryStorage(),
    address,
    watchNetwork: () => () => {},
    reLogin: () => {
      if (remote.signInNumber === 0)
        remote.call(
          'login',
          [`${signInNamePrefix}${email}`, 'secret'],
          () => {},
          () => {},
        );
    },
  });
  remotes.push(remote);
  await remote.ask('registerDriver', registrationOf(email));
  await remote.ask('login', `${signInNamePrefix}${email}`, 'secret');
  return remote;
}

test('two drivers write to each other, and go on after a restart of the server', async () => {
  const [ann, ben] = [await signUp('ann@example.com'), await signUp('ben@example.com')];
  const heard = vi.fn();
  ben.bus.subscribe('ben@example.com@ben@example.com', (received) => heard(received.get('CommandType')));

  await ann.ask('addDriverContact', 'ben@example.com', 'Ben', 'Lee');
  await vi.waitFor(() => expect(heard).toHaveBeenCalledWith('DRIVER_CONTACT_ADDED'), 20_000);
  const [request] = server.operator.services.records.all(DriverContact);
  await ben.ask('acceptDriverContact', request ?? null);

  server.restart();
  const post = new MessagePost({
    assetUuid: 'ann@example.com@ann@example.com',
    recipientUuid: 'ben@example.com@ben@example.com',
    message: 'Hello',
    time: 1,
  });
  await expect(ann.ask('postMessage', post)).resolves.toMatchObject({ senderDisplayName: 'Ann Lee' });
  await vi.waitFor(() => expect(heard).toHaveBeenCalledWith('MESSAGE_POST_ADDED'), 20_000);
  await expect(
    ben.ask('getMessagesForDrivers', ['ben@example.com@ben@example.com'], 0, 20),
  ).resolves.toMatchObject([{ message: 'Hello' }]);
});
