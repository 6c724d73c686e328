import { expect, type JSHandle, type Page, test } from '@playwright/test';
import type { Services } from '../../src/app/Services.ts';
import type { PageName } from '../../src/services/PageName.ts';
import { box, choose, enter, enterTime, field, openLogs, panel, tapDone, title } from './driver.ts';

let app: JSHandle<Services>;
test.beforeEach(async ({ page }) => {
  app = await openLogs(page);
});

const open = (name: PageName) => app.evaluate(({ history }, name) => history.goTo(name), name);

async function saved(page: Page): Promise<object> {
  await tapDone(page);
  return latestRecord(page);
}

async function latestRecord(page: Page): Promise<object> {
  await expect(title(page)).toHaveText('Tue Oct 13');
  return app.evaluate(({ cache }) => {
    const savedAt = ({ lastModified }: { lastModified: number | null }) => lastModified ?? 0;
    return { ...cache.allLogEvents().reduce((a, b) => (savedAt(a) > savedAt(b) ? a : b)) };
  });
}

const quarterPastFour = { time: Date.parse('2026-10-13T16:15-05:00'), timezone: 'America/Chicago' };
const truck = { vehicleUuid: '101@nff' };
const odometer = { odometer: 412_055, odometerUnits: 'MILE' };

interface Case {
  readonly page: PageName;
  /** What the driver reads on an empty form. */
  readonly refused: string;
  readonly choices?: Record<string, string>;
  readonly entries: Record<string, string>;
  readonly shown?: Record<string, string>;
  readonly stored: object;
}
const cases: readonly Case[] = [
  {
    page: 'FuelFormPage',
    refused: 'Cost is required.Amount is required.',
    entries: { totalCost: '100', fuelAmount: '29', receiptNumber: ' ' },
    shown: { pricePerAmount: '$3.45 / gallon' },
    stored: {
      ...truck,
      ...odometer,
      type: 'Diesel',
      taxable: true,
      fillUp: false,
      receiptNumber: null,
      fuelAmountUnits: 'GALLON',
    },
  },
  {
    page: 'ExpenseFormPage',
    refused: 'Cost is required.',
    entries: { cost: '1,250.50' },
    stored: { type: 'Reimbursable', category: '', provider: '', paymentMethod: null, cost: 1250.5 },
  },
  {
    page: 'MaintenanceFormPage',
    refused: 'Cost is required.Type is required.',
    entries: { totalCost: '0', maintenanceType: 'Tyres' },
    stored: { ...truck, ...odometer, maintenanceType: 'Tyres', totalCost: 0, repairShop: null },
  },
  {
    page: 'RevenueFormPage',
    refused: 'Rate is requiredDistance is required',
    entries: { distanceRate: '1.25', totalDistance: '500' },
    shown: { totalOne: 'Total revenue$625.00' },
    stored: { type: 'RatePerMile', distanceUnits: 'MILE', manifestUuid: null },
  },
  {
    page: 'ScaleFormPage',
    refused: 'Load is required',
    choices: { manifestUuid: 'NF-88214' },
    entries: { axleOne: '12000', axleTwo: '33500' },
    stored: {
      type: 'Tandem',
      manifestUuid: expect.any(String),
      axleOne: 12_000,
      axleTwo: 33_500,
      units: 'LBS',
      location: '',
    },
  },
  {
    page: 'StateLineFormPage',
    refused: 'Odometer is required.State entering is required.',
    choices: { stateExiting: 'Michigan', stateEntering: 'Ontario' },
    entries: { odometer: '412060' },
    stored: { ...truck, stateExiting: 'MI', stateEntering: 'ON', odometer: 412_060, odometerUnits: 'MILE' },
  },
  {
    page: 'YardWorkFormPage',
    refused: 'Hours is required.Yard work type is required.',
    choices: { type: 'Drop And Hook' },
    entries: { hours: '8' },
    shown: { totalCompensation: 'Total compensation: $160.00' },
    stored: { type: 'DropAndHook', hours: 8, hourlyRate: 20 },
  },
];
for (const { choices = {}, entries, page: name, refused, shown = {}, stored } of cases) {
  test(`${name} says what is missing, and stores the rest with it`, async ({ page }) => {
    await open(name);
    await expect(field(page, 'time')).toContainText('Tue, Oct 13, 2026 04:15 PM');
    await tapDone(page);
    await expect(panel(page)).toHaveText(refused);
    for (const [name, choice] of Object.entries(choices)) await choose(page, name, choice);
    await enter(page, entries);
    for (const [name, text] of Object.entries(shown)) await expect(field(page, name)).toHaveText(text);
    expect(await saved(page)).toMatchObject({ ...quarterPastFour, ...stored, comments: '' });
  });
}

