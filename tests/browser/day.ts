import 'temporal-polyfill/global';
import { randomUUID } from 'node:crypto';
import { join } from 'node:path';
import {
  type Browser,
  type BrowserContextOptions,
  expect,
  type Page,
  test as plainTest,
} from '@playwright/test';
import { testFolder } from '../../playwright.config.ts';
import { AppFiles } from '../../server/AppFiles.ts';
import type { Outgoing } from '../../server/Outbox.ts';
import { demoDrivers, seed } from '../../server/seed.ts';
import { TestServer } from '../../server/testing/TestServer.ts';
import { systemClock } from '../../src/platform/clock.ts';
import { DriverLog } from '../../src/records/index.ts';
import { hourMs } from '../../src/time/zones.ts';
import { answer, enter, tapDone } from './driver.ts';
import { open } from './operator.ts';
import type { Account } from './signUp.ts';

/** Five to six in Chicago. Status changes are rounded, so a slow machine may take some minutes for each. */
const start = Date.parse('2026-10-13T05:55:00-05:00');
const joliet = { latitude: 41.53, longitude: -88.09 };

export function setLocked(isLocked: boolean): void {
  Object.defineProperty(document, 'hidden', { configurable: true, value: isLocked });
  document.dispatchEvent(new Event('visibilitychange'));
}

/** A server with its carriers and drivers, phones around it, and one time that all of them go by. */
export class Day {
  /** A driver whom a carrier keeps. */
  readonly ann: Account = { email: demoDrivers[0].email, password: randomUUID() };
  /** What the phones reported. */
  readonly errors: string[] = [];
  readonly #server = new TestServer({
    appFiles: new AppFiles(join(testFolder, 'app')),
    clock: { ...systemClock, now: () => this.#now() },
  });
  /** The phones, each with the moment from which on it has all pages. */
  readonly #phones = new Map<Page, Promise<unknown>>();
  #ahead = start - Date.now();
  #address = '';

  constructor(private readonly browser: Browser) {}

  async begin(): Promise<void> {
    seed(this.#server.operator, this.ann.password);
    this.#address = await this.#server.listen();
  }

  get sentMails(): Outgoing[] {
    return this.#server.operator.services.outbox.all();
  }

  /** The heads of the days that the server has. */
  get storedLogs(): readonly DriverLog[] {
    return this.#server.operator.services.records.all(DriverLog);
  }

  get storedPictures(): unknown[] {
    return this.#server.operator.services.database.all('SELECT recordId FROM images');
  }

  async openPhone(options: BrowserContextOptions = {}): Promise<Page> {
    const context = await this.browser.newContext({
      baseURL: this.#address,
      permissions: ['geolocation', 'notifications'],
      geolocation: joliet,
      ...options,
    });
    await context.clock.install({ time: this.#now() });
    const page = await context.newPage();
    page.on('pageerror', ({ stack }) => this.errors.push(`${stack}`));
    page.on('console', (message) => {
      // What the browser itself says when the connection is lost.
      const isExpected = message.text().startsWith('Failed to load resource');
      if (message.type() === 'error' && !isExpected) this.errors.push(message.text());
    });
    // Everything that slides or waits for a finger to leave would take half a minute.
    const animations = await context.newCDPSession(page);
    await animations.send('Animation.enable');
    await animations.send('Animation.setPlaybackRate', { playbackRate: 20 });
    // An installed app has them all; a browser loads them one by one, this one last.
    const lastPage = page.waitForEvent('requestfinished', {
      predicate: (request) => request.url().includes('ZR48DevicesPage'),
      timeout: 0,
    });
    lastPage.catch(() => {});
    this.#phones.set(page, lastPage);
    await page.goto('/');
    return page;
  }

  async loseConnection(page: Page): Promise<void> {
    await this.#phones.get(page);
    await page.context().setOffline(true);
  }

  /** The phones are locked meanwhile. */
  async pass(hours: number): Promise<void> {
    this.#ahead += hours * hourMs;
    const lieInTheCab = async (page: Page) => {
      await page.evaluate(setLocked, true);
      await page.clock.fastForward(hours * hourMs);
      await page.evaluate(setLocked, false);
    };
    await Promise.all([...this.#phones.keys()].map(lieInTheCab));
  }

  async end(): Promise<void> {
    await Promise.all([...this.#phones.keys()].map((page) => page.context().close()));
    this.#server.close();
  }

  #now(): number {
    return Date.now() + this.#ahead;
  }
}

export const test = plainTest.extend<{ day: Day }>({
  day: async ({ browser }, use) => {
    const day = new Day(browser);
    await day.begin();
    await use(day);
    expect(day.errors).toEqual([]);
    await day.end();
  },
});

/** Taps a row, or what else reads so. */
export const tapText = (page: Page, text: string) =>
  page.locator('#rootPanel').getByText(text, { exact: true }).tap();
export const tapButton = (page: Page, name: string) =>
  page.locator('#rootPanel').getByRole('button', { name, exact: true }).tap();

/** Chooses from the sheet that opened last. */
export const pick = (page: Page, item: string) =>
  page.locator('ion-action-sheet').last().getByRole('button', { name: item, exact: true }).tap();

export async function changeStatus(
  page: Page,
  status: 'On Duty' | 'Driving' | 'Off Duty',
  odometer: number,
): Promise<void> {
  await tapButton(page, "What's Next?");
  await pick(page, status);
  await enter(page, { odometer: `${odometer}` });
  await tapDone(page);
  if (status !== 'Off Duty') await answer(page, 'Set Destination', 'Not now');
  await expect(page.getByText(`Right Now: ${status}`)).toBeVisible();
}

export async function openTodaysLog(page: Page): Promise<void> {
  await open(page, 'Logs');
  // The days of the cycle appear beside it.
  const days = page.locator('#navigationRightRoot');
  await days.getByRole('button', { name: 'TODAY' }).tap();
  await expect(days).toBeHidden();
}

/** The connection is back, and everything goes out that was recorded without it. */
export async function reconnect(page: Page): Promise<void> {
  await page.context().setOffline(false);
  const progress = page.locator('#events');
  await expect(progress).toBeVisible();
  await expect(progress).toBeHidden();
}
