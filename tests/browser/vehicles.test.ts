import { expect, type JSHandle, type Page, test } from '@playwright/test';
import type { PageName } from '../../src/services/PageName.ts';
import {
  answer,
  box,
  closeQuestion,
  field,
  openMaria,
  row,
  rows,
  swipe,
  tapHeader,
  title,
} from './driver.ts';
import type { DriverPhone } from './driverFixture.ts';

let phone: JSHandle<DriverPhone>;
async function open(page: Page, has = {}): Promise<void> {
  phone = await openMaria(page, has);
}

const goTo = (name: PageName) => phone.evaluate(({ app }, name) => app.history.goTo(name), name);
const vehicles = () => phone.evaluate((phone) => phone.vehicles());

test('a driver without a vehicle enters one and has it from then on', async ({ page }) => {
  await open(page, { hasTruck: false });
  await phone.evaluate(({ app }) => app.selected.put('VehicleEventType', 'Pickup'));
  await goTo('VehicleTypePage');
  await expect(field(page, 'trailersLink')).toBeHidden();
  await page.getByText('Semi Truck').tap();
  await expect(title(page)).toHaveText('New Semi Truck');
  await expect(field(page, 'taxableGrossWeight')).toContainText('Greater than 75,000 lbs');
  const otherCharacters = 'Vehicle ID name may not contain spaces, commas, or equals characters';
  for (const [id, message] of [
    ['', 'Vehicle ID is required.'],
    ['No 12', otherCharacters],
    ['12=', otherCharacters],
    ['12,5', otherCharacters],
  ] as const) {
    await box(page, 'assetId').fill(id);
    await tapHeader(page, 'Done');
    await expect(field(page, 'validationPanel')).toHaveText(message);
  }
  await box(page, 'assetId').fill('12');
  await tapHeader(page, 'Done');
  await expect(title(page)).toHaveText('Vehicle Pickup');
  await expect(field(page, 'headerTitle')).toHaveText('Vehicle #: 12');
  await tapHeader(page, 'Done');
  await expect(title(page)).toHaveText('4:15 PM CDT');
  expect(await vehicles()).toEqual(['12 13 16:15 -']);
});

test('an id is taken once in an account, and other accounts only let a driver look', async ({ page }) => {
  await open(page);
  await goTo('VehicleListPage');
  await tapHeader(page, 'Add');
  await page.getByText('Bus').tap();
  await box(page, 'assetId').fill('B7');
  await tapHeader(page, 'Done');
  await expect(field(page, 'validationPanel')).toHaveText('Another vehicle with this id already exists.');
  await expect(field(page, 'savingMessage')).toBeHidden();
  await box(page, 'assetId').fill('101');
  await phone.evaluate(({ refuse }) => refuse(['Vehicle']));
  await tapHeader(page, 'Done');
  await expect(field(page, 'validationPanel')).toHaveText('Failed to save vehicle.');
  await phone.evaluate(({ refuse }) => refuse([]));
  await tapHeader(page, 'Done');
  await expect(title(page)).toHaveText('Vehicles');

  await expect(row(page, 'P115 871').getByText('Delete')).toHaveCount(0);
  await row(page, 'P115 871').tap();
  await expect(title(page)).toHaveText('Vehicle is read only');
  await expect(page.locator('#headerRoot').getByRole('button', { name: 'Done' })).toBeHidden();
  await expect(box(page, 'licensePlate')).toHaveJSProperty('readOnly', true);
  await phone.evaluate(({ app }) => app.events.fire('DoneButtonClicked'));
  await expect(title(page)).toHaveText('Vehicle is read only');
});

