import { afterEach, expect, test, vi } from 'vitest';
import { type KeyValueStorage, MemoryStorage } from '../platform/storage.ts';
import { FailingStorage } from '../platform/testing/FailingStorage.ts';
import { AtomicStorage, takeBackUnfinished } from './AtomicStorage.ts';

afterEach(() => vi.restoreAllMocks());

function start(storage: KeyValueStorage): AtomicStorage {
  takeBackUnfinished(storage);
  return new AtomicStorage(storage);
}

const keys = ['changed', 'added', 'removed', 'other'];

test('changes that belong together happen all or not at all, whenever the app is killed', () => {
  const before = ['old', null, 'old', 'same'];
  const after = ['new', 'new', null, 'same'];
  /** Returns what the next start finds. */
  function changeAndDie(changesLeft: number): (string | null)[] {
    const storage = new FailingStorage();
    for (const [index, value] of before.entries()) if (value) storage.setItem(keys[index] as string, value);
    const atomic = start(storage);
    storage.changesLeft = changesLeft;
    try {
      atomic.together(() => {
        atomic.setItem('changed', 'newer');
        atomic.together(() => atomic.setItem('changed', 'new'));
        atomic.setItem('added', 'new');
        atomic.removeItem('removed');
      });
    } catch {}
    storage.changesLeft = Number.POSITIVE_INFINITY;
    const next = start(storage);
    return keys.map((key) => next.getItem(key));
  }
  const ends = Array.from({ length: 9 }, (_, changes) => changeAndDie(changes));
  expect(ends).toEqual([...Array(8).fill(before), after]);
});

test('a full storage takes back what was begun, too', () => {
  const storage = new MemoryStorage();
  storage.setItem('changed', 'x'.repeat(100));
  const setItem = storage.setItem.bind(storage);
  const sizeOf = (key: string) => storage.getItem(key)?.length ?? 0;
  storage.setItem = (key, value) => {
    const others = Array.from({ length: storage.length }, (_, index) => storage.key(index) as string);
    const size = others.reduce((sum, other) => sum + (other === key ? 0 : sizeOf(other)), value.length);
    if (size > 250) throw new Error('The storage is full.');
    setItem(key, value);
  };
  const atomic = start(storage);
  atomic.together(() => {
    atomic.removeItem('changed');
    atomic.setItem('added', 'y'.repeat(110));
    // Here the app is killed.
    storage.removeItem = () => {};
  });
  storage.removeItem = MemoryStorage.prototype.removeItem.bind(storage);
  expect(start(storage).getItem('changed')).toHaveLength(100);
  expect(storage.length).toBe(1);
});

test('what a full storage refuses takes nothing back that was stored before', () => {
  const storage = new MemoryStorage();
  const atomic = start(storage);
  const setItem = storage.setItem.bind(storage);
  storage.setItem = (key, value) => {
    if (key === 'added') throw new Error('The storage is full.');
    setItem(key, value);
  };
  const change = () =>
    atomic.together(() => {
      atomic.setItem('changed', 'new');
      atomic.setItem('added', 'new');
    });
  expect(change).toThrow();
  expect(start(storage).getItem('changed')).toBe('new');
});

test('the app starts also when the note of what was begun is damaged', () => {
  const log = vi.spyOn(console, 'error').mockImplementation(() => {});
  const storage = new MemoryStorage();
  storage.setItem('changed', 'new');
  storage.setItem('unfinished-changes', '[["changed","private');
  expect(start(storage).getItem('changed')).toBe('new');
  expect(storage.length).toBe(1);
  expect(log.mock.calls.flat().join()).not.toContain('private');
});
