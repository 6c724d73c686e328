import { expect, test } from '@playwright/test';
import { openModules } from './modules.ts';

test.use({ viewport: { width: 360, height: 640 } });
// It visits every page.
test.slow();

for (const textSize of ['100%', '150%', '200%']) {
  test(`on a small phone, with text at ${textSize}, every page can be read, heard and tapped`, async ({
    page,
  }) => {
    await page.clock.install({ time: '2026-10-13T16:20:00-05:00' });
    await openModules(page);
    const problems = await page.evaluate(async (textSize) => {
      const path = '/tests/browser/look.ts';
      return (await import(path)).findProblems(textSize) as Promise<string[]>;
    }, textSize);
    expect(problems).toEqual([]);
  });
}
