import { expect, type JSHandle, type Locator, type Page, test } from '@playwright/test';
import type { Services } from '../../src/app/Services.ts';
import type { PageName } from '../../src/services/PageName.ts';
import { field, openLogs, row, tapHeader, title } from './driver.ts';
import { drag, onGraph } from './gestures.ts';

let app: JSHandle<Services>;
async function open(page: Page, name: PageName): Promise<void> {
  app = await openLogs(page, name, '16:20:00');
}

const currentPage = () => app.evaluate(({ navigation }) => navigation.current);

/** Leads a finger across a row. Of many moves the page sees only some, and the first ones only begin the swipe. */
async function slide(page: Page, swiped: Locator, from: number, to: number): Promise<void> {
  const { x, y, width, height } = (await swiped.boundingBox()) ?? { x: 0, y: 0, width: 0, height: 0 };
  const steps = [0, 1, 2, 3, 4, 5, 6, 7, 8].map((step) => from + ((to - from) * step) / 8);
  await drag(
    page,
    steps.map((part) => [x + width * part, y + height / 2]),
  );
}

/** Swipes a row to the left and taps what appears there; once more if the list was drawn anew meanwhile. */
async function swipeByFinger(page: Page, text: string, option: string): Promise<void> {
  const swiped = row(page, text);
  await expect(async () => {
    await slide(page, swiped, 0.8, 0.2);
    await swiped.locator('ion-item-option', { hasText: option }).tap({ timeout: 1000 });
  }).toPass();
}

test('a log day shows what it is about, and follows day and records', async ({ page }) => {
  await open(page, 'LogsPage');
  await expect(title(page)).toHaveText('Tue Oct 13');
  await expect(field(page, 'dailySummary')).toHaveText('OF0.50SB6.00DR8.83ON1.00');
  await expect(field(page, 'daily-log-item')).toContainText('NF-88214');
  const rows = field(page, 'dutyStatusList').locator('ion-item');
  await expect(rows).toHaveCount(6);
  await expect(rows.nth(0)).toHaveText(/DR\s*02:15 PM CDT\s*Amarillo, TX\s*2h 5m\s*1 More/);

  await page.clock.fastForward('01:30:00');
  await page.evaluate(() => document.dispatchEvent(new Event('visibilitychange')));
  await expect(field(page, 'dailySummary')).toHaveText('OF0.50SB6.00DR10.33ON1.00');

  // She is driving, but not yet tomorrow.
  await page.getByRole('button', { name: 'Next' }).tap();
  await expect(title(page)).toHaveText('Wed Oct 14');
  await expect(field(page, 'dailySummary')).toHaveText('OF0.00SB0.00DR0.00ON0.00');
  await expect(field(page, 'violationMessage')).toHaveText('Add DVIR');
  await field(page, 'daily-log-item').tap();
  await tapHeader(page, 'Cancel');
  await expect(title(page)).toHaveText('Wed Oct 14');
  await expect(page.getByRole('button', { name: 'Next' })).toBeDisabled();

  await page.getByRole('button', { name: 'Previous' }).tap();
  await page.getByRole('button', { name: 'Previous' }).tap();
  await expect(title(page)).toHaveText('Mon Oct 12');
  await expect(field(page, 'dailySummary')).toHaveText('OF0.50SB11.00DR11.50ON1.00');
  await page.getByRole('button', { name: '11 Hr Violation' }).tap();
  const popup = page.locator('ion-alert');
  // On the clock of the log.
  await expect(popup).toContainText('Starting Oct 12th, 6:00 pm until Oct 12th, 6:30 pm');
  await popup.getByRole('button', { name: 'OK' }).tap();

  await expect(rows).toHaveCount(7);
  await swipeByFinger(page, '04:00 PM CDT', 'Delete');
  await expect(rows).toHaveCount(6);
  await expect(rows.nth(2)).toHaveText(/DR\s*11:00 AM CDT.*5.5h/s);
  await swipeByFinger(page, '11:00 AM CDT', 'Edit');
  await expect.poll(currentPage).toBe('DutyStatusFormPage');
});

