import { defineConfig } from 'vitest/config';

// Far from every home terminal: a day taken in the zone of the device is the wrong one, and a test shows it.
process.env.TZ = 'Asia/Tokyo';

export default defineConfig({
  test: {
    include: ['{src,server,tests,scripts}/**/*.test.ts'],
    exclude: ['tests/browser/**', '**/node_modules/**'],
    setupFiles: ['tests/setup.ts'],
    // A busy machine is no fault of the app.
    testTimeout: 60_000,
    hookTimeout: 60_000,
    // What the app logs is of interest where a test fails.
    silent: 'passed-only',
  },
});
