import { expect, type JSHandle, test } from '@playwright/test';
import type { PageName } from '../../src/services/PageName.ts';
import {
  box,
  choose,
  enter,
  enterTime,
  field,
  openMaria,
  panel,
  row,
  rows,
  swipe,
  tapHeader,
  title,
} from './driver.ts';
import type { DriverPhone } from './driverFixture.ts';

let phone: JSHandle<DriverPhone>;
test.beforeEach(async ({ page }) => {
  phone = await openMaria(page, { hasLoads: true });
});

const goTo = (name: PageName) => phone.evaluate(({ app }, name) => app.history.goTo(name), name);
const loads = () => phone.evaluate((phone) => phone.loads());
const load = (billNumber: string) => phone.evaluate((phone, bill) => ({ ...phone.load(bill) }), billNumber);
const trips = () => phone.evaluate((phone) => phone.trips());
const refuse = (...types: string[]) => phone.evaluate(({ refuse }, types) => refuse(types), types);

test('a load is entered with its addresses, picked up and dropped', async ({ page }) => {
  await goTo('CargoManifestsPage');
  // What was looked at before is not what is added.
  await row(page, 'NF-88230').tap();
  await expect(box(page, 'billNumber')).toHaveValue('NF-88230');
  await tapHeader(page, 'Cancel');
  await tapHeader(page, 'Add');
  await expect(box(page, 'billNumber')).toHaveValue('');
  await expect(field(page, 'scheduledDeliveryTime')).toContainText('Wed, Oct 14, 2026 04:15 PM');
  await enterTime(page, 'scheduledDeliveryTime', 'Tue, Oct 13, 2026 04:15 PM');
  await enter(page, { billNumber: ' ', comments: 'Dock 4' });
  await tapHeader(page, 'Done');
  await expect(panel(page)).toHaveText(
    'Bill number is required.Shipper is required.Product is required.Delivery time must be after pickup',
  );

  await enter(page, { billNumber: ' M-18', product: 'Glass', shipper: 'Ann Lee', grossWeight: '12t' });
  await field(page, 'pickupAddressItem').tap();
  await expect(panel(page)).toHaveText('"12t" is not a number.');
  await enter(page, { grossWeight: '12,000' });
  await field(page, 'pickupAddressItem').tap();
  await expect(title(page)).toHaveText('New Address');
  await expect(field(page, 'addressType')).toBeHidden();
  await enter(page, { city: 'Tulsa' });
  await choose(page, 'state', 'Oklahoma');
  await tapHeader(page, 'Done');
  await expect(field(page, 'pickupAddressText')).toHaveText('Tulsa, OK');
  await field(page, 'deliveryAddressItem').tap();
  await tapHeader(page, 'Cancel');
  await expect(field(page, 'deliveryAddressText')).toHaveText('');
  await field(page, 'deliveryAddressItem').tap();
  await enter(page, { city: 'Joplin' });
  await choose(page, 'state', 'Missouri');
  await tapHeader(page, 'Done');
  await expect(field(page, 'deliveryAddressText')).toHaveText('Joplin, MO');
  await expect(box(page, 'grossWeight')).toHaveValue('12000');
  await enterTime(page, 'scheduledDeliveryTime', 'Tue, Oct 13, 2026 08:15 PM');
  await field(page, 'customerUuid').tap();
  await expect(page.locator('.chooser ion-radio')).toHaveText(['Acme Foods', 'Mill 2', 'Mill 10']);
  await page.locator('.chooser').getByRole('button', { name: 'Cancel' }).tap();
  await choose(page, 'customerUuid', 'Mill 2');
  await tapHeader(page, 'Done');
  await expect(row(page, 'M-18')).toContainText('Awaiting pickup');
  expect(await load(' M-18')).toMatchObject({
    uuid: expect.stringMatching(/^nff@nff-maria@maria-\d+$/),
    accountId: 'maria',
    carrierUuid: 'nff@nff',
    customerUuid: 'Mill 2',
    driverUuid: 'maria@maria',
    status: 'Assigned',
    scheduledDeliveryTime: Date.parse('2026-10-13T20:15-05:00'),
    scheduledDeliveryTimezone: 'America/Chicago',
    pickupCity: 'Tulsa',
    pickupCountry: 'US',
    deliveryCity: 'Joplin',
    grossWeight: 12_000,
    comments: 'Dock 4',
    consignee: '',
    hazmat: false,
  });
  await row(page, 'NF-88230').tap();
  await expect(field(page, 'deliveryAddressText')).toHaveText('');
  await tapHeader(page, 'Cancel');

  await swipe(page, 'M-18', 'Pickup');
  await expect(field(page, 'headerTitle')).toHaveText('Bill #: M-18');
  await expect(field(page, 'vehicleUuid')).toHaveText('TrailerT204');
  await tapHeader(page, 'Done');
  await expect(title(page)).toHaveText('4:15 PM CDT');
  expect(await loads()).toContain('M-18 Loaded: T204 13 16:15 -');

  await goTo('CargoManifestsPage');
  await swipe(page, 'M-18', 'Deliver');
  await expect(title(page)).toHaveText('Cargo Delivery');
  await expect(field(page, 'time')).toContainText('Tue, Oct 13, 2026 04:16 PM');
  await choose(page, 'deliveryType', 'Dropped');
  await tapHeader(page, 'Done');
  await expect(row(page, 'M-18')).toContainText('Delivered');
  expect(await loads()).toContain('M-18 Dropped: T204 13 16:15 - 13 16:16');

  // Given back for the night, it is taken again in the morning.
  await swipe(page, 'M-18', 'Pickup');
  await enterTime(page, 'time', 'Wed, Oct 14, 2026 06:00 AM');
  await tapHeader(page, 'Done');
  await expect(title(page)).toHaveText(/4:1\d PM CDT/);
  await goTo('CargoManifestsPage');
  await expect(row(page, 'M-18')).toContainText('Hauling');
  // Whoever corrects a delivery sees which of the two it is.
  await goTo('DriverCargoManifestSelectPage');
  await expect(rows(page).filter({ hasText: 'M-18' })).toContainText([
    'M-18Pickup Oct 14th, 6:00 am',
    'M-18Pickup Oct 13th, 4:15 pm',
  ]);
});

