import { expect, type JSHandle, type Page, test } from '@playwright/test';
import type { Services } from '../../src/app/Services.ts';
import { answer, choose, closeQuestion, enter, field, tapDone, tapHeader } from './driver.ts';
import { openModules } from './modules.ts';

const now = new Date('2026-10-13T16:20:00-05:00');
const start = '2026-10-13T00:00:00-05:00';
const today = 'OF 6:30 ON 0:30 DR 4:00 OF 1:00 DR 4:20';

declare global {
  /** How many periods have been drawn. */
  var drawn: number;
}

async function open(
  page: Page,
  { log = today, time = now, hasTruck = true, hasCarrier = true } = {},
): Promise<JSHandle<Services>> {
  await page.clock.install({ time });
  await openModules(page);
  return page.evaluateHandle(
    async ({ start, log, ...driver }) => {
      const path = '/tests/browser/appFixture.ts';
      return (await import(path)).openApp(start, log, driver) as Promise<Services>;
    },
    { start, log, hasTruck, hasCarrier },
  );
}

/** An engine device has told of it. */
const reportStop = (app: JSHandle<Services>, time: number) =>
  app.evaluate(async ({ account, cache }, time) => {
    const [records, events] = ['/src/records/index.ts', '/src/services/hours/notificationEvents.ts'];
    const { DutyStatusNotification } = await import(records);
    const { toLogEvent } = await import(events);
    const report = new DutyStatusNotification({ id: 1, time, status: 'OnDutyNotDriving' });
    cache.add(toLogEvent(report, account.driverUuid()));
  }, time);

test('the driver sees what is left, and goes on from there', async ({ page }) => {
  await open(page);
  await expect(page.getByRole('heading', { name: '4:20 PM CDT' })).toBeVisible();
  await expect(page.locator('#circles-1')).toHaveText('2h 40mDR');
  await expect(page.locator('#circles-2')).toHaveText('4h 10mON');
  await expect(page.locator('.totals')).toHaveText(/DR: 8.33\s*ON: 8.83\s*WEEK: 8.83/);
  await expect(page.locator('.timeline-row')).toHaveCount(5);
  await expect(page.getByText('Right Now: Driving')).toBeVisible();
  await expect(page.getByText('2 hrs 40 mins of driving time remaining')).toBeVisible();

  await page.getByRole('button', { name: "What's Next?" }).click();
  await expect(page.locator('ion-action-sheet button')).toHaveText([
    'Off Duty',
    'Sleeper Berth',
    'On Duty',
    'Other',
    'Cancel',
  ]);
  await page.getByRole('button', { name: 'On Duty' }).click();
  await expect(page.getByRole('heading', { name: 'Duty Status' })).toBeVisible();
  await expect(page.locator('[data-field="status"]')).toContainText('On Duty');
  await expect(page.locator('[data-field="time"]')).toContainText('Tue, Oct 13, 2026 04:15 PM');
  await expect(page.locator('#footer-2')).toBeHidden();

  // A record is made now: after the next quarter of an hour it might lie under the next status.
  await tapHeader(page, 'Cancel');
  await page.getByRole('button', { name: "What's Next?" }).click();
  await page.getByRole('button', { name: 'Other' }).click();
  await page.locator('ion-action-sheet').getByRole('button', { name: 'State Line' }).click();
  await expect(page.locator('[data-field="time"]')).toContainText('Tue, Oct 13, 2026 04:20 PM');
});

