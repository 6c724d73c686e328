import { expect, type JSHandle, type Page, test } from '@playwright/test';
import type { Services } from '../../src/app/Services.ts';
import type { Address } from '../../src/records/index.ts';
import type { PageName } from '../../src/services/PageName.ts';
import {
  answer,
  box,
  choose,
  enterTime,
  field,
  openLogs,
  panel,
  tapDone,
  tapHeader,
  title,
} from './driver.ts';
import { drag, onGraph, timeHandle } from './gestures.ts';

let app: JSHandle<Services>;
async function open(page: Page, name: PageName): Promise<void> {
  app = await openLogs(page, name);
}

/** The last changes of status, the latest first: "DR 14:15 Santa Rosa". */
const latest = (count: number) =>
  app.evaluate(
    ({ cache }, count) =>
      cache
        .dutyStatusEvents()
        .slice(0, count)
        .map(({ city, shortStatus, time }) => {
          const zone = { timeZone: 'America/Chicago', timeStyle: 'medium' } as const;
          return `${shortStatus} ${new Date(time ?? 0).toLocaleTimeString('en-GB', zone)} ${city}`;
        }),
    count,
  );
const lastChanges = ['DR 14:15:00 Amarillo', 'OF 13:45:00 Weatherford', 'DR 10:15:00 Santa Rosa'];

test('a change is refused while something is missing, questioned, and stored once', async ({ page }) => {
  await open(page, 'LogsPage');
  const add = page.getByRole('button', { name: 'Add', exact: true });
  await page.getByRole('button', { name: 'Previous' }).tap();
  await add.tap();
  await expect(title(page)).toHaveText('Duty Status');
  await expect(field(page, 'time')).toContainText('Mon, Oct 12, 2026 12:00 AM');
  await tapHeader(page, 'Cancel');
  await expect(title(page)).toHaveText('Mon Oct 12');
  await tapHeader(page, 'Next');
  await add.tap();
  await expect(title(page)).toHaveText('Duty Status');
  await expect(field(page, 'time')).toContainText('Tue, Oct 13, 2026 04:15 PM');
  await tapDone(page);
  await expect(panel(page)).toHaveText('City is required.State is required.');

  await box(page, 'city').fill('Tucumcari');
  await choose(page, 'state', 'New Mexico');
  await box(page, 'odometer').fill('5');
  await tapDone(page);
  await answer(page, 'The odometer entered is less than', 'Cancel');
  await expect(field(page, 'savingMessage')).toBeHidden();
  await expect(box(page, 'city')).toHaveValue('Tucumcari');

  await tapDone(page);
  await answer(page, 'The odometer entered is less than', 'OK');
  await expect(title(page)).toHaveText('Tue Oct 13');
  await expect(field(page, 'dutyStatusList')).toContainText(/4:15 PM CDT\s*Tucumcari, NM/);
});

test('what follows "What’s Next?" keeps its entries when the minute is taken, and asks for a destination', async ({
  page,
}) => {
  await open(page, 'LogsPage');
  await app.evaluate(async ({ cache, history, selected, selectedDutyStatusEvent }) => {
    const prepared = Object.assign(cache.latestDutyStatus() ?? {}).copy();
    Object.assign(prepared, { id: null, uuid: null, status: 'OnDutyNotDriving' });
    selectedDutyStatusEvent.setSelected(prepared);
    selected.put('ActionType', 'WhatsNext');
    await history.goTo('DutyStatusFormPage');
  });
  // The reading of now would put all miles since into the drive before it.
  await enterTime(page, 'time', 'Tue, Oct 13, 2026 10:20 AM');
  await expect(box(page, 'odometer')).toHaveValue('412053');
  await enterTime(page, 'time', 'Tue, Oct 13, 2026 02:15 PM');
  await box(page, 'odometer').fill('');
  await box(page, 'comments').fill('Waiting for the dock');
  await tapDone(page);
  await answer(page, 'Duplicate Event!', 'OK');
  await expect(field(page, 'savingMessage')).toBeHidden();
  await expect(box(page, 'comments')).toHaveValue('Waiting for the dock');
  expect(await latest(3)).toEqual(lastChanges);

  await enterTime(page, 'time', 'Tue, Oct 13, 2026 04:10 PM');
  await tapDone(page);
  await answer(page, "We noticed that you don't have a destination set", 'OK');
  expect(await latest(2)).toEqual(['ON 16:10:00 Amarillo', lastChanges[0]]);
  await expect.poll(() => page.url()).toContain('#AddressFormPage');
});

