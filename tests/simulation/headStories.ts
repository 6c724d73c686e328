import { beforeEach, expect, vi } from 'vitest';
import {
  CargoManifest,
  type DriverLog,
  DutyStatusNotification,
  type LogEvent,
  Vehicle,
} from '../../src/records/index.ts';
import { deleteOwn } from '../../src/services/deleteOwn.ts';
import { addReported } from '../../src/services/hours/changeTimes.ts';
import { toLogEvent } from '../../src/services/hours/notificationEvents.ts';
import type { App, Phone } from './Phone.ts';
import { namesIn, Road, zone } from './Road.ts';

beforeEach(() => {
  for (const method of ['info', 'error'] as const) vi.spyOn(console, method).mockImplementation(() => {});
});

/** With how far she drove: "Ben Lee | T1 B7 | 4711 | 300". */
const inShort = (log: DriverLog) => `${namesIn(log)} | ${Math.round(log.driverDistance ?? 0)}`;

const vehicle = ({ cache }: App, assetId: string) =>
  cache.list(Vehicle).find((one) => one.assetId === assetId) as Vehicle;
const load = ({ cache }: App, uuid: string) => cache.findByUuid(CargoManifest, uuid) as CargoManifest;

type Story = (road: Road, app: App, phone: Phone) => unknown;

/** From five on Monday morning, in truck T1 with 1000 miles, to the evening of the last day; with the heads that are true then. */
export const stories: [name: string, heads: string[], happens: Story][] = [
  [
    'loads without a schedule are delivered and dropped',
    [' | T1 | 11 12 | 300'],
    async (road, app) => {
      road.takeLoad(app, '11');
      await road.drive(app, '09:00', 1100);
      road.deliverLoad(app, '11');
      road.takeLoad(app, '12');
      await road.drive(app, '12:00', 1300);
      road.deliverLoad(app, '12', 'Dropped');
    },
  ],
  [
    'loads are delivered without a line, and another phone hears of it later',
    [' | T1 | 11 98 | 100'],
    async (road, app, { network }) => {
      await road.openPhone();
      network.quality = 'none';
      app.cache.add(road.newLoad('98'));
      for (const number of ['98', '11']) {
        road.takeLoad(app, number);
        await road.settle();
        road.deliverLoad(app, number);
      }
      await road.drive(app, '09:00', 1100);
      network.quality = 'good';
    },
  ],
  [
    'a load is given to another driver on the second day',
    [' | T1 | 11 12 | 200', ' | T1 | 11 | 100'],
    async (road, app) => {
      road.takeLoad(app, '11');
      await road.drive(app, '09:00', 1100);
      await road.until('05:00');
      road.takeLoad(app, '12');
      road.giveLoadToBen('11');
      await road.drive(app, '09:00', 1300);
    },
  ],
  [
    'the carrier deletes a load and a trailer that are in use',
    [' | T1 B7 | 11 | 200', ' | T1 B7 | 11 | 100'],
    async (road, app) => {
      road.takeVehicle(app, 'B7', 'Trailer');
      road.takeLoad(app, '11');
      await road.drive(app, '09:00', 1100);
      await road.until('05:00');
      await road.drive(app, '06:00', 1150);
      road.changeLoad('11', null);
      road.server.operator.remove(vehicle(app, 'B7'));
      await road.drive(app, '09:00', 1300);
    },
  ],
  [
    'the driver deletes a load and a trailer, those of today because they were mistyped',
    [' | T1 B7 | 11 98 | 200', ' | T1 B7 | 98 | 100'],
    async (road, app) => {
      app.cache.add(road.newLoad('98'));
      app.cache.add(road.newLoad('99'));
      road.takeVehicle(app, 'B7', 'Trailer');
      road.takeLoad(app, '98');
      await road.drive(app, '09:00', 1100);
      await road.until('05:00');
      road.takeVehicle(app, 'B8', 'Trailer');
      road.takeLoad(app, '99');
      road.takeLoad(app, '11');
      await road.drive(app, '08:00', 1300);
      road.deliverLoad(app, '11');
      for (const own of [vehicle(app, 'B7'), vehicle(app, 'B8'), load(app, '98'), load(app, '99')])
        deleteOwn(app, own);
    },
  ],
  ...(['Ann', 'Ben'] as const).map((name): (typeof stories)[number] => [
    `${name} ends the pairing on the second day`,
    [' | T1 |  | 0', 'Ben Lee | T1 |  | 200', 'Ben Lee | T1 |  | 100'],
    async (road, app) => {
      await road.pair(app);
      await road.drive(app, '09:00', 1100);
      await road.until('05:00');
      await road.drive(app, '09:00', 1300);
      road.endPairing(name === 'Ann' ? app : 'Ben');
      await road.until('05:00');
    },
  ]),
  [
    'the pairing ends while another phone is off',
    [' | T1 |  | 200', 'Ben Lee | T1 |  | 100'],
    async (road, app) => {
      const other = await road.openPhone();
      await road.pair(app);
      await road.drive(app, '09:00', 1100);
      other.life.isOver = true;
      road.endPairing(app);
      await road.until('05:00');
      await road.drive(app, '09:00', 1300);
      other.restart();
      // It first enters by itself what an engine device has reported.
      const report = new DutyStatusNotification({ id: 1, time: road.time.now(), timezone: zone });
      addReported(other.app.cache, toLogEvent(report, app.account.driverUuid() ?? '') as LogEvent);
    },
  ],
  [
    'the co-driver ends the pairing at night, and she goes to work before her phone hears of it',
    [' | T1 |  | 200', 'Ben Lee | T1 |  | 100'],
    async (road, app, phone) => {
      await road.pair(app);
      await road.drive(app, '19:00', 1100);
      await road.settle();
      phone.life.isOver = true;
      await road.until('20:00');
      road.endPairing('Ben');
      await road.until('05:00');
      phone.restart();
      road.change(phone.app, 'OnDutyNotDriving', null);
      await road.drive(phone.app, '09:00', 1300);
    },
  ],
  [
    'a drive goes over midnight',
    [' | T1 |  | 200', ' | T1 |  | 100'],
    async (road, app) => {
      await road.until('21:59');
      await road.drive(app, '04:00', 1300);
    },
  ],
  ...[false, true].map((isSigned): (typeof stories)[number] => [
    `a reading is corrected${isSigned ? ' after the signature' : ''}`,
    [' | T1 |  | 290'],
    async (road, app) => {
      const arrival = await road.drive(app, '09:00', 1300);
      await road.settle();
      if (isSigned) road.sign(app);
      app.cache.update(Object.assign(arrival.copy(), { odometer: 1290 }));
    },
  ]),
];

