import { type BrowserContext, chromium } from '@playwright/test';
import { build, preview } from 'vite';
import { changes } from '../../src/hos/testing/logDays.ts';
import { MemoryStorage } from '../../src/platform/storage.ts';
import { DriverLog, FuelLogEvent, LocalUser, StateLineLogEvent } from '../../src/records/index.ts';
import { openStores } from '../../src/store/EntityStore.ts';
import { createCipher } from '../../src/store/secrets.ts';
import { dayMs } from '../../src/time/zones.ts';
import type { Comparison } from './run.ts';

const timezone = 'America/Chicago';
const outDir = 'dist/bench-app';

/** What the phone of a driver holds who has worked on so many days up to today. */
function entriesAfter(days: number): [string, string][] {
  const storage = new MemoryStorage();
  const { live } = openStores(storage, createCipher(new Uint8Array(32)));
  live.persist(new LocalUser({ accountId: 'maria', email: 'm@nff.example' }));
  const assetUuid = 'maria@maria';
  const today = Math.floor(Date.now() / dayMs) * dayMs;
  for (let start = today - days * dayMs; start < today; start += dayMs) {
    const day = changes(
      'SB 6:00 ON 0:30 DR 3:30 OF 0:30 DR 3:00 ON 1:00 DR 2:00 ON 0:30 SB 7:00',
      start,
      timezone,
    );
    for (const [index, event] of day.entries()) {
      const common = { assetUuid, timezone, lastModified: start };
      const place = { city: 'Amarillo', state: 'TX', odometer: 412_000 + index };
      live.persist(Object.assign(event, common, place, { uuid: `${start}-${index}` }));
      const time = (event.time ?? start) + 60_000;
      const Kind = index % 2 ? FuelLogEvent : StateLineLogEvent;
      live.persist(new Kind({ ...common, time, uuid: `${start}-${index}r` }));
    }
    live.persist(new DriverLog({ assetUuid, timezone, time: start, uuid: `${start}` }));
  }
  return Array.from({ length: storage.length }, (_, index) => {
    const key = storage.key(index) as string;
    return [key, storage.getItem(key) as string];
  });
}

await build({ logLevel: 'warn', build: { outDir } });
const server = await preview({ logLevel: 'warn', build: { outDir }, preview: { port: 0 } });
const address = server.resolvedUrls?.local[0] ?? '';
const browser = await chromium.launch({ executablePath: process.env.CHROMIUM_PATH });

async function phoneAfter(days: number): Promise<BrowserContext> {
  const context = await browser.newContext({ viewport: { width: 390, height: 844 }, timezoneId: timezone });
  const page = await context.newPage();
  await page.goto(`${address}us_ca_mx.txt`);
  await page.evaluate((entries) => {
    for (const [key, value] of entries) localStorage.setItem(key, value);
  }, entriesAfter(days));
  await page.close();
  return context;
}
const [empty, full] = [await phoneAfter(0), await phoneAfter(15)];

async function openDashboard(context: BrowserContext): Promise<void> {
  const page = await context.newPage();
  await page.goto(address, { waitUntil: 'commit' });
  await page.waitForFunction(
    () => document.querySelector('.dashboard') && !document.querySelector('#loading'),
  );
  await page.close();
}

export const comparisons: readonly Comparison[] = [
  {
    name: 'opening the dashboard of a new driver: the same with fifteen full days on the phone',
    measured: () => openDashboard(full),
    against: () => openDashboard(empty),
  },
];

export async function close(): Promise<void> {
  await browser.close();
  await server.close();
}