test('a rest comes after the stop that is reported while its form is open', async ({ page }) => {
  await open(page, 'DutyStatusFormPage');
  await expect(field(page, 'time')).toContainText('Tue, Oct 13, 2026 04:15 PM');
  await app.evaluate(async ({ account, cache }) => {
    const [records, events] = ['/src/records/index.ts', '/src/services/hours/notificationEvents.ts'];
    const { DutyStatusNotification } = await import(records);
    const { toLogEvent } = await import(events);
    const time = Date.parse('2026-10-13T16:15:10-05:00');
    const stop = new DutyStatusNotification({ id: 1, time, status: 'OnDutyNotDriving', city: 'Amarillo' });
    cache.add(toLogEvent(stop, account.driverUuid()));
  });
  await choose(page, 'status', 'Off Duty');
  await box(page, 'city').fill('Amarillo');
  await choose(page, 'state', 'Texas');
  await tapDone(page);
  await expect.poll(() => latest(2)).toEqual(['OF 16:16:00 Amarillo', 'ON 16:15:00 Amarillo']);
});

test('the phone says where it is, or the driver hears that it does not', async ({ context, page }) => {
  await context.grantPermissions(['geolocation']);
  await context.setGeolocation({ latitude: 41.53, longitude: -88.09 });
  await open(page, 'DutyStatusFormPage');
  const refresh = field(page, 'refreshLocationButton');
  const isListOfPlacesThere = () =>
    app.evaluate(({ places }) => places.lookup({ latitude: 0, longitude: 0 }, 'MILE') !== null);
  await expect.poll(isListOfPlacesThere).toBe(true);
  await refresh.tap();
  await expect(box(page, 'city')).toHaveValue('Joliet');
  await expect(field(page, 'state')).toContainText('Illinois');
  await expect(field(page, 'distanceDirection').locator('.field-value')).toHaveText(
    /^[\d.]+ mi\. \w+ of Joliet$/,
  );
  await expect(refresh).toHaveText('Refresh Location');
  await box(page, 'city').fill('Rockdale');
  await expect(field(page, 'distanceDirection').locator('.field-value')).toHaveText('');

  await context.clearPermissions();
  await refresh.tap();
  await expect(refresh).toHaveText('Refreshing Location');
  await page.clock.runFor(10_000);
  await expect(page.getByText('Failed to refresh location')).toBeVisible();
  await expect(refresh).toHaveText('Refresh Location');
  await expect(box(page, 'city')).toHaveValue('Rockdale');

  await app.evaluate(({ events, location, places }) => {
    const address = places.lookup({ latitude: 41.53, longitude: -88.09 }, 'MILE') as Address;
    Object.defineProperty(location, 'isOnlineAddressExpected', { value: true });
    location.refreshLocation = () => {
      location.currentAddress = address;
      events.fire('AddressChanged', { address });
    };
  });
  await refresh.tap();
  await expect(box(page, 'city')).toHaveValue('Joliet');
  await expect(refresh).toHaveText('Refreshing Location');
  await page.clock.runFor(10_000);
  // After the toasts before it.
  await expect(page.getByText('Failed to lookup location using google')).toBeVisible({ timeout: 20_000 });
});

