import './need-browser.mjs';

const { runnerImport } = await import('vite');
const { module } = await runnerImport('./tests/bench/run.ts');
await module.runBenchmarks(process.argv[2]);
