import { expect, type JSHandle, type Page } from '@playwright/test';
import type { Services } from '../../src/app/Services.ts';
import type { PageName } from '../../src/services/PageName.ts';
import type { DriverPhone, openDriver } from './driverFixture.ts';
import { drag, paste } from './gestures.ts';
import { openModules } from './modules.ts';

// What a driver sees and does on the phone

export const title = (page: Page) => page.getByRole('heading', { level: 1 });
export const field = (page: Page, name: string) => page.locator(`#rootPanel [data-field="${name}"]`);
export const box = (page: Page, name: string) => field(page, name).locator('input');
/** What a form says is wrong with it. */
export const panel = (page: Page) => field(page, 'validationPanel');
/** All rows of the page's lists. */
export const rows = (page: Page) => page.locator('#rootPanel ion-list > *');
/** A row that shows more at a swipe. */
export const row = (page: Page, text: string) => page.locator('ion-item-sliding', { hasText: text });

export const tapHeader = (page: Page, name: string) =>
  page.locator('#headerRoot').getByRole('button', { name, exact: true }).tap();
export const tapDone = (page: Page) => tapHeader(page, 'Done');

export async function enter(page: Page, entries: Readonly<Record<string, string>>): Promise<void> {
  for (const [name, text] of Object.entries(entries)) await box(page, name).fill(text);
}

/** Without a choice: what the row shows already. */
export async function choose(page: Page, name: string, choice?: string): Promise<void> {
  const chooser = page.locator('.chooser');
  await field(page, name).tap();
  if (choice !== undefined) await chooser.getByRole('radio', { name: choice, exact: true }).tap();
  await chooser.getByRole('button', { name: 'Done' }).tap();
  await expect(chooser).toBeHidden();
}

/** Pastes a day or time into its row. Needs the permissions "clipboard-read" and "clipboard-write". */
export const enterTime = (page: Page, name: string, time: string) =>
  paste(page, field(page, name).locator('button').first(), time);

export async function answer(page: Page, question: string, button: string): Promise<void> {
  const popup = page.locator('ion-alert', { hasText: question });
  await popup.getByRole('button', { name: button, exact: true }).tap();
  await expect(popup).toBeHidden();
}

/** What the phone's back button does to a question. */
export async function closeQuestion(page: Page, question: string): Promise<void> {
  const popup = page.locator('ion-alert', { hasText: question });
  await expect(popup).toBeVisible();
  await page.evaluate(async () => {
    const path = '/src/ui/shell/overlays.ts';
    const { closeTopmost } = (await import(path)) as typeof import('../../src/ui/shell/overlays.ts');
    await closeTopmost();
  });
  await expect(popup).toBeHidden();
}

export async function swipe(page: Page, text: string, button: string): Promise<void> {
  // What has just been stored or has arrived makes the rows anew, and closes them.
  await expect(async () => {
    // Opened while it still closes, a row would not answer.
    await expect(row(page, text)).not.toHaveClass(/item-sliding-closing/);
    await row(page, text).evaluate((element: HTMLIonItemSlidingElement) => element.open('end'));
    await row(page, text).getByRole('button', { name: button, exact: true }).tap({ timeout: 1000 });
  }).toPass();
}

export async function sign(page: Page): Promise<void> {
  await expect(page.getByText('I certify these entries are true and correct')).toBeVisible();
  await drag(page, [
    [60, 250],
    [150, 350],
    [250, 240],
  ]);
  await tapDone(page);
}

// The app with a driver's records but without a server, on October 13, at a quarter past four at the home terminal

/** With eight days of a driver with truck, trailer and load, and this page on the screen. */
export async function openLogs(
  page: Page,
  name: PageName = 'LogsPage',
  time?: string,
): Promise<JSHandle<Services>> {
  await openPhone(page, time);
  return page.evaluateHandle(async (name) => {
    const path = '/tests/browser/logsFixture.ts';
    return (await import(path)).openLogs(name) as Promise<Services>;
  }, name);
}

/** With the vehicles, and perhaps the loads or accounts, of Maria. */
export async function openMaria(
  page: Page,
  has: Parameters<typeof openDriver>[0] = {},
): Promise<JSHandle<DriverPhone>> {
  await openPhone(page);
  return page.evaluateHandle(async (has) => {
    const path = '/tests/browser/driverFixture.ts';
    return (await import(path)).openDriver(has) as Promise<DriverPhone>;
  }, has);
}

async function openPhone(page: Page, time = '16:15:01'): Promise<void> {
  await page.context().grantPermissions(['clipboard-read', 'clipboard-write']);
  await page.clock.install({ time: `2026-10-13T${time}-05:00` });
  await openModules(page);
  // Every choice opens a sheet, which need not slide. The list of places lies beside the app's own page.
  await page.evaluate(() => history.replaceState(null, '', '/?ionic:animated=false'));
}
