import { test as base, type Page } from '@playwright/test';

/**
 * Opens an empty page that can import the project's own modules, for tests of single modules:
 *
 *     await openModules(page);
 *     await page.evaluate(async () => {
 *       const { confirm } = await import('../../src/ui/shell/popups.ts');
 *       …
 *     });
 */
export async function openModules(page: Page): Promise<void> {
  const modules = new URL(base.info().project.use.baseURL ?? '');
  modules.port = String(Number(modules.port) + 1);
  await page.goto(new URL('/tests/browser/empty.html', modules).href);
}
