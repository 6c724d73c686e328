/*
 * Checks the settings, set-up, account and carrier pages against what ends up in storage. Before
 * each test a newly opened phone handle replaces the shared one, and the small helpers below work
 * on it. The tests make their entries through the page, then read the stored records back through
 * the handle, because a page can show a value that was never stored. Several tests also make
 * saving fail, to see that the page recovers and a later try succeeds.
 */
import { expect, type JSHandle, test } from '@playwright/test';
import type { PageName } from '../../src/services/PageName.ts';
import { choose, enterTime, field, openMaria, rows, swipe, tapHeader, title } from './driver.ts';
import type { DriverPhone } from './driverFixture.ts';

let phone: JSHandle<DriverPhone>;
test.beforeEach(async ({ page }) => {
  phone = await openMaria(page, { hasAccounts: true });
});

/**
 * The inner function runs in the browser and cannot see the test's variables, so name is handed
 * over as an argument.
 */
const goTo = (name: PageName) => phone.evaluate(({ app }, name) => app.history.goTo(name), name);
const setting = (key: Parameters<DriverPhone['setting']>[0]) =>
  phone.evaluate((phone, key) => phone.setting(key), key);
/**
 * Saving the given record types fails from here on. Called without types it passes an empty list,
 * and saving works again.
 */
const refuse = (...types: string[]) => phone.evaluate(({ refuse }, types) => refuse(types), types);

test('a choice is stored at once, and the page shows what is stored', async ({ page }) => {
  await goTo('SettingsPage');
  await expect(field(page, 'timeResolution')).toContainText('15 Minute');
  // The page shows 15 Minute although nothing is stored yet. Confirming the chooser without naming
  // another value is what stores it.
  expect(await setting('time.resolution')).toBeNull();
  await choose(page, 'timeResolution');
  expect(await setting('time.resolution')).toBe('15 Minute');

  await choose(page, 'regulations', 'Canada 2007');
  await expect(field(page, 'usaRestartOptions')).toBeHidden();
  await expect(field(page, 'hoursOfServiceOption')).toContainText('120 Hrs / 14 Days');
  // The Canadian limits have a key of their own. Until one is chosen the page shows 120 Hrs / 14
  // Days with nothing stored, and choosing 70 Hrs / 7 Days leaves the 70 Hrs / 8 Days under
  // HoursOfService as it was.
  expect(await setting('CanadaHoursOfService')).toBeNull();
  await choose(page, 'hoursOfServiceOption', '70 Hrs / 7 Days');
  expect(await setting('CanadaHoursOfService')).toBe('70 Hrs / 7 Days');
  expect(await setting('HoursOfService')).toBe('70 Hrs / 8 Days');

  await choose(page, 'employmentType', 'Company Driver');
  await expect(field(page, 'revenueType')).toContainText('Per Load');
  // Per Load is still shown after the change to Company Driver, but the chooser no longer offers
  // it.
  await field(page, 'revenueType').tap();
  await expect(page.getByRole('radio')).toHaveText(['Per Hour', 'Per Mi/Km.']);
  await page.locator('.chooser').getByRole('button', { name: 'Cancel' }).tap();

  await choose(page, 'automaticLogging', 'Automatic');
  // Switching location off hides the logging choice and stores Manual in place of Automatic.
  // Switching it on again brings the field back with Semi-Auto, not with the earlier choice.
  await field(page, 'location').tap();
  await expect(field(page, 'automaticLogging')).toBeHidden();
  expect(await setting('automatic.logging')).toBe('Manual');
  await field(page, 'location').tap();
  await expect(field(page, 'automaticLogging')).toContainText('Semi-Auto');

  await refuse('DriverSetting');
  await choose(page, 'units', 'Metric');
  // The refused Metric must not stay on the page, which goes back to the stored value.
  await expect(field(page, 'units')).toContainText('Standard');
  // Without a server there are other toasts before it.
  await expect(page.getByText('Error: data not saved.')).toBeVisible({ timeout: 20_000 });
});