test('a load goes onto the trailer hooked up last, and without one a driver reads what is missing', async ({
  page,
}) => {
  await phone.evaluate((phone) => {
    phone.take('T205', '13 12:00');
    phone.app.selected.put('CargoManifest', phone.load('M-17'));
  });
  await goTo('CargoPickupFormPage');
  await expect(field(page, 'vehicleUuid')).toHaveText('TrailerT205');
  await tapHeader(page, 'Cancel');
  for (const [reason, message] of [
    ['All', 'Trailer is required.'],
    ['WhatsNext', 'Pick up a trailer first.'],
  ] as const) {
    await phone.evaluate(({ app: { cache, selected } }, reason) => {
      for (const { link, vehicle } of cache.vehiclesInUse())
        if (vehicle.type === 'Trailer') cache.update(Object.assign(link.copy(), { dropoffTime: Date.now() }));
      selected.put('ActionType', reason);
    }, reason);
    await goTo('CargoPickupFormPage');
    await tapHeader(page, 'Done');
    await expect(panel(page)).toHaveText(message);
    await tapHeader(page, 'Cancel');
  }
});

test('a load that was delivered early is not offered again when the phone forgets who hauled it', async ({
  page,
}) => {
  await phone.evaluate((phone) => {
    const { cache } = phone.app;
    for (const [bill, pickup] of [
      ['M-17', '2026-10-31T08:00-05:00'],
      ['NF-88230', '2026-11-03T08:00-06:00'],
    ] as const) {
      const scheduledPickupTime = Date.parse(pickup);
      const schedule = { scheduledPickupTime, scheduledDeliveryTime: scheduledPickupTime + 3_600_000 };
      cache.update(Object.assign(phone.load(bill)?.copy() ?? {}, schedule) as never);
    }
  });
  await goTo('CargoManifestsPage');
  await swipe(page, 'M-17', 'Pickup');
  await tapHeader(page, 'Done');
  await expect(title(page)).toHaveText('4:15 PM CDT');
  await goTo('CargoManifestsPage');
  await swipe(page, 'NF-88214', 'Deliver');
  // Hours after its pick-up: the logs of all days on which it was hauled name it.
  await expect(field(page, 'time')).toContainText(/Oct 13, 2026 04:1\d PM/);
  await tapHeader(page, 'Done');
  await swipe(page, 'M-17', 'Deliver');
  await tapHeader(page, 'Done');
  await expect(row(page, 'M-17')).toContainText('Delivered');

  await phone.evaluate(({ app }) => {
    // The server has them: until then they stay.
    for (const link of app.cache.driverCargoManifestsInRange(0, Date.now() * 2))
      app.stores.expected.merge(link.copy());
  });
  await page.clock.fastForward(16 * 24 * 3_600_000);
  await page.clock.runFor(60_000);
  expect(await phone.evaluate(({ link }) => link('M-17'))).toBeNull();
  await goTo('DashboardPage');
  await expect(page.locator('#scheduledLoads')).toContainText('Next pickup in 4d 16h');
  await goTo('CargoManifestSelectPage');
  await expect(field(page, 'title')).toHaveText(['NF-88230']);
  await goTo('CargoManifestsPage');
  await expect(row(page, 'M-17')).toContainText('Delivered');
  await expect(row(page, 'M-17').getByText('Pickup')).toBeHidden();
});

