import { expect, test } from '@playwright/test';
import type { openDevices, openLocation } from './locationFixture.ts';
import { openModules } from './modules.ts';

interface Fixture {
  openLocation: typeof openLocation;
  openDevices: typeof openDevices;
}
const fixture = '/tests/browser/locationFixture.ts';

test.beforeEach(({ page }) => openModules(page));

test('the place of the truck has a name, also without a connection', async ({ context, page }) => {
  await context.grantPermissions(['geolocation']);
  await context.setGeolocation({ latitude: 43.7, longitude: -79.42 });
  const location = await page.evaluateHandle(
    async (fixture) => ((await import(fixture)) as Fixture).openLocation(),
    fixture,
  );
  await location.evaluate(({ manager }) => manager.init());
  await expect(page).toHaveTitle('Toronto, ON');

  await context.setOffline(true);
  await context.setGeolocation({ latitude: 20.59, longitude: -100.39 });
  await location.evaluate(({ manager }) => manager.refreshLocation());
  await expect(page).toHaveTitle('Santiago de Querétaro, QE');
});

test('tracking follows duty status and setting, and ends at sign-out', async ({ page }) => {
  const location = await page.evaluateHandle(
    async (fixture) => ((await import(fixture)) as Fixture).openLocation(),
    fixture,
  );
  const told = await location.evaluate(({ manager, setStatus, setTracking, told }) => {
    const steps: (() => void)[] = [
      () => manager.init(),
      () => setStatus('OffDuty', true),
      () => setStatus('Driving'),
      () => setTracking(false),
      () => setTracking(true),
      () => manager.stopTracking(),
      () => setStatus('Driving'),
    ];
    return steps.map((step) => {
      step();
      return told().join(', ');
    });
  });
  expect(told).toEqual(['start', 'stop', 'start', 'stop', 'start', 'stop, send, delete', '']);
});

test('a device is found, connected and read', async ({ page }) => {
  const log: string[] = [];
  page.on('console', (message) => log.push(message.text()));
  await page.evaluate(async (fixture) => ((await import(fixture)) as Fixture).openDevices(), fixture);
  const status = page.locator('[data-field=status]');
  await expect(status).toHaveText('Scanning, Please Wait!');
  await page.getByRole('button', { name: 'Stop' }).click();
  await expect(status).toHaveText('2 devices found!');
  await expect(page.getByRole('button', { name: 'Scan' })).toBeVisible();

  await page.getByRole('button', { name: 'zr48-18' }).click();
  await expect(status).toHaveText('Connecting to far!');
  await expect(status).toHaveText('Connection failed');
  await page.getByRole('button', { name: 'ZR48-17' }).click();
  await expect(status).toHaveText('Connected!');
  await expect(page).toHaveTitle('Back');
  await expect.poll(() => log).toContain('Received ZR48 event  [IG1] [2016-02-29T13:45:01.000Z].');
});

test('without a link to devices the page says that it cannot scan', async ({ page }) => {
  await page.evaluate(async (fixture) => {
    const { openDevices } = (await import(fixture)) as Fixture;
    Object.defineProperty(globalThis, 'zr48', { get: () => undefined, set: () => {} });
    openDevices();
  }, fixture);
  await expect(page.getByText('Failed to scan for ELD devices')).toBeVisible();
  await expect(page.locator('[data-field=status]')).toHaveText('No devices found!');
});
