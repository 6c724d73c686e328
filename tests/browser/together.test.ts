import { expect } from '@playwright/test';
import type { TestServer } from '../../server/testing/TestServer.ts';
import { CargoManifest, DriverCargoManifest, ownDriverUuid } from '../../src/records/index.ts';
import { enter, field, row, swipe, tapDone } from './driver.ts';
import { ann, open, test } from './operator.ts';

const hour = 3_600_000;
const loadOn = (server: TestServer) =>
  server.operator.services.records.all(CargoManifest)[0] as CargoManifest;
const change = (server: TestServer, values: Partial<CargoManifest>) =>
  server.operator.put(Object.assign(loadOn(server).copy(), values));
const muncie = { deliveryCity: 'Muncie', deliveryState: 'IN', deliveryCountry: 'US' };

test('what the carrier changes while the form of a load is open stays, beside what the driver enters', async ({
  phoneOf,
  server,
}) => {
  change(server, muncie);
  const phone = await phoneOf(ann);
  await open(phone, 'Loads');
  await row(phone, '80417').tap();
  await expect(field(phone, 'deliveryAddressText')).toHaveText('Muncie, IN');

  const scheduledDeliveryTime = (loadOn(server).scheduledDeliveryTime ?? 0) + hour;
  const toledo = { deliveryCity: 'Toledo', deliveryState: 'OH', scheduledDeliveryTime };
  change(server, toledo);
  await phone.waitForFunction(() => Object.values(localStorage).some((entry) => entry.includes('Toledo')));
  await enter(phone, { comments: 'Dock 4' });
  await tapDone(phone);
  await row(phone, '80417').tap();
  await expect(field(phone, 'deliveryAddressText')).toHaveText('Toledo, OH');
  await expect.poll(() => loadOn(server)).toMatchObject({ ...toledo, comments: 'Dock 4' });
});

test('a load that was delivered without a line stays delivered, and keeps the gate code that came meanwhile', async ({
  phoneOf,
  server,
}) => {
  test.slow();
  const { uuid } = change(server, { ...muncie, status: 'Loaded', loaded: true });
  server.operator.put(
    new DriverCargoManifest({
      cargoManifestUuid: uuid,
      driverUuid: ownDriverUuid(ann),
      vehicleUuid: 'T204@northline',
      pickupTime: Date.now() - hour,
    }),
  );
  const phone = await phoneOf(ann);
  await open(phone, 'Loads');
  await swipe(phone, '80417', 'Deliver');
  await expect(field(phone, 'deliveryType')).toBeVisible();
  await phone.context().setOffline(true);
  await tapDone(phone);
  await expect(row(phone, '80417')).toContainText('Delivered');
  change(server, { deliveryNotes: 'Gate code 4471' });
  await phone.context().setOffline(false);

  // A call that got lost with the line is given up after a minute; the next one comes within another.
  const delivered = { status: 'Delivered', loaded: true, delivered: true };
  await expect
    .poll(() => loadOn(server), { timeout: 130_000 })
    .toMatchObject({ ...delivered, deliveryNotes: 'Gate code 4471' });
  await expect(row(phone, '80417')).toContainText('Delivered');
});
