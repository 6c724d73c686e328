import { randomUUID } from 'node:crypto';
import { expect, type Page, test } from '@playwright/test';
import { choose, field, tapHeader, title } from './driver.ts';
import { type Account, fillInSignUp, signIn } from './signUp.ts';

async function signUp(page: Page): Promise<Account> {
  const account = { email: `${randomUUID()}@example.com`, password: randomUUID() };
  // Every choice opens a sheet: its slides alone would take half a minute.
  await page.goto('/?ionic:animated=false');
  await fillInSignUp(page, account);
  await page.getByRole('button', { name: 'Sign up' }).click();
  await expect(title(page)).toHaveText('Carrier Settings');
  return account;
}

/** From the terminal's form to the dashboard. */
async function goOnFromTerminal(page: Page): Promise<void> {
  await expect(title(page)).toHaveText('Terminal Setup');
  await choose(page, 'timeZone', 'US/Central');
  await tapHeader(page, 'Next');
  await expect(page.getByRole('alert').locator('li')).toHaveText(['Date hired is required.']);
  await expect(field(page, 'dateCreated')).toHaveClass(/has-error/);
  await choose(page, 'dateCreated');
  await tapHeader(page, 'Next');

  // Whoever comes back stores nothing a second time.
  await expect(title(page)).toHaveText('Add Vehicle');
  await tapHeader(page, 'Cancel');
  await expect(title(page)).toHaveText('Terminal Setup');
  await expect(field(page, 'timeZone')).toContainText('US/Central');
  await tapHeader(page, 'Next');
  await expect(title(page)).toHaveText('Add Vehicle');
  await page.getByText('Semi Truck').click();
  await page.getByLabel('Vehicle Id').fill('418');
  await tapHeader(page, 'Next');
  await page.getByRole('button', { name: 'No', exact: true }).click();
  await chooseRules(page);
}

/** Those that allow 13 hours of driving a day. */
async function chooseRules(page: Page): Promise<void> {
  await expect(title(page)).toHaveText('Log Settings');
  const done = page.locator('#headerRoot').getByRole('button', { name: 'Done' });
  await choose(page, 'regulations', 'Canada 2007');
  await choose(page, 'hoursOfServiceOption', '70 Hrs / 7 Days');
  await choose(page, 'timeZone', 'US/Central');
  await choose(page, 'timeResolution', '1 Minute');
  await choose(page, 'units', 'Metric');
  await expect(done).toBeHidden();
  await choose(page, 'employmentType', 'Owner Operator');
  await done.click();

  await expect(page.getByText('Hours Remaining')).toBeVisible();
  await expect(page.locator('[data-field="driveTimeRemaining"] .time-left')).toHaveText('13h 00m');
}

test.slow();

test('a new driver enters carrier, terminal and vehicle, and is judged by the rules just chosen', async ({
  page,
}) => {
  await signUp(page);
  await page.getByLabel('DOT #').fill('999');
  await page.getByLabel('DOT #').press('Enter');
  await expect(page.getByText('We could not find a carrier record with DOT# 999.')).toBeVisible();
  await page.getByRole('button', { name: 'OK' }).click();
  await page.getByLabel('DOT #').fill('3456789');
  await page.getByRole('button', { name: 'Search' }).click();

  await expect(title(page)).toHaveText('Carrier Setup');
  await expect(page.getByLabel('Name')).toHaveValue('Great Lakes Haulage');
  await expect(field(page, 'country')).toContainText('CA');
  await expect(field(page, 'state')).toContainText('Ontario');
  await expect(page.getByLabel('Postal Code')).toHaveValue('M5J 2L1');
  await tapHeader(page, 'Next');

  await expect(page.getByLabel('Postal code')).toHaveValue('M5J 2L1');
  await goOnFromTerminal(page);

  await expectAccount(page, /Great Lakes Haulage\s*Toronto, ON/);
});

