import { expect, type Page } from '@playwright/test';
import {
  DriverCodriver,
  DriverContact,
  Manager,
  MessagePost,
  ownDriverUuid,
} from '../../src/records/index.ts';
import { field, swipe, tapHeader, title } from './driver.ts';
import { ann, ben, open, rowsOf, test } from './operator.ts';

// Each phone is signed in first, and waits for its connection to come back.
test.slow();

async function search(page: Page, email: string): Promise<void> {
  await page.getByLabel('Email').fill(email);
  await page.getByRole('button', { name: 'Search' }).tap();
}

async function send(page: Page, text: string): Promise<void> {
  await page.getByLabel('Message').fill(text);
  await page.getByRole('button', { name: 'Send' }).dblclick();
}
const posts = (page: Page) => field(page, 'messages').locator('p');
const lastAge = (page: Page) => field(page, 'messages').locator('span').last();

test('two drivers and a manager write to each other, also without a connection', async ({
  phoneOf,
  server,
}) => {
  const [annsPhone, bensPhone] = [await phoneOf(ann), await phoneOf(ben)];

  await open(annsPhone, 'Messages');
  await tapHeader(annsPhone, 'Add');
  await search(annsPhone, ` ${ben.toUpperCase()}`);
  await expect(annsPhone.getByLabel('Last Name')).toHaveValue('Carter');
  await annsPhone.getByLabel('First Name').fill('<b>Ben</b>');
  await tapHeader(annsPhone, 'Done');
  await expect(rowsOf(annsPhone, 'Requested Contacts')).toContainText(
    /<b>Ben<\/b> Carter\s*Need contact's approval/,
  );

  await open(bensPhone, 'Messages');
  await expect(rowsOf(bensPhone, 'Requested Contacts')).toContainText(/Ann Miller\s*Need your approval/);
  await bensPhone.getByText('Ann Miller').tap();
  await bensPhone.getByRole('button', { name: 'Accept' }).tap();
  await expect(rowsOf(bensPhone, 'Contacts')).toHaveText(/Ann Miller/);
  await expect(title(bensPhone)).toHaveText('1 Person');

  // A message that the other driver finds in his list
  await annsPhone.getByText('Carter').tap();
  await send(annsPhone, '<img src=x onerror=alert(1)> Coffee?');
  await expect(lastAge(annsPhone)).toHaveText('now');
  const unread = rowsOf(bensPhone, 'Contacts').locator('ion-badge');
  await expect(unread).toHaveText('1');
  const inMenu = bensPhone.locator('[data-field="messagesLink"] ion-badge');
  await expect(inMenu).toHaveText('1');
  const reading = bensPhone.waitForRequest((request) => !!request.postData()?.includes('markAsRead'));
  await bensPhone.getByText('Ann Miller').tap();
  await expect(inMenu).toHaveText('0');
  expect((await reading).postData()).not.toContain('"timeViewed":null');
  await expect(posts(bensPhone)).toHaveText(['<img src=x onerror=alert(1)> Coffee?']);

  // One that is written without a connection
  await bensPhone.context().setOffline(true);
  await send(bensPhone, 'In ten minutes');
  await expect(lastAge(bensPhone)).toHaveText('Pending');
  await expect(posts(annsPhone)).toHaveCount(1);
  await bensPhone.context().setOffline(false);
  await expect(posts(annsPhone)).toHaveText([/Coffee/, 'In ten minutes']);
  await expect(lastAge(bensPhone)).not.toHaveText('Pending');
  await tapHeader(bensPhone, 'Back');
  await expect(unread).toBeHidden();

  // The manager, who knows the driver by a row of the carrier's own
  const { records } = server.operator.services;
  const [manager] = records.all(Manager);
  const annAtCarrier = `${ann}@northline`;
  const about = { assetUuid: manager?.uuid, recipientUuid: annAtCarrier, senderDisplayName: 'Mia Lopez' };
  await tapHeader(annsPhone, 'Back');
  await expect(rowsOf(annsPhone, 'Managers').locator('ion-badge')).toHaveText('1');
  server.operator.post(new MessagePost({ ...about, message: 'Where are you?', time: Date.now() }));
  await expect(rowsOf(annsPhone, 'Managers').locator('ion-badge')).toHaveText('2');
  await annsPhone.getByText('Mia Lopez').tap();
  await expect(posts(annsPhone).last()).toHaveText('Where are you?');
  await send(annsPhone, 'At dock 3');
  const stored = () =>
    records.all(MessagePost).filter(({ recipientUuid }) => recipientUuid === manager?.uuid);
  await expect.poll(() => stored().at(-1)).toMatchObject({ message: 'At dock 3', assetUuid: annAtCarrier });
  const unreadByAnn = () =>
    records
      .all(MessagePost)
      .filter((post) => post.recipientUuid === annAtCarrier && post.timeViewed === null);
  await expect.poll(() => unreadByAnn().length).toBe(0);
  expect(stored().at(-1)?.timeViewed).toBeNull();
});