test('what is proposed goes with the time that the driver changes, what he has entered stays', async ({
  page,
}) => {
  await app.evaluate(({ cache }) => {
    // Until noon she drove a bus with another fuel.
    const noon = Date.parse('2026-10-12T12:00-05:00');
    const [truck] = cache.vehiclesInUse().filter(({ vehicle }) => vehicle.type === 'SemiTruck');
    if (!truck) return;
    const bus = { id: null, uuid: 'B7', assetId: 'B7', type: 'Bus', fuelType: 'CNG' };
    cache.add(Object.assign(truck.vehicle.copy(), bus));
    cache.add(
      Object.assign(truck.link.copy(), { id: null, uuid: 'B7', vehicleUuid: 'B7', dropoffTime: noon }),
    );
    cache.update(Object.assign(truck.link.copy(), { pickupTime: noon }));
  });
  const shown = async () => {
    const rows = ['vehicle', 'type', 'state'].map((name) => field(page, name).textContent());
    return [...(await Promise.all(rows)), await box(page, 'odometer').inputValue()].join(' ');
  };
  await app.evaluate(({ location }) => Object.assign(location, { currentAddress: { state: 'CO' } }));
  await open('FuelFormPage');
  await expect.poll(shown).toBe('Vehicle101 TypeDiesel StateColorado 412055');
  // She has driven since a quarter past two, and that drive began in Texas.
  await enterTime(page, 'time', 'Tue, Oct 13, 2026 04:05 PM');
  expect(await shown()).toBe('Vehicle101 TypeDiesel StateColorado 412055');
  await enterTime(page, 'time', 'Mon, Oct 12, 2026 06:10 AM');
  expect(await shown()).toBe('VehicleB7 TypeCNG StateNew Mexico 412044');
  await choose(page, 'state', 'Kansas');
  await box(page, 'odometer').fill('412040');
  await enterTime(page, 'time', 'Tue, Oct 13, 2026 04:10 PM');
  expect(await shown()).toBe('Vehicle101 TypeDiesel StateKansas 412040');
});

test('the odometer goes with a stop of which the phone hears late, what was typed stays', async ({
  page,
}) => {
  const hearOfStop = (time: string, odometer: number) =>
    app.evaluate(
      ({ cache }, stop) => cache.add(Object.assign(cache.latestDutyStatus()?.copy() ?? {}, stop) as never),
      {
        id: null,
        uuid: time,
        status: 'OnDutyNotDriving',
        time: Date.parse(`2026-10-13T${time}-05:00`),
        odometer,
      },
    );
  await open('FuelFormPage');
  await enter(page, { totalCost: '100' });
  await expect(box(page, 'odometer')).toHaveValue('412055');
  await hearOfStop('16:10', 412_170);
  await expect(box(page, 'odometer')).toHaveValue('412170');
  await enter(page, { odometer: '412171' });
  await hearOfStop('16:12', 412_175);
  await page.clock.runFor(1000);
  await expect(box(page, 'odometer')).toHaveValue('412171');
  await expect(box(page, 'totalCost')).toHaveValue('100');
});

