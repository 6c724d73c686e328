import { randomUUID } from 'node:crypto';
import { expect, type Page } from '@playwright/test';
import { changeStatus, openTodaysLog, reconnect, tapButton, tapText, test } from './day.ts';
import { answer, choose, enter, field, sign, tapDone, tapHeader, title } from './driver.ts';
import { drag, timeHandle } from './gestures.ts';
import { open, openDashboardMenu } from './operator.ts';
import { type Account, fillInSignUp, signIn } from './signUp.ts';

async function signUp(phone: Page): Promise<Account> {
  const account = { email: 'maria@example.com', password: randomUUID() };
  await fillInSignUp(phone, account);
  await tapButton(phone, 'Sign up');
  await expect(title(phone)).toHaveText('Carrier Settings');
  await phone.getByLabel('DOT #').fill('1234567');
  await tapButton(phone, 'Search');
  await expect(title(phone)).toHaveText('Carrier Setup');
  await tapHeader(phone, 'Next');
  await expect(title(phone)).toHaveText('Terminal Setup');
  await choose(phone, 'dateCreated');
  await tapHeader(phone, 'Next');
  await tapText(phone, 'Semi Truck');
  await enter(phone, { assetId: '418' });
  await tapHeader(phone, 'Next');
  await answer(phone, 'Add trailer', 'No');
  for (const [field, option] of [
    ['regulations', 'USA 2014'],
    ['hoursOfServiceOption', '70 Hrs / 8 Days'],
    ['usaRestartOptions', '395.3(c)(1) - Normal 34hr Restart'],
    ['timeZone', 'US/Central'],
    ['timeResolution', '15 Minute'],
    ['units', 'Standard'],
    ['employmentType', 'Owner Operator'],
  ] as const)
    await choose(phone, field, option);
  await tapDone(phone);
  return account;
}

/** Takes back half an hour of driving, on the graph. */
async function correctBreak(phone: Page): Promise<void> {
  await tapHeader(phone, 'Edit');
  await phone.getByText('Log Graph').tap();
  for (const time of ['06:00 AM', '06:30 AM']) {
    await expect(title(phone)).toHaveText(time);
    await tapHeader(phone, 'Next');
  }
  await expect(title(phone)).toHaveText('02:15 PM');
  await drag(phone, [timeHandle(14.25), timeHandle(14), timeHandle(13.75)]);
  await expect(title(phone)).toHaveText('01:45 PM');
  await tapDone(phone);
}

async function expectSignedLog(phone: Page): Promise<void> {
  await openTodaysLog(phone);
  await expect(title(phone)).toHaveText('Tue Oct 13');
  await expect(field(phone, 'dutyStatusList').locator('ion-item')).toContainText([
    /OF\s*01:45 PM CDT\s*Joliet, IL/,
    /DR\s*06:30 AM CDT\s*Joliet, IL/,
    /ON\s*06:00 AM CDT\s*Joliet, IL/,
  ]);
  await expect(field(phone, 'vehicles')).toHaveText('418');
  await expect(field(phone, 'certifiedIcon')).toBeVisible();
}

async function showToOfficer(phone: Page): Promise<void> {
  await open(phone, 'Enforcement View');
  await tapButton(phone, 'Start Inspection');
  await expect(field(phone, 'dutyStatusList').getByRole('row')).toHaveText([
    /^1On Duty06:00 AM.*Joliet, IL/,
    /^2Driving06:30 AM.*Joliet, IL/,
    /^3Off Duty01:45 PM.*Joliet, IL/,
  ]);
  await expect(field(phone, 'driverSignature')).toBeVisible();
  await tapHeader(phone, 'Cancel');
}

test.setTimeout(180_000);

for (const isOffline of [false, true]) {
  test(`a new driver's first day, ${isOffline ? 'without' : 'with'} a connection`, async ({ day }) => {
    const phone = await day.openPhone();
    const account = await signUp(phone);
    if (isOffline) await day.loseConnection(phone);

    await changeStatus(phone, 'On Duty', 412_000);
    await day.pass(0.5);
    await changeStatus(phone, 'Driving', 412_000);
    await day.pass(7.75);
    // He has been standing for half an hour.
    await changeStatus(phone, 'Off Duty', 412_480);
    const violations = phone.locator('#notificationsViolations');
    await expect(violations).toHaveText('1 violation today!');
    await violations.tap();
    await correctBreak(phone);
    await expect(field(phone, 'violationMessage')).toHaveText('Add DVIR');
    await tapButton(phone, 'Sign');
    await sign(phone);
    await expectSignedLog(phone);
    await showToOfficer(phone);

    await tapButton(phone, 'Send Logs');
    await enter(phone, { emailAddress: 'office@northline.example' });
    await tapButton(phone, 'Email');
    if (isOffline) {
      await expect(field(phone, 'statusMessage')).toHaveText('No network connection!');
      await tapHeader(phone, 'Back');
      await reconnect(phone);
      await open(phone, 'Enforcement View');
      await tapButton(phone, 'Send Logs');
      await enter(phone, { emailAddress: 'office@northline.example' });
      await tapButton(phone, 'Email');
    }
    await expect(field(phone, 'statusMessage')).toHaveText('Email submitted successfully');
    expect(day.sentMails).toMatchObject([
      { recipient: 'office@northline.example', text: expect.stringContaining('13:45  OFF DUTY  Joliet, IL') },
    ]);
    await tapHeader(phone, 'Back');

    // The phone is not in the time zone of the terminal, whose clock is the title.
    await open(phone, 'Dashboard');
    await expect(title(phone)).toHaveText(/ [AP]M CDT$/);
    await openDashboardMenu(phone, 'Sign out');
    // Otherwise the question would go on with a warning.
    await expect(phone.locator('ion-alert .alert-message')).toHaveText(/are you sure you want to logout\?$/);
    await answer(phone, 'Sign out?', 'OK');
    await expect(phone.getByRole('button', { name: 'Sign in' })).toBeVisible();

    const second = await day.openPhone({ timezoneId: 'America/Los_Angeles' });
    await signIn(second, account);
    await expectSignedLog(second);
  });
}