test('one power unit at a time, and a trailer only behind one', async ({ page }) => {
  await open(page);
  await goTo('VehicleListPage');
  // From another phone of hers. Her carrier has deleted the trailer since, and she still has it.
  await phone.evaluate(({ app: { cache, daos }, take }) => {
    take('T204', '13 06:10');
    const trailer = daos.Vehicle.findAll().find(({ assetId }) => assetId === 'T204');
    if (trailer) cache.remove(trailer);
  });
  await expect(row(page, 'T204')).toContainText('Pickup Oct 13th, 2026');
  await swipe(page, 'T205', 'Pickup');
  await answer(page, 'You are currently operating another trailer or straight truck.', 'OK');
  await swipe(page, 'B7', 'Pickup');
  await answer(page, 'Already Operating Vehicle', 'OK');
  await expect(field(page, 'headerTitle')).toHaveText('Vehicle # 101');
  await tapHeader(page, 'Done');
  await answer(page, 'Dropoff Trailer?', 'No');
  await expect(title(page)).toHaveText('Vehicles');
  await swipe(page, 'B7', 'Pickup');
  await tapHeader(page, 'Done');
  // As it has always been, a new pick-up leads past the list.
  await expect(title(page)).toHaveText('4:15 PM CDT');
  expect(await vehicles()).toEqual(['101 12 00:00 - 13 16:15', 'T204 13 06:10 -', 'B7 13 16:15 -']);

  await goTo('VehicleTypePage');
  await page.getByText('Semi Truck').tap();
  await answer(page, 'You are currently operating a Bus with id B7, please create', 'Cancel');
  await expect(title(page)).toHaveText('4:15 PM CDT');
});

test('saving leads back to where a vehicle was entered, or its pick-up was opened', async ({ page }) => {
  await open(page);
  await phone.evaluate(({ app }) => app.selected.put('VehicleType', 'Trailer'));
  await goTo('VehiclesPage');
  await tapHeader(page, 'Add');
  await box(page, 'assetId').fill('T9');
  await tapHeader(page, 'Done');
  await expect(title(page)).toHaveText('Select Trailer');
  await page.getByText('T9').tap();
  await tapHeader(page, 'Done');
  await expect(title(page)).toHaveText('4:15 PM CDT');

  await goTo('LogsPage');
  await goTo('ShowAllLogEvents');
  await page.getByText('Pickup Trailer').tap();
  await box(page, 'pickupComments').fill('Dock 3');
  await tapHeader(page, 'Done');
  await expect(title(page)).toHaveText('Tue Oct 13');
  await expect(page.getByText('Pickup Trailer')).toBeVisible();

  // A pick-up from before vehicles named their account can't be saved.
  await phone.evaluate(({ app }) =>
    app.selected.put('DriverVehicle', app.cache.activeDriverVehicles()[0] ?? null),
  );
  await goTo('VehiclePickupFormPage');
  await tapHeader(page, 'Done');
  await expect(field(page, 'validationPanel')).toHaveText('The vehicle account id is empty.');
});

test('a vehicle that is deleted stays in the logs of past days, and no carrier loses one', async ({
  page,
}) => {
  await open(page);
  await phone.evaluate(({ take }) => {
    take('B7', '12 06:00', '12 07:00');
    take('B7', '12 08:00');
    take('B7', '13 06:00', '13 07:00');
  });
  await goTo('VehicleListPage');
  await phone.evaluate(({ refuse }) => refuse(['Vehicle']));
  await swipe(page, 'B7', 'Delete');
  await answer(page, 'Deleting this vehicle is permenant.', 'OK');
  await expect(page.getByText('Failed to delete vehicle!')).toBeVisible();
  await phone.evaluate(({ refuse }) => refuse([]));
  await swipe(page, 'B7', 'Delete');
  await answer(page, 'Deleting this vehicle is permenant.', 'OK');
  await expect(row(page, 'B7')).toHaveCount(0);
  await expect(row(page, '115').getByText('Delete')).toHaveCount(0);
  expect(await vehicles()).toEqual(['101 12 00:00 -', 'B7 12 06:00 - 12 07:00', 'B7 12 08:00 - 13 16:15']);
});

