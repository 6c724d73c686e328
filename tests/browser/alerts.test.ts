import { setTimeout } from 'node:timers/promises';
import { expect, type Page } from '@playwright/test';
import {
  DriverSetting,
  DutyStatusLogEvent,
  DutyStatusNotification,
  StateLineNotification,
} from '../../src/records/index.ts';
import { hourMs, minuteMs } from '../../src/time/zones.ts';
import { setLocked } from './day.ts';
import { field, rows, swipe, tapHeader, title } from './driver.ts';
import { ann, open, openDashboardMenu, test } from './operator.ts';

const openAlerts = (page: Page) => openDashboardMenu(page, 'Suggested events');

/** While it is full, nothing can be stored. */
const setStorageFull = (page: Page, isFull: boolean) =>
  page.evaluate((isFull) => {
    const refuse = () => {
      throw new Error('The storage is full.');
    };
    if (isFull) Object.defineProperty(localStorage, 'setItem', { value: refuse, configurable: true });
    else Reflect.deleteProperty(localStorage, 'setItem');
  }, isFull);

test('what the server noticed stays until it is in the log or rejected', async ({ phoneOf, server }) => {
  test.slow();
  const phone = await phoneOf(ann);
  await openAlerts(phone);
  await expect(title(phone)).toHaveText('2 events');
  await expect(rows(phone)).toHaveText([/State Line\s*IL to IN - 215356/, /ON\s*215310 MILE\s*Joliet, IL/]);

  await phone.getByText('Joliet, IL').tap();
  await expect(title(phone)).toHaveText('Duty Status');
  await tapHeader(phone, 'Cancel');
  await expect(title(phone)).toHaveText('2 events');
  await phone.getByText('Joliet, IL').tap();
  await expect(phone.getByLabel('Odometer')).toHaveValue('215310');
  await phone.getByLabel('Odometer').fill('215312');
  await tapHeader(phone, 'Done');
  await expect(title(phone)).toHaveText('1 event');
  await phone.getByText('IL to IN').tap();
  await expect(title(phone)).toHaveText('State Line');
  await tapHeader(phone, 'Cancel');
  await setStorageFull(phone, true);
  await swipe(phone, 'State Line', 'Accept');
  await expect(phone.getByText('Error: data not saved.')).toBeVisible();
  await setStorageFull(phone, false);
  await expect(title(phone)).toHaveText('1 event');
  await swipe(phone, 'State Line', 'Accept');
  await expect(title(phone)).toHaveText('No events');

  // The same minute twice: the log has what a change of status says, but may have crossed another line.
  const noticed = { timezone: 'America/Chicago', time: Math.floor(Date.now() / 60_000) * 60_000 };
  const inGary = { ...noticed, city: 'Gary', state: 'IN', status: 'Driving' } as const;
  const atLine = { ...noticed, stateExiting: 'IN', stateEntering: 'OH' };
  for (const [text, notification] of [
    ['Gary, IN', new DutyStatusNotification(inGary)],
    ['Gary, IN', new DutyStatusNotification({ ...inGary, time: inGary.time + 1 })],
    ['IN to OH', new StateLineNotification(atLine)],
    ['IN to OH', new StateLineNotification({ ...atLine, time: atLine.time + 1 })],
  ] as const) {
    await expect(title(phone)).toHaveText('No events');
    server.operator.notify(ann, notification);
    await tapHeader(phone, 'Cancel');
    await openAlerts(phone);
    await swipe(phone, text, 'Accept');
  }
  await expect(phone.getByText('A duplicate event already exists for this date and time')).toBeVisible();
  await phone.getByRole('button', { name: 'OK' }).tap();
  await expect(title(phone)).toHaveText('1 event');
  await swipe(phone, 'IN to OH', 'Reject');
  await expect(title(phone)).toHaveText('No events');
  await tapHeader(phone, 'Cancel');

  await open(phone, 'Records');
  await expect(field(phone, 'content')).toContainText(/State Line\s*IL into IN/);
});

test('who wakes his phone reads the status that was noticed, however long the synchronisation takes', async ({
  phoneOf,
  server,
}) => {
  const setting = { key: 'automatic.logging', value: 'Automatic' };
  server.operator.put(new DriverSetting({ driverAccountId: ann, ...setting }));
  const phone = await phoneOf(ann, (phone) => phone.clock.install());
  const status = phone.locator('#notificationsDutyStatus');
  await expect(status).toHaveText('On Duty');
  const { records } = server.operator.services;
  await expect.poll(() => records.all(DutyStatusLogEvent)).toHaveLength(1);
  await expect(phone.locator('#events')).toBeHidden();

  await phone.evaluate(setLocked, true);
  await phone.route('**/*', async (route) => {
    // Each type of record takes its time.
    if (route.request().postData()?.includes('coldSync')) await setTimeout(2000);
    await route.continue();
  });
  const time = Date.now() + 10 * minuteMs;
  server.operator.notify(ann, new DutyStatusNotification({ time, timezone: 'UTC', status: 'Driving' }));
  // At the start of a minute, the phone asks for other things first.
  const second = await phone.evaluate(() => Date.now() % 60_000);
  await phone.clock.fastForward(hourMs + 20_000 - second);
  await phone.evaluate(setLocked, false);
  await expect(status).toHaveText('Driving');
});
