import { defineConfig } from 'vitest/config';
import { BaseSequencer, type TestSpecification } from 'vitest/node';

// Far from every home terminal: a day taken in the zone of the device is the wrong one, and a test shows it.
process.env.TZ = 'Asia/Tokyo';

/** The smallest of them last longest, and Vitest starts small files last: all but one processor would wait for the end. */
const isLong = ({ moduleId }: TestSpecification) => /\/tests\/simulation\/|\/secondOpinion\./.test(moduleId);

class LongFirst extends BaseSequencer {
  override async sort(files: TestSpecification[]): Promise<TestSpecification[]> {
    const sorted = await super.sort(files);
    return [...sorted.filter(isLong).reverse(), ...sorted.filter((file) => !isLong(file))];
  }
}

export default defineConfig({
  test: {
    sequence: { sequencer: LongFirst },
    include: ['{src,server,tests,scripts}/**/*.test.ts'],
    exclude: ['tests/browser/**', '**/node_modules/**'],
    setupFiles: ['tests/setup.ts'],
    // A busy machine is no fault of the app.
    testTimeout: 180_000,
    hookTimeout: 60_000,
    // What the app logs is of interest where a test fails.
    silent: 'passed-only',
  },
});
