import { beforeEach, expect, test, vi } from 'vitest';
import { simulate } from './simulate.ts';

const together = 5;

async function faultsOf(seeds: readonly number[]): Promise<string[]> {
  const faults: string[] = [];
  for (const seed of seeds) faults.push(...(await simulate(seed)).map((fault) => `seed ${seed}: ${fault}`));
  return faults;
}

/** Fifty from this one on. For as many more as one likes: npm run simulate -- 10000 */
export function testRuns(first: number): void {
  beforeEach(() => {
    for (const method of ['info', 'error'] as const) vi.spyOn(console, method).mockImplementation(() => {});
  });

  const groups = Array.from({ length: 50 / together }, (_, group) =>
    Array.from({ length: together }, (_, index) => first + group * together + index),
  );
  test.each(groups)(
    'whatever happens, phones and server end up with the same records, each once (runs %i, %i, …)',
    async (...seeds) => {
      expect(await faultsOf(seeds)).toEqual([]);
    },
  );
}
