import type { ConnectionStatus } from '@capacitor/network';
import { expect, test, vi } from 'vitest';
import { watchNetwork } from './network.ts';

const phone = vi.hoisted(() => ({ tell: (_status: ConnectionStatus) => {} }));
vi.mock('@capacitor/network', () => ({
  Network: {
    async addListener(_: string, tell: typeof phone.tell) {
      phone.tell = tell;
    },
    getStatus: async () => ({ connected: true, connectionType: 'cellular' }),
  },
}));

test('a weaker signal is no other connection', async () => {
  vi.stubGlobal('navigator', { onLine: true });
  const reports: boolean[] = [];
  watchNetwork((online) => reports.push(online));
  await vi.waitFor(() => expect(reports).toEqual([true, true]));
  for (const connectionType of ['cellular', 'cellular', 'wifi', 'wifi', 'none', 'wifi'] as const)
    phone.tell({ connected: connectionType !== 'none', connectionType });
  expect(reports.slice(2)).toEqual([true, false, true]);
  vi.unstubAllGlobals();
});
