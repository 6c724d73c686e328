import { expect, test, vi } from 'vitest';
import { LocalNotification, notificationNumber } from './LocalNotification.ts';

/** A phone that takes a moment for every answer. */
class Phone {
  scheduled: { id: number; title: string }[] = [];
  shown: string[] = [];
  permission: 'prompt' | 'granted' | 'denied' = 'prompt';
  answer: 'granted' | 'denied' = 'granted';

  async checkPermissions() {
    return { display: this.permission };
  }
  async requestPermissions() {
    this.permission = this.answer;
    return { display: this.permission };
  }
  async schedule({ notifications }: { notifications: { id: number; title: string }[] }) {
    this.scheduled.push(...notifications);
    return { notifications };
  }
  async getPending() {
    return { notifications: this.scheduled.map(({ id, title }) => ({ id, title, body: '' })) };
  }
  async cancel({ notifications }: { notifications: { id: number }[] }) {
    const ids = notifications.map(({ id }) => id);
    this.scheduled = this.scheduled.filter(({ id }) => !ids.includes(id));
  }
  async removeAllDeliveredNotifications() {
    this.shown = [];
  }
}

test('reminders made anew right after the old ones were withdrawn stay', async () => {
  const phone = new Phone();
  const notification = new LocalNotification(async () => ({ LocalNotifications: phone }));
  notification.schedule(1000, '30', 'Break in 30 minutes', '');
  notification.cancelAll();
  notification.schedule(2000, '30', 'Break in half an hour', '');
  await notification.schedule(3000, '15', 'Break in 15 minutes', '');
  expect(phone.scheduled.map(({ title }) => title)).toEqual(['Break in half an hour', 'Break in 15 minutes']);
});

test('what is shown stays until all is taken away, and what is due still rings', async () => {
  const phone = new Phone();
  const notification = new LocalNotification(async () => ({ LocalNotifications: phone }));
  phone.shown = ['Break in 30 minutes'];
  notification.schedule(1000, '15', 'Break in 15 minutes', '');
  notification.schedule(2000, '5', 'Break in 5 minutes', '');
  await notification.withdraw(['15']);
  expect([phone.shown, phone.scheduled.map(({ title }) => title)]).toEqual([
    ['Break in 30 minutes'],
    ['Break in 15 minutes'],
  ]);
  await notification.cancelAll();
  expect([phone.shown, phone.scheduled]).toEqual([[], []]);
});

test('without permission or plug-in nothing is scheduled and nothing fails', async () => {
  const log = vi.spyOn(console, 'warn').mockImplementation(() => {});
  const phone = new Phone();
  phone.answer = 'denied';
  await new LocalNotification(async () => ({ LocalNotifications: phone })).schedule(0, '30', 'Break', '');
  expect(phone.scheduled).toEqual([]);
  await new LocalNotification(() => Promise.reject(new Error('no plug-in'))).cancelAll();
  expect(log).toHaveBeenCalledTimes(2);
  log.mockRestore();
});

test('ids become 32-bit numbers, different ones for the reminders of a day', () => {
  const day = Date.UTC(2026, 9, 13);
  const violations = Array.from({ length: 1440 }, (_, minute) => day + minute * 60_000);
  const ids = violations.flatMap((time) => [30, 15, 5, 0].map((minutesBefore) => `${minutesBefore} ${time}`));
  const numbers = ids.map(notificationNumber);
  expect(new Set(numbers).size).toBe(ids.length);
  for (const number of numbers) expect(number).toBe(number | 0);
});
