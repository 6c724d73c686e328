/*
 * Puts a ReservedRoom over a storage whose free room the test sets to nothing, and checks who may
 * still write: notes may, other entries may not.
 */
import { expect, test } from 'vitest';
import { FailingStorage } from '../platform/testing/FailingStorage.ts';
import { ReservedRoom } from './ReservedRoom.ts';

test('a full phone keeps its room for notes, however many come and go and whatever the driver records', () => {
  const phone = new FailingStorage();
  const storage = new ReservedRoom(phone, (key) => key.startsWith('note'));
  storage.setItem('note', 'first');
  phone.roomLeft = 0;

  const record = () => storage.setItem('record', '.'.repeat(1000));
  for (let round = 0; round < 20; round++) {
    for (const length of [2000, 4000, 6000]) storage.setItem('note of the moment', '.'.repeat(length));
    storage.removeItem('note of the moment');
    expect(record).toThrow('full');
  }
  // A note longer than the 50,000 characters held back fails too, but the reserve is put back
  // afterwards, so 40,000 still fit.
  expect(() => storage.setItem('note too long', '.'.repeat(60_000))).toThrow('full');
  expect(record).toThrow('full');
  storage.setItem('note that stays', '.'.repeat(40_000));
});