test('a vehicle that is added to a past day was taken when its work began, whatever is driven today', async ({
  page,
}) => {
  await open(page, 'LogsPage');
  await app.evaluate(({ cache, clock }) => {
    for (const { link, vehicle } of cache.vehiclesInUse()) {
      cache.update(Object.assign(link.copy(), { pickupTime: clock.now() - 10 * 3_600_000 }));
      const other = { id: null, accountId: 'maria', assetId: `${vehicle.assetId}B`, uuid: vehicle.type };
      cache.add(Object.assign(vehicle.copy(), other));
    }
  });
  for (const day of ['Mon Oct 12', 'Sun Oct 11']) {
    await page.getByRole('button', { name: 'Previous' }).tap();
    await expect(title(page)).toHaveText(day);
  }
  await page.getByRole('button', { name: 'Add vehicle' }).tap();
  await page.getByText('Semi Truck').tap();
  await page.getByText('101B').tap();
  await expect(field(page, 'time')).toContainText('Sun, Oct 11, 2026 06:01 AM');
  await tapHeader(page, 'Done');
  // On the days since, until she took another one.
  for (const [day, vehicles] of [
    ['Sun Oct 11', '101B'],
    ['Mon Oct 12', '101B'],
    ['Tue Oct 13', '101, 53-207'],
  ] as const) {
    await expect(title(page)).toHaveText(day);
    await expect(field(page, 'vehicles')).toHaveText(vehicles);
    await page.getByRole('button', { name: 'Next' }).tap();
  }
});

test('who forgot his truck yesterday can still add it, though he drove too long and has it again today', async ({
  page,
}) => {
  await open(page, 'LogsPage');
  await app.evaluate(({ cache, dates }) => {
    for (const { link, vehicle } of cache.vehiclesInUse()) {
      cache.remove(link);
      const { uuid: vehicleUuid, type: vehicleType } = vehicle;
      const again = {
        vehicleUuid,
        vehicleType,
        pickupTime: dates.dayStartDaysAgo(0),
        uuid: `${vehicleUuid}-1`,
      };
      cache.add(Object.assign(link.copy(), { ...again, id: null }));
      cache.update(Object.assign(vehicle.copy(), { accountId: 'maria' }));
    }
    const isInTheWay = (event: object) => 'maintenanceType' in event || 'driverSignature' in event;
    for (const event of cache.allLogEvents().filter(isInTheWay)) cache.remove(event);
  });
  await page.getByRole('button', { name: 'Previous' }).tap();
  await expect(page.getByRole('button', { name: '11 Hr Violation' })).toBeVisible();
  await page.getByRole('button', { name: 'Add vehicle' }).tap();
  await page.getByText('Semi Truck').tap();
  await page.getByText('101').tap();
  await tapHeader(page, 'Done');
  await expect(title(page)).toHaveText('Mon Oct 12');
  await expect(field(page, 'vehicles')).toHaveText('101');
});

test('who has driven today without a vehicle had the one that he adds from the morning on', async ({
  page,
}) => {
  await open(page, 'LogsPage');
  await app.evaluate(({ cache }) => {
    for (const { link, vehicle } of cache.vehiclesInUse()) {
      cache.remove(link);
      cache.add(Object.assign(vehicle.copy(), { id: null, accountId: 'maria', uuid: vehicle.type }));
    }
    const isInTheWay = (event: object) => 'maintenanceType' in event || 'driverSignature' in event;
    for (const event of cache.allLogEvents().filter(isInTheWay)) cache.remove(event);
  });
  await page.getByRole('button', { name: 'Add vehicle' }).tap();
  await page.getByText('Semi Truck').tap();
  await page.getByText('101').tap();
  await expect(field(page, 'time')).toContainText('Tue, Oct 13, 2026 06:01 AM');
});

test('a day that was signed under a terminal in another zone keeps its clock', async ({ page }) => {
  await open(page, 'LogsPage');
  await page.getByRole('button', { name: 'Previous' }).tap();
  const drive = (list: string, time: string) => field(page, list).getByText(time);
  await expect(drive('dutyStatusList', '04:00 PM CDT')).toBeVisible();
  await app.evaluate(({ clock, driverLogs }) => {
    const zone = 'America/Denver';
    const signature = {
      driverSignature: 'data:',
      certificationTime: clock.now(),
      certificationTimezone: zone,
    };
    driverLogs.sign(Date.parse('2026-10-12T00:00-06:00'), zone, signature);
  });
  await expect(drive('dutyStatusList', '03:00 PM MDT')).toBeVisible();
  await field(page, 'showAllButton').tap();
  await expect(drive('logEvents', '03:00 PM')).toBeVisible();
  await app.evaluate(({ history }) => history.goTo('EditLogsPage'));
  await expect(title(page)).toHaveText('04:30 AM');
  await app.evaluate(({ history }) => history.goTo('EnforcementView'));
  await page.getByRole('button', { name: 'Previous' }).tap();
  await expect(drive('dutyStatusList', '03:00 PM')).toBeVisible();
  await expect(field(page, 'carrierNameAddress')).toContainText('MDT');
});

