import { expect, type Page, test } from '@playwright/test';
import { openModules } from './modules.ts';

const heightOf = (ht: unknown) => `HS:${JSON.stringify({ type: 'height-change', data: { ht } })}`;

test('only the help pages themselves say how high their frame is', async ({ page }) => {
  await page.route(/\.example\//, (route) => route.fulfill({ contentType: 'text/html', body: 'Help' }));
  await openModules(page);
  await page.evaluate(async () => {
    const [frame, other] = [document.createElement('iframe'), document.createElement('iframe')];
    other.src = 'https://help.example/other';
    document.body.append(frame, other);
    const [help, owner] = ['/src/pages/help/helpFrame.ts', '/src/ui/owner.ts'];
    const { showHelp } = await import(help);
    showHelp(new (await import(owner)).Owner(), frame, 'https://help.example/faq');
  });
  const said = async (address: string, message: string) => {
    await page
      .locator('iframe')
      .first()
      .evaluate((frame) => {
        frame.style.height = '';
      });
    const frame = await frameAt(page, address);
    const heard = await page.evaluateHandle(() => ({
      message: new Promise((resolve) => addEventListener('message', resolve, { once: true })),
    }));
    await frame.evaluate((message) => parent.postMessage(message, '*'), message);
    await heard.evaluate(async ({ message }) => void (await message));
    return page
      .locator('iframe')
      .first()
      .evaluate((frame) => frame.style.height);
  };
  const help = 'https://help.example/faq?han=1';
  expect(await said(help, heightOf(500))).toBe('650px');
  for (const message of [heightOf('500'), heightOf(null), 'HS:{', 'HS:null', heightOf(500).slice(3)]) {
    expect(await said(help, message)).toBe('');
  }
  expect(await said('https://help.example/other', heightOf(500))).toBe('');
  // The frame was led elsewhere.
  const elsewhere = 'https://help.example.evil.example/';
  await page
    .locator('iframe')
    .first()
    .evaluate((frame: HTMLIFrameElement, address) => {
      frame.src = address;
    }, elsewhere);
  expect(await said(elsewhere, heightOf(500))).toBe('');
});

test('the app can be recommended also where the build names no address for it', async ({ context, page }) => {
  await context.grantPermissions(['clipboard-read', 'clipboard-write']);
  await openModules(page);
  const copied = await page.evaluate(async () => {
    const { shareApp } = await import('../../src/ui/shell/shareApp.ts');
    await shareApp();
    return navigator.clipboard.readText();
  });
  expect(copied).toMatch(/KOVRELIN, and I thought you might be interested$/);
});

async function frameAt(page: Page, url: string) {
  await expect.poll(() => page.frame({ url }) !== null).toBe(true);
  const frame = page.frame({ url });
  if (!frame) throw new Error(`There is no frame with ${url}.`);
  return frame;
}