test('a change names the place where the phone is, not where it last was awake', async ({
  context,
  page,
}) => {
  const comeTo = async (latitude: number, longitude: number) => {
    await context.grantPermissions(['geolocation']);
    await context.setGeolocation({ latitude, longitude });
    await app.evaluate(({ location }) => location.requestPosition(0));
  };
  const next = async (status: string) => {
    await page.getByRole('button', { name: "What's Next?" }).tap();
    await page.getByRole('button', { name: status }).tap();
  };
  /** As after some hours in a pocket: it has yet to find out where it is. */
  const wake = async () => {
    await context.clearPermissions();
    await context.grantPermissions(['clipboard-read', 'clipboard-write']);
    await app.evaluate(({ location }) => location.refreshLocation());
  };
  await open(page, 'DashboardPage');
  await expect
    .poll(() => app.evaluate(({ places }) => places.lookup({ latitude: 0, longitude: 0 }, 'MILE') !== null))
    .toBe(true);
  await comeTo(41.53, -88.09);
  await expect(page.locator('#notificationsCurrentLocation')).toHaveText('Joliet, IL');

  await wake();
  await next('Off Duty');
  await tapDone(page);
  await expect(panel(page)).toHaveText('City is required.State is required.');
  await comeTo(36.15, -95.99);
  await expect(box(page, 'city')).toHaveValue('Tulsa');
  await expect(field(page, 'state')).toContainText('Oklahoma');
  await tapDone(page);
  await expect.poll(() => latest(1)).toEqual(['OF 16:15:00 Tulsa']);
  expect(await app.evaluate(({ cache }) => Math.round(cache.latestDutyStatus()?.latitude ?? 0))).toBe(36);

  await wake();
  await next('On Duty');
  await box(page, 'city').fill('Sapulpa');
  await box(page, 'city').fill('');
  await comeTo(36.15, -95.99);
  await expect(box(page, 'city')).toHaveValue('');
  // It is not where something else happened, either.
  await tapHeader(page, 'Cancel');
  await wake();
  await next('On Duty');
  await enterTime(page, 'time', 'Tue, Oct 13, 2026 04:20 PM');
  await page.clock.fastForward(30 * 60_000);
  await comeTo(36.15, -95.99);
  await expect(box(page, 'city')).toHaveValue('');
});

test('a stored change lists its records, and stays between its neighbours', async ({ page }) => {
  await open(page, 'LogsPage');
  await app.evaluate(async ({ cache, history, selectedDutyStatusEvent }) => {
    selectedDutyStatusEvent.setSelected(cache.dutyStatusEvents()[3] ?? null);
    await history.goTo('DutyStatusFormPage');
  });
  await expect(field(page, 'headerTitle')).toHaveText('On Duty Records');
  await expect(field(page, 'nonDutyStatusItems').locator('ion-item')).toHaveCount(2);
  const time = field(page, 'time').first();
  for (const [pasted, shown] of [
    ['Tue, Oct 13, 2026 06:29 AM', '09:45 AM'],
    ['Tue, Oct 13, 2026 10:16 AM', '09:45 AM'],
    ['Tue, Oct 13, 2026 09:30 AM', '09:30 AM'],
  ] as const) {
    await enterTime(page, 'time', pasted);
    await expect(time).toContainText(shown);
  }
  await tapDone(page);
  await expect(title(page)).toHaveText('Tue Oct 13');
  expect(await latest(4)).toEqual([...lastChanges, 'ON 09:30:00 Amarillo']);
});

test('no change of status is entered for later, neither in the form nor on the graph', async ({ page }) => {
  await open(page, 'LogsPage');
  const add = page.getByRole('button', { name: 'Add', exact: true });
  await page.getByRole('button', { name: 'Next' }).tap();
  await expect(title(page)).toHaveText('Wed Oct 14');
  await expect(add).toBeHidden();
  await page.getByRole('button', { name: 'Previous' }).tap();
  await add.tap();
  const time = field(page, 'time').first();
  await enterTime(page, 'time', 'Tue, Oct 13, 2026 04:40 PM');
  await expect(time).toContainText('04:15 PM');
  // The form has been open for a while.
  await page.clock.fastForward('15:00');
  await enterTime(page, 'time', 'Tue, Oct 13, 2026 04:40 PM');
  await expect(time).toContainText('04:40 PM');

  await app.evaluate(({ history }) => history.goTo('EditLogsPage'));
  await expect(title(page)).toHaveText('06:00 AM');
  await page.touchscreen.tap(...onGraph(18, 0));
  for (let step = 0; step < 5; step++) await page.getByRole('button', { name: 'Next' }).tap();
  await expect(title(page)).toHaveText('02:15 PM');
  await drag(page, [timeHandle(14.25), timeHandle(16.5), timeHandle(18)]);
  await expect(title(page)).toHaveText('04:30 PM');
});

