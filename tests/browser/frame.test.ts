import { expect, type JSHandle, type Page, test } from '@playwright/test';
import type { openFrame, startApp } from './frameFixture.ts';
import { drag } from './gestures.ts';
import { openModules } from './modules.ts';

type Frame = Awaited<ReturnType<typeof openFrame>>;
let frame: JSHandle<Frame>;

async function open(page: Page): Promise<void> {
  await openModules(page);
  frame = await page.evaluateHandle(async () => {
    const path = '/tests/browser/frameFixture.ts';
    const fixture = await import(path);
    return (await fixture.openFrame()) as Frame;
  });
}
const calls = () => frame.evaluate(({ calls }) => calls.splice(0));

test('the header shows what the page asks for, and reports what was tapped', async ({ page }) => {
  await open(page);
  await frame.evaluate(({ events, showDays }) => {
    events.fire('BackButtonVisibility', { visible: true, label: 'Cancel' });
    events.fire('DoneButtonVisibility', { visible: true, label: 'Done', icon: null });
    showDays(false);
    events.fire('SetHeaderTitle', { title: 'Fuel <b>Record</b>' });
  });
  await expect(page.getByRole('heading', { name: 'Fuel <b>Record</b>' })).toBeVisible();
  await expect(page.getByRole('button', { name: 'Next' })).toBeHidden();
  await page.getByRole('button', { name: 'Done' }).click();
  await page.getByRole('button', { name: 'Cancel' }).click();
  expect(await calls()).toEqual(['done', 'back']);

  await frame.evaluate(({ events }) =>
    events.fire('DoneButtonVisibility', { visible: true, label: '', icon: 'spinner' }),
  );
  await page.getByRole('button', { name: 'Loading' }).click();
  expect(await calls()).toEqual([]);
});

test('only a page with a log day lets the driver choose one', async ({ page }) => {
  await open(page);
  await frame.evaluate(({ events, showDays }) => {
    showDays(false);
    events.fire('SetHeaderTitle', { title: 'KOVRELIN' });
    events.fire('DateSelectionEnabled', { showDate: true, previousEnabled: true, nextEnabled: true });
    events.fire('DateChanged', { date: 0 });
  });
  await expect(page.getByRole('heading', { name: 'KOVRELIN' })).toBeVisible();

  await frame.evaluate(({ showDays }) => showDays(true));
  await page.getByRole('button', { name: 'Next' }).click();
  await page.getByRole('button', { name: 'Tue Oct 13' }).click();
  await page.getByRole('button', { name: 'Done' }).click();
  await expect(page.locator('.chooser')).toBeHidden();
  expect(await calls()).toEqual(['next day', 'select 2026-10-13T05:00:00.000Z']);
});

test('the main menu leads to the pages, and "Logs" shows the days of the cycle beside today', async ({
  page,
}) => {
  await open(page);
  await frame.evaluate(({ events }) => events.fire('NavigationEnabled', { enabled: true }));
  await page.getByRole('button', { name: 'Navigation' }).click();
  await expect(page.getByRole('button', { name: 'Messages 3' })).toBeVisible();
  await page.getByRole('button', { name: 'Messages 3' }).click();
  expect(await calls()).toEqual(['keep new.message.posts.count 0', 'ContactsPage']);

  await page.getByRole('button', { name: 'Navigation' }).click();
  await page.getByRole('button', { name: 'Logs' }).click();
  expect(await calls()).toEqual(['select 2026-10-13T05:00:00.000Z', 'LogsPage']);
  const recap = page.getByRole('complementary', { name: 'Recap' }).or(page.locator('[menu-id=right]'));
  await expect(recap.getByText('TODAY 10/13')).toBeVisible();
  await expect(recap.locator('ion-item:visible')).toHaveText([
    /TODAY 10\/13\s*\.75 HRS/,
    /MON 10\/12\s*11\.5 HRS\s*3/,
    ...Array(6).fill(/0 HRS/),
    /Last 7 days\s*11\.5 HRS/,
    /Available Today\s*58\.5 HRS/,
  ]);
  await recap.getByText('MON 10/12').click();
  expect(await calls()).toEqual(['select 2026-10-12T05:00:00.000Z', 'LogsPage']);

  await page.getByRole('button', { name: 'Navigation' }).click();
  await expect(page.getByRole('button', { name: 'Help & FAQ 2' })).toBeVisible();
  await frame.evaluate(({ navigation }) => navigation.clear());
  await expect(page.getByRole('button', { name: 'Help & FAQ', exact: true })).toBeVisible();
});

test('the main menu closes also for a tap while it still slides in', async ({ page }) => {
  await open(page);
  await frame.evaluate(({ events }) => events.fire('NavigationEnabled', { enabled: true }));
  await page.getByRole('button', { name: 'Navigation' }).click();
  const entry = page.getByRole('button', { name: 'Vehicles' });
  await entry.dispatchEvent('click');
  await expect(entry).toBeHidden();
  expect(await calls()).toEqual(['VehicleListPage']);
});

const starts: [name: string, situation: Parameters<typeof startApp>[0], calls: string[]][] = [
  [
    'with a stored driver the records are read before anything works with them',
    {},
    ['load records', 'start tasks', 'DashboardPage', 'recap', 'driver available'],
  ],
  ['without a driver it asks for one and starts nothing', { hasDriver: false }, ['SigninPage']],
  ['with an unreadable store the driver is told', { isReadable: false }, []],
];
for (const [name, situation, expected] of starts) {
  test(`the app starts: ${name}`, async ({ page }) => {
    await openModules(page);
    const calls = await page.evaluate(async (situation) => {
      const path = '/tests/browser/frameFixture.ts';
      return [...(await (await import(path)).startApp(situation))];
    }, situation);
    expect(calls).toEqual(expected);
    await expect(page.getByText('Loading...')).toBeHidden();
    await expect(page.getByText('Kovrelin failed to start properly')).toBeVisible({
      visible: situation.isReadable === false,
    });
  });
}

test('a pull down asks the server, and a swipe from the edge opens the menu', async ({ page }) => {
  await openModules(page);
  const calls = await page.evaluateHandle(async () => {
    const path = '/tests/browser/frameFixture.ts';
    return (await (await import(path)).startApp({})) as string[];
  });
  const steps = [0, 50, 100, 150, 200, 250];
  await drag(
    page,
    steps.map((step) => [195, 150 + step]),
  );
  await expect.poll(() => calls.evaluate((calls) => calls.at(-1))).toBe('synchronise');
  await drag(
    page,
    steps.map((step) => [5 + step, 400]),
  );
  await expect(page.getByRole('button', { name: 'Dashboard' })).toBeVisible();
});