test('who had the log of today on the screen last night finds that of the new day', async ({ page }) => {
  await open(page, 'LogsPage');
  const turnScreen = (isOn: boolean) =>
    page.evaluate((hidden) => {
      Object.defineProperty(document, 'hidden', { value: hidden, configurable: true });
      document.dispatchEvent(new Event('visibilitychange'));
    }, !isOn);
  await turnScreen(false);
  await page.clock.fastForward('14:00:00');
  await turnScreen(true);
  await expect(title(page)).toHaveText('Wed Oct 14');
  await page.getByRole('button', { name: 'Previous' }).tap();
  await turnScreen(false);
  await turnScreen(true);
  await expect(title(page)).toHaveText('Tue Oct 13');
});

test('today’s log goes on in a phone that nobody touches, and on to the new day', async ({ page }) => {
  await page.setViewportSize({ width: 360, height: 640 });
  await open(page, 'LogsPage');
  await app.evaluate(({ tasks }) => {
    tasks.held = false;
    tasks.start();
  });
  const summary = field(page, 'dailySummary');
  await expect(summary).toHaveText('OF0.50SB6.00DR8.83ON1.00');
  const drive = row(page, '02:15 PM CDT');
  await row(page, '06:00 AM CDT').scrollIntoViewIfNeeded();
  const place = await drive.boundingBox();
  await page.clock.runFor('01:30:00');
  await expect(summary).toHaveText('OF0.50SB6.00DR10.33ON1.00');
  expect(await drive.boundingBox()).toEqual(place);

  // Not under the finger
  const option = drive.locator('ion-item-option', { hasText: 'Delete' });
  await slide(page, drive, 0.8, 0.2);
  await expect(option).toBeInViewport();
  await page.clock.runFor('07:00:00');
  await expect(option).toBeInViewport();
  await expect(title(page)).toHaveText('Tue Oct 13');
  await slide(page, drive, 0.2, 0.9);
  await expect(option).not.toBeInViewport();
  await page.clock.runFor('00:01:00');
  await expect(title(page)).toHaveText('Wed Oct 14');
  await expect(summary).toHaveText(/^OF0.00SB0.00DR0.\d\dON0.00$/);
});

test('a graph that was open overnight gives way to the new day, unless something was changed on it', async ({
  page,
}) => {
  await open(page, 'EditLogsPage');
  await app.evaluate(({ tasks }) => {
    tasks.held = false;
    tasks.start();
  });
  const day = () => app.evaluate(({ dates }) => `${dates.getSelectedDay()}`);
  await expect(title(page)).toHaveText('06:00 AM');
  await page.clock.runFor('08:00:00');
  await expect(title(page)).toHaveText('Not selected');
  expect(await day()).toBe('2026-10-14');
  await page.touchscreen.tap(...onGraph(0.1, 0));
  await expect(title(page)).toHaveText('12:00 AM');
  await page.clock.runFor('24:00:00');
  expect(await day()).toBe('2026-10-14');
  await expect(title(page)).toHaveText('12:00 AM');
});

test('signing, sending and the missing inspection lead on', async ({ page }) => {
  await open(page, 'LogsPage');
  const sign = (day: number) =>
    app.evaluate(({ cache, dates, driverLogs }, day) => {
      const log = driverLogs.getOrCreateLog(dates.dayStartDaysAgo(day), dates.getTerminalTimeZone()).copy();
      log.driverSignature = 'data:image/png;base64,AAAA';
      cache.add(log);
    }, day);
  const send = page.getByRole('button', { name: 'Send' });
  const signed = page.getByRole('img', { name: 'Signed' });
  await page.getByRole('button', { name: 'Previous' }).tap();
  await expect(send).toBeHidden();
  await sign(1);
  await expect(page.getByRole('button', { name: 'Re-Sign' })).toBeVisible();
  // A signature vouches for no violation.
  await expect(signed).toBeHidden();

  await page.getByRole('button', { name: 'Previous' }).tap();
  await expect(page.getByRole('button', { name: 'Add DVIR' })).toBeVisible();
  await sign(2);
  await expect(signed).toBeVisible();
  await send.tap();
  await expect.poll(currentPage).toBe('EmailFaxPage');
  expect(
    await app.evaluate(({ sendLogParameters: { startDate, endDate } }) => `${startDate} ${endDate}`),
  ).toBe('2026-10-04 2026-10-11');
});

