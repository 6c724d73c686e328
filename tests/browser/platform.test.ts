import { type BrowserContext, chromium, expect, type Page, test } from '@playwright/test';
import type { KeyValueStorage } from '../../src/platform/storage.ts';
import { openModules } from './modules.ts';

declare global {
  var kept: KeyValueStorage | undefined;
}

test.describe('what a browser can do in place of the phone', () => {
  test.beforeEach(({ page }) => openModules(page));

  test('pictures are files that stay', async ({ page }) => {
    const files = () =>
      page.evaluate(async () => {
        const { DeviceFiles } = await import('../../src/platform/files.ts');
        const files = new DeviceFiles('kovrelin');
        const before = await files.read('1-ann');
        await files.write('1-ann', 'data:image/png,é');
        await files.remove('2-ann');
        return before;
      });
    expect(await files()).toBeNull();
    await page.reload();
    expect(await files()).toBe('data:image/png,é');
    const after = await page.evaluate(async () => {
      const { DeviceFiles } = await import('../../src/platform/files.ts');
      const files = new DeviceFiles('kovrelin');
      await files.removeAll();
      await files.removeAll();
      return files.read('1-ann');
    });
    expect(after).toBeNull();
  });

  test('a chosen picture becomes a JPEG of at most 2048 pixels a side', async ({ page }) => {
    const large = await page.evaluate(() => {
      const canvas = document.createElement('canvas');
      [canvas.width, canvas.height] = [4096, 1024];
      canvas.getContext('2d')?.fillRect(0, 0, 10, 10);
      return canvas.toDataURL('image/png').split(',')[1] as string;
    });
    const choosing = page.waitForEvent('filechooser');
    const taking = page.evaluate(async () => {
      const { takePhoto } = await import('../../src/platform/camera.ts');
      const photo = (await takePhoto()) as string;
      const image = new Image();
      image.src = photo;
      await image.decode();
      return [photo.split(',')[0], image.width, image.height];
    });
    const buffer = Buffer.from(large, 'base64');
    await (await choosing).setFiles({ name: 'receipt.png', mimeType: 'image/png', buffer });
    expect(await taking).toEqual(['data:image/jpeg;base64', 2048, 512]);
  });

  test('the position, the lack of one and the network are told', async ({ context, page }) => {
    const find = () =>
      page.evaluate(async () => {
        const { findPosition } = await import('../../src/platform/geolocation.ts');
        try {
          const { coords } = await findPosition({ highAccuracy: true, maximumAge: 0, timeout: 2000 });
          return [coords.latitude, coords.longitude];
        } catch (error) {
          return (error as { code: number }).code;
        }
      });
    await context.setGeolocation({ latitude: 45.5, longitude: -122.6 });
    expect(await find()).toBe(1);
    await context.grantPermissions(['geolocation']);
    expect(await find()).toEqual([45.5, -122.6]);

    await page.evaluate(async () => {
      const { watchNetwork } = await import('../../src/platform/network.ts');
      watchNetwork((online) => {
        document.title = online ? 'online' : 'offline';
      });
    });
    await expect(page).toHaveTitle('online');
    await context.setOffline(true);
    await expect(page).toHaveTitle('offline');
  });

  test('the key to the credentials is made once', async ({ page }) => {
    const key = () =>
      page.evaluate(async () => {
        const { secretKey } = await import('../../src/platform/secretKey.ts');
        return [...(await secretKey())].join();
      });
    const first = await key();
    expect(first.split(',')).toHaveLength(32);
    await page.reload();
    expect(await key()).toBe(first);
  });
});

