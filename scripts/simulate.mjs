// Lets phones, drivers and the server loose on each other: npm run simulate -- [number of runs] [first seed]
import { installPackages } from './install.mjs';

installPackages();
await import('temporal-polyfill/global');
const [count = 1000, first = 0] = process.argv.slice(2).map(Number);
const { runnerImport } = await import('vite');
const { module } = await runnerImport('./tests/simulation/run.ts');
process.exit((await module.runSimulations(first, count)) ? 0 : 1);
