// Takes the picture in the README anew, in the phone's font where that is installed: npm run screenshot
import './need-browser.mjs';

process.env.BUILD_FOLDER = 'dist/screenshot';
const { createServer } = await import('vite');
const { chromium } = await import('@playwright/test');

const server = await createServer({ logLevel: 'warn' });
await server.listen();
const browser = await chromium.launch({ executablePath: process.env.CHROMIUM_PATH });
const page = await browser.newPage({
  viewport: { width: 390, height: 844 },
  deviceScaleFactor: 1.5,
  timezoneId: 'America/Chicago',
  permissions: ['geolocation'],
  geolocation: { latitude: 35.17, longitude: -103.72 },
});
await page.clock.install({ time: '2026-10-13T16:20:00-05:00' });
// There is no server to wait for.
await page.addInitScript(() => Object.defineProperty(Navigator.prototype, 'onLine', { value: false }));
await page.route('**/us_ca_mx.txt', (route) => route.fulfill({ path: 'public/us_ca_mx.txt' }));
await page.goto(new URL('tests/browser/empty.html', server.resolvedUrls.local[0]).href);
await page.evaluate(async () => {
  const { openLogs } = await import('/tests/browser/logsFixture.ts');
  await openLogs('DashboardPage');
});
await page.getByText('driving time remaining').waitFor();
await page.getByText('Tucumcari, NM').waitFor();
const path = 'docs/dashboard.png';
await page.screenshot({ path });
await browser.close();
await server.close();
console.log(`${path} is new.`);
