import { expect, type Page } from '@playwright/test';
import type { TestServer } from '../../server/testing/TestServer.ts';
import { CargoManifest, DriverCargoManifest, Vehicle } from '../../src/records/index.ts';
import { openTodaysLog, pick, tapButton, tapText } from './day.ts';
import { answer, box, choose, enter, field, sign, tapDone } from './driver.ts';
import { Android, IPhone, tulsa } from './nativePhones.ts';
import { ann, open, test } from './operator.ts';

async function openDriving(page: Page): Promise<void> {
  // Before his vehicles are there, he isn't told that he has none.
  await page.waitForFunction(() => localStorage.getItem('SyncManager.lastSyncComplete'));
  await tapButton(page, "What's Next?");
  await pick(page, 'Driving');
  await answer(page, 'No assigned vehicle!', 'Cancel');
}

/** Stores the change of status with another town than the app has found. */
async function recordPlace(page: Page, found: string, city: string): Promise<void> {
  await expect(box(page, 'city')).toHaveValue(found);
  await enter(page, { city });
  await choose(page, 'state', 'Texas');
  await tapDone(page);
}

/** Closes each complaint that the driver reads, and adds it to `read`. */
async function closeComplaints(page: Page, read: string[] = []): Promise<void> {
  const complaint = 'You must allow these permissions for kovrelin to work properly.';
  await page.addLocatorHandler(page.getByText(complaint), async () => {
    read.push(complaint);
    await answer(page, complaint, 'OK');
  });
}

const everything = ['coarse', 'fine', 'notifications'] as const;

/** What the driver allows on Android, how the phone finds its position, and the town that the app then knows. */
const firstStarts = [
  ['everything is allowed', everything, 'exact', 'Joliet'],
  ['only the approximate position is allowed', ['coarse', 'notifications'], 'exact', 'Joliet'],
  ['the position is refused', ['notifications'], 'exact', ''],
  ['Google may not help to find the position', everything, 'rough', ''],
  ['the location is switched off', everything, 'off', ''],
] as const;
for (const [name, allowed, positioning, town] of firstStarts) {
  test(`where ${name}, each question is asked once, and the day goes on`, async ({ phoneOf }) => {
    const phone = new Android(allowed);
    phone.positioning = positioning;
    const complaints: string[] = [];
    const page = await phoneOf(ann, async (page) => {
      await phone.show(page);
      await closeComplaints(page, complaints);
    });
    await openDriving(page);
    await recordPlace(page, town, 'Amarillo');
    await answer(page, 'Set Destination', 'Not now');
    await expect.poll(() => phone.reminders.length).toBe(4);
    await phone.resume();
    await tapButton(page, "What's Next?");
    await pick(page, 'Off Duty');
    await recordPlace(page, town, 'Dalhart');
    await expect.poll(() => phone.reminders.length).toBe(0);
    await openTodaysLog(page);
    for (const city of ['Amarillo', 'Dalhart']) await expect(page.getByText(`${city}, TX`)).toBeVisible();

    expect(complaints).toHaveLength(allowed === everything && positioning !== 'off' ? 0 : 1);
    expect(phone.asked).toEqual(positioning === 'off' ? ['notifications'] : ['location', 'notifications']);
    // Some are under way when the first one is refused. Whoever goes on asking does so dozens of times.
    expect(phone.refusals).toBeLessThan(6);
  });
}

test('who has refused notifications is not asked again at the wheel', async ({ phoneOf }) => {
  const phone = new Android(['coarse', 'fine']);
  const page = await phoneOf(ann, async (page) => {
    await phone.show(page);
    await closeComplaints(page);
  });
  await openDriving(page);
  const refused = page.waitForEvent('console', (message) => /^Notifications are not/.test(message.text()));
  await tapDone(page);
  await refused;
  expect(phone.asked).toEqual(['location', 'notifications']);
});

test('who switches the location on later is asked for it then', async ({ phoneOf }) => {
  const phone = new Android(everything);
  phone.positioning = 'off';
  const page = await phoneOf(ann, async (page) => {
    await phone.show(page);
    await closeComplaints(page);
  });
  await expect.poll(() => phone.asked).toEqual(['notifications']);
  phone.positioning = 'exact';
  await phone.resume();
  await expect(page.getByText('Joliet, IL')).toBeVisible();
  expect(phone.asked).toEqual(['notifications', 'location']);
});