test('a night after fueling brings eleven hours, and nobody is blamed before they are used up', async ({
  page,
}) => {
  test.slow();
  await open(page, {
    log: 'OF 6:00 DR 5:00 OF 1:00 DR 5:30 ON 0:00',
    time: new Date('2026-10-13T18:16:02-05:00'),
  });
  const whatsNext = async (...choices: string[]) => {
    await page.getByRole('button', { name: "What's Next?" }).tap();
    for (const name of choices)
      await page.locator('ion-action-sheet').last().getByRole('button', { name, exact: true }).tap();
  };
  const change = async (status: string, time: string) => {
    await whatsNext(status);
    await expect(field(page, 'time')).toContainText(time);
    await enter(page, { city: 'Joliet' });
    await choose(page, 'state', 'Illinois');
    await tapDone(page);
    if (status === 'Driving') await answer(page, 'Set Destination', 'Not now');
    await expect(page.getByText('Hours Remaining')).toBeVisible();
  };
  const pass = async (time: string) => {
    await page.clock.fastForward(time);
    // The figures follow the minute.
    await page.clock.runFor(62_000);
  };

  await whatsNext('Other', 'Fuel');
  await enter(page, { totalCost: '468.20', fuelAmount: '120' });
  await tapDone(page);
  await page.clock.runFor(60_000);
  await change('Sleeper Berth', '06:15 PM');
  await pass('10:00:00');
  await expect(page.getByText('11 hrs of driving time remaining')).toBeVisible();
  await change('Driving', '04:15 AM');
  await pass('05:00:00');
  await change('Off Duty', '09:15 AM');
  await pass('00:30:00');
  await change('Driving', '09:45 AM');
  await pass('05:50:00');
  await expect(page.getByText('No violations today!')).toBeVisible();
  await pass('00:15:00');
  await expect(page.getByText('1 violation today!')).toBeVisible();
});

test('who taps twice chooses nothing from the sheet that slides under the finger', async ({ page }) => {
  await page.setViewportSize({ width: 360, height: 640 });
  await open(page);
  // The shield of a page that has just opened would last ten times as long.
  await expect(page.locator('.shield')).toHaveCount(0);
  const animations = await page.context().newCDPSession(page);
  await animations.send('Animation.enable');
  await animations.send('Animation.setPlaybackRate', { playbackRate: 0.1 });

  const place = await page.getByRole('button', { name: "What's Next?" }).boundingBox();
  const [x, y] = [(place?.x ?? 0) + 30, (place?.y ?? 0) + 30] as const;
  await page.touchscreen.tap(x, y);
  await page.waitForFunction(
    ([x, y]) =>
      document.elementsFromPoint(x, y).some((element) => element.closest('ion-action-sheet button')),
    [x, y] as const,
  );
  await page.touchscreen.tap(x, y);
  await animations.send('Animation.setPlaybackRate', { playbackRate: 20 });
  await page.locator('ion-action-sheet').getByRole('button', { name: 'Cancel' }).tap();
  await expect(page.getByText('Hours Remaining')).toBeVisible();
});

test('who has driven beside an engine device, and goes off duty again, finds that among the choices', async ({
  page,
}) => {
  const app = await open(page, { log: 'ON 1:00 DR 7:00 ON 1:00 OF 7:00' });
  const choices = page.locator('ion-action-sheet button');
  await page.getByRole('button', { name: "What's Next?" }).click();
  await expect(choices).toHaveText(['Sleeper Berth', 'Driving', 'On Duty', 'Other', 'Cancel']);
  await page.getByRole('button', { name: 'Cancel' }).click();

  // An engine device tells the server of a drive, and the phone hears of it later.
  await reportStop(app, Date.parse('2026-10-13T08:30:00-05:00'));
  await page.getByRole('button', { name: "What's Next?" }).click();
  await expect(choices).toHaveText(['Off Duty', 'Sleeper Berth', 'Driving', 'On Duty', 'Other', 'Cancel']);
});