test('who notes a state line at his next stop may have crossed another one since', async ({ page }) => {
  await app.evaluate(({ cache, location }) => {
    Object.assign(location, { currentAddress: { state: 'CO' } });
    const stop = {
      id: null,
      uuid: 'stop',
      status: 'OnDutyNotDriving',
      time: Date.parse('2026-10-13T16:12-05:00'),
    };
    cache.add(Object.assign(cache.latestDutyStatus()?.copy() ?? {}, stop) as never);
  });
  await open('StateLineFormPage');
  const entered = field(page, 'stateEntering');
  await expect(entered).toContainText('Colorado');
  await enterTime(page, 'time', 'Tue, Oct 13, 2026 03:40 PM');
  await expect(entered).not.toContainText('Colorado');
});

test('a full storage and a figure that is none leave the entries, and "Done" stores them once', async ({
  page,
}) => {
  const count = () => app.evaluate(({ cache }) => cache.allLogEvents().length);
  const before = await count();
  await open('FuelFormPage');
  await enter(page, { totalCost: '12o', fuelAmount: '30' });
  await tapDone(page);
  await expect(panel(page)).toHaveText('"12o" is not a number.');
  await box(page, 'totalCost').fill('120');
  const storage = await app.evaluateHandle(({ keys }) => Reflect.get(keys, 'storage') as Storage);
  await storage.evaluate((storage) => {
    storage.setItem = () => {
      throw new Error('The storage is full.');
    };
  });
  await tapDone(page);
  await expect(field(page, 'savingMessage')).toHaveText('Error: data not saved.');
  // Without a server there may be other toasts before it.
  await expect(page.getByText('Error while saving record [The storage is full.].')).toBeVisible({
    timeout: 20_000,
  });
  await expect(box(page, 'totalCost')).toHaveValue('120');
  await storage.evaluate((storage) => void Reflect.deleteProperty(storage, 'setItem'));
  expect(await saved(page)).toMatchObject({ totalCost: 120, fuelAmount: 30 });
  expect(await count()).toBe(before + 1);
});

test('a form is filled in from the keyboard, and stored once however often "Done" is tapped', async ({
  page,
}) => {
  const count = () => app.evaluate(({ cache }) => cache.allLogEvents().length);
  const before = await count();
  await open('YardWorkFormPage');
  await choose(page, 'type', 'Wash');
  await box(page, 'hours').tap();
  await page.keyboard.type('1.5');
  await page.keyboard.press('Enter');
  await page.keyboard.press('Control+a');
  await page.keyboard.type('2x');
  // Not by the button, which would take the keyboard away.
  await app.evaluate(({ events }) => events.fire('DoneButtonClicked'));
  await expect(panel(page)).toHaveText('"2x" is not a number.');
  await page.keyboard.press('Backspace');
  await page.keyboard.press('Enter');
  await page.keyboard.type('Dock 4');
  await page.keyboard.press('Enter');
  await expect(page.locator('input:focus')).toHaveCount(0);

  await app.evaluate(({ events }) => {
    events.fire('DoneButtonClicked');
    events.fire('DoneButtonClicked');
  });
  expect(await latestRecord(page)).toMatchObject({ hours: 1.5, hourlyRate: 2, comments: 'Dock 4' });
  expect(await count()).toBe(before + 1);
});

const picture = 'data:image/gif;base64,R0lGODlhAQABAAAAACH5BAEKAAEALAAAAAABAAEAAAICTAEAOw==';

