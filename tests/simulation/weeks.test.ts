import { beforeEach, expect, test, vi } from 'vitest';
import { isSameReading } from '../../src/hos/odometers.ts';
import { Random } from '../../src/platform/testing/Random.ts';
import { CargoManifest, type DriverLog, DutyStatusLogEvent, Vehicle } from '../../src/records/index.ts';
import { deleteOwn } from '../../src/services/deleteOwn.ts';
import { dateInZone, endOfDayInZone, hourMs, inZone, minuteMs } from '../../src/time/zones.ts';
import { namesIn, Road, zone } from './Road.ts';
import { Truth } from './Truth.ts';

beforeEach(() => {
  for (const method of ['info', 'error', 'warn'] as const)
    vi.spyOn(console, method).mockImplementation(() => {});
});

// More weeks find more.
test.each([1, 2, 3, 4, 5])('every phone tells an officer what happened in a week (%i)', live);

/** Lets anything happen and now and then reads the heads of the days on every phone. A wrong one tells the story. */
async function live(seed: number): Promise<void> {
  const random = new Random(seed);
  const road = new Road();
  const { time } = road;
  const truth = new Truth(zone);
  const phones = [await road.openPhone(), await road.openPhone()];
  if (random.chance(0.3)) phones.push(await road.openPhone());
  /** The one with which the driver works. */
  let phone = random.of(phones);
  let odometer = 1000;
  let loads = 0;

  const dayStart = (daysAgo: number) => phone.app.dates.dayStartDaysAgo(daysAgo);
  const nameOf = (day: number) => dateInZone(day, zone).toString();
  const running = () => phones.filter(({ life }) => !life.isOver);
  const isOnline = () => phone.network.quality === 'good';
  /** Phones that know what he does: another one would still name a load that he has delivered without a line. */
  const informed = () => (isOnline() ? running() : [phone]);

  const exchangeAll = async () => {
    await time.pass(2 * minuteMs);
    for (const { app } of running()) app.sync.syncAll();
    // A phone that has just come back may take longer than four minutes.
    await time.pass(10 * minuteMs);
  };
  const connectAll = async () => {
    for (const one of phones) {
      one.network.quality = 'good';
      if (one.life.isOver) one.restart();
    }
    await exchangeAll();
  };

  /** Each says what it did, if anything. */
  const acts = {
    async drive() {
      const hours = random.whole(1, 8);
      const miles = hours * random.whole(20, 70);
      const { time: from } = road.change(phone.app, 'Driving', odometer);
      await road.passHours(hours);
      odometer += miles;
      const { time: to } = road.change(phone.app, 'OffDuty', odometer);
      truth.drives.push({ from: from ?? 0, to: to ?? 0, miles });
      return `drove ${miles} miles`;
    },
    async rest() {
      await road.passHours(random.whole(1, 10));
      return 'rested';
    },
    async load() {
      const hauled = truth.present('load');
      if (hauled) {
        const { app, name } = random.of(informed());
        road.deliverLoad(app, hauled, random.of(['Delivered', 'Dropped']));
        truth.end(hauled, time.now());
        return `delivered load ${hauled} on phone ${name}`;
      }
      const uuid = `${++loads}`;
      const schedule = { scheduledPickupTime: time.now(), scheduledDeliveryTime: time.now() + hourMs };
      const values = random.chance(0.3) ? schedule : {};
      if (isOnline() && random.chance(0.7)) road.assignLoad(uuid, values);
      else phone.app.cache.add(road.newLoad(uuid, values));
      await road.settle();
      road.takeLoad(phone.app, uuid);
      truth.begin('load', uuid, time.now());
      return `took load ${uuid}`;
    },
    /** Only now he enters one that he has had for long. */
    forgottenLoad() {
      const uuid = `${++loads}`;
      const from = time.now() - random.whole(1, 30) * hourMs;
      phone.app.cache.add(road.newLoad(uuid));
      road.takeLoad(phone.app, uuid, from);
      truth.begin('load', uuid, from);
      for (const daysAgo of [0, 1, 2]) {
        const day = dayStart(daysAgo);
        if (endOfDayInZone(day, zone) >= from) truth.entered(day).signed = undefined;
      }
      return `entered load ${uuid} of ${dateInZone(from, zone)}`;
    },
    trailer() {
      const held = truth.present('trailer');
      if (held) {
        road.dropVehicle(phone.app, held);
        truth.end(held, time.now());
        return `dropped trailer ${held}`;
      }
      const taken = `B${random.whole(1, 9)}`;
      road.takeVehicle(phone.app, taken, 'Trailer');
      truth.begin('trailer', taken, time.now());
      return `took trailer ${taken}`;
    },
    async codriver() {
      if (!isOnline()) return;
      const codriver = truth.present('codriver');
      if (codriver) {
        road.endPairing(random.of([phone.app, 'Ben']));
        truth.end(codriver, time.now());
      } else {
        await road.pair(phone.app);
        truth.begin('codriver', 'Ben Lee', time.now());
      }
      await road.settle();
      return codriver ? 'ended the pairing' : 'paired';
    },
    deleteOwn() {
      const { cache } = phone.app;
      const trailers = cache.list(Vehicle).filter(({ type }) => type === 'Trailer');
      const own = random.of([...trailers, ...cache.list(CargoManifest), null]);
      if (!own) return;
      const name = `${own instanceof Vehicle ? own.assetId : own.uuid}`;
      deleteOwn(phone.app, own);
      truth.takeBack(name, dayStart(0));
      truth.end(name, time.now());
      return `deleted ${name}`;
    },
    loseLoad() {
      const load = random.of([...road.server.operator.services.records.all(CargoManifest), null]);
      if (!load?.uuid || !isOnline()) return;
      const isDeleted = random.chance(0.5);
      if (isDeleted) road.changeLoad(load.uuid, null);
      else road.giveLoadToBen(load.uuid);
      truth.end(load.uuid, time.now());
      return `lost load ${load.uuid} ${isDeleted ? 'for good' : 'to Ben'}`;
    },
    correct() {
      const drive = truth.drives.at(-1);
      const arrival = phone.app.cache.list(DutyStatusLogEvent)[0];
      if (!drive || !arrival) return;
      const tooMany = Math.min(random.whole(1, 9), drive.miles);
      drive.miles -= tooMany;
      odometer -= tooMany;
      phone.app.cache.update(Object.assign(arrival.copy(), { odometer }));
      return `corrected the last reading by ${tooMany} miles`;
    },
    sign() {
      const { app, name } = random.of(informed());
      const daysAgo = random.whole(0, 3);
      const day = dayStart(daysAgo);
      road.sign(app, daysAgo);
      truth.entered(day).signed = truth.names(day);
      return `signed ${nameOf(day)} on phone ${name}`;
    },
    type() {
      const { app, name } = random.of(informed());
      const daysAgo = random.whole(0, 2);
      const day = dayStart(daysAgo);
      const values = { [random.of(['comments', 'trailerNumbers'])]: `X${random.whole(10, 99)}` };
      const shown = road.head(app, daysAgo);
      app.driverLogs.storeEntries(shown, Object.assign(shown.copy(), values));
      Object.assign(truth.entered(day), values, { signed: namesIn(road.head(app, daysAgo)) });
      return `typed ${JSON.stringify(values)} for ${nameOf(day)} on phone ${name}`;
    },
    async signInAgain() {
      if (!isOnline()) return;
      await time.pass(3 * minuteMs);
      phone.app.account.signOut();
      await road.settle();
      await road.signIn(phone);
      await time.pass(minuteMs);
      return 'signed in again';
    },
    line() {
      phone.network.quality = isOnline() ? 'none' : 'good';
      return isOnline() ? 'had a line again' : 'lost the line';
    },
    async otherPhone() {
      const other = random.of(phones.filter((one) => one !== phone));
      if (other.life.isOver) other.restart();
      else other.life.isOver = true;
      await exchangeAll();
      return `switched phone ${other.name} ${other.life.isOver ? 'off' : 'on'}`;
    },
    async changePhones() {
      await connectAll();
      phone = random.of(phones);
      return `went on with phone ${phone.name}`;
    },
  };

  const story: string[] = [];
  const check = async () => {
    await connectAll();
    for (let daysAgo = 0; daysAgo < 7; daysAgo++) {
      const day = dayStart(daysAgo);
      const heads = phones.map(({ app }) => road.head(app, daysAgo));
      const isSigned = heads.some(({ driverSignature }) => driverSignature !== null);
      const { comments = null, signed } = truth.entered(day);
      const names = (isSigned && signed) || truth.names(day);
      const miles = truth.miles(day);
      // A signature stands where a reading is corrected by a mile.
      const shownMiles = (log: DriverLog) =>
        isSameReading(log.driverDistance ?? 0, miles, 'MILE') ? miles : log.driverDistance;
      expect(
        heads.map((log) => [namesIn(log), shownMiles(log), log.comments, log.driverSignature !== null]),
        [...story, `The head of ${nameOf(day)}`].join('\n'),
      ).toEqual(phones.map(() => [names, miles, comments, isSigned]));
    }
    story.push('All phones told the truth.');
  };

  road.takeVehicle(phone.app, 'T1');
  truth.begin('truck', 'T1', time.now());
  road.change(phone.app, 'OnDutyNotDriving', odometer);
  for (let step = 0; step < 60; step++) {
    await time.pass(random.whole(1, 10) * minuteMs);
    const act = random.of(
      random.chance(0.6) ? [acts.drive, acts.rest, acts.load, acts.sign] : Object.values(acts),
    );
    const clock = inZone(time.now(), zone).toPlainDateTime().toString().slice(5, 16);
    const done = await act();
    if (done) story.push(`${clock} ${done}`);
    if (random.chance(0.1)) await check();
  }
  await check();
  road.server.close();
}