test('a drive that waits to be accepted has ended the rest before it', async ({ page }) => {
  const app = await open(page, { log: 'ON 1:00 DR 7:00 ON 1:00 OF 7:00' });
  await expect(page.getByText('Right Now: Off Duty')).toBeVisible();
  await app.evaluate(async ({ cache, clock, daos }) => {
    const path = '/src/records/index.ts';
    const { DutyStatusNotification } = (await import(path)) as typeof import('../../src/records/index.ts');
    for (const [status, minutes] of [
      ['Driving', 90],
      ['OnDutyNotDriving', 5],
    ] as const) {
      const time = clock.now() - minutes * 60_000;
      cache.add(daos.Notification.persist(new DutyStatusNotification({ time, status })), 'server');
    }
  });
  await page.clock.runFor(1000);
  await expect(page.getByText('Right Now: On Duty')).toBeVisible();
  const found = await app.evaluate(async ({ cache, clock, daos, hos }) => {
    const path = '/src/records/index.ts';
    const { FuelLogEvent } = (await import(path)) as typeof import('../../src/records/index.ts');
    const now = clock.now();
    cache.add(daos.LogEvent.persist(new FuelLogEvent({ time: now - 60_000 })), 'server');
    return hos.violationsOfDay(now, now).map(({ short_message }) => short_message);
  });
  expect(found).not.toContain('R');
  await page.getByRole('button', { name: "What's Next?" }).click();
  await expect(page.getByRole('button', { name: 'On Duty', exact: true })).toBeVisible();
  await page.getByRole('button', { name: 'Other' }).click();
  await expect(page.getByRole('button', { name: 'Fuel', exact: true })).toBeVisible();

  // He has driven for himself, and takes out his phone when he begins work.
  await page.clock.fastForward('08:00:00');
  await page.evaluate(() => document.dispatchEvent(new Event('visibilitychange')));
  await expect(page.getByText('Right Now: Off Duty')).toBeVisible();
});

test('a record that comes in while the dashboard is shown appears on it, at its time', async ({ page }) => {
  const app = await open(page);
  await expect(page.locator('.timeline-row')).toHaveCount(5);
  await app.evaluate((app) => {
    const latest = app.cache.latestDutyStatus();
    if (!latest) throw new Error('There is no change.');
    for (const [status, hours] of [
      ['OffDuty', 0],
      ['OnDutyNotDriving', 2],
    ] as const) {
      const time = app.clock.now() + hours * 3_600_000;
      app.cache.add(Object.assign(latest.copy(), { id: null, uuid: status, status, time }));
    }
  });
  await expect(page.locator('.timeline-row')).toHaveCount(6);
  await expect(page.getByText('Right Now: Off Duty')).toBeVisible();
  await expect(page.getByText('2 hrs 40 mins of driving time remaining')).toBeVisible();
  await page.clock.fastForward('02:00:00');
  await page.clock.runFor(5 * 60_000);
  await expect(page.getByText('Right Now: On Duty')).toBeVisible();
  await expect(page.locator('.timeline-row')).toHaveCount(7);
});

test('the side menus open at their top, whatever was chosen there before', async ({ page }) => {
  await page.setViewportSize({ width: 740, height: 360 });
  await open(page);
  const menu = page.locator('#navigationRoot');
  for (const entry of ['Vehicles', 'Dashboard']) {
    await page.getByRole('button', { name: 'Navigation' }).tap();
    await expect(menu.getByText('Dashboard')).toBeInViewport();
    await menu.getByText(entry, { exact: true }).tap();
    await expect(menu).toBeHidden();
  }
});

test('whoever leaves a side menu with Escape is back at its button, and whoever chooses is on the page', async ({
  page,
}) => {
  await open(page);
  const button = page.getByRole('button', { name: 'Navigation' });
  const menu = page.locator('#navigationRoot');
  const focused = () => page.evaluate(() => document.activeElement?.closest('[data-field], [id]')?.outerHTML);
  await button.focus();
  await page.keyboard.press('Enter');
  // A menu that still opens doesn't close.
  await expect(page.locator('ion-menu[side="start"]')).toBeFocused();
  await page.keyboard.press('Escape');
  await expect(menu).toBeHidden();
  await expect.poll(focused).toContain('headerNavigationButton');
  await page.keyboard.press('Enter');
  await expect(page.locator('ion-menu[side="start"]')).toBeFocused();
  await menu.getByRole('button', { name: 'Vehicles' }).press('Enter');
  await expect(menu).toBeHidden();
  await expect(page.locator('#rootPanel')).toBeFocused();
});