test('the earlier picture stays when the camera fails or the driver cancels it', async ({ page }) => {
  await open('CommentFormPage');
  const shown = page.getByAltText('Picture of this record');
  const takePhoto = async (answer: string | null) => {
    await app.evaluate((app, answer) => {
      const takePhoto = async () => {
        if (answer === 'broken') throw new Error(answer);
        return answer;
      };
      Object.assign(app, { takePhoto });
    }, answer);
    await page.getByText('Take Picture').tap();
  };
  await takePhoto(picture);
  await expect(shown).toBeVisible();
  await takePhoto(null);
  await takePhoto('broken');
  await expect(page.getByText('Failed to open camera!')).toBeVisible();
  await expect(shown).toBeVisible();
  expect(await saved(page)).toMatchObject({ pictureBase64: expect.stringMatching(/^\d+-maria$/) });
});

test('a picture that comes slowly from the camera is stored with its record', async ({ page }) => {
  await open('CommentFormPage');
  const camera = await app.evaluateHandle((app) => {
    const camera = { give(_picture: string) {} };
    Object.assign(app, { takePhoto: () => new Promise((give) => Object.assign(camera, { give })) });
    return camera;
  });
  await page.getByText('Take Picture').tap();
  await expect(page.getByText('Loading image')).toBeVisible();
  await tapDone(page);
  await camera.evaluate((camera, picture) => camera.give(picture), picture);
  expect(await latestRecord(page)).toMatchObject({ pictureBase64: expect.stringMatching(/^\d+-maria$/) });
});

test('a number keeps the unit in which it was entered, until the driver types another one', async ({
  page,
}) => {
  await app.evaluate(({ account, cache, selectedLogEvents, settings }) => {
    const fuel = cache.allLogEvents().find((event) => 'fuelAmount' in event);
    if (!fuel) throw new Error('There is no fuel record.');
    const changed = Object.assign(fuel.copy(), {
      odometer: 411_000,
      odometerUnits: 'MILE',
      timezone: 'America/Denver',
      assetUuid: account.driverUuid(),
    });
    cache.update(changed);
    settings.setSetting('units.of.measure', 'Metric');
    selectedLogEvents.put(fuel.constructor as never, fuel);
  });
  await open('FuelFormPage');
  await expect(field(page, 'time')).toContainText('Tue, Oct 13, 2026 09:50 AM');
  await enter(page, { fuelAmount: '118', odometer: '661442' });
  await expect(field(page, 'fuelAmount')).toContainText('Gallons');
  const read = () =>
    app.evaluate(({ cache }) => {
      const fuel = cache.allLogEvents().find((event) => 'fuelAmount' in event) as unknown as Record<
        string,
        unknown
      >;
      return [fuel.fuelAmount, fuel.fuelAmountUnits, fuel.odometer, fuel.odometerUnits];
    });
  // What was there before is in miles, still.
  await enter(page, { odometer: '411000' });
  await saved(page);
  expect(await read()).toEqual([118, 'GALLON', 411_000, 'MILE']);

  await open('FuelFormPage');
  await enter(page, { odometer: '661442' });
  await saved(page);
  expect(await read()).toEqual([118, 'GALLON', 661_442, 'KM']);
});

test('nobody crosses a line into the state that he leaves', async ({ page }) => {
  // She came into New Mexico by the last line, and has not left it yet.
  await app.evaluate(({ location }) => {
    Object.defineProperty(location, 'currentAddress', { value: { state: 'New Mexico' } });
  });
  await open('StateLineFormPage');
  await expect(field(page, 'stateExiting')).toContainText('New Mexico');
  await enter(page, { odometer: '412060' });
  await tapDone(page);
  await expect(panel(page)).toHaveText('State entering is required.');
  const entered = field(page, 'stateEntering');
  await choose(page, 'stateEntering', 'Texas');
  await choose(page, 'stateExiting', 'Oklahoma');
  await expect(entered).toContainText('Texas');
  await choose(page, 'stateExiting', 'Washington');
  await expect(entered).not.toContainText('Texas');
  await choose(page, 'stateEntering', 'British Columbia');
  await choose(page, 'stateExiting', 'Alaska');
  await expect(entered).toContainText('British Columbia');
  await choose(page, 'stateExiting', 'British Columbia');
  await tapDone(page);
  await expect(panel(page)).toHaveText('The state entered is the state left.');
  await choose(page, 'stateExiting', 'Washington');
  expect(await saved(page)).toMatchObject({ stateExiting: 'WA', stateEntering: 'BC' });
});