test('in the set-up, other rules ask for their own limits before anything else', async ({ page }) => {
  // Room for three rows, as with large letters.
  await page.setViewportSize({ width: 360, height: 300 });
  await goTo('SettingsSetupPage');
  await expect(page.locator('ion-item.field:visible')).toHaveText(['RegulationsNone selected']);
  await choose(page, 'regulations', 'USA 2014');
  await choose(page, 'hoursOfServiceOption', '60 Hrs / 7 Days');
  await choose(page, 'usaRestartOptions', '395.1(o) - Short haul driver');
  // Each answer uncovers the next field. On this low screen the new one would lie below the edge,
  // so the page has to scroll until it is wholly in view.
  await expect(field(page, 'timeZone')).toBeInViewport({ ratio: 1 });
  await choose(page, 'regulations', 'Alaska 2012');
  // Other regulations make the earlier limits void: they are asked for again, and the restart and
  // time zone fields stay hidden until then.
  await expect(page.locator('ion-item.field:visible')).toHaveText([
    'RegulationsAlaska 2012',
    'LimitsNone selected',
  ]);
});

test("the phone's back button ends the set-up on its first page", async ({ page }) => {
  await phone.evaluate(({ app }) => app.keys.putAccount('setup.account', 'maria'));
  await goTo('CarrierSetupPage');
  // Opened on top of the first set-up page, so the header's Back has a page to return to. The
  // phone's button is then pressed on that first page, where it leaves the set-up instead.
  await goTo('CarrierSetupFormPage');
  await tapHeader(page, 'Back');
  await expect(title(page)).toHaveText('Carrier Settings');
  await phone.evaluate(({ app }) => app.history.backFromPhone());
  await expect(page.getByText('Hours Remaining')).toBeVisible();
  expect(await phone.evaluate(({ app }) => app.history.initialSetup)).toBe(false);
});

test('an account may have the records from one day at the home terminal to another', async ({ page }) => {
  await goTo('SettingsPage');
  await expect(field(page, 'driverAccounts').locator('ion-item')).toHaveText([
    /Your Account\s*maria\s*Authorized/,
    /Carrier Account\s*nff\s*Authorized/,
    /Carrier Account\s*plains\s*Not Authorized/,
    /Codriver Account\s*Ben Carter\s*Not Authorized/,
  ]);
  await page.getByText('plains').tap();
  await expect(page.getByText('Authorize Account (plains)')).toBeVisible();
  await expect(field(page, 'date')).toContainText('10/13/2026');
  await refuse('DriverAuthorization');
  // After the refused save the page stays open, so the same button can be tapped again without a
  // new entry.
  await field(page, 'authorizeButton').tap();
  await expect(page.getByText('Failed to authorize account: The storage is full.')).toBeVisible();
  await refuse();
  await field(page, 'authorizeButton').tap();

  await expect(field(page, 'driverAccounts')).toContainText(/plains\s*Authorized/);
  await page.getByText('plains').tap();
  await enterTime(page, 'date', '10/15/2026');
  await field(page, 'deauthorizeButton').tap();
  await expect(field(page, 'driverAccounts')).toContainText(/plains\s*Not Authorized/);
  const zone = 'America/Chicago';
  // The last record covers the whole span: it starts on the 13th, the day of the authorization,
  // and ends on the 15th, the day entered for its end. Both are midnights in the home terminal's
  // zone.
  expect((await phone.evaluate((phone) => phone.authorizations())).at(-1)).toBe(
    `plains false 13 00:00 ${zone} 15 00:00 ${zone}`,
  );
});