const failures = [
  { refused: 'CargoManifest', told: 'Failed to mark load as dropped!' },
  { refused: 'DriverCargoManifest', told: 'Failed to mark load as dropped!' },
  { refused: 'DriverVehicle', told: 'Failed to mark trailer as dropped!' },
];
for (const { refused, told } of failures) {
  test(`a truck is given back with trailer and load, also after ${refused} could not be stored`, async ({
    page,
  }) => {
    await open(page);
    await phone.evaluate(({ take }) => take('T204', '13 06:10', null, 'NF-1'));
    await phone.evaluate(({ app }) => app.selected.put('ActionType', 'WhatsNext'));
    await goTo('DriverVehiclesPage');
    await page.getByText('SEMITRUCK - 101').tap();
    await box(page, 'dropoffComments').fill('Row 4');
    await phone.evaluate(({ refuse }, type) => refuse([type, 'DriverVehicle']), refused);
    await tapHeader(page, 'Done');
    await answer(page, 'Dropoff Trailer & Load?', 'Yes');
    // Toasts wait for each other.
    await expect(page.getByText(told)).toBeVisible({ timeout: 20_000 });
    await expect(box(page, 'dropoffComments')).toHaveValue('Row 4');

    await phone.evaluate(({ refuse }) => refuse([]));
    await tapHeader(page, 'Done');
    await answer(page, 'Dropoff Trailer', 'Yes');
    await expect(title(page)).toHaveText('4:15 PM CDT');
    expect(await vehicles()).toEqual(['101 12 00:00 - 13 16:15', 'T204 13 06:10 - 13 16:15']);
    const load = await phone.evaluate(({ app }) => {
      const [link] = app.cache.driverCargoManifestsInRange(0, Date.now());
      const [load] = app.cache.openCargoManifests();
      return [link?.deliveryType, load];
    });
    expect(load).toEqual(['Dropped', undefined]);
  });
}

test('a truck is given back now, also while a change that was rounded up lies ahead', async ({ page }) => {
  await open(page);
  await page.clock.fastForward('09:00');
  await phone.evaluate(({ app: { cache, clock, selected } }) => {
    const quarter = 15 * 60_000;
    const nextQuarter = Math.ceil(clock.now() / quarter) * quarter;
    for (const [status, time] of [
      ['Driving', nextQuarter - 4 * quarter],
      ['OnDutyNotDriving', nextQuarter],
    ] as const) {
      const change = cache.latestDutyStatus()?.copy();
      if (change) cache.add(Object.assign(change, { id: null, uuid: status, status, time }));
    }
    const truck = cache.vehiclesInUse().find(({ vehicle }) => vehicle.assetId === '101');
    selected.put('DriverVehicle', truck?.link ?? null);
  });
  await goTo('VehicleDropoffFormPage');
  await expect(field(page, 'time')).toContainText('Tue, Oct 13, 2026 04:24 PM');
});

test('correcting an old drop-off ends nothing that is in use today', async ({ page }) => {
  await open(page);
  await phone.evaluate(({ take }) => {
    take('115', '12 06:10', '12 09:00');
    take('115', '13 06:10', null, 'NF-1');
  });
  await phone.evaluate(({ app }) => app.selected.put('ActionType', 'All'));
  await goTo('DriverVehiclesPage');
  // What can be given back stands on top.
  await expect(rows(page)).toHaveText([
    /115\s*Pickup Oct 13th, 6:10 am/,
    /101\s*Pickup Oct 12th, 12:00 am/,
    /115\s*Pickup Oct 12th, 6:10 am/,
  ]);
  await page.getByText('Pickup Oct 12th, 6:10 am').tap();
  await expect(field(page, 'time')).toContainText('Mon, Oct 12, 2026 09:00 AM');
  await box(page, 'dropoffComments').fill('Left at the yard');
  await tapHeader(page, 'Done');
  await expect(title(page)).toHaveText('4:15 PM CDT');
  expect(await vehicles()).toContain('115 13 06:10 -');

  await goTo('DriverVehiclesPage');
  await page.getByText('STRAIGHTTRUCK - 115').first().tap();
  await answer(page, 'The vehicle you have chosen to drop off is loaded', 'OK');
  await expect(title(page)).toHaveText('Cargo Delivery');
  await expect(field(page, 'deliveryType')).toContainText('Dropped');
  await tapHeader(page, 'Done');
  // What the driver came for goes on.
  await expect(field(page, 'headerTitle')).toHaveText('Vehicle # 115');
  await tapHeader(page, 'Done');
  await expect(title(page)).toHaveText('4:15 PM CDT');
  expect(await vehicles()).toContain('115 13 06:10 - 13 16:15');
});

