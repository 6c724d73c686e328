import { expect, test, vi } from 'vitest';
import { type Change, type Journal, JournaledStorage, MemoryStorage, storageSize } from './storage.ts';
import { FakeClock } from './testing/FakeClock.ts';

class MemoryJournal implements Journal {
  changes: Change[] = [];
  async read() {
    return this.changes;
  }
  async append(changes: readonly Change[]) {
    this.changes.push(...changes);
  }
  async clear() {
    this.changes = [];
  }
}

const settled = () => new Promise((resolve) => setTimeout(resolve));

/** The storage's own files as an app finds them that was killed right after a change. */
function filesBefore(entries: Record<string, string>): MemoryStorage {
  const files = new MemoryStorage();
  for (const [key, value] of Object.entries(entries)) files.setItem(key, value);
  return files;
}

test('changes of the last seconds survive the sudden end of the app', async () => {
  const journal = new MemoryJournal();
  const clock = new FakeClock(0);
  const before = { trip: 'open', note: 'old', deleted: 'record' };
  const storage = await JournaledStorage.open(filesBefore(before), journal, clock);
  storage.setItem('trip', 'half way');
  storage.setItem('trip', 'closed');
  storage.removeItem('deleted');
  await Promise.resolve();

  const restarted = await JournaledStorage.open(filesBefore(before), journal, clock);
  expect(restarted.getItem('trip')).toBe('closed');
  expect(restarted.getItem('note')).toBe('old');
  expect(restarted.getItem('deleted')).toBeNull();
});

test('an almost full storage takes them all back', async () => {
  const journal = new MemoryJournal();
  const before = { load: 'a long description', trip: '' };
  const storage = await JournaledStorage.open(filesBefore(before), journal, new FakeClock(0));
  storage.setItem('trip', 'begun');
  storage.setItem('load', '');
  storage.setItem('trip', 'a long way to go');
  await Promise.resolve();

  const files = filesBefore(before);
  const setItem = files.setItem.bind(files);
  files.setItem = (key, value) => {
    const others = ['load', 'trip'].filter((other) => other !== key);
    const size = others.reduce((sum, other) => sum + (files.getItem(other)?.length ?? 0), value.length);
    if (size > 20) throw new DOMException('full', 'QuotaExceededError');
    setItem(key, value);
  };
  const restarted = await JournaledStorage.open(files, journal, new FakeClock(0));
  expect([restarted.getItem('load'), restarted.getItem('trip')]).toEqual(['', 'a long way to go']);
});

test('after a start without the journal, older changes do not come back', async () => {
  const journal = new MemoryJournal();
  const clock = new FakeClock(0);
  const files = new MemoryStorage();
  const storage = await JournaledStorage.open(files, journal, clock);
  storage.setItem('trip', 'half way');
  await Promise.resolve();

  const silent = new MemoryJournal();
  silent.read = () => Promise.reject(new Error('no answer'));
  await expect(JournaledStorage.open(files, silent, clock)).rejects.toThrow('no answer');
  files.setItem('trip', 'closed');

  expect((await JournaledStorage.open(files, journal, clock)).getItem('trip')).toBe('closed');
  expect(files.length).toBe(1);
});

test('a change that the journal missed is not undone by what it holds of before', async () => {
  const journal = new MemoryJournal();
  const clock = new FakeClock(0);
  const files = new MemoryStorage();
  const storage = await JournaledStorage.open(files, journal, clock);
  storage.setItem('trip', 'half way');
  await settled();
  vi.spyOn(journal, 'append').mockRejectedValueOnce(new Error('Connection lost'));
  storage.setItem('trip', 'closed');
  await settled();
  expect((await JournaledStorage.open(files, journal, clock)).getItem('trip')).toBe('closed');

  // From then on it is of use again.
  expect(files.length).toBe(1);
});

test('the journal is cleared only when nothing has changed for half a minute', async () => {
  const journal = new MemoryJournal();
  const clock = new FakeClock(0);
  const storage = await JournaledStorage.open(new MemoryStorage(), journal, clock);
  storage.setItem('first', '1');
  await Promise.resolve();
  clock.advance(29_000);
  storage.setItem('second', '2');
  await Promise.resolve();
  clock.advance(29_000);
  expect(journal.changes).toHaveLength(2);
  clock.advance(1000);
  expect(journal.changes).toHaveLength(0);
});

test('a change that the storage refuses does not come back at the next start', async () => {
  const journal = new MemoryJournal();
  const full = new MemoryStorage();
  full.setItem = () => {
    throw new DOMException('full', 'QuotaExceededError');
  };
  const storage = await JournaledStorage.open(full, journal, new FakeClock(0));
  expect(() => storage.setItem('trip', 'closed')).toThrow('full');
  await Promise.resolve();
  expect(journal.changes).toHaveLength(0);
});

test('the size counts two bytes for each byte of the JSON text', () => {
  const storage = new MemoryStorage();
  expect(storageSize(storage)).toBe(4);
  storage.setItem('é', '"');
  expect(storageSize(storage)).toBe(2 * '{"éé":"\\""}'.length);
});