test('people stay in the list without a connection, and a refused message comes back into its box', async ({
  phoneOf,
  server,
}) => {
  const { records } = server.operator.services;
  const contact = {
    driverUuid: ownDriverUuid(ann),
    contactUuid: ownDriverUuid(ben),
    contactName: 'Ben',
    accepted: true,
  };
  const stored = server.operator.put(
    new DriverContact({ accountId: ann, contactAccountId: ben, ...contact }),
  );
  const phone = await phoneOf(ann);
  await open(phone, 'Messages');
  await expect(title(phone)).toHaveText('2 People');
  await phone.context().setOffline(true);
  await open(phone, 'Share with friends');
  await open(phone, 'Messages');
  await expect(title(phone)).toHaveText('No Connection!');
  await expect(rowsOf(phone, 'Managers')).toHaveText(/Mia Lopez/);
  await swipe(phone, 'Ben', 'Delete');
  await expect(phone.getByText('Failed! No connection to server.')).toBeVisible();
  await expect(phone.getByRole('button', { name: 'Add' })).toBeVisible();

  await phone.context().setOffline(false);
  await expect(title(phone)).toHaveText('2 People');
  await phone.getByText('Ben').tap();
  server.operator.remove(stored);
  await send(phone, ' Are you there?');
  await expect(phone.getByText('We were unable to send your message at this time')).toBeVisible();
  await phone.getByRole('button', { name: 'OK' }).tap();
  await expect(phone.getByLabel('Message')).toHaveValue(' Are you there?');
  await expect(posts(phone)).toHaveCount(0);
  expect(records.all(MessagePost).filter(({ message }) => message?.includes('there?'))).toEqual([]);
});

const codrivers = (page: Page) => field(page, 'driverCodrivers').locator('ion-item');

/** The co-driver in today's log. */
async function logged(page: Page): Promise<string | null> {
  const show = (address: string) =>
    page.evaluate((address) => {
      location.hash = address;
    }, address);
  await show('LogsPage');
  const codriver = await field(page, 'codriver').textContent();
  await show('SettingsPage');
  await expect(title(page)).toHaveText('Account');
  return codriver;
}

async function propose(page: Page, email: string): Promise<void> {
  await field(page, 'addCodriver').tap();
  await search(page, email);
  await expect(page.getByLabel('First Name')).not.toHaveValue('');
  await tapHeader(page, 'Done');
  await expect(codrivers(page)).toHaveText(/Pending codriver approval/);
}

