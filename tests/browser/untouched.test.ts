import { expect, test } from '@playwright/test';
import { openModules } from './modules.ts';

test('a record that is only looked at, in any form, is stored as it was', async ({ page }) => {
  test.slow();
  await page.clock.install({ time: '2026-10-13T16:15:00-05:00' });
  await openModules(page);
  const changes = await page.evaluate(async () => (await import('./untouched.ts')).saveUntouched());
  expect(changes).toEqual({});
});