test('pay is worked out by the figures of its type, and from those of a load', async ({ page }) => {
  await app.evaluate(({ cache, settings }) => {
    const load = cache.findCached(
      cache.unassignedCargoManifests()[0] ?? (cache.openCargoManifests()[0] as never),
    ) as never as { copy(): object };
    const hour = 3_600_000;
    cache.update(
      Object.assign(load.copy(), {
        routedDistance: 100,
        routedDistanceUnits: 'MILE',
        scheduledPickupTime: 0,
        scheduledDeliveryTime: 7.5 * hour,
      }) as never,
    );
    const bare = { id: null, uuid: 'bare', billNumber: 'NF-1', routedDistance: null };
    cache.add(Object.assign(load.copy(), bare) as never);
    settings.setSetting('units.of.measure', 'Metric');
  });
  await open('RevenueFormPage');
  await expect(field(page, 'distanceRate')).toContainText('Rate ($/km.)');
  await choose(page, 'type', 'Percentage Of Gross');
  await enter(page, { gross: '2000', percentage: '25' });
  await choose(page, 'load', 'NF-88214');
  await expect(box(page, 'totalDistance')).toHaveValue('160.9');
  await expect(field(page, 'totalOne')).toHaveText('Revenue/Km.$3.11');
  // Nobody knows how far the other one went.
  await choose(page, 'load', 'NF-1');
  await expect(box(page, 'totalDistance')).toHaveValue('');
  await enter(page, { totalDistance: '7' });
  await choose(page, 'load', 'NF-88214');
  await expect(box(page, 'totalDistance')).toHaveValue('160.9');
  await choose(page, 'type', 'Fixed Pay');
  await expect(field(page, 'percentage')).toBeHidden();
  await expect(field(page, 'totalOne')).toHaveText('Revenue/Km.$12.43');
  await enter(page, { totalDistance: '0' });
  await expect(field(page, 'totalOne')).toBeHidden();
  const stored = { type: 'FixedPay', percentage: 25, hours: 7.5, distanceUnits: 'KM' };
  expect(await saved(page)).toMatchObject(stored);
  await open('RevenueFormPage');
  await expect(field(page, 'type')).toHaveText('TypeFixed Pay');
});

test('a rate per mile is shown to the hundredth of a cent', async ({ page }) => {
  await open('RevenueFormPage');
  await enter(page, { distanceRate: '0.5825', totalDistance: '100' });
  await saved(page);
  await app.evaluate(({ cache, selectedLogEvents }) => {
    const revenue = cache.allLogEvents().find((event) => 'distanceRate' in event);
    if (revenue) selectedLogEvents.put(revenue.constructor as never, revenue);
  });
  await open('RevenueFormPage');
  await expect(box(page, 'distanceRate')).toHaveValue('0.5825');
});

test('the rate of yard work is the last one, also when the driver only clears it', async ({ page }) => {
  await open('YardWorkFormPage');
  await expect(box(page, 'rate')).toHaveValue('20.0');
  await choose(page, 'type', 'Wash');
  await enter(page, { hours: '1', rate: '' });
  expect(await saved(page)).toMatchObject({ hourlyRate: null });
  await open('YardWorkFormPage');
  await enter(page, { rate: '22.5' });
  await tapDone(page);
  await expect(panel(page)).toHaveText('Hours is required.Yard work type is required.');
  await page.locator('#headerRoot').getByRole('button', { name: 'Cancel' }).tap();
  await expect(title(page)).toHaveText('Tue Oct 13');
  await open('YardWorkFormPage');
  await expect(box(page, 'rate')).toHaveValue('22.5');
  await choose(page, 'type', 'Wash');
  await enter(page, { hours: '1', rate: '3' });
  await page.keyboard.press('Backspace');
  expect(await saved(page)).toMatchObject({ hourlyRate: 22.5 });
});