/** Whether the graph marks a violation at that hour. */
const isMarked = (page: Page, hour: number) =>
  field(page, 'canvasPanel')
    .locator('canvas')
    .evaluate(
      (canvas: HTMLCanvasElement, [x, y]) => {
        const { left, top } = canvas.getBoundingClientRect();
        const scale = canvas.width / canvas.clientWidth;
        const [red = 0, green = 0] =
          canvas.getContext('2d')?.getImageData((x - left) * scale, (y - top) * scale, 1, 1).data ?? [];
        return red > 200 && green < 50;
      },
      onGraph(hour, 2),
    );

test('a day is corrected on the graph, judged at once, and stored with "Done"', async ({ page }) => {
  await open(page, 'EditLogsPage');
  await expect(title(page)).toHaveText('06:00 AM');
  const next = page.getByRole('button', { name: 'Next' });
  for (let step = 0; step < 4; step++) await next.tap();
  await expect(title(page)).toHaveText('01:45 PM');
  await expect(box(page, 'city')).toHaveValue('Weatherford');
  await drag(page, [timeHandle(13.75), timeHandle(13.3), timeHandle(13)]);
  await expect(title(page)).toHaveText('01:00 PM');

  await next.tap();
  await expect(next).toBeDisabled();
  expect(await isMarked(page, 14.6)).toBe(false);
  await page.getByRole('button', { name: 'Previous' }).tap();
  await page.getByRole('button', { name: 'Delete' }).tap();
  await expect(title(page)).toHaveText('02:15 PM');
  await expect.poll(() => isMarked(page, 14.6)).toBe(true);
  await page.touchscreen.tap(...onGraph(13.25, 0));
  await expect(title(page)).toHaveText('01:15 PM');
  await expect.poll(() => isMarked(page, 14.6)).toBe(false);
  expect(await latest(3)).toEqual(lastChanges);

  await box(page, 'city').fill('');
  await tapDone(page);
  await answer(page, 'Missing Data', 'OK');
  await box(page, 'city').fill('Adrian');
  const odometer = await box(page, 'odometer').inputValue();
  await box(page, 'odometer').fill('');
  await tapDone(page);
  await answer(page, 'Missing Data', 'OK');
  await box(page, 'odometer').fill(odometer);
  await next.tap();
  await expect(title(page)).toHaveText('02:15 PM');
  await box(page, 'city').fill('Vega');
  await tapDone(page);
  await expect.poll(() => page.url()).toContain('#DashboardPage');
  expect(await latest(3)).toEqual(['DR 14:15:00 Vega', 'OF 13:15:00 Adrian', lastChanges[2]]);
});

