import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { LocalUser } from '../records/index.ts';
import { AppEvents } from '../services/events.ts';
import { PushRegistration } from './PushRegistration.ts';

const variant = { variantId: 'variant', secret: 'secret' };
const settings = {
  serverAddress: 'https://push.example.com',
  senderId: '123456789012',
  android: variant,
  ios: variant,
};

const register = vi.fn();
let events: AppEvents;
let accountId: string;
beforeEach(() => {
  for (const method of ['info', 'error'] as const) vi.spyOn(console, method).mockImplementation(() => {});
  vi.stubGlobal('push', { register });
  register.mockReset();
  events = new AppEvents();
  accountId = 'ann';
});
afterEach(() => {
  vi.unstubAllGlobals();
  vi.restoreAllMocks();
});

const registration = (push = settings) =>
  new PushRegistration({ events, push, account: { getLocalUser: () => new LocalUser({ accountId }) } });
const aliases = () => register.mock.calls.map(([, , , { alias }]) => alias);

test('the phone is registered for each driver who signs in', () => {
  registration();
  events.fire('LocalUserAvailable');
  accountId = 'ben';
  events.fire('LocalUserAvailable');
  expect(aliases()).toEqual(['ann', 'ben']);
  expect(register.mock.lastCall?.[0]).toBe(Reflect.get(globalThis, 'onNotification'));
  const named = { variantID: 'variant', variantSecret: 'secret' };
  expect(register.mock.calls[0]?.[3]).toEqual({
    pushServerURL: 'https://push.example.com/ag-push/',
    sendMetricInfo: true,
    alias: 'ann',
    android: { senderID: '123456789012', ...named },
    ios: named,
  });
});

test('a registration that failed is not tried again before the sign-out', () => {
  const push = registration();
  events.fire('LocalUserAvailable');
  register.mock.calls[0]?.[2]();
  events.fire('LocalUserAvailable');
  expect(aliases()).toHaveLength(1);
  push.destroy();
  events.fire('LocalUserAvailable');
  expect(aliases()).toHaveLength(2);
});

test('nothing is registered without the settings of the build, or without the plug-in', () => {
  registration({ ...settings, ios: { ...variant, secret: null } } as never);
  events.fire('LocalUserAvailable');
  expect(register).not.toHaveBeenCalled();
  vi.unstubAllGlobals();
  registration();
  events.fire('LocalUserAvailable');
  expect(console.error).not.toHaveBeenCalled();
});
