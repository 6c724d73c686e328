import { expect, type Page } from '@playwright/test';
import { changeStatus, openTodaysLog, pick, reconnect, tapButton, tapText, test } from './day.ts';
import { answer, choose, enter, field, sign, tapDone, tapHeader } from './driver.ts';
import { open } from './operator.ts';
import { signIn } from './signUp.ts';

/** Opens the form for something that belongs to the present status. */
async function record(phone: Page, what: string): Promise<void> {
  await tapButton(phone, "What's Next?");
  await pick(phone, 'Other');
  await pick(phone, what);
}

async function save(phone: Page): Promise<void> {
  await tapDone(phone);
  await expect(phone.getByText('Hours Remaining')).toBeVisible();
}

async function inspect(phone: Page): Promise<void> {
  await tapButton(phone, "What's Next?");
  await pick(phone, 'Vehicle Inspection');
  for (const vehicle of ['SEMITRUCK - 101', 'TRAILER - T204']) {
    await tapText(phone, 'Report Issues');
    await tapText(phone, vehicle);
    await phone.getByRole('checkbox', { name: 'Brakes', exact: true }).tap();
    await tapDone(phone);
  }
  await tapText(phone, 'Driver Signature');
  await sign(phone);
  await save(phone);
}

async function enterLoad(phone: Page): Promise<void> {
  await open(phone, 'Loads');
  await tapHeader(phone, 'Add');
  await enter(phone, { billNumber: '80418', product: 'Paper rolls', shipper: 'Harlan Mills' });
  for (const [address, city, state] of [
    ['Pickup Address', 'Joliet', 'Illinois'],
    ['Delivery Address', 'Muncie', 'Indiana'],
  ] as const) {
    await tapText(phone, address);
    await enter(phone, { city });
    await choose(phone, 'state', state);
    await tapDone(phone);
  }
  await tapDone(phone);
  await expect(phone.getByText('80418')).toBeVisible();
  await open(phone, 'Dashboard');
}

async function weigh(phone: Page): Promise<void> {
  await open(phone, 'Records');
  await tapHeader(phone, 'Add');
  await pick(phone, 'Scale');
  await choose(phone, 'manifestUuid', '80418');
  await enter(phone, { axleOne: '11900', axleTwo: '33500', axleThree: '32100' });
  await tapDone(phone);
  await expect(phone.getByText('77500 LBS')).toBeVisible();
  await open(phone, 'Dashboard');
}

async function photographReceipt(phone: Page): Promise<void> {
  const camera = phone.waitForEvent('filechooser');
  await tapText(phone, 'Take Picture');
  const buffer = await phone.screenshot();
  await (await camera).setFiles({ name: 'receipt.png', mimeType: 'image/png', buffer });
  await expect(phone.getByAltText('Picture of this record')).toBeVisible();
}

/** The day's records without their times and minutes, which depend on the machine, by name. */
const records = [
  'Cargo Delivery Paper rolls / Harlan Mills 80418',
  'Cargo Pickup Paper rolls / Harlan Mills 80418',
  'Driving Joliet, IL',
  'DropOff SemiTruck P101 445 101',
  'DropOff Trailer T204 360 T204',
  'End of trip Trip #: 7001 4h',
  'Expense $45.00',
  'Fueling 120 GALLONS $468.20',
  'On Duty Joliet, IL',
  'On Duty Joliet, IL',
  'Pickup SemiTruck P101 445 101',
  'Pickup Trailer T204 360 T204',
  'Revenue Total revenue: $455.00 Rate Per Mile',
  'Scale 77500 LBS',
  'Start of trip Trip #: 7001',
  'State Line IL into IN',
  'Vehicle Inspection 2 issues detected.',
  'Vehicle Maintenance Tyres $120.00',
];

async function expectRecords(phone: Page): Promise<void> {
  await openTodaysLog(phone);
  await expect(field(phone, 'vehicles')).toHaveText('101, T204');
  await expect(field(phone, 'manifests')).toHaveText('80418');
  await tapButton(phone, 'More');
  await expect
    .poll(async () => {
      const rows = await field(phone, 'content').locator('ion-item').allInnerTexts();
      return rows
        .map((row) =>
          row
            .replace(/\d\d:\d\d [AP]M|(?<=\dh) \d+m/g, '')
            .replace(/\s+/g, ' ')
            .trim(),
        )
        .sort();
    })
    .toEqual(records);
}

test.setTimeout(180_000);

for (const isOffline of [false, true]) {
  test(`a working day ${isOffline ? 'without' : 'with'} a connection`, async ({ day }) => {
    const phone = await day.openPhone({ timezoneId: 'America/Chicago' });
    await signIn(phone, day.ann);
    await answer(phone, 'No assigned vehicle!', 'OK');
    if (isOffline) await day.loseConnection(phone);
    await tapText(phone, 'Semi Truck');
    await tapText(phone, '101');
    await save(phone);

    await changeStatus(phone, 'On Duty', 412_000);
    await record(phone, 'Trailer Pickup');
    await tapText(phone, 'T204');
    await save(phone);
    await inspect(phone);
    await record(phone, 'Trip Start');
    await enter(phone, { tripNumber: '7001' });
    await save(phone);
    await enterLoad(phone);
    await record(phone, 'Load Pickup');
    await tapText(phone, '80418');
    await save(phone);
    await weigh(phone);

    await day.pass(1);
    await changeStatus(phone, 'Driving', 412_000);
    await day.pass(1);
    await record(phone, 'State Line');
    await choose(phone, 'stateExiting', 'Illinois');
    await choose(phone, 'stateEntering', 'Indiana');
    await enter(phone, { odometer: '412050' });
    await save(phone);

    await day.pass(2);
    await changeStatus(phone, 'On Duty', 412_180);
    await record(phone, 'Fuel');
    await enter(phone, { totalCost: '468.20', fuelAmount: '120' });
    await photographReceipt(phone);
    await save(phone);
    await record(phone, 'Load Delivery');
    await save(phone);
    for (const [what, entries] of [
      ['Revenue', { distanceRate: '2.5', totalDistance: '182' }],
      ['Expense', { cost: '45' }],
      ['Vehicle Maintenance', { totalCost: '120', maintenanceType: 'Tyres' }],
    ] as const) {
      await record(phone, what);
      await enter(phone, entries);
      await save(phone);
    }
    await record(phone, 'Trip End');
    await tapText(phone, '7001');
    await save(phone);
    await record(phone, 'Vehicle Dropoff');
    await tapText(phone, 'SEMITRUCK - 101');
    await tapDone(phone);
    await answer(phone, 'Dropoff Trailer?', 'Yes');
    await expectRecords(phone);

    await tapHeader(phone, 'Cancel');
    if (isOffline) await reconnect(phone);
    // Pictures take their turn every minute.
    await day.pass(1 / 60);
    await expect.poll(() => day.storedPictures).toHaveLength(1);
    const second = await day.openPhone({ timezoneId: 'America/Los_Angeles' });
    await signIn(second, day.ann);
    await answer(second, 'No assigned vehicle!', 'Cancel');
    await expectRecords(second);
    await tapText(second, 'Fueling');
    await expect(second.getByAltText('Picture of this record')).toBeVisible();
  });
}