test('the bell rings for suggestions only as long as the menu offers them', async ({ page }) => {
  const app = await open(page);
  const button = page.locator('[data-field="headerDoneButton"] ion-icon');
  await app.evaluate(async ({ cache, clock, daos }) => {
    const path = '/src/records/index.ts';
    const { StateLineNotification } = (await import(path)) as typeof import('../../src/records/index.ts');
    cache.add(daos.Notification.persist(new StateLineNotification({ time: clock.now() })), 'server');
  });
  await page.clock.runFor(1000);
  await expect(button).toHaveAttribute('icon', 'bell-filled');
  await app.evaluate(({ settings }) => settings.setSetting('automatic.logging', 'Manual'));
  await page.clock.runFor(1000);
  await expect(button).toHaveAttribute('icon', 'dots-vertical');
});

test('a first question waits until nothing lies over the dashboard', async ({ page }) => {
  const app = await open(page, { hasTruck: false });
  const question = page.locator('ion-alert');
  await question.getByRole('button', { name: 'Cancel' }).click();
  await expect(question).toHaveCount(0);
  await page.getByRole('button', { name: "What's Next?" }).click();
  await expect(page.locator('ion-action-sheet')).toBeVisible();
  await app.evaluate(({ cache, keys }) => {
    keys.remove('vehicle.prompt');
    cache.loadAll();
  });
  await page.clock.runFor(60_000);
  await expect(question).toHaveCount(0);
  await page.locator('ion-action-sheet').getByRole('button', { name: 'Cancel' }).click();
  await expect(page.locator('ion-action-sheet')).toHaveCount(0);
  await page.clock.runFor(60_000);
  await expect(question).toContainText('No assigned vehicle!');
});

test('the latest 51 periods are drawn as the driver comes to them, each once', async ({ page }) => {
  const app = await open(page, { log: 'OF 0:10 ON 0:10 '.repeat(40) });
  const rows = page.locator('.timeline-row');
  const times = rows.locator('time');
  await expect(times.first()).toHaveText('Tue, Oct 13, 01:10 PM CDT');
  await page.evaluate(() => {
    globalThis.drawn = document.querySelectorAll('.timeline-row').length;
    new MutationObserver((changes) => {
      for (const { addedNodes } of changes) globalThis.drawn += addedNodes.length;
    }).observe(document.querySelector('[data-field="timeline"]') as Element, { childList: true });
  });
  const drawn = () => page.evaluate(() => globalThis.drawn);
  expect(await drawn()).toBeLessThanOrEqual(20);

  // On a tablet the list does not end before the screen does.
  await page.setViewportSize({ width: 820, height: 2400 });
  await expect(rows.last()).not.toBeInViewport();

  await expect(async () => {
    await rows.last().scrollIntoViewIfNeeded();
    await expect(rows).toHaveCount(51, { timeout: 100 });
  }).toPass();
  expect(await drawn()).toBe(51);

  // What comes in, and what has happened on another page, moves nobody who reads.
  await page.setViewportSize({ width: 820, height: 844 });
  const read = await rows.nth(25).elementHandle();
  await read?.evaluate((row) => row.scrollIntoView());
  const place = () => read?.evaluate((row) => Math.round(row.getBoundingClientRect().top));
  const before = await place();
  const change = (uuid: string) =>
    app.evaluate((app, uuid) => {
      const change = app.cache.latestDutyStatus()?.copy();
      if (!change) throw new Error('There is no change.');
      app.cache.add(Object.assign(change, { id: null, uuid, status: 'Driving', time: app.clock.now() }));
    }, uuid);
  await change('first');
  await page.clock.runFor(1000);
  await expect.poll(drawn).toBe(52);
  await expect(rows).toHaveCount(51);
  expect(await place()).toBe(before);
  await app.evaluate(({ history }) => history.goTo('SettingsPage'));
  await page.clock.runFor(60_000);
  await change('second');
  await app.evaluate(({ cache, history }) => {
    cache.loadAll();
    return history.goTo('DashboardPage');
  });
  await page.clock.runFor(1000);
  expect(await drawn()).toBe(53);
});