test('the reminders of a drive ring on an iPhone', async ({ phoneOf }) => {
  const phone = new IPhone();
  const page = await phoneOf(ann, (page) => phone.show(page));
  await openDriving(page);
  await tapDone(page);
  const ringing = () => phone.reminders.filter(({ sound }) => sound).map(({ title }) => title);
  const all = ['Required break in 30 mins', 'Required break in 15 mins', 'Violation in 5 minutes'];
  await expect.poll(ringing).toEqual([...all, 'Driving violation']);
});

test('an iPhone that did not find its position once finds the next', async ({ phoneOf }) => {
  const phone = new IPhone();
  const page = await phoneOf(ann, (page) => phone.show(page));
  await expect(page.getByText('Joliet, IL')).toBeVisible();
  phone.position = null;
  const missed = page.waitForEvent('console', (message) => message.text().startsWith('Geolocation failure'));
  await phone.resume();
  await missed;
  phone.position = tulsa;
  await phone.resume();
  await expect(page.getByText('Tulsa, OK')).toBeVisible();
});

async function openExpense(page: Page): Promise<void> {
  await page.waitForFunction(() => localStorage.getItem('SyncManager.lastSyncComplete'));
  await tapButton(page, "What's Next?");
  await pick(page, 'Other');
  await pick(page, 'Expense');
}

/** Any picture will do. */
const receipt = 'data:image/gif;base64,R0lGODlhAQABAAAAACH5BAEKAAEALAAAAAABAAEAAAICTAEAOw==';

for (const [name, phone] of Object.entries({ Android: new Android(everything), 'an iPhone': new IPhone() })) {
  test(`a receipt is photographed on ${name}, and the log sheets go out`, async ({ phoneOf, server }) => {
    const { database, outbox } = server.operator.services;
    const page = await phoneOf(ann, (page) => phone.show(page));
    await openExpense(page);
    await enter(page, { cost: '45' });
    await tapText(page, 'Take Picture');
    await expect(page.getByText('Loading image')).toBeHidden();
    phone.photo = receipt;
    await tapText(page, 'Take Picture');
    await expect(page.getByAltText('Picture of this record')).toBeVisible();
    await expect(box(page, 'cost')).toHaveValue('45');
    await tapDone(page);
    await expect.poll(() => database.all('SELECT recordId FROM images')).toHaveLength(1);

    await openTodaysLog(page);
    await field(page, 'certifyButton').tap();
    await sign(page);
    await field(page, 'sendButton').tap();
    await enter(page, { emailAddress: 'office@nff.example' });
    await tapButton(page, 'Email');
    await expect(page.getByText('Email submitted successfully')).toBeVisible();
    expect(outbox.all()).toMatchObject([{ recipient: 'office@nff.example' }]);
    await tapButton(page, 'Image');
    await answer(page, 'The logs have been saved to your devices image gallery.', 'OK');
    expect(phone.gallery).toHaveLength(8);
  });
}

/** What was entered before the picture, by the name of its row. */
const photographed = {
  async receipt(page: Page) {
    await openExpense(page);
    return { cost: '45', invoiceNumber: '0815' };
  },
  async 'bill of lading'(page: Page) {
    await page.getByRole('button', { name: 'Open load' }).tap();
    return { pickupComments: 'Dock 4' };
  },
  async 'forgotten bill of lading'(page: Page, { operator }: TestServer) {
    const { records } = operator.services;
    const [load, trailer] = [records.all(CargoManifest)[0], records.all(Vehicle)[0]];
    const what = { cargoManifestUuid: load?.uuid, driverUuid: load?.driverUuid, vehicleUuid: trailer?.uuid };
    const times = { pickupTime: Date.now() - 2, deliveryTime: Date.now() - 1 };
    operator.put(new DriverCargoManifest({ ...what, ...times, deliveryType: 'Delivered' }));
    await open(page, 'Records');
    await page.getByText('Cargo Pickup').tap();
    return { pickupComments: 'Dock 4' };
  },
};
for (const [name, openForm] of Object.entries(photographed)) {
  test(`the form of a ${name} comes back with it after Android has ended the app under the camera`, async ({
    phoneOf,
    server,
  }) => {
    const phone = new Android(everything);
    phone.photo = receipt;
    phone.lacksMemory = true;
    const page = await phoneOf(ann, (page) => phone.show(page));
    await page.waitForFunction(() => localStorage.getItem('SyncManager.lastSyncComplete'));
    const entries: Readonly<Record<string, string>> = await openForm(page, server);
    await enter(page, entries);
    await tapText(page, 'Take Picture');
    await expect(page.getByAltText('Picture of this record')).toBeVisible();
    for (const [row, text] of Object.entries(entries)) await expect(box(page, row)).toHaveValue(text);
  });
}
