import { simulate } from './simulate.ts';

/** Runs the given seeds and tells which of them find a fault; a single one tells its whole story. */
export async function runSimulations(first: number, count: number): Promise<boolean> {
  const { log } = console;
  for (const method of ['info', 'error', 'warn'] as const) console[method] = () => {};
  let failures = 0;
  for (let seed = first; seed < first + count; seed++) {
    const faults = await simulate(seed, count === 1 ? log : undefined);
    if (faults.length > 0) failures++;
    for (const fault of faults) log(`seed ${seed}: ${fault}`);
    if ((seed - first + 1) % 1000 === 0) log(`${seed - first + 1} runs, ${failures} with faults`);
  }
  log(`${count} runs, ${failures} with faults`);
  return failures === 0;
}
