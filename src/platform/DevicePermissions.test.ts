import { expect, test, vi } from 'vitest';
import { DevicePermissions } from './DevicePermissions.ts';

/** What the phone answers to a request, or that it fails. */
const phone = { location: 'granted', notifications: 'granted' };
const asked: string[] = [];

async function answer(permission: keyof typeof phone): Promise<string> {
  asked.push(permission);
  if (phone[permission] === 'fails') throw new Error('Location services are not enabled');
  return phone[permission];
}
vi.mock('@capacitor/core', async (original) => ({
  ...(await original<object>()),
  Capacitor: { getPlatform: () => 'android' },
}));
vi.mock('@capacitor/geolocation', () => ({
  Geolocation: { requestPermissions: async () => ({ location: await answer('location') }) },
}));
vi.mock('@capacitor/local-notifications', () => ({
  LocalNotifications: { requestPermissions: async () => ({ display: await answer('notifications') }) },
}));

const cases = [
  ['nothing is said when both are given', 'granted', 'granted', 0],
  ['one that is refused is missed', 'granted', 'denied', 1],
  ['with the location off, notifications are asked for all the same', 'fails', 'granted', 1],
] as const;
for (const [name, location, notifications, alerts] of cases) {
  test(name, async () => {
    vi.spyOn(console, 'error').mockImplementation(() => {});
    Object.assign(phone, { location, notifications });
    asked.length = 0;
    const alert = vi.fn();
    await new DevicePermissions(alert).check();
    expect(asked).toEqual(['location', 'notifications']);
    expect(alert).toHaveBeenCalledTimes(alerts);
  });
}