test('whoever looks at records goes on with what he has typed, and nothing is stored before "Done"', async ({
  page,
}) => {
  await open(page, 'EditLogsPage');
  const ofToday = () =>
    app.evaluate(({ cache, dates }) =>
      cache
        .dutyStatusEventsBetween(dates.dayStartDaysAgo(0), dates.dayEndDaysAhead(0))
        .slice(-3)
        .map(({ city, comments }) => `${city} ${comments ?? ''}`.trim()),
    );
  const [third, second, first] = await ofToday();
  const [city, comments] = [box(page, 'city'), box(page, 'comments')];
  const more = page.getByRole('button', { name: 'More' });
  await city.fill('Tucumcari');
  for (let step = 0; step < 2; step++) await page.getByRole('button', { name: 'Next' }).tap();
  await comments.fill('Fog');
  await more.tap();
  await expect(field(page, 'headerTitle')).toHaveText('On Duty Records');
  await expect(comments).toHaveValue('Fog');
  await tapHeader(page, 'Cancel');
  await expect(title(page)).toHaveText('09:45 AM');
  await expect(comments).toHaveValue('Fog');

  await more.tap();
  await expect(field(page, 'headerTitle')).toHaveText('On Duty Records');
  await comments.fill('Thick fog');
  await field(page, 'addEventButton').tap();
  await page.locator('ion-action-sheet').getByRole('button', { name: 'Trip Start' }).tap();
  await box(page, 'tripNumber').fill('4418');
  await tapDone(page);
  await expect(page.getByText('4418')).toBeVisible();
  await expect(comments).toHaveValue('Thick fog');
  expect(await ofToday()).toEqual([third, second, first]);
  await tapDone(page);
  await expect(title(page)).toHaveText('09:45 AM');
  await expect(comments).toHaveValue('Thick fog');
  expect(await ofToday()).toEqual([`${third} Thick fog`, second, first]);
  await comments.fill('Fog');
  await tapDone(page);
  await expect.poll(ofToday).toEqual([`${third} Fog`, second, 'Tucumcari']);

  // What was left behind there is not found again.
  await app.evaluate(({ history }) => history.goTo('EditLogsPage'));
  await city.fill('Vega');
  await more.tap();
  await expect(title(page)).toHaveText('Duty Status');
  for (const name of ['LogsPage', 'EditLogsPage'] as const)
    await app.evaluate(({ history }, name) => history.goTo(name), name);
  await expect(city).toHaveValue('Tucumcari');
});

test('a city that is picked never keeps the state of another one', async ({ page }) => {
  await open(page, 'LogsPage');
  await app.evaluate((app) => {
    const maps = {
      suggestPlaces: async () => [{ id: '1', text: 'Boise City, OK, USA' }],
      // The line is too slow.
      placeDetails: () => new Promise(() => {}),
    };
    Object.assign(app, { maps });
  });
  for (const form of ['EditLogsPage', 'DutyStatusFormPage'] as const) {
    await app.evaluate(({ cache, history, selectedDutyStatusEvent }, form) => {
      selectedDutyStatusEvent.setSelected(cache.latestDutyStatus());
      return history.goTo(form);
    }, form);
    await expect(field(page, 'state')).toContainText('Texas');
    await box(page, 'city').fill('Boise');
    await page.getByRole('option').tap();
    await expect(field(page, 'state')).not.toContainText('Texas');
    await tapDone(page);
    if (form === 'EditLogsPage') await answer(page, 'Missing Data', 'OK');
    else await expect(panel(page)).toHaveText('State is required.');
  }
});

test('after a change of units, a reading that is typed over has the unit that suits it', async ({ page }) => {
  await open(page, 'LogsPage');
  const ofToday = () =>
    app.evaluate(({ cache, dates }) =>
      cache
        .dutyStatusEventsBetween(dates.dayStartDaysAgo(0), dates.dayEndDaysAhead(0))
        .slice(-2)
        .map(({ odometer, odometerUnits }) => `${odometer} ${odometerUnits}`),
    );
  await app.evaluate(({ cache, history, settings }) => {
    for (const change of cache.dutyStatusEvents())
      cache.update(Object.assign(change.copy(), { odometer: 412_400, odometerUnits: 'MILE' }));
    settings.setSetting('units.of.measure', 'Metric');
    return history.goTo('EditLogsPage');
  });
  await expect(title(page)).toHaveText('06:00 AM');
  const odometer = box(page, 'odometer');
  // Interrupted half way, the driver still corrects what had stood there.
  await odometer.fill('41');
  await page.getByRole('button', { name: 'Next' }).tap();
  await odometer.fill('663710');
  await page.getByRole('button', { name: 'Previous' }).tap();
  await expect(odometer).toHaveValue('41');
  await odometer.fill('412410');
  await tapDone(page);
  await expect.poll(ofToday).toEqual(['663710 KM', '412410 MILE']);
});