test('the terminal has a time zone before the other settings get their defaults', async ({ page }) => {
  const app = await open(page);
  const keys = await app.evaluate(async (app) => {
    const path = '/src/records/index.ts';
    const { DriverSetting } = (await import(path)) as typeof import('../../src/records/index.ts');
    for (const setting of app.cache.list(DriverSetting)) app.cache.remove(setting);
    app.events.fire('CacheLoaded', { entityType: DriverSetting.type });
    return app.cache.list(DriverSetting).map(({ key }) => key);
  });
  expect(keys.slice(0, 2)).toEqual(['terminal.timezone', 'HoursOfService']);
});

test('a new driver is asked for a carrier, then for a vehicle, and never again', async ({ page }) => {
  const app = await open(page, { hasTruck: false, hasCarrier: false });
  const question = page.locator('ion-alert');
  await expect(question).toHaveCount(1);
  const heading = page.getByText('Hours Remaining');
  const place = await heading.boundingBox();
  await expect(question).toContainText('No assigned carrier!');
  await question.getByRole('button', { name: 'Cancel' }).click();
  await expect(question).toContainText('No assigned vehicle!');
  await question.getByRole('button', { name: 'Cancel' }).click();
  await expect(question).toHaveCount(0);
  expect(await heading.boundingBox()).toEqual(place);
  await app.evaluate((app) => app.cache.loadAll());
  await page.clock.runFor(1000);
  await expect(question).toHaveCount(0);

  // After another sign-in the records may arrive while he is in the middle of a form.
  await app.evaluate(async ({ cache, history, keys }) => {
    keys.remove('vehicle.prompt');
    await history.goTo('CommentFormPage');
    cache.loadAll();
  });
  await page.clock.runFor(1000);
  await expect(question).toHaveCount(0);
  await app.evaluate((app) => app.history.goTo('DashboardPage'));
  await expect(question).toContainText('No assigned vehicle!');
});

test('the second question waits until the driver is back, and only comes if it is still true', async ({
  page,
}) => {
  for (const isTrueStill of [true, false]) {
    const app = await open(page, { hasTruck: false, hasCarrier: false });
    const question = page.locator('ion-alert');
    await expect(question).toContainText('No assigned carrier!');
    await question.getByRole('button', { name: 'OK' }).click();
    await expect.poll(() => app.evaluate((app) => app.navigation.current)).not.toBe('DashboardPage');
    await page.clock.runFor(1000);
    await expect(page.getByText('No assigned vehicle!')).toHaveCount(0);
    await app.evaluate(async (app, isTrueStill) => {
      const path = '/src/records/index.ts';
      const { DriverVehicle, Vehicle } = (await import(path)) as typeof import('../../src/records/index.ts');
      app.cache.add(new Vehicle({ uuid: '12', accountId: 'maria', assetId: '12', type: 'SemiTruck' }));
      if (!isTrueStill) app.cache.add(new DriverVehicle({ vehicleUuid: '12', pickupTime: 1 }));
      await app.history.goTo('DashboardPage');
    }, isTrueStill);
    await expect(page.getByText('Hours Remaining')).toBeVisible();
    await page.clock.runFor(1000);
    await expect(page.getByText('No assigned vehicle!')).toHaveCount(isTrueStill ? 1 : 0);
  }
});