test('single axles have four more weights than tandems, which are kept', async ({ page }) => {
  await open('ScaleFormPage');
  await expect(field(page, 'axleTwo')).toContainText('Tandem #2 lbs');
  await expect(field(page, 'axleFour')).toBeHidden();
  await choose(page, 'type', 'Single Axle');
  await enter(page, { axleSeven: '9000' });
  await expect(field(page, 'axleSeven')).toContainText('Axle #7 lbs');
  await choose(page, 'type', 'Tandem');
  await choose(page, 'manifestUuid', 'NF-88214');
  expect(await saved(page)).toMatchObject({ type: 'Tandem', axleSeven: 9000 });
});

test('an expense is put into one of the usual categories, or into any other', async ({ page }) => {
  await open('ExpenseFormPage');
  await box(page, 'category').tap();
  await expect(page.getByRole('option')).toHaveCount(10);
  await box(page, 'category').fill('in');
  await expect(page.getByRole('option')).toHaveText([
    'Maintenance',
    'Lodging',
    'Entertainment',
    'Fine',
    'Insurance',
  ]);
  await page.getByRole('option', { name: 'Fine' }).tap();
  await expect(box(page, 'category')).toHaveValue('Fine');
  await enter(page, { category: 'Ferry', cost: '40' });
  expect(await saved(page)).toMatchObject({ category: 'Ferry', cost: 40 });
});

test('the head of a day keeps what was entered, and goes on with the day for the rest', async ({ page }) => {
  await open('DriverLogFormPage');
  await expect(title(page)).toHaveText('Tue Oct 13');
  await expect(field(page, 'driverDistance')).toContainText('Driver Mi:');
  await enter(page, { codriver: 'Sam Reed', driverDistance: '' });
  await tapDone(page);
  await expect(box(page, 'codriver')).toBeHidden();
  const head = await app.evaluate(({ cache, dates, driverLogs }) => {
    const latest = cache.latestDutyStatus()?.copy();
    if (latest) cache.update(Object.assign(latest, { odometer: 412_055, odometerUnits: 'MILE' }));
    return { ...driverLogs.getOrCreateLog(dates.selectedDayStart(), dates.getTerminalTimeZone()) };
  });
  const entered = { codriverName: 'Sam Reed', driverDistance: null, driverDistanceUnits: 'MILE' };
  expect(head).toMatchObject({ ...entered, tractorNumbers: '101', endingOdometer: 412_055 });
});

test('a repair shop that is picked brings its address and its position', async ({ page }) => {
  await app.evaluate((app) => {
    const place = { name: 'Route 66 Diesel', latitude: 35.2, longitude: -101.8, phoneNumber: null };
    const components = [
      { type: 'street_number', shortName: '1200' },
      { type: 'route', shortName: 'Plaza Dr' },
      { type: 'locality', shortName: 'Amarillo' },
      { type: 'administrative_area_level_1', shortName: 'TX' },
    ];
    const maps = {
      suggestPlaces: async () => [{ id: '1', text: 'Route 66 Diesel, Amarillo' }],
      placeDetails: async () => ({ ...place, components }),
    };
    Object.assign(app, { maps });
  });
  await open('MaintenanceFormPage');
  await enter(page, { maintenanceType: 'Tyres', totalCost: '310', repairShop: 'Route' });
  await page.getByRole('option').tap();
  const repairShop = 'Route 66 Diesel, 1200  Plaza Dr, Amarillo, TX ';
  await expect(box(page, 'repairShop')).toHaveValue(repairShop);
  expect(await saved(page)).toMatchObject({ repairShop, latitude: 35.2, longitude: -101.8 });
});
