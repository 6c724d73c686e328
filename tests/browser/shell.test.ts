import { expect, test } from '@playwright/test';
import { openModules } from './modules.ts';

test.beforeEach(async ({ page }) => {
  await openModules(page);
  await page.evaluate(async () => {
    await import('./widgets.ts');
    document.body.innerHTML = '<ion-app></ion-app>';
  });
});

const overlays = 'ion-alert, ion-action-sheet, ion-modal, ion-popover';

test('an overlay that is closed while it opens does not stay', async ({ page }) => {
  const answers = await page.evaluate(async () => {
    const { confirm } = await import('../../src/ui/shell/popups.ts');
    const { showActionSheet } = await import('../../src/ui/shell/sheets.ts');
    const { closeTopmost } = await import('../../src/ui/shell/overlays.ts');
    const { Owner } = await import('../../src/ui/owner.ts');
    const owner = new Owner();
    const popup = confirm(owner, 'Sign out?', '');
    const sheet = showActionSheet(owner, 'What next?', [{ text: 'Off Duty' }]);
    const closed = await closeTopmost();
    const answer = await sheet;
    owner.end();
    const late = confirm(owner, 'Too late', '');
    return [closed, answer, await popup, await late, await closeTopmost()];
  });
  expect(answers).toEqual([true, null, false, false, false]);
  await expect(page.locator(overlays)).toHaveCount(0);
});

test('the password question takes no empty answer, and the back button is a no', async ({ page }) => {
  const ask = () =>
    page.evaluate(async () => {
      const { askPassword } = await import('../../src/ui/shell/popups.ts');
      const { Owner } = await import('../../src/ui/owner.ts');
      return askPassword(new Owner(), 'Enter <b>Password</b>', 'Confirm', 'Cancel');
    });
  const typed = ask();
  await expect(page.getByText('Enter <b>Password</b>')).toBeVisible();
  const confirm = page.getByRole('button', { name: 'Confirm' });
  await confirm.tap();
  await page.getByRole('textbox', { name: 'Password' }).fill('secret');
  await confirm.tap();
  expect(await typed).toBe('secret');

  const left = ask();
  await expect(confirm).toBeVisible();
  await page.evaluate(async () => {
    const { closeTopmost } = await import('../../src/ui/shell/overlays.ts');
    await closeTopmost();
  });
  expect(await left).toBeNull();
});

test('an iPhone with small letters does not enlarge the page for whoever types', async ({ page }) => {
  await page.evaluate(async () => {
    const { askPassword } = await import('../../src/ui/shell/popups.ts');
    const { Owner } = await import('../../src/ui/owner.ts');
    document.documentElement.style.fontSize = '14px';
    document.body.append(document.createElement('ion-input'));
    askPassword(new Owner(), 'Password', 'OK', 'Cancel');
  });
  await expect(page.locator('input')).toHaveCount(2);
  for (const box of await page.locator('input').all()) await expect(box).toHaveCSS('font-size', '16px');
});

test('no link makes markup of what others have written', async ({ page }) => {
  await openModules(page);
  await page.evaluate(async () => {
    history.replaceState(null, '', '?ionic:innerHTMLTemplatesEnabled=true');
    const { alert } = await import('../../src/ui/shell/popups.ts');
    const { Owner } = await import('../../src/ui/owner.ts');
    alert(new Owner(), 'Carrier Exists', '<input name="password">');
  });
  await expect(page.getByText('<input name="password">')).toBeVisible();
});

test('a sheet that is longer than the screen goes on behind "More"', async ({ page }) => {
  await page.setViewportSize({ width: 390, height: 700 });
  const chosen = page.evaluate(async () => {
    const { showPagedActionSheet } = await import('../../src/ui/shell/sheets.ts');
    const { Owner } = await import('../../src/ui/owner.ts');
    const items = Array.from({ length: 14 }, (_, index) => ({ text: `Item ${index + 1}` }));
    return (await showPagedActionSheet(new Owner(), 'On duty events', items))?.text;
  });
  const buttons = page.locator('ion-action-sheet button');
  await expect(buttons).toHaveText([
    ...Array.from({ length: 10 }, (_, i) => `Item ${i + 1}`),
    'More',
    'Cancel',
  ]);
  await buttons.getByText('More').tap();
  await expect(buttons).toHaveText(['Item 11', 'Item 12', 'Item 13', 'Item 14', 'Cancel']);
  await buttons.getByText('Item 13').tap();
  expect(await chosen).toBe('Item 13');
});

test('each toast can be read, one after the other', async ({ page }) => {
  await page.evaluate(async () => {
    const { toastError, toastSuccess } = await import('../../src/ui/shell/toasts.ts');
    toastError('Failed to open camera!');
    toastError('Failed to open camera!');
    toastSuccess('Saved');
  });
  const toast = page.locator('ion-toast');
  await expect(toast).toHaveText('Failed to open camera!');
  await expect(toast).toHaveText('Saved');
  await expect(toast).toHaveCount(0);
});

const phones: [device: string, width: number, settings: object][] = [
  ['iPhone', 430, { theme: 'ios7', display: 'bottom' }],
  ['iPad', 820, { theme: 'ios7', display: 'bubble' }],
  ['Android', 640, { theme: 'android-holo-light', display: 'bottom' }],
  ['Android', 641, { theme: 'android-holo-light', display: 'bubble' }],
  ['Windows Phone', 400, { theme: 'wp-light', display: 'bubble' }],
  ['Linux', 400, { theme: '', display: 'bottom' }],
];
test('pickers are shown as the phone or tablet has them', async ({ page }) => {
  for (const [device, width, settings] of phones) {
    await page.setViewportSize({ width, height: 800 });
    const shown = await page.evaluate(async (userAgent) => {
      Object.defineProperty(navigator, 'userAgent', { value: userAgent, configurable: true });
      // Ionic remembers what it runs on.
      Object.assign(window, { Ionic: null });
      const { settingsForPlatform } = await import('../../src/ui/shell/PageShell.ts');
      return settingsForPlatform();
    }, device);
    expect([device, width, shown]).toEqual([device, width, settings]);
  }
});