test('without a connection the set-up goes on, and the server learns of it later', async ({
  browser,
  context,
  page,
}) => {
  const account = await signUp(page);
  // A phone has all pages; a browser loads them one by one, this one last.
  await page.waitForFunction(() =>
    performance.getEntriesByType('resource').some(({ name }) => name.includes('ZR48DevicesPage')),
  );
  await context.setOffline(true);
  await page.getByLabel('DOT #').fill('3456789');
  await page.getByRole('button', { name: 'Search' }).click();
  await expect(page.locator('ion-alert')).toContainText('We could not establish a connection to our server');
  await page.getByRole('button', { name: 'OK' }).click();
  await page.getByRole('button', { name: 'Enter manually' }).click();

  await tapHeader(page, 'Next');
  await expect(page.getByRole('alert').locator('li')).toHaveText([
    'DOT Number is required.',
    'Name is required.',
    'Street address is required.',
    'City is required.',
    'State is required.',
    'Postal Code is required.',
  ]);
  const entries = {
    'DOT #': '77',
    Name: 'Ortega Hauling',
    Address: '1 Main St',
    City: 'Tulsa',
    'Postal Code': '74103',
  };
  for (const [label, text] of Object.entries(entries))
    await page.getByLabel(label, { exact: true }).fill(text);
  await choose(page, 'state', 'Oklahoma');
  await tapHeader(page, 'Next');
  await goOnFromTerminal(page);

  await context.setOffline(false);
  // The carrier can only go out once the server has sent the driver's own record.
  await page.waitForFunction(() => localStorage.getItem('still.to.come.rest') === null, null, {
    timeout: 90_000,
  });
  const phone = await (await browser.newContext()).newPage();
  await phone.goto('/');
  await signIn(phone, account);
  await expect(phone.getByText('Hours Remaining')).toBeVisible();
  await expectAccount(phone, /Ortega Hauling\s*Tulsa, OK/);
  await phone.context().close();
});

test('neither a first sign-in that fails nor the end of the app spares a new driver the log settings', async ({
  page,
}) => {
  const account = { email: `${randomUUID()}@example.com`, password: randomUUID() };
  await page.route('**/*', async (route) => {
    const sent = route.request().postData();
    const isSignIn = sent?.includes('login:');
    await route.continue(isSignIn ? { postData: sent?.replaceAll(account.password, 'another') } : {});
  });
  // The server may spell an account's id in more than one way.
  await page.route(/bus\?after=/, async (route) => {
    const response = await route.fetch();
    const body = (await response.text()).replace(`"accountId":"${account.email}"`, '"accountId":"4711"');
    await route.fulfill({ response, body });
  });
  await page.goto('/?ionic:animated=false');
  await fillInSignUp(page, account);
  await page.getByRole('button', { name: 'Sign up' }).click();
  await expect(page.getByText('Registration successful!')).toBeVisible();
  await expect(page.getByText('Login failed! Invalid credentials.')).toBeVisible();
  await page.unrouteAll({ behavior: 'ignoreErrors' });

  await page.reload();
  await signIn(page, account);
  await expect(title(page)).toHaveText('Carrier Settings');
  // His carrier he can name later.
  await tapHeader(page, 'Skip');
  await expect(title(page)).toHaveText('Add Vehicle');
  await page.reload();
  await chooseRules(page);
  await page.locator('ion-alert', { hasText: 'No assigned carrier!' }).getByText('Cancel').click();
  await page.locator('ion-alert', { hasText: 'No assigned vehicle!' }).getByText('Cancel').click();
  await expect(page.getByRole('button', { name: 'Navigation' })).toBeVisible();

  await page.reload();
  await expect(page.getByText('Hours Remaining')).toBeVisible();
});

async function expectAccount(page: Page, terminal: RegExp): Promise<void> {
  await page.evaluate(() => {
    location.hash = 'SettingsPage';
  });
  await expect(field(page, 'driverTerminals').locator('ion-item-sliding')).toHaveText(terminal);
  await expect(field(page, 'hoursOfServiceOption')).toContainText('70 Hrs / 7 Days');
}
