import { beforeEach, expect, test, vi } from 'vitest';
import { simulate } from './simulate.ts';

// For as many more as one likes: npm run simulate -- 10000
const runs = 200;
const together = 5;

beforeEach(() => {
  for (const method of ['info', 'error'] as const) vi.spyOn(console, method).mockImplementation(() => {});
});

async function faultsOf(seeds: readonly number[]): Promise<string[]> {
  const faults: string[] = [];
  for (const seed of seeds) faults.push(...(await simulate(seed)).map((fault) => `seed ${seed}: ${fault}`));
  return faults;
}

const groups = Array.from({ length: runs / together }, (_, group) =>
  Array.from({ length: together }, (_, index) => group * together + index),
);
test.each(groups)(
  'whatever happens, phones and server end up with the same records, each once (runs %i, %i, …)',
  async (...seeds) => {
    expect(await faultsOf(seeds)).toEqual([]);
  },
);