test('co-drivers are paired once both have agreed, until one of them ends it; the log names them for good', async ({
  phoneOf,
}) => {
  const [annsPhone, bensPhone] = [await phoneOf(ann), await phoneOf(ben)];
  for (const phone of [annsPhone, bensPhone]) await open(phone, 'Account');
  const others = [
    [annsPhone, 'Ben Carter'],
    [bensPhone, 'Ann Miller'],
  ] as const;
  const arePaired = async (isPaired: boolean) => {
    for (const [phone, other] of others) {
      const assigned = isPaired ? [new RegExp(`${other}\\s*Assigned`)] : [];
      await expect(codrivers(phone).filter({ hasText: 'Assigned' })).toHaveText(assigned);
    }
  };
  const areLogged = async (isLogged = true) => {
    for (const [phone, other] of others) await expect.poll(() => logged(phone)).toBe(isLogged ? other : '');
  };

  // Asked and rejected
  await propose(annsPhone, ` ${ben.toUpperCase()} `);
  await expect(codrivers(annsPhone)).toHaveText(new RegExp(`${ben}\\s*Pending codriver approval`));
  await expect(codrivers(bensPhone)).toHaveText(/Ann Miller\s*Pending your approval/);
  await arePaired(false);
  await swipe(bensPhone, 'Pending your approval', 'Reject');
  await expect(codrivers(annsPhone)).toHaveText(new RegExp(`${ben}\\s*Rejected by codriver`));
  await expect(codrivers(bensPhone)).toHaveCount(0);
  await arePaired(false);
  await areLogged(false);

  // Asked once more and approved; ended by who was asked
  await propose(annsPhone, ben);
  await swipe(bensPhone, 'Pending your approval', 'Approve');
  await arePaired(true);
  await areLogged();
  await swipe(bensPhone, 'Assigned', 'Delete');
  await expect(codrivers(annsPhone)).toHaveText(new RegExp(`${ben}\\s*Rejected by codriver`));
  await arePaired(false);
  await areLogged();

  // The other way round, beside what is left of the first time; ended by who had asked
  await propose(bensPhone, ann);
  await swipe(annsPhone, 'Pending your approval', 'Approve');
  await arePaired(true);
  await swipe(bensPhone, 'Assigned', 'Delete');
  await arePaired(false);
  await areLogged();
});

test('whoever has no account yet is invited, and what is wrong or offline is said', async ({
  phoneOf,
  server,
}) => {
  const phone = await phoneOf(ann);
  const panel = field(phone, 'validationPanel');
  await open(phone, 'Messages');
  await tapHeader(phone, 'Add');
  await phone.context().setOffline(true);
  await search(phone, ben);
  await expect(panel).toHaveText('No network connection');
  await expect(phone.getByLabel('First Name')).toBeHidden();
  await phone.context().setOffline(false);

  await search(phone, ann);
  await tapHeader(phone, 'Done');
  await expect(panel).toHaveText('Valid email address required.');
  await phone.getByLabel('Email').fill('');
  await expect(panel).toBeHidden();
  await search(phone, ' Zoe@Example.com');
  await expect(panel).toHaveText('Not found, please enter contact name.');
  await tapHeader(phone, 'Done');
  await expect(panel.locator('li')).toHaveText([
    'Contact first name required.',
    'Contact last name required.',
  ]);
  await phone.getByLabel('First Name').fill('Zoe');
  await phone.getByLabel('Last Name').fill('Hart');
  await phone.context().setOffline(true);
  await tapHeader(phone, 'Done');
  await expect(phone.getByText('We could not add this contact due to a failed')).toBeVisible();
  await phone.getByRole('button', { name: 'OK' }).tap();
  await phone.context().setOffline(false);
  await tapHeader(phone, 'Done');
  await expect(phone.getByText('Your contact is not currently registered with kovrelin.')).toBeVisible();
  await phone.getByRole('button', { name: 'OK' }).tap();
  await expect(rowsOf(phone, 'Requested Contacts')).toHaveText(/Zoe Hart/);
  expect(server.operator.services.outbox.all()).toMatchObject([{ recipient: 'zoe@example.com' }]);

  // A co-driver is proposed without a connection, too.
  await open(phone, 'Account');
  await field(phone, 'addCodriver').tap();
  await search(phone, ' Zoe@Example.com');
  await expect(panel).toHaveText('Not found, please enter new codriver information.');
  await phone.getByLabel('First Name').fill('Zoe');
  await phone.getByLabel('Last Name').fill('Hart');
  await phone.context().setOffline(true);
  await tapHeader(phone, 'Done');
  await phone.getByRole('button', { name: 'OK' }).tap();
  await expect(phone.getByText('No network connection available.')).toBeVisible();
  await expect(codrivers(phone)).toHaveText(/zoe@example.com\s*Pending codriver approval/);
  await open(phone, 'Dashboard');
  await tapHeader(phone, 'Menu');
  // With a connection, the phone may begin by itself at any moment, and its menu reads "Cancel Sync".
  await phone.context().setOffline(false);
  await phone.locator('ion-popover').getByText('Sync', { exact: true }).tap();
  const proposals = () => server.operator.services.records.all(DriverCodriver);
  const proposal = {
    driverUuid: ownDriverUuid('zoe@example.com'),
    codriverUuid: ownDriverUuid(ann),
    accepted: null,
  };
  await expect.poll(proposals).toMatchObject([proposal]);
});