/** What each form is opened with, and the page that "Done" leads to from here on the fourth page of a task. */
const waysBack: [form: PageName, select: (phone: DriverPhone) => void, back: PageName][] = [
  ['TripStartFormPage', ({ app }) => app.selected.put('DriverTrip', null), 'DriverTerminalsPage'],
  ['TripStartFormPage', ({ app, trip }) => app.selected.put('DriverTrip', trip('4431')), 'CarrierSelectPage'],
  ['TripEndFormPage', ({ app, trip }) => app.selected.put('DriverTrip', trip('4431')), 'DriverTerminalsPage'],
  [
    'CargoPickupFormPage',
    ({ app }) => app.selected.put('CargoManifest', app.cache.unassignedCargoManifests()[0] ?? null),
    'DriverTerminalsPage',
  ],
  [
    'CargoDeliveryFormPage',
    ({ app }) => app.selected.put('DriverCargoManifest', app.cache.activeDriverCargoManifests()[0] ?? null),
    'LogsPage',
  ],
];
test('"Done" leads as many pages back as each form wants', async ({ page }) => {
  for (const [form, select, back] of waysBack) {
    await phone.evaluate(select);
    for (const name of ['LogsPage', 'DriverTerminalsPage', 'CarrierSelectPage', form] as const)
      await goTo(name);
    if (form === 'TripStartFormPage' && (await box(page, 'tripNumber').inputValue()) === '') {
      await tapHeader(page, 'Done');
      await expect(panel(page)).toHaveText('Trip number is required.');
      await enter(page, { tripNumber: '4440' });
    }
    await tapHeader(page, 'Done');
    await expect
      .poll(() => phone.evaluate(({ app }) => app.navigation.current), { message: form })
      .toBe(back);
  }
});

test('a trip starts after the status that was changed, and ends after it has started', async ({ page }) => {
  await phone.evaluate(({ app }) => {
    app.selectedDutyStatusEvent.setSelected(app.cache.dutyStatusEvents().at(-2) ?? null);
  });
  await goTo('TripStartFormPage');
  await expect(field(page, 'startTime')).toContainText('Mon, Oct 12, 2026 06:01 AM');
  await enter(page, { tripNumber: '4440' });
  await tapHeader(page, 'Done');
  await expect(title(page)).toHaveText('4:15 PM CDT');

  await phone.evaluate(({ app }) => app.selectedDutyStatusEvent.clear());
  await goTo('DriverTripsPage');
  await expect(rows(page)).toHaveText([/4431\s*Started Oct 13th/, /4440\s*Started Oct 12th/]);
  await page.getByText('4431').tap();
  await expect(field(page, 'endTime')).toContainText('Tue, Oct 13, 2026 04:15 PM');
  await enterTime(page, 'endTime', 'Tue, Oct 13, 2026 05:45 AM');
  await tapHeader(page, 'Done');
  await expect(panel(page)).toHaveText('End date must be after Oct 13th, 05:45 am');
  await enterTime(page, 'endTime', 'Tue, Oct 13, 2026 05:46 AM');
  await tapHeader(page, 'Done');
  await expect(title(page)).toHaveText('4:15 PM CDT');

  await phone.evaluate(({ app, trip }) => app.selected.put('DriverTrip', trip('4431')));
  await goTo('TripStartFormPage');
  await enterTime(page, 'startTime', 'Tue, Oct 13, 2026 05:46 AM');
  await tapHeader(page, 'Done');
  await expect(panel(page)).toHaveText('End date must be after Oct 13th, 05:46 am');
  expect(await trips()).toEqual(['4417 12 05:45 - 12 17:00', '4440 12 06:01 -', '4431 13 05:45 - 13 05:46']);
});

