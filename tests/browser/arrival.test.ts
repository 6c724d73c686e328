import { expect, type Page } from '@playwright/test';
import {
  DriverContact,
  DriverVehicle,
  DutyStatusLogEvent,
  ownDriverUuid,
  Vehicle,
} from '../../src/records/index.ts';
import { answer, choose, enter, field, rows, tapHeader, title } from './driver.ts';
import { ann, ben, open, rowsOf, test } from './operator.ts';

const logToCome = 'The log is still to come from the server.';
/** Ann may write to Ben. */
const contact = () =>
  new DriverContact({
    accountId: ann,
    driverUuid: ownDriverUuid(ann),
    contactAccountId: ben,
    contactUuid: ownDriverUuid(ben),
    contactName: 'Ben Carter',
    accepted: true,
  });

test('until his records have come, a driver reads that they are still to come; then every list fills', async ({
  phoneOf,
  server,
}) => {
  test.slow();
  const driverUuid = ownDriverUuid(ann);
  server.operator.put(contact());
  server.operator.put(
    new DutyStatusLogEvent({
      uuid: 'drive',
      assetUuid: driverUuid,
      status: 'Driving',
      time: Date.now() - 10 * 3_600_000,
      timezone: 'America/Chicago',
    }),
  );
  let answer = () => {};
  const answered = new Promise<void>((resolve) => {
    answer = resolve;
  });
  const holdRecords = async (phone: Page) => {
    await phone.route('**/*', async (route) => {
      if (route.request().postData()?.includes('coldSync')) await answered;
      await route.continue();
    });
  };
  const [vehicles, messages, phone] = [
    await phoneOf(ann, holdRecords),
    await phoneOf(ann, holdRecords),
    await phoneOf(ann, holdRecords),
  ];
  await open(vehicles, 'Vehicles');
  await open(messages, 'Messages');

  await expect(phone.getByText('Hours Remaining')).toBeVisible();
  await expect(phone.locator('.totals')).toHaveText(logToCome);
  await expect(phone.locator('#notificationsViolations')).toHaveText(logToCome);
  await expect(phone.locator('#notificationsDutyStatus')).toHaveText('');
  await open(phone, 'Account');
  await expect(phone.getByText('The settings are still to come from the server.')).toBeVisible();
  await expect(phone.getByText('Regulations')).toBeHidden();
  await open(phone, 'Enforcement View');
  await phone.getByRole('button', { name: 'Send Logs' }).tap();
  await expect(phone.locator('ion-toast')).toContainText(logToCome);
  await phone.getByRole('button', { name: 'Start Inspection' }).tap();
  await expect(phone.locator('#rootPanel').getByText(logToCome)).toBeVisible();
  await tapHeader(phone, 'Cancel');
  await expect(title(phone)).toHaveText('KOVRELIN');
  await open(phone, 'Loads');

  answer();
  // A try without an answer is given up after a minute; the next one comes within another.
  const expectSoon = expect.configure({ timeout: 100_000 });
  await expectSoon(phone.locator('#rootPanel')).toContainText('80417');
  await expectSoon(rows(vehicles)).toHaveCount(3);
  await expectSoon(messages.locator('#rootPanel')).toContainText('Ben Carter');
  await open(phone, 'Dashboard');
  await expect(phone.locator('#notificationsDutyStatus')).toHaveText('Driving');
  await expect(phone.locator('.totals')).toContainText('DR: 10');
});

test('a driver who drives off before his records have come is asked for no truck', async ({
  phoneOf,
  server,
}) => {
  test.slow();
  const truck = server.operator.services.records.all(Vehicle).find(({ assetId }) => assetId === '101');
  server.operator.put(
    new DriverVehicle({
      uuid: 'link',
      driverUuid: ownDriverUuid(ann),
      vehicleUuid: truck?.uuid,
      vehicleId: '101',
      vehicleType: 'SemiTruck',
      pickupTime: Date.now() - 24 * 3_600_000,
    }),
  );
  let arrive = () => {};
  const logHasLeft = new Promise<void>((resolve) => {
    arrive = resolve;
  });
  const phone = await phoneOf(ann, async (phone) => {
    await phone.route('**/*', async (route) => {
      const sent = route.request().postData() ?? '';
      // Each type takes its time, and the log most of all.
      if (sent.includes('coldSync')) await new Promise((resolve) => setTimeout(resolve, 2000));
      if (sent.includes('findAllLogEvent')) await logHasLeft;
      await route.continue();
    });
  });
  const choices = phone.locator('ion-action-sheet button');

  await expect(phone.locator('#scheduledLoads')).toHaveText('Still to come');
  await open(phone, 'Account');
  await expect(phone.locator('#rootPanel')).toContainText('Some records are still to come from the server.');
  const carrier = field(phone, 'driverAccounts').locator('ion-item', { hasText: 'northline' });
  await expect(carrier).toContainText('Still to come');
  await open(phone, 'Dashboard');
  await phone.getByRole('button', { name: "What's Next?" }).tap();
  await expect(choices.first()).toHaveText('Off Duty');
  await choices.getByText('Driving').tap();
  await expect(title(phone)).toHaveText('Duty Status');
  await enter(phone, { city: 'Joliet' });
  await choose(phone, 'state', 'Illinois');
  await tapHeader(phone, 'Done');
  await answer(phone, 'Set Destination', 'Not now');
  await expect(phone.locator('#notificationsDutyStatus')).toHaveText('Driving');

  // Contacts have come by now, and whatever is new is announced once.
  await expect(phone.locator('#eventMessage')).toHaveText('Syncing Log Events');
  server.operator.put(contact());
  arrive();
  await expect(phone.locator('.totals')).toContainText('DR: ', { timeout: 100_000 });
  await phone.waitForFunction(() => localStorage.getItem('still.to.come.rest') === null, null, {
    timeout: 100_000,
  });
  await expect(phone.locator('#scheduledLoads')).not.toHaveText('Still to come');
  await phone.getByRole('button', { name: "What's Next?" }).tap();
  await expect(choices.first()).toHaveText('Off Duty');
  await choices.getByText('Cancel').tap();
  await open(phone, 'Vehicles');
  await expect(rowsOf(phone, 'Operating')).toHaveText(/101/);
  await open(phone, 'Account');
  await expect(carrier).toContainText('Authorized');
  await open(phone, 'Messages');
  await expect(phone.locator('#rootPanel')).toContainText('Ben Carter');
});