test('nobody drives without a vehicle before being asked, and whoever picks one up goes on to drive', async ({
  page,
}) => {
  const app = await open(page, { hasTruck: false, log: 'OF 16:20' });
  const current = () => app.evaluate((app) => app.navigation.current);
  const drive = async () => {
    await page.getByRole('button', { name: "What's Next?" }).click();
    await page.getByRole('button', { name: 'Driving' }).click();
  };
  await app.evaluate(async ({ cache, clock }) => {
    const path = '/src/records/index.ts';
    const { DriverVehicle } = (await import(path)) as typeof import('../../src/records/index.ts');
    const [pickupTime, dropoffTime] = [clock.now() - 36_000_000, clock.now() - 3_600_000];
    cache.add(new DriverVehicle({ vehicleUuid: '11', vehicleType: 'SemiTruck', pickupTime, dropoffTime }));
  });
  await page.locator('ion-alert').getByRole('button', { name: 'Cancel' }).click();
  await drive();
  await closeQuestion(page, 'No assigned vehicle!');
  expect(await current()).toBe('DashboardPage');
  await drive();
  await page.locator('ion-alert').getByRole('button', { name: 'OK' }).click();
  await expect.poll(current).toBe('VehicleTypePage');
  await page.getByText('Semi Truck').click();
  await page.clock.runFor(30 * 60_000);
  await page.getByLabel('Vehicle Id').fill('12');
  const done = page.locator('#headerRoot').getByRole('button', { name: 'Done' });
  await done.click();
  await expect(page.getByRole('heading', { name: 'Vehicle Pickup' })).toBeVisible();
  await done.click();
  await expect(page.getByRole('heading', { name: 'Duty Status' })).toBeVisible();
  await expect(page.locator('[data-field="status"]')).toContainText('Driving');
  // He drives off when he has taken the truck.
  await expect(page.locator('[data-field="time"]')).toContainText('04:45 PM');
  // What the other truck read says nothing of this one.
  await expect(page.locator('[data-field="odometer"] input')).toHaveValue('');
  // The engine device of the other truck doesn't read this one either.
  await reportStop(app, now.getTime() - 3 * 3_600_000);
  await done.click();
  await expect(page.getByText('Odometer is required.')).toBeVisible();
  await reportStop(app, await page.evaluate(() => Date.now()));
  await done.click();
  await expect(page.getByText('Odometer is required.')).toBeHidden();
});

test('the cards lead to the day with violations, to the load and to the destination', async ({ page }) => {
  const app = await open(page, { log: 'OF 2:00 DR 14:20' });
  const chooseLoadLocation = async () => {
    await page.locator('#notificationsDestination').click();
    await page.getByRole('button', { name: 'Next Load Location' }).click();
  };
  await app.evaluate(async (app) => {
    const path = '/src/records/index.ts';
    const { CargoManifest } = (await import(path)) as typeof import('../../src/records/index.ts');
    const stop = { pickupCity: 'Gallup', pickupState: 'NM', deliveryCity: 'Yuma', deliveryState: 'AZ' };
    const scheduledPickupTime = app.clock.now() - 90 * 60_000;
    app.cache.add(new CargoManifest({ uuid: 'load', accountId: 'nff', ...stop, scheduledPickupTime }));
  });
  await expect(page.locator('#scheduledLoads')).toHaveText('Next pickup 1.5h ago.');
  await chooseLoadLocation();
  await expect(page.locator('#notificationsDestination')).toHaveText('Gallup, NM');

  await app.evaluate(async (app) => {
    const path = '/src/records/index.ts';
    const { DriverCargoManifest } = (await import(path)) as typeof import('../../src/records/index.ts');
    const pickupTime = app.clock.now() - 60 * 60_000;
    app.cache.add(new DriverCargoManifest({ cargoManifestUuid: 'load', pickupTime }));
  });
  await expect(page.locator('#scheduledLoads')).toHaveText('Next delivery');
  await chooseLoadLocation();
  await expect(page.locator('#notificationsDestination')).toHaveText('Yuma, AZ');

  // Dropped half way, it is assigned to the same driver again.
  await app.evaluate(({ cache, clock }) => {
    const [link] = cache.activeDriverCargoManifests();
    const [load] = cache.openCargoManifests();
    if (!link || !load) throw new Error('The load is on its way.');
    cache.update(Object.assign(link.copy(), { deliveryTime: clock.now(), deliveryType: 'Dropped' }));
    const scheduledPickupTime = clock.now() + 3 * 3_600_000;
    cache.update(Object.assign(load.copy(), { status: 'Assigned', scheduledPickupTime }));
  });
  await expect(page.locator('#scheduledLoads')).toHaveText(/^Next pickup in /);
  await page.locator('#loadPickupDelivery').click();
  await expect(page.getByRole('heading', { name: 'Cargo Pickup' })).toBeVisible();
  await tapHeader(page, 'Cancel');

  const violations = page.locator('#notificationsViolations');
  await expect(violations).toHaveText(/^\d violations? today!$/);
  await violations.click();
  await expect(page.getByRole('heading', { name: 'Tue Oct 13' })).toBeVisible();
});

