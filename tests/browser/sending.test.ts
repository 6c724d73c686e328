/*
 * Drives the log pages in a browser: signing several days, sending logs by mail and fax, and
 * saving them as pictures. A test must call open first, since it fills the shared app handle.
 * Input then goes through the page, while the handle reaches the services behind it to read logs
 * or make calls fail or wait. Today is October 13, 2026, so one day ago is the 12th.
 */
import { expect, type JSHandle, type Page, test } from '@playwright/test';
import type { Services } from '../../src/app/Services.ts';
import type { DriverLogPost } from '../../src/records/index.ts';
import type { PageName } from '../../src/services/PageName.ts';
import { enterTime, field, openLogs, tapDone } from './driver.ts';
import { drag } from './gestures.ts';

let app: JSHandle<Services>;
async function open(page: Page, name: PageName): Promise<void> {
  app = await openLogs(page, name);
}

/** Each day's log: "13 Maria", or "13 unsigned". */
const signatures = () =>
  app.evaluate(({ dates, driverLogs }) =>
    [2, 1, 0].map((days) => {
      const { driverName, driverSignature } = driverLogs.getOrCreateLog(
        dates.dayStartDaysAgo(days),
        dates.getTerminalTimeZone(),
      );
      // Only a PNG data URL counts as signed; a missing signature or other text reads as unsigned.
      return `${13 - days} ${driverSignature?.startsWith('data:image/png;base64,') ? driverName : 'unsigned'}`;
    }),
  );

test('the driver signs several days at once', async ({ page }) => {
  await open(page, 'LogsPage');
  await field(page, 'certifyButton').tap();
  await expect(field(page, 'logDates')).toContainText('10/13/2026 - 10/13/2026');
  await tapDone(page);
  await enterTime(page, 'logDates', '10/12/2026 - 10/13/2026');
  const sign = async () => {
    // Drag points are page coordinates, so the panel's corner is added: with a corner at 20, 300
    // the stroke starts at 60, 340.
    const { x = 0, y = 0 } = (await field(page, 'canvasPanel').boundingBox()) ?? {};
    await drag(page, [
      [x + 40, y + 40],
      [x + 90, y + 120],
      [x + 200, y + 50],
    ]);
  };
  await sign();
  // Saving throws until the returned function puts add back. A function cannot be returned to the
  // test by value, so a handle keeps it in the page.
  const full = await app.evaluateHandle(({ cache }) => {
    const { add } = cache;
    cache.add = () => {
      throw new Error('The storage is full.');
    };
    return () => {
      cache.add = add;
    };
  });
  await tapDone(page);
  await expect(page.getByText('Not signed: Mon Oct 12, Tue Oct 13')).toBeVisible();
  expect(await signatures()).toEqual(['11 unsigned', '12 unsigned', '13 unsigned']);

  await full.evaluate((end) => end());
  // Nothing is drawn again here: the stroke must have survived the failed save.
  await tapDone(page);
  await expect(field(page, 'certifyButton')).toContainText('Re-Sign');
  expect(await signatures()).toEqual(['11 unsigned', '12 Maria', '13 Maria']);
});

test('logs go out by mail and fax, once for each tap that counts', async ({ context, page }) => {
  await open(page, 'EmailFaxPage');
  const server = await app.evaluateHandle(({ remote }) => {
    const server = { calls: [] as string[], answer: (_error?: Error) => {} };
    // Notes each request and leaves its promise open until the test calls answer, which resolves
    // without an argument and rejects with an error. A new request replaces answer, so only the
    // latest can be settled.
    remote.ask = ((name: string, posts: DriverLogPost[], address: string) => {
      server.calls.push(`${name} ${posts.length} ${address}`);
      return new Promise<void>((resolve, reject) => {
        server.answer = (error) => (error ? reject(error) : resolve());
      });
    }) as never;
    return server;
  });
  const status = field(page, 'statusMessage');
  const email = field(page, 'emailLogs');
  const fax = field(page, 'faxLogs');
  await email.tap();
  await expect(status).toHaveText('Email address required');
  // Six digits are too few. They stay in the field, and the four typed later complete them to
  // (312) 555-0140.
  await field(page, 'faxNumber').locator('input').pressSequentially('312555');
  await fax.tap();
  await expect(status).toHaveText('Fax number required');

  await field(page, 'emailAddress').locator('input').fill('office@nff.example');
  await context.setOffline(true);
  await email.tap();
  await expect(status).toHaveText('No network connection!');
  await context.setOffline(false);
  await email.tap();
  await expect(status).toHaveText(' Sending email!');
  // The first request is still open, so this tap must not send another.
  await email.tap();
  await server.evaluate(({ answer }) => answer());
  await expect(status).toHaveText('Email submitted successfully');

  await enterTime(page, 'logDates', '10/12/2026 - 10/12/2026');
  await field(page, 'faxNumber').locator('input').pressSequentially('0140');
  await fax.tap();
  await expect(status).toHaveText(' Sending fax!');
  await expect(email).toHaveAttribute('aria-disabled', 'true');
  await server.evaluate(({ answer }) => answer(new Error('No paper')));
  await expect(status).toHaveText('Error: could not fax logs');
  await expect(email).not.toHaveAttribute('aria-disabled', 'true');
  // Six taps make two calls: the missing address, short number, lost connection and repeated tap
  // never reach ask. The untouched range gives 8 posts, the single day 1.
  expect(await server.evaluate(({ calls }) => calls)).toEqual([
    'emailLogs 8 office@nff.example',
    'faxLogs 1 (312) 555-0140',
  ]);
});

test('each day becomes a picture, and the driver hears of one that did not', async ({ page }, info) => {
  await open(page, 'EmailFaxPage');
  await enterTime(page, 'logDates', '10/12/2026 - 10/13/2026');
  const downloads: string[] = [];
  // Must be listening before the tap, or an early download would be missed.
  page.on('download', async (download) => {
    downloads.push(download.suggestedFilename());
    await download.saveAs(info.outputPath(download.suggestedFilename()));
  });
  await field(page, 'printLogs').tap();
  const popup = page.locator('ion-alert');
  await expect(popup).toContainText('The logs images have been created and downloaded.');
  await popup.getByRole('button', { name: 'OK' }).tap();
  await expect(popup).toHaveCount(0);
  expect(downloads).toEqual(['daily-log-Oct-12-2026.png', 'daily-log-Oct-13-2026.png']);

  // The signature keeps its PNG prefix but holds no picture, so saving October 12 fails.
  await app.evaluate(({ cache, dates, driverLogs }) => {
    const log = driverLogs.getOrCreateLog(dates.dayStartDaysAgo(1), dates.getTerminalTimeZone());
    cache.add(Object.assign(log, { driverSignature: 'data:image/png;base64,broken' }));
  });
  await field(page, 'printLogs').tap();
  // Others may be reporting that there is no server.
  await expect(page.getByText('Failed to save daily-log-Oct-12-2026')).toBeVisible({ timeout: 20_000 });
  await expect(field(page, 'statusMessage')).toBeHidden();
  await expect(popup).toHaveCount(0);
  // Skips the two names from the first run. The failure on the 12th must not stop the 13th.
  expect(downloads.slice(2)).toEqual(['daily-log-Oct-13-2026.png']);
});