test('a storage that fails between a pick-up and its load is made up for by the next "Done"', async ({
  page,
}) => {
  await phone.evaluate((phone) => phone.app.selected.put('CargoManifest', phone.load('NF-88230')));
  await goTo('CargoPickupFormPage');
  await refuse('CargoManifest');
  await tapHeader(page, 'Done');
  await expect(field(page, 'savingMessage')).toHaveText('Error: data not saved.');
  await enter(page, { pickupComments: 'Seal 4471' });
  await refuse();
  await tapHeader(page, 'Done');
  await expect(title(page)).toHaveText('4:15 PM CDT');
  const links = await phone.evaluate(({ app }) => app.cache.activeDriverCargoManifests());
  expect(links).toMatchObject([{ pickupComments: null }, { pickupComments: 'Seal 4471' }]);
  expect(await load('NF-88230')).toMatchObject({ status: 'Loaded', loaded: true });
});

test('a corrected pick-up leaves a delivered load delivered', async ({ page }) => {
  await phone.evaluate((phone) => phone.app.selected.put('DriverCargoManifest', phone.link('NF-88190')));
  await goTo('CargoPickupFormPage');
  await enterTime(page, 'time', 'Mon, Oct 12, 2026 06:40 AM');
  await tapHeader(page, 'Done');
  await expect(title(page)).toHaveText('4:15 PM CDT');
  expect(await loads()).toContain('NF-88190 Delivered: T205 12 06:40 - 12 15:30');
});

test('a corrected pick-up or delivery leaves a load that was assigned again waiting', async ({ page }) => {
  await phone.evaluate((phone) => {
    phone.app.selected.put('DriverCargoManifest', phone.link('NF-88190'));
    const scheduledPickupTime = phone.app.clock.now() + 86_400_000;
    const assigned = { status: 'Assigned', loaded: false, delivered: false, scheduledPickupTime };
    phone.app.cache.update(Object.assign(phone.load('NF-88190')?.copy() ?? {}, assigned) as never);
  });
  await goTo('CargoPickupFormPage');
  await enter(page, { pickupComments: 'Seal 4471' });
  await tapHeader(page, 'Done');
  await expect(title(page)).toHaveText('4:15 PM CDT');
  await goTo('CargoDeliveryFormPage');
  await enter(page, { deliveryComments: 'Dock 4' });
  await tapHeader(page, 'Done');
  await expect(title(page)).toHaveText('4:15 PM CDT');
  expect(await load('NF-88190')).toMatchObject({ status: 'Assigned', loaded: false, delivered: false });
  await goTo('CargoManifestsPage');
  await expect(row(page, 'NF-88190')).toContainText('Awaiting pickup');
});

test('a new pick-up has the trailer that is in use, or was on its day', async ({ page }) => {
  const trailer = field(page, 'vehicleUuid');
  const pickUp = (time: string | null) =>
    phone.evaluate((phone, time) => {
      const { cache, history, selected, selectedDutyStatusEvent } = phone.app;
      const changes = cache.dutyStatusEvents();
      selected.put('CargoManifest', phone.load('NF-88230'));
      selected.put('DriverCargoManifest', null);
      selected.put('ActionType', time === null ? null : 'History');
      selectedDutyStatusEvent.setSelected(
        time === null ? null : (changes.find((change) => (change.time ?? 0) <= Date.parse(time)) ?? null),
      );
      return history.goTo('CargoPickupFormPage');
    }, time);
  await pickUp('2026-10-12T06:30-05:00');
  await expect(trailer).toHaveText('TrailerT205');
  // She dropped it in the yard and left with another one.
  await phone.evaluate(({ app: { cache }, take }) => {
    const [link] = cache.driverVehiclesOfVehicle('T205@nff');
    const dropoffTime = Date.parse('2026-10-12T06:20-05:00');
    if (link) cache.update(Object.assign(link.copy(), { dropoffTime }));
    take('T204', '12 06:25', '12 16:00');
  });
  await pickUp('2026-10-12T06:30-05:00');
  await expect(trailer).toHaveText('TrailerT204');
  await pickUp(null);
  await expect(trailer).toHaveText('TrailerT204');
  await phone.evaluate(({ app }) => {
    for (const link of app.cache.activeDriverVehicles())
      app.cache.update(Object.assign(link.copy(), { dropoffTime: app.clock.now() }));
  });
  await pickUp(null);
  await expect(trailer).toHaveText('Trailer');
  await tapHeader(page, 'Done');
  await expect(trailer).toHaveClass(/has-error/);
});

