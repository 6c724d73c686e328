import { randomInt } from 'node:crypto';
import { rmSync } from 'node:fs';
import { defineConfig } from '@playwright/test';
import { findBrowser } from './scripts/browser.mjs';

// Workers read this file again and must come to the same result: what was decided once is in the environment.
if (process.env.TEST_PORT === undefined) {
  // From 32,768 on, systems give ports to whoever asks for any.
  process.env.TEST_PORT = String(20_000 + 2 * randomInt(6_000));
  // The settings of this folder may name a live server: the tests know none but their own.
  for (const name of Object.keys(process.env)) if (name.startsWith('VITE_')) delete process.env[name];
  process.env.VITE_SIGN_IN_NAME_PREFIX = 'ABCDEFGHIJKLMNOPQRSTUV@';
  process.on('exit', () => rmSync(testFolder, { recursive: true, force: true }));
}
const browser = findBrowser();
if (browser) process.env.CHROMIUM_PATH = browser;

const port = Number(process.env.TEST_PORT);
/** Holds the built app, in "app", as long as the tests run. */
export const testFolder = `dist/test-${port}`;

/** They wait for the phone's next minute, and for what comes after it: the others run meanwhile. */
const long = /(arrival|firstDay|people|setup|together|workingDay)\.test\.ts$/;

export default defineConfig({
  testDir: 'tests/browser',
  testMatch: '**/*.test.ts',
  outputDir: `test-results/${port}`,
  fullyParallel: true,
  // Half of its time, each waits.
  workers: '125%',
  projects: [
    { name: 'long', testMatch: long },
    { name: 'short', testIgnore: long },
  ],
  // The machine may be busy with other work.
  timeout: 90_000,
  expect: { timeout: 15_000 },
  // What a machine that stalls for seconds turns red is tried once more, and listed as flaky.
  retries: 1,
  reporter: 'list',
  use: {
    // A locator that finds nothing says so before the test's own time is up.
    actionTimeout: 30_000,
    baseURL: `http://localhost:${port}`,
    viewport: { width: 390, height: 844 },
    hasTouch: true,
    locale: 'en-US',
    timezoneId: 'Asia/Tokyo',
    launchOptions: { executablePath: process.env.CHROMIUM_PATH },
  },
  webServer: [
    {
      // The app as a driver gets it.
      command: 'node scripts/start.mjs',
      url: `http://localhost:${port}`,
      env: { PORT: String(port), BUILD_FOLDER: testFolder },
      timeout: 120_000,
    },
    {
      // Single modules, for tests that put one widget on an empty page: see `openModules` in tests/browser/modules.ts.
      command:
        'npx vite build --config tests/browser/vite.config.ts --logLevel error && ' +
        `npx vite preview --config tests/browser/vite.config.ts --port ${port + 1} --strictPort`,
      url: `http://localhost:${port + 1}/tests/browser/empty.html`,
      env: { BUILD_FOLDER: testFolder },
    },
  ],
});