test('a phone without any plug-in harms nothing', async ({ page }) => {
  const failures: string[] = [];
  page.on('pageerror', (error) => failures.push(error.message));
  // By this object the app knows that it runs on Android. Nobody answers here.
  await page.addInitScript(() => Object.assign(window, { androidBridge: { postMessage() {} } }));
  await openModules(page);
  const found = await page.evaluate(async () => {
    const { systemClock } = await import('../../src/platform/clock.ts');
    const { platformName } = await import('../../src/platform/device.ts');
    const { DevicePermissions } = await import('../../src/platform/DevicePermissions.ts');
    const { LocalNotification } = await import('../../src/platform/LocalNotification.ts');
    const { watchNetwork } = await import('../../src/platform/network.ts');
    const { watchBattery } = await import('../../src/platform/battery.ts');
    const { secretKey } = await import('../../src/platform/secretKey.ts');
    const shell = await import('../../src/platform/shell.ts');

    const online: boolean[] = [];
    await shell.shellReady(systemClock, 1000);
    shell.onShellEvent('backButton', () => {})();
    shell.hideSplashScreen();
    shell.showPhoneHome();
    watchNetwork((isOnline) => online.push(isOnline))();
    watchBattery(() => {});
    await new DevicePermissions(() => {}).check();
    await new LocalNotification().cancelAll();
    return { platform: platformName(), online, keyLength: (await secretKey()).length };
  });
  expect(found).toEqual({ platform: 'android', online: [true], keyLength: 32 });
  expect(failures).toEqual([]);
});

test('the letters that the driver has set on Android are those of the page, and enlarged once', async ({
  page,
}) => {
  await page.addInitScript(() => {
    const methods = ['getPreferred', 'set'].map((name) => ({ name, rtype: 'promise' }));
    const phone = {
      PluginHeaders: [{ name: 'TextZoom', methods }],
      async nativePromise(_plugin: string, method: string, options?: { value: number }) {
        if (method === 'getPreferred') return { value: 1.5 };
        document.title = `zoom ${options?.value}`;
      },
    };
    Object.assign(window, { androidBridge: { postMessage() {} }, Capacitor: phone });
  });
  await openModules(page);
  await page.evaluate(async () => {
    const { takeLetterSize } = await import('../../src/platform/letterSize.ts');
    takeLetterSize();
  });
  await expect(page).toHaveTitle('zoom 1');
  await expect(page.locator('html')).toHaveCSS('font-size', '24px');
});

/** Stores a duty status, or deletes it, and returns what the journal holds then. */
const journalAfter = (page: Page, status: string | null) =>
  page.evaluate(async (status) => {
    const { openStorage } = await import('../../src/platform/storage.ts');
    const { database, result } = await import('../../src/platform/database.ts');
    globalThis.kept ??= (await openStorage()).storage;
    if (status === null) globalThis.kept.removeItem('duty status');
    else globalThis.kept.setItem('duty status', status);
    await new Promise((resolve) => setTimeout(resolve, 100));
    return result((await database()).transaction('journal').objectStore('journal').getAll());
  }, status);

test('the journal goes on when the web view has dropped its connection', async ({ context, page }) => {
  await openModules(page);
  expect(await journalAfter(page, 'OnDuty')).toEqual([['duty status', 'OnDuty']]);
  const session = await context.newCDPSession(page);
  const { origin } = new URL(page.url());
  await session.send('Storage.clearDataForOrigin', { origin, storageTypes: 'indexeddb' });
  expect(await journalAfter(page, 'Driving')).toEqual([['duty status', 'Driving']]);
});

test('the journal does not keep what was deleted', async ({ page }) => {
  await openModules(page);
  await journalAfter(page, 'Driving');
  expect(await journalAfter(page, null)).toEqual([['duty status', null]]);
});

test('what was stored survives the sudden end of the app', async () => {
  const folder = test.info().outputPath('profile');
  const run = async <T>(action: (page: Page, context: BrowserContext) => Promise<T>): Promise<T> => {
    const context = await chromium.launchPersistentContext(folder, {
      executablePath: process.env.CHROMIUM_PATH,
    });
    const page = await context.newPage();
    await openModules(page);
    return action(page, context);
  };

  await run(async (page, context) => {
    await page.evaluate(async () => {
      const { openStorage } = await import('../../src/platform/storage.ts');
      const { storage } = await openStorage();
      storage.setItem('duty status', 'Driving');
    });
    // As long as a driver needs to see that something was saved.
    await page.waitForTimeout(100);
    const ended = new Promise((resolve) => context.once('close', resolve));
    const session = await context.newCDPSession(page);
    session.send('Browser.crash').catch(() => {});
    await ended;
  });

  const kept = await run(async (page, context) => {
    const value = await page.evaluate(async () => {
      const { openStorage } = await import('../../src/platform/storage.ts');
      const { storage } = await openStorage();
      return storage.getItem('duty status');
    });
    await context.close();
    return value;
  });
  expect(kept).toBe('Driving');
});