test('the log of a day off asks for no inspection', async ({ page }) => {
  await open(page, 'LogsPage');
  await page.getByRole('button', { name: 'Previous' }).tap();
  await page.getByRole('button', { name: 'Previous' }).tap();
  await expect(field(page, 'violationMessage')).toHaveText('Add DVIR');
  await app.evaluate(({ cache, dates }) => {
    const day = [dates.selectedDayStart(), dates.selectedDayEnd()] as const;
    const events = [...cache.dutyStatusEventsBetween(...day), ...cache.nonDutyEventsInRange(...day)];
    for (const event of events) cache.remove(event);
  });
  await expect(field(page, 'dailySummary')).toHaveText('OF0.00SB24.00DR0.00ON0.00');
  await expect(field(page, 'violationMessage')).toBeEmpty();
});

test('violations for which there is room stay when the log is drawn again', async ({ page }) => {
  await open(page, 'LogsPage');
  await app.evaluate(({ cache, clock, dates, driverLogs }) => {
    for (const inspection of cache.allLogEvents().filter(({ uuid }) => uuid === 'r0'))
      cache.remove(inspection);
    const zone = dates.getTerminalTimeZone();
    const signature = { certificationTime: clock.now(), certificationTimezone: zone };
    driverLogs.sign(dates.selectedDayStart(), zone, { ...signature, driverSignature: 'data:,' });
  });
  const errors = await page.evaluateHandle(() => {
    const messages: string[] = [];
    addEventListener('error', ({ message }) => messages.push(message));
    return messages;
  });
  for (const count of [1, 2, 3, 4]) {
    await app.evaluate(({ cache, dates }, count) => {
      // Nobody fuels in the berth.
      const fueling = cache
        .allLogEvents()
        .find(({ uuid }) => uuid === 'r1')
        ?.copy();
      const time = dates.selectedDayStart() + count * 600_000;
      if (fueling) cache.add(Object.assign(fueling, { id: null, uuid: `new ${count}`, time }));
    }, count);
    await expect(field(page, 'badges')).toHaveText('R'.repeat(count + 1));
  }
  // From a log without violations to one with some.
  const wrong = await app.evaluateHandle(({ cache }) => {
    const records = cache.allLogEvents().filter(({ uuid }) => /^(r|new )\d/.test(uuid ?? ''));
    for (const record of records) cache.remove(record);
    return records.map((record) => Object.assign(record.copy(), { id: null }));
  });
  await expect(field(page, 'badges')).toBeHidden();
  await app.evaluate(({ cache }, records) => {
    for (const record of records) cache.add(record);
  }, wrong);
  await expect(field(page, 'badges')).toHaveText('RRRRR');
  // The app takes each for a lost connection.
  expect(await errors.jsonValue()).toEqual([]);
});

test('what is recorded right after a change that was rounded up is on the log of the day', async ({
  page,
}) => {
  await open(page, 'LogsPage');
  await app.evaluate(async ({ cache, clock }) => {
    const path = '/src/records/index.ts';
    const { DriverTrip } = (await import(path)) as typeof import('../../src/records/index.ts');
    const time = clock.now() + 10 * 60_000;
    const change = cache.latestDutyStatus()?.copy();
    if (change) cache.add(Object.assign(change, { id: null, uuid: 'new', status: 'OnDutyNotDriving', time }));
    cache.add(new DriverTrip({ driverUuid: 'maria@maria', tripNumber: '8', startTime: time + 60_000 }));
  });
  const row = field(page, 'dutyStatusList').locator('ion-item').first();
  await expect(row).toHaveText(/ON\s*04:30 PM CDT.*0 s\s*1 More/s);
});