test('whoever signs in is where the phone is, counted in the units of that driver', async ({ page }) => {
  const app = await open(page);
  await app.evaluate(async (app) => {
    const path = '/src/records/index.ts';
    const { Address } = (await import(path)) as typeof import('../../src/records/index.ts');
    const fromPlace = { local: true, distance: 2, distanceUnits: 'MILE', direction: 'SE' };
    app.location.currentAddress = new Address({ city: 'Joliet', state: 'IL', ...fromPlace });
    app.settings.setSetting('units.of.measure', 'Metric');
    app.dashboard.clear();
    await app.history.goTo('DashboardPage');
  });
  await expect(page.locator('#notificationsCurrentLocation')).toHaveText('Joliet, IL');
  await page.getByRole('button', { name: "What's Next?" }).click();
  await page.getByRole('button', { name: 'On Duty' }).click();
  await expect(page.getByText('3.22 km. SE of Joliet')).toBeVisible();
});

test('a driver whose log is still to come is not shown in the status of the one before', async ({ page }) => {
  const app = await open(page);
  const icon = page.locator('.status-card ion-icon');
  await expect(icon).toBeVisible();
  await app.evaluate(async (app) => {
    app.dashboard.clear();
    for (const change of app.cache.dutyStatusEvents()) app.cache.remove(change, 'server');
    app.toCome.begin(false);
    await app.history.goTo('DashboardPage');
  });
  await expect(page.getByText('The log is still to come').first()).toBeVisible();
  await expect(icon).toBeHidden();
});

test('signing out leaves nothing of the driver on the screen', async ({ page }) => {
  const app = await open(page, { log: 'OF 0:30 ON 0:30 DR 11:00 OF 0:20 DR 4:00' });
  await expect(page.locator('.timeline-row')).toHaveCount(5);
  await expect(page.locator('.badge-assertive')).toHaveText('DR: 15');
  // Like the page, they are there again for the next driver.
  const cards = await page.locator('.dashboard-cards').elementHandle();
  await page.locator('.app-header').getByRole('button', { name: 'Menu' }).click();
  await page.getByText('Sign out').click();
  await expect(page.locator('ion-alert')).toContainText('Some records have not reached the server yet');
  await page.locator('ion-alert').getByRole('button', { name: 'OK' }).click();
  await expect(page.getByText('Signing out...')).toBeVisible();
  // The server, which is not there, has ten seconds to answer.
  await page.clock.fastForward(10_000);
  await expect(page.getByRole('button', { name: 'Sign in' })).toBeVisible();
  const left = await app.evaluate(
    (app, cards) =>
      [app.dashboard.element, cards].map((element) => element?.textContent?.replace(/\s+/g, ' ').trim()),
    cards,
  );
  expect(left).toEqual([
    "Hours Remaining 0h 00mDR 0h 00mON DR: 0 ON: 0 WEEK: 0 What's Next? Connect ELD",
    'Right Now: No Violations! Loads: None scheduled Destination: Not set',
  ]);
  const warnings = (app: Services) => app.dashboard.element.querySelectorAll('.badge-assertive').length;
  expect(await app.evaluate(warnings)).toBe(0);
});