test('a new carrier is stored once with its terminal, however often that fails', async ({ page }) => {
  await goTo('SettingsPage');
  await field(page, 'addCarrier').tap();
  await page.getByRole('button', { name: 'New Carrier' }).tap();
  await expect(title(page)).toHaveText('New Carrier');
  // There is no server: the search ends like one without a connection.
  await field(page, 'assetId').locator('input').fill('22');
  await field(page, 'searchButton').tap();
  await expect(page.getByText('No network connection')).toBeVisible();
  await expect(field(page, 'searchButton')).toHaveText('Search');

  const entries = { name: 'Big Sky', address1: '1 Main St', city: 'Laredo', postalCode: '78040' };
  for (const [name, text] of Object.entries(entries)) await field(page, name).locator('input').fill(text);
  await choose(page, 'state', 'Texas');
  await tapHeader(page, 'Next');
  await expect(page.getByText('DOT # already in use for another carrier.')).toBeVisible();
  // Number 22 belongs to Ortega Hauling. Cancel returns to the form with the other entries kept,
  // so only the number has to change.
  await expect(page.locator('ion-alert')).toContainText('Carrier Ortega Hauling already exists');
  await page.locator('ion-alert').getByRole('button', { name: 'Cancel' }).tap();
  await field(page, 'assetId').locator('input').fill('44');
  await field(page, 'useForTerminal').tap();
  await tapHeader(page, 'Next');

  await expect(title(page)).toHaveText('New Terminal');
  // useForTerminal carried the carrier's address over, so the city is already filled in.
  await expect(field(page, 'city').locator('input')).toHaveValue('Laredo');
  await choose(page, 'timeZone', 'US/Central');
  await enterTime(page, 'dateCreated', '10/12/2026');
  // Fails the save at one record type, then at the other. The page must stay on New Terminal each
  // time, ready for another Done.
  for (const type of ['Terminal', 'DriverTerminal']) {
    await refuse(type);
    await tapHeader(page, 'Done');
    await expect(page.getByText('Error: data not saved.')).toBeVisible();
  }
  await refuse();
  await tapHeader(page, 'Done');
  await expect(title(page)).toHaveText('Account');
  await expect(field(page, 'driverTerminals')).toContainText('Big Sky');
  const stored = await phone.evaluate((phone) => [phone.carriers(), phone.terminals(), phone.employers()]);
  expect(stored.map((records) => records.at(-1))).toEqual([
    '44 44@maria',
    '1 Main St-Laredo-44@maria@maria',
    'Big Sky 12 00:00 -',
  ]);
  // The last entries alone would not reveal duplicates left by the two failed tries; the lengths
  // do.
  expect(stored.map((records) => records.length)).toEqual([4, 4, 2]);
});

test('a driver comes back to a carrier only after the day on which he left it', async ({ page }) => {
  // The employment ends on October 11, so that day is refused as a new hire date and the 12th is
  // the first one accepted.
  await phone.evaluate((phone) => phone.terminate('11 00:00'));
  await goTo('SettingsPage');
  await field(page, 'addCarrier').tap();
  await page.getByRole('button', { name: 'Existing Carrier' }).tap();
  await expect(rows(page)).toHaveText(['Northfork Freight', 'Ortega Hauling']);
  await page.getByText('Northfork Freight').tap();
  await page.getByText('Joliet, IL').tap();
  await tapHeader(page, 'Done');
  await expect(page.getByText('Date hired is required.')).toBeVisible();
  await enterTime(page, 'dateHired', '10/11/2026');
  await tapHeader(page, 'Done');
  await expect(page.locator('ion-alert')).toContainText('Please pick a new hire date after 10/11/2026');
  await page.getByRole('button', { name: 'OK' }).tap();
  await enterTime(page, 'dateHired', '10/12/2026');
  await tapHeader(page, 'Done');

  await expect(title(page)).toHaveText('Account');
  const row = field(page, 'driverTerminals').locator('ion-item-sliding');
  // A single expected text needs exactly one matching row, so the ended employment must not be
  // listed beside the new one.
  await expect(row).toHaveText(/Northfork Freight\s*Joliet, IL/);
  await swipe(page, 'Northfork Freight', 'Terminate');
  await field(page, 'terminateButton').tap();
  await expect(row).toContainText('10/13/2026');
  // The untouched end date is today, the 13th, and it closes the employment that began on the
  // 12th.
  expect((await phone.evaluate((phone) => phone.employers())).at(-1)).toBe(
    'Northfork Freight 12 00:00 - 13 00:00',
  );
});
