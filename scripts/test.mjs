import './need-browser.mjs';
import { run } from './install.mjs';

const steps = [
  ['tsc'],
  ['biome', 'check', '--error-on-warnings', '.'],
  ['vitest', 'run'],
  ['playwright', 'test'],
];
// All of them run, so that one round shows everything there is to mend.
const failed = steps.filter((step) => !run('npx', step));
for (const step of failed) console.error(`Failed: ${step.join(' ')}`);
process.exit(failed.length > 0 ? 1 : 0);
