import { readdirSync } from 'node:fs';
import { pathToFileURL } from 'node:url';
import { runnerImport } from 'vite';

/**
 * One figure: how much longer `measured` takes than `against`, both run in turns on the same machine. So the figure
 * means the same everywhere. A file `tests/bench/<subject>.bench.ts` exports its list as `comparisons`, and `close`
 * where it has something to end.
 */
export interface Comparison {
  readonly name: string;
  readonly measured: () => unknown;
  readonly against: () => unknown;
}

const rounds = 31;

async function milliseconds(work: () => unknown): Promise<number> {
  const start = performance.now();
  await work();
  return performance.now() - start;
}

const median = (values: readonly number[]) =>
  values.toSorted((a, b) => a - b)[values.length >> 1] ?? Number.NaN;

async function ratio({ measured, against }: Comparison): Promise<number> {
  // The first calls compile the code and are left out.
  await measured();
  await against();
  const ratios: number[] = [];
  for (let round = 0; round < rounds; round++) {
    const baseline = await milliseconds(against);
    ratios.push((await milliseconds(measured)) / baseline);
  }
  return median(ratios);
}

/** `subject`: a part of the file names that are wanted. */
export async function runBenchmarks(subject = ''): Promise<void> {
  console.log('How many times as long the first takes as the second, to compare before and after a change');
  const folder = 'tests/bench';
  const files = readdirSync(folder).filter((file) => file.endsWith('.bench.ts') && file.includes(subject));
  for (const file of files.sort()) {
    console.log(file);
    const path = pathToFileURL(`${folder}/${file}`).href;
    const { module } = await runnerImport<{
      comparisons: readonly Comparison[];
      close?: () => Promise<void>;
    }>(path);
    for (const comparison of module.comparisons) {
      console.log(`  ${(await ratio(comparison)).toFixed(2).padStart(8)} × ${comparison.name}`);
    }
    await module.close?.();
  }
}