test('a load that nobody can carry, or that has gone, is not picked up', async ({ page }) => {
  await phone.evaluate((phone) => {
    const { cache, selected } = phone.app;
    selected.put('ActionType', 'WhatsNext');
    selected.put('CargoManifest', phone.load('NF-88230'));
    for (const link of cache.activeDriverVehicles()) cache.remove(link);
  });
  await goTo('CargoPickupFormPage');
  await tapHeader(page, 'Done');
  await expect(field(page, 'vehicleUuid')).toHaveClass(/has-error/);

  await phone.evaluate((phone) => {
    phone.app.selected.put('ActionType', 'All');
    phone.app.cache.remove(phone.app.selected.get('CargoManifest') as never);
  });
  await goTo('CargoPickupFormPage');
  await expect(field(page, 'headerTitle')).toHaveText('Error missing cargo manifest');
  await choose(page, 'vehicleUuid', 'T205');
  await tapHeader(page, 'Done');
  await expect(field(page, 'savingMessage')).toHaveText('Error: data not saved.');
  expect((await loads()).join()).not.toContain('NF-88230');
});

test('a load that was cancelled meanwhile is not picked up, but what was picked up before can be corrected', async ({
  page,
}) => {
  const cancel = (billNumber: string) =>
    phone.evaluate((phone, bill) => {
      phone.app.cache.update(Object.assign(phone.load(bill)?.copy() ?? {}, { status: 'Cancelled' }) as never);
    }, billNumber);
  await phone.evaluate((phone) => phone.app.selected.put('CargoManifest', phone.load('NF-88230')));
  await goTo('CargoPickupFormPage');
  await cancel('NF-88230');
  await tapHeader(page, 'Done');
  await expect(panel(page)).toHaveText('This load has been cancelled.');
  expect(await loads()).toContain('NF-88230 Cancelled');

  await phone.evaluate((phone) => phone.app.selected.put('DriverCargoManifest', phone.link('NF-88190')));
  await goTo('CargoPickupFormPage');
  await cancel('NF-88190');
  await enterTime(page, 'time', 'Mon, Oct 12, 2026 06:40 AM');
  await tapHeader(page, 'Done');
  await expect(title(page)).toHaveText('4:15 PM CDT');
  expect(await loads()).toContain('NF-88190 Cancelled: T205 12 06:40 - 12 15:30');
});

test('each load offers what can be done with it', async ({ page }) => {
  const offers = async () => {
    const texts = [];
    for (const row of await page.locator('ion-item-sliding').all()) {
      const buttons = await row.locator('ion-item-option:not(.removed)').allTextContents();
      texts.push(`${await row.locator('[data-field="title"]').textContent()}: ${buttons.join(' ')}`);
    }
    return texts;
  };
  await goTo('CargoManifestsPage');
  const byNextTime = ['M-17: Pickup Delete', 'NF-88230: Pickup Reject', 'NF-88214: Deliver', 'NF-88190: '];
  expect(await offers()).toEqual(byNextTime);
  await swipe(page, 'NF-88230', 'Reject');
  await expect(row(page, 'NF-88230')).toBeHidden();

  await swipe(page, 'M-17', 'Delete');
  const answer = (button: string) => page.locator('ion-alert').getByRole('button', { name: button }).tap();
  await answer('Cancel');
  await refuse('CargoManifest');
  await swipe(page, 'M-17', 'Delete');
  await answer('OK');
  // Toasts come one after the other, and without a server there are more.
  await expect(page.getByText('Delete failed.')).toBeVisible({ timeout: 20_000 });
  await refuse();
  await swipe(page, 'M-17', 'Delete');
  await answer('OK');
  await expect(row(page, 'M-17')).toBeHidden();
  expect(await loads()).toEqual([
    'NF-88190 Delivered: T205 12 06:30 - 12 15:30',
    'NF-88214 Loaded: T204 13 06:30 -',
    'NF-88230 DriverRejected',
  ]);
});