test('records are listed, opened and deleted, and new ones begin from the sheet', async ({ page }) => {
  await open(page, 'LogsPage');
  await app.evaluate(({ cache }) => {
    // Both of two that look alike are there.
    const change = cache.latestDutyStatus()?.copy();
    if (change) cache.add(Object.assign(change, { id: null, uuid: 'twin' }));
  });
  await page.getByRole('button', { name: 'More', exact: true }).tap();
  await expect(title(page)).toHaveText('Tue Oct 13');
  const rows = field(page, 'content').locator('ion-item-sliding');
  await expect(rows).toHaveCount(14);
  await expect(rows.filter({ hasText: 'End of trip' })).toHaveText(/Trip #: 4417\s*10:00 AM\s*1d 4h 25m/);
  await swipeByFinger(page, 'Fueling', 'Delete');
  await expect(rows).toHaveCount(13);

  await page.getByRole('button', { name: 'Wrong duty status', exact: true }).tap();
  const popup = page.locator('ion-alert');
  await expect(popup).toContainText('was Off Duty. We recommend changing it to  On Duty, or changing');
  await popup.getByRole('button', { name: 'OK' }).tap();
  await expect(popup).toBeHidden();
  expect(await currentPage()).toBe('ShowAllLogEvents');
  await rows.filter({ hasText: 'Maintenance' }).tap();
  await expect.poll(currentPage).toBe('MaintenanceFormPage');

  await app.evaluate(({ history }) => history.goTo('ShowAllRecordsPage'));
  await expect(title(page)).toHaveText('29 Records');
  await expect(rows.filter({ hasText: 'Stroud, OK' })).toHaveText(/Scale.*Oct 12th, 4:10 PM\s*45500 LBS/s);
  await page.getByRole('button', { name: 'Add' }).tap();
  await page.getByRole('button', { name: 'Trip Start' }).tap();
  await expect.poll(currentPage).toBe('TripStartFormPage');
});

test('what is added to the list of all records is about today, whichever record was looked at', async ({
  page,
}) => {
  await open(page, 'ShowAllRecordsPage');
  await field(page, 'content').getByText('Stroud, OK').tap();
  await expect(title(page)).toHaveText('Scale Record');
  await tapHeader(page, 'Cancel');
  await expect(title(page)).toHaveText(/Records$/);
  await tapHeader(page, 'Add');
  await page.locator('ion-action-sheet').getByRole('button', { name: 'Vehicle Inspection' }).tap();
  await expect(title(page)).toHaveText('Vehicle Inspection');
  // There is one for the beginning of the day.
  await expect(field(page, 'time')).toContainText('Tue, Oct 13, 2026 04:20 PM');
});

test('an officer sees the days of the cycle and changes nothing', async ({ page }) => {
  await open(page, 'EnforcementPage');
  const firstDay = () => app.evaluate(({ dates }) => `${dates.firstAllowedDay()}`);
  const firstOfDriver = await firstDay();
  await page.getByRole('button', { name: 'Start Inspection' }).tap();
  await expect(title(page)).toHaveText('Tue Oct 13');
  await expect(page.getByRole('button', { name: 'Next' })).toBeDisabled();
  await expect(field(page, 'carrierNameAddress')).toHaveText(/^Northfork Freight\s*70h\/8d - CDT$/);
  await expect(field(page, 'terminalAddress')).toHaveText(/^2200 Terminal Rd\s*Springfield, IL$/);
  const rows = field(page, 'dutyStatusList').getByRole('row');
  await expect(rows).toHaveCount(6);
  await expect(rows.first()).toHaveText('1On Duty06:00 AM0.5hSanta Rosa, NMVehicle Inspection');
  await expect(page.locator('#rootPanel').getByRole('button')).toHaveCount(0);

  const previous = page.getByRole('button', { name: 'Previous' });
  for (let day = 1; day <= 7; day++) await previous.tap();
  await expect(title(page)).toHaveText('Tue Oct 6');
  await expect(previous).toBeDisabled();

  await page.getByRole('button', { name: 'Cancel' }).tap();
  await expect(title(page)).toHaveText('KOVRELIN');
  expect(await firstDay()).toBe(firstOfDriver);
  await page.getByRole('button', { name: 'Send Logs' }).tap();
  await expect(field(page, 'logDates')).toContainText('10/06/2026 - 10/13/2026');
});