test('who closes a question without an answer has given nothing back', async ({ page }) => {
  await open(page);
  await phone.evaluate(({ app, take }) => {
    take('T204', '13 06:10', null, 'NF-1');
    app.selected.put('ActionType', 'WhatsNext');
  });
  await goTo('DriverVehiclesPage');
  await page.getByText('TRAILER - T204').tap();
  await closeQuestion(page, 'Loaded Vehicle');
  await page.getByText('SEMITRUCK - 101').tap();
  await tapHeader(page, 'Done');
  await closeQuestion(page, 'Dropoff Trailer & Load?');
  await expect(title(page)).toHaveText('Vehicle Dropoff');
  expect(await vehicles()).toEqual(['101 12 00:00 -', 'T204 13 06:10 -']);
  await tapHeader(page, 'Done');
  await answer(page, 'Dropoff Trailer & Load?', 'No');
  await expect(title(page)).toHaveText('4:15 PM CDT');
  expect(await vehicles()).toEqual(['101 12 00:00 - 13 16:15', 'T204 13 06:10 -']);
});

test('the first set-up picks up at once what is entered, and can be left out', async ({ page }) => {
  await open(page, { hasTruck: false });
  await phone.evaluate(({ app }) => app.keys.putAccount('setup.account', 'maria'));
  await goTo('VehicleTypePage');
  await expect(title(page)).toHaveText('Add Vehicle');
  await page.getByText('Semi Truck').tap();
  await box(page, 'assetId').fill('12');
  await tapHeader(page, 'Next');
  await answer(page, 'Would you like to also add a trailer?', 'Yes');
  await expect(title(page)).toHaveText('New Trailer');
  // The truck is there already: what is left out is only the trailer.
  await tapHeader(page, 'Cancel');
  await expect(title(page)).toHaveText('Log Settings');
  await tapHeader(page, 'Back');
  await expect(title(page)).toHaveText('New Trailer');
  await expect(field(page, 'taxableGrossWeight')).toBeHidden();
  await expect(field(page, 'fuelType')).toContainText('None');
  await box(page, 'assetId').fill('T1');
  await tapHeader(page, 'Next');
  await expect.poll(() => phone.evaluate(({ app }) => app.navigation.current)).toBe('SettingsSetupPage');
  expect(await vehicles()).toEqual(['12 13 16:15 -', 'T1 13 16:15 -']);

  // A truck that is there already is chosen instead.
  await phone.evaluate(({ app }) => {
    for (const link of app.cache.activeDriverVehicles()) app.cache.remove(link);
  });
  await goTo('VehicleTypePage');
  await page.getByText('Semi Truck').tap();
  await page.getByText('12', { exact: true }).tap();
  await tapHeader(page, 'Done');
  await expect.poll(() => phone.evaluate(({ app }) => app.navigation.current)).toBe('SettingsSetupPage');

  await goTo('VehicleTypePage');
  await tapHeader(page, 'Skip');
  await expect.poll(() => phone.evaluate(({ app }) => app.navigation.current)).toBe('SettingsSetupPage');
});

test('a thousand vehicles are scrolled through by number, and keep their place when one is added', async ({
  page,
}) => {
  await open(page);
  const numbers = Array.from({ length: 1000 }, (_, index) => String(index + 200));
  await phone.evaluate((phone, numbers) => phone.addTrucks(numbers), numbers.sort());
  await goTo('VehicleListPage');
  await expect(field(page, 'title').nth(2)).toHaveText('200');
  expect(await rows(page).count()).toBeLessThan(100);

  const passed = await page.evaluate(async () => {
    const pane = document.querySelector<HTMLIonContentElement>('#main-content-pane');
    const scroller = await pane?.getScrollElement();
    const passed: number[] = [];
    while (scroller && !(Number(passed.at(-1)) > 500)) {
      const row = document.elementFromPoint(100, 400)?.closest('ion-item');
      passed.push(Number(row?.querySelector('strong')?.textContent ?? 'a gap'));
      scroller.scrollTop += 300;
      await new Promise(requestAnimationFrame);
    }
    return passed;
  });
  expect(passed).not.toContain(Number.NaN);
  expect(passed).toEqual(passed.toSorted((a, b) => a - b));

  const inView = String(passed.at(-1));
  const place = () => page.getByText(inView, { exact: true }).boundingBox();
  const before = await place();
  await phone.evaluate((phone, number) => phone.addTrucks([number]), `${inView}A`);
  await expect(page.getByText(`${inView}A`, { exact: true })).toBeInViewport();
  expect(await place()).toEqual(before);
});