test('why a list was opened decides which loads and carriers it offers', async ({ page }) => {
  // What is on the trailer now comes first; what was delivered long ago may have left the phone.
  await phone.evaluate(({ app: { cache }, link }) => {
    const delivered = link('NF-88190')?.copy();
    if (delivered) cache.add(Object.assign(delivered, { id: null, cargoManifestUuid: 'gone' }));
  });
  for (const [reason, offered] of [
    [null, ['NF-88214', 'NF-88190']],
    ['WhatsNext', ['NF-88214']],
    ['History', ['NF-88214']],
  ] as const) {
    await phone.evaluate(({ app }, reason) => app.selected.put('ActionType', reason), reason);
    await goTo('DriverCargoManifestSelectPage');
    await expect(field(page, 'title')).toHaveText([...offered]);
  }

  await phone.evaluate((phone) => phone.hire('Great Lakes Haulage', '12 00:00', '20 00:00'));
  await phone.evaluate((phone) => phone.hire('Prairie Lines', '01 00:00', '12 12:00'));
  // An earlier log says nothing of a new load.
  await phone.evaluate(({ app }) => app.dates.showDay(Date.parse('2026-10-10T12:00-05:00')));
  await goTo('CargoManifestsPage');
  await tapHeader(page, 'Add');
  await expect(rows(page)).toHaveText(['Great Lakes Haulage', 'Northfork Freight']);
  // A load that was begun for the wrong carrier is begun anew.
  await page.getByText('Northfork Freight').tap();
  await field(page, 'pickupAddressItem').tap();
  await expect(title(page)).toHaveText('New Address');
  await tapHeader(page, 'Cancel');
  await expect(title(page)).toHaveText('Loads');
  await tapHeader(page, 'Cancel');
  await page.getByText('Great Lakes Haulage').tap();
  await enter(page, { billNumber: 'G-1', product: 'Salt', shipper: 'Ann Lee' });
  await tapHeader(page, 'Done');
  await expect(row(page, 'G-1')).toBeVisible();
  expect(await load('G-1')).toMatchObject({ carrierUuid: 'Great Lakes Haulage' });
});

test('no load is entered without a carrier', async ({ page }) => {
  await goTo('CargoFormPage');
  await expect(title(page)).toHaveText('4:15 PM CDT');
  await phone.evaluate(({ app }) => {
    for (const assignment of app.cache.currentDriverTerminals()) app.cache.remove(assignment);
  });
  await goTo('CargoManifestsPage');
  await tapHeader(page, 'Add');
  await page
    .locator('ion-alert', { hasText: 'No assigned Carrier.' })
    .getByRole('button', { name: 'OK' })
    .tap();
  await expect(title(page)).toHaveText('Account');
});

test("a customer's hour stays that hour, wherever the terminal is", async ({ page }) => {
  await phone.evaluate((phone) => {
    const load = phone.load('NF-88230');
    if (!load) return;
    const zone = { scheduledPickupTimezone: 'America/Denver', scheduledDeliveryTime: null };
    phone.app.cache.update(Object.assign(load.copy(), zone));
    phone.app.selected.put('CargoManifest', phone.load('NF-88230'));
  });
  await goTo('CargoFormPage');
  await expect(field(page, 'scheduledPickupTime')).toContainText('Wed, Oct 14, 2026 07:00 AM');
  // What is still open begins with the present there, too, though the phone's own clock is a day ahead.
  await field(page, 'scheduledDeliveryTime').tap();
  await expect(page.getByRole('slider', { name: 'Select a date' })).toHaveAttribute(
    'aria-valuetext',
    'Tue, Oct 13',
  );
  await page.locator('.chooser').getByRole('button', { name: 'Cancel' }).tap();
  await enterTime(page, 'scheduledPickupTime', 'Wed, Oct 14, 2026 08:00 AM');
  await tapHeader(page, 'Done');
  await expect(row(page, 'NF-88230')).toContainText('Oct 14th, 8:00 am');
  expect(await load('NF-88230')).toMatchObject({
    scheduledPickupTime: Date.parse('2026-10-14T08:00-06:00'),
    scheduledPickupTimezone: 'America/Denver',
    scheduledDeliveryTime: null,
  });
});
