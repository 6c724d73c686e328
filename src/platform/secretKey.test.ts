import { expect, test } from 'vitest';
import { secretKey } from './secretKey.ts';

test('a key that the phone cannot read any more is replaced for good', async () => {
  let kept: Uint8Array | null = null;
  const restoredFromBackup = {
    async read() {
      if (kept) return kept;
      throw new Error('Item with given key does not exist');
    },
    async write(key: Uint8Array) {
      kept = key;
    },
  };
  const first = await secretKey(restoredFromBackup);
  expect(await secretKey(restoredFromBackup)).toEqual(first);
});
