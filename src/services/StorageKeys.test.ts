import { expect, test, vi } from 'vitest';
import { MemoryStorage } from '../platform/storage.ts';
import { StorageKeys } from './StorageKeys.ts';

test('an unreadable counter is logged and begins anew', () => {
  const log = vi.spyOn(console, 'error').mockImplementation(() => {});
  const storage = new MemoryStorage();
  const values = new StorageKeys(storage);
  values.addToInteger('new.message.posts.count', 3);
  values.addToInteger('new.message.posts.count', 2);
  expect(storage.getItem('new.message.posts.count')).toBe('5');

  storage.setItem('new.message.posts.count', 'abc');
  expect(values.getInteger('new.message.posts.count')).toBeNull();
  expect(log).toHaveBeenCalledWith('Could not parse value abc as integer.');
  values.addToInteger('new.message.posts.count', 1);
  expect(storage.getItem('new.message.posts.count')).toBe('1');
  log.mockRestore();
});

test('sign-out takes what is the driver’s, also the counter of each sender', () => {
  const storage = new MemoryStorage();
  const values = new StorageKeys(storage);
  values.putInteger('new.message.posts.count', 3);
  values.putInteger('new.message.posts.count.max@nff', 2);
  values.putAccount('setup.account', '77');
  values.putHourlyRate(20);
  values.clear();
  expect([storage.length, values.getHourlyRate()]).toEqual([1, 20]);
});

test('numbers come back as they were stored', () => {
  const values = new StorageKeys(new MemoryStorage());
  expect(values.getLong('last.message.time')).toBeNull();
  for (const time of [-1, 0, 1_714_567_890_123]) {
    values.putLong('last.message.time', time);
    expect(values.getLong('last.message.time')).toBe(time);
  }
  for (const rate of [12.5, 20, 0]) {
    values.putHourlyRate(rate);
    expect(values.getHourlyRate()).toBe(rate);
  }
});
