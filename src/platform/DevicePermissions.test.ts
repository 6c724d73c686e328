import { expect, test, vi } from 'vitest';
import { DevicePermissions } from './DevicePermissions.ts';

const allowed = { location: 'granted', notifications: 'granted', alarms: 'granted' };
/** What the phone answers to a request, or that it fails. */
const phone = { ...allowed };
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
  LocalNotifications: {
    checkPermissions: async () => ({ display: phone.notifications }),
    requestPermissions: async () => ({ display: await answer('notifications') }),
    checkExactNotificationSetting: async () => ({ exact_alarm: phone.alarms }),
    changeExactNotificationSetting: async () => ({ exact_alarm: await answer('alarms') }),
  },
}));

const questions = ['location', 'notifications'];
const cases: [name: string, answers: Partial<typeof phone>, asked: string[], alerts: number][] = [
  ['nothing is said when all are given', {}, questions, 0],
  ['one that is refused is missed', { notifications: 'denied' }, questions, 1],
  ['one that may be asked for again is missed, too', { location: 'prompt-with-rationale' }, questions, 1],
  ['with the location off, notifications are asked for all the same', { location: 'fails' }, questions, 1],
  ['the phone’s settings open only for late reminders', { alarms: 'denied' }, [...questions, 'alarms'], 1],
  ['not for those that are refused', { alarms: 'denied', notifications: 'denied' }, questions, 1],
];
for (const [name, answers, expected, alerts] of cases) {
  test(name, async () => {
    vi.spyOn(console, 'error').mockImplementation(() => {});
    Object.assign(phone, allowed, answers);
    asked.length = 0;
    const alert = vi.fn();
    await new DevicePermissions(alert).check();
    expect(asked).toEqual(expected);
    expect(alert).toHaveBeenCalledTimes(alerts);
  });
}