/** Lets it happen, and reads these heads on every phone, before and after they are signed. */
export async function readEverywhere(heads: string[], happens: Story, isSignedEarly: boolean): Promise<void> {
  const road = new Road();
  const phone = await road.openPhone();
  for (const number of ['11', '12']) road.assignLoad(number);
  await road.settle();
  road.takeVehicle(phone.app, 'T1');
  road.change(phone.app, 'OnDutyNotDriving', 1000);
  if (isSignedEarly) road.sign(phone.app);
  await happens(road, phone.app, phone);
  await road.until('18:00');

  const days = heads.map((_, daysAgo) => daysAgo);
  const read = (where: string, { app }: Phone, isSigned: boolean) => {
    const logs = days.map((daysAgo) => road.head(app, daysAgo));
    expect(logs.map(inShort), where).toEqual(heads);
    expect(
      logs.map(({ driverSignature }) => driverSignature !== null),
      where,
    ).toEqual(heads.map(() => isSigned));
  };
  const sign = async ({ app }: Phone) => {
    for (const daysAgo of days) road.sign(app, daysAgo);
    await road.settle();
  };
  const readOnAll = async (isSigned: boolean) => {
    read('on the same phone', phone, isSigned);
    phone.app.keys.remove('last.db.cleanup');
    phone.restart();
    await road.time.pass(120_000);
    read('after a restart', phone, isSigned);
    phone.app.account.signOut();
    await road.settle();
    await road.signIn(phone);
    read('after a new sign-in', phone, isSigned);
    const other = await road.openPhone();
    read('on another phone', other, isSigned);
    return other;
  };
  const other = await readOnAll(false);
  await sign(phone);
  await readOnAll(true);
  await sign(other);
  await readOnAll(true);
}
