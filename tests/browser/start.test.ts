import { gzipSync } from 'node:zlib';
import { chromium, expect, type Page, test } from '@playwright/test';
import { choose, tapHeader } from './driver.ts';
import { drag } from './gestures.ts';
import { openAsNewDriver } from './signUp.ts';

const lastSync = (page: Page) => page.evaluate(() => localStorage.getItem('SyncManager.lastSyncAll'));

test('the app opens without an error, in at most 200 kB of script', async ({ page }) => {
  const problems: string[] = [];
  const scripts = new Set<string>();
  page.on('console', (message) => {
    if (message.type() === 'error' || message.type() === 'warning') problems.push(message.text());
  });
  page.on('pageerror', (error) => problems.push(error.message));
  page.on('request', (request) => {
    if (request.resourceType() === 'script') scripts.add(request.url());
  });

  await page.goto('/');
  await expect(page.getByText('Loading...')).toBeHidden();
  await expect(page.getByRole('heading', { name: 'KOVRELIN' })).toBeVisible();

  const firstScripts = [...scripts];
  expect(problems).toEqual([]);

  const texts = await Promise.all(firstScripts.map(async (url) => (await page.request.get(url)).body()));
  const compressed = texts.reduce((sum, text) => sum + gzipSync(text).length, 0);
  expect(compressed).toBeLessThanOrEqual(200_000);
});

async function goOnDuty(page: Page): Promise<void> {
  await page.getByRole('button', { name: "What's Next?" }).click();
  await page.getByRole('button', { name: 'On Duty' }).click();
  await page.getByLabel('City').fill('Amarillo');
  await choose(page, 'state', 'Texas');
  await tapHeader(page, 'Done');
}

const recorded = 'Right Now: On Duty';

/** What a phone may lack: what is done to the page before the app starts, and what a driver who goes on duty reads. */
const phones: [name: string, prepare: (page: Page) => Promise<unknown>, told: string][] = [
  ['at the server', async () => {}, recorded],
  ['without a connection', (page) => page.route('**/bus*', (route) => route.abort()), recorded],
  [
    'with a full storage',
    (page) =>
      page.addInitScript(() => {
        Storage.prototype.setItem = () => {
          throw new DOMException('full', 'QuotaExceededError');
        };
      }),
    'Error: data not saved.',
  ],
  [
    'without any plug-in',
    async (page) => {
      // By this object the app knows that it runs on Android. Nobody answers here.
      await page.addInitScript(() => Object.assign(window, { androidBridge: { postMessage() {} } }));
      // Without a safe place for its key, the password can't be read at the next start.
      const question = page.locator('ion-alert', { hasText: 'Please enter your password' });
      await page.addLocatorHandler(question, () => question.getByRole('button', { name: 'Cancel' }).click());
    },
    recorded,
  ],
  [
    'in a web view of 2022',
    (page) =>
      page.addInitScript(() => {
        const younger = [
          [window, 'Temporal'],
          [Map, 'groupBy'],
          [Object, 'groupBy'],
          [Promise, 'withResolvers'],
          [Array, 'fromAsync'],
        ] as const;
        for (const [owner, name] of younger) Reflect.deleteProperty(owner, name);
      }),
    recorded,
  ],
];
for (const [name, prepare, told] of phones) {
  test(`${name}, the app can be used with and without a driver`, async ({ browser, page }) => {
    const failures: string[] = [];
    page.on('pageerror', (error) => failures.push(error.message));
    await openAsNewDriver(page);
    await prepare(page);
    await page.reload();
    await expect(page.getByText('Loading...')).toBeHidden();
    await expect(page.getByText('Hours Remaining')).toBeVisible();
    await expect(page.locator('#circles-1')).toHaveText('11h 00mDR');
    await goOnDuty(page);
    await expect(page.getByText(told)).toBeVisible();

    const nobodys = await browser.newContext();
    const phone = await nobodys.newPage();
    phone.on('pageerror', (error) => failures.push(error.message));
    await prepare(phone);
    await phone.goto('/');
    await expect(phone.getByText('Loading...')).toBeHidden();
    await expect(phone.getByRole('button', { name: 'Sign in' })).toBeVisible();
    expect(failures).toEqual([]);
    await nobodys.close();
  });
}

test('the first picture of the dashboard has the hours of the driver', async ({ page }) => {
  await openAsNewDriver(page);
  await page.addInitScript(() => {
    let cover: HTMLElement | null = null;
    new MutationObserver((_, observer) => {
      if (cover === null) cover = document.getElementById('loading');
      else if (!cover.isConnected) {
        observer.disconnect();
        document.title = [...document.querySelectorAll('.circle-chart')]
          .map((ring) => ring.textContent)
          .join();
      }
    }).observe(document, { childList: true, subtree: true });
  });
  await page.reload();
  await expect(page).toHaveTitle('11h 00mDR,14h 00mON');
});

test('who pulls the dashboard down gets what the server has', async ({ page }) => {
  await openAsNewDriver(page);
  const before = await lastSync(page);
  // It comes to life after the first page.
  await page.waitForFunction(() => customElements.get('ion-refresher'));
  await drag(page, [
    [200, 300],
    [200, 400],
    [200, 500],
    [200, 650],
  ]);
  await expect.poll(() => lastSync(page)).not.toBe(before);
});

test('a synchronisation that is due when the app starts without a connection stays due', async ({ page }) => {
  await openAsNewDriver(page);
  const before = await lastSync(page);
  await page.clock.install({ time: Date.now() + 3_600_000 });
  await page.addInitScript(() => Object.defineProperty(navigator, 'onLine', { value: false }));
  await page.reload();
  await expect(page.getByText('Hours Remaining')).toBeVisible();
  expect(await lastSync(page)).toBe(before);
});

test('what a form called saved is there after the sudden end of the app', async () => {
  const folder = test.info().outputPath('profile');
  const start = async () => {
    const { baseURL, locale, timezoneId } = test.info().project.use;
    const options = { baseURL, locale, timezoneId, executablePath: process.env.CHROMIUM_PATH };
    const context = await chromium.launchPersistentContext(folder, options);
    return { context, page: await context.newPage() };
  };

  const { context, page } = await start();
  await openAsNewDriver(page);
  await goOnDuty(page);
  await expect(page.getByText('Right Now: On Duty')).toBeVisible();
  const ended = new Promise((resolve) => context.once('close', resolve));
  const session = await context.newCDPSession(page);
  session.send('Browser.crash').catch(() => {});
  await ended;

  const next = await start();
  await next.page.goto('/');
  await expect(next.page.getByText('Right Now: On Duty')).toBeVisible();
  await expect(next.page.getByText('Amarillo, TX')).toBeVisible();
  await next.context.close();
});
