import { join } from 'node:path';
import { test as base, expect, type Page } from '@playwright/test';
import { testFolder } from '../../playwright.config.ts';
import { AppFiles } from '../../server/AppFiles.ts';
import { demoDrivers, seed } from '../../server/seed.ts';
import { TestServer } from '../../server/testing/TestServer.ts';
import { signIn } from './signUp.ts';

export const [{ email: ann }, { email: ben }] = demoDrivers;
const password = 'secret';

interface Fixtures {
  /** A server of the test's own, through which it acts for managers and the like. */
  readonly server: TestServer;
  /**
   * Opens the app on a phone of its own and signs a driver in. His records are there then, unless the phone is prepared
   * for something else.
   */
  readonly phoneOf: (email: string, prepare?: (phone: Page) => Promise<void>) => Promise<Page>;
}

export const test = base.extend<Fixtures>({
  // biome-ignore lint/correctness/noEmptyPattern: Playwright reads here that the fixture needs no other one
  server: async ({}, use) => {
    const server = new TestServer({ appFiles: new AppFiles(join(testFolder, 'app')) });
    seed(server.operator, password);
    await use(server);
    server.close();
  },
  phoneOf: async ({ browser, server }, use) => {
    const address = await server.listen();
    await use(async (email, prepare) => {
      const context = await browser.newContext();
      await context.addInitScript(() => {
        // The dashboard has asked its questions.
        for (const key of ['carrier.prompt', 'vehicle.prompt']) localStorage.setItem(key, '1');
      });
      const page = await context.newPage();
      await prepare?.(page);
      await page.goto(`${address}/?ionic:animated=false`);
      await signIn(page, { email, password });
      if (prepare) return page;
      await page.waitForFunction(() => localStorage.getItem('SyncManager.lastSyncComplete'));
      return page;
    });
    // Otherwise they go on beside the next tests.
    await Promise.all(browser.contexts().map((phone) => phone.close()));
  },
});

/** Goes where the main menu leads. */
export async function open(page: Page, entry: string): Promise<void> {
  await page.locator('[data-field="headerNavigationButton"]').tap();
  await page.locator('#navigationRoot').getByText(entry, { exact: true }).tap();
  await expect(page.locator('#navigationRoot')).toBeHidden();
}

/** The rows below a heading. */
export const rowsOf = (page: Page, heading: string) =>
  page.getByRole('list', { name: heading, exact: true }).locator('ion-item');

export async function openDashboardMenu(page: Page, entry: string): Promise<void> {
  await open(page, 'Dashboard');
  await expect(page.getByText('Hours Remaining')).toBeVisible();
  await page.locator('[data-field="headerDoneButton"]').tap();
  await page.locator('ion-popover').getByText(entry, { exact: true }).tap();
}
