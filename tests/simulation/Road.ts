/*
 * Plays the working days of two drivers and their carrier in simulated time, against one test
 * server. What a driver does goes into the cache of an app, what the carrier does goes straight to
 * the server, and the two meet only when time passes. A scenario therefore has to let time pass,
 * for instance with settle, before it expects one side to know of the other. Drivers are
 * registered at construction, so phones can sign in at once.
 */
import { registerDriver } from '../../server/accounts.ts';
import { registrationOf } from '../../server/testing/accounts.ts';
import { TestServer } from '../../server/testing/TestServer.ts';
import { Random } from '../../src/platform/testing/Random.ts';
import {
  CargoManifest,
  DriverCargoManifest,
  DriverCodriver,
  type DriverLog,
  DriverVehicle,
  type DutyStatus,
  DutyStatusLogEvent,
  IdGenerator,
  loadAfter,
  Vehicle,
  type VehicleType,
} from '../../src/records/index.ts';
import { approve, codriverItems, endPairing, propose } from '../../src/services/codrivers.ts';
import { type App, Phone } from './Phone.ts';
import { SimulatedTime } from './SimulatedTime.ts';

const [ann, ben] = ['ann@example.com', 'ben@example.com'];
/**
 * The ids are built from the emails instead of being asked of the server, so records can be made
 * before anyone has signed in.
 */
const driverUuid = `${ann}@${ann}`;
const codriverUuid = `${ben}@${ben}`;
export const zone = 'America/Chicago';
const second = 1000;
const minute = 60 * second;

/**
 * Sorting makes the result independent of the order in which names were added: "T2, B7" becomes
 * "B7 T2", and null becomes an empty text.
 */
const inOrder = (names: string | null) => (names ?? '').split(', ').sort().join(' ');

/** Who drove, with which vehicles, and what was hauled: "Ben Lee | T1 B7 | 4711". */
export function namesIn(log: DriverLog): string {
  const loads = inOrder(log.manifestNumbers);
  // Undoes the wording that newLoad gives to contents, so "Goods 4711" shrinks to "4711". If that
  // matches the bill numbers, the load is named once; otherwise both appear, as in "4711 with
  // 4712".
  const contents = inOrder(log.shipperAndProducts).replaceAll(/Goods | - Acme/g, '');
  return [
    inOrder(log.codriverName),
    `${log.tractorNumbers} ${inOrder(log.trailerNumbers)}`.trim(),
    loads === contents ? loads : `${loads} with ${contents}`,
  ].join(' | ');
}

/** Ann at work from a Monday at 5:00 on, with her phones, her carrier and Ben, all on one server. */
export class Road {
  readonly time = new SimulatedTime('2026-03-02T05:00:00-06:00');
  readonly server = new TestServer({ clock: this.time });
  readonly #random = new Random(1);
  readonly #phones: Phone[] = [];
  #ben: Phone | null = null;

  constructor() {
    for (const email of [ann, ben]) {
      const registration = Object.assign(registrationOf(email), { firstName: email === ben ? 'Ben' : 'Ann' });
      this.server.operator.change((services) => registerDriver(services, registration));
    }
  }

  /**
   * The time zone is set only after the sign-in has settled, and the second settling gives that
   * setting time to reach the server.
   */
  async openPhone(email = ann): Promise<Phone> {
    const phone = new Phone(`${this.#phones.length + 1}`, this.time, this.#random, this.server.http);
    this.#phones.push(phone);
    phone.app.start();
    await this.signIn(phone, email);
    phone.app.settings.setSetting('terminal.timezone', zone);
    await this.settle();
    return phone;
  }

  async signIn({ app }: Phone, email = ann): Promise<void> {
    // Not awaited, because simulated time stands still until settle lets it pass; a reply that is
    // due later could not arrive before that.
    app.signIn(email, 'secret');
    await this.settle();
  }

  /** Everything that is on its way arrives. */
  settle = () => this.time.pass(20 * second);

  /** Lets time pass until then: "18:00", today or tomorrow. */
  async until(clockTime: string): Promise<void> {
    // The clock time is meant in the drivers' zone. At 18:00, "05:00" lies behind, so a day is
    // added and 11 hours pass; asking for "18:00" at exactly 18:00 passes a whole day.
    const now = Temporal.Instant.fromEpochMilliseconds(this.time.now()).toZonedDateTimeISO(zone);
    const then = now.withPlainTime(clockTime);
    const next = then.epochMilliseconds > this.time.now() ? then : then.add({ days: 1 });
    await this.time.pass(next.epochMilliseconds - this.time.now());
  }

  /** Nobody looks at a phone for so long. */
  async passHours(hours: number): Promise<void> {
    // Phones whose run was already over are left out, so they are not restarted here. The others
    // are dead while the hours pass, and the last minute lets the restarted apps catch up.
    const dark = this.#phones.filter(({ life }) => !life.isOver);
    for (const { life } of dark) life.isOver = true;
    await this.time.pass(hours * 60 * minute);
    for (const phone of dark) phone.restart();
    await this.time.pass(minute);
  }

  /**
   * The time is cut to the whole minute, so a change at 5:07:42 is dated 5:07:00. It comes from
   * the simulated time and ignores an error of the phone's clock.
   */
  change({ cache }: App, status: DutyStatus, odometer: number | null): DutyStatusLogEvent {
    const event = new DutyStatusLogEvent({
      uuid: IdGenerator.newId(driverUuid),
      assetUuid: driverUuid,
      time: Math.trunc(this.time.now() / minute) * minute,
      timezone: zone,
      status,
      odometer,
      odometerUnits: 'MILE',
    });
    cache.add(event);
    return event;
  }

  /** At the wheel from now until then. Returns the arrival. */
  async drive(app: App, clockTime: string, odometer: number): Promise<DutyStatusLogEvent> {
    // Two changes never share a minute.
    await this.time.pass(minute);
    // The reading is known only on arrival, so the departure carries no odometer value.
    this.change(app, 'Driving', null);
    await this.until(clockTime);
    return this.change(app, 'OffDuty', odometer);
  }

  takeVehicle({ cache }: App, assetId: string, type: VehicleType = 'SemiTruck'): void {
    // The id follows from the name of the vehicle, so two phones that take the same one mean the
    // same record. The vehicle is added only if this phone lacks it, the link to the driver each
    // time.
    const uuid = `${assetId}@${ann}`;
    if (!cache.findByUuid(Vehicle, uuid)) cache.add(new Vehicle({ accountId: ann, uuid, assetId, type }));
    const link = { vehicleUuid: uuid, vehicleId: assetId, vehicleType: type };
    cache.add(new DriverVehicle({ ...link, driverUuid, pickupTime: this.time.now(), pickupTimezone: zone }));
  }

  dropVehicle({ cache }: App, assetId: string): void {
    const link = cache.activeDriverVehicleOfVehicle(`${assetId}@${ann}`);
    const end = { dropoffTime: this.time.now(), dropoffTimezone: zone };
    // A copy is changed, so the record in the cache stays untouched until update replaces it.
    // Without an active link nothing happens.
    if (link) cache.update(Object.assign(link.copy(), end));
  }

  /** The carrier has it hauled by Ann. Without a schedule, her phones keep it only until it is delivered. */
  assignLoad(billNumber: string, values: Partial<CargoManifest> = {}): void {
    this.server.operator.put(this.newLoad(billNumber, values));
  }

  /**
   * The bill number serves as the id, by which the other methods find the load. The given values
   * come last and win, so a driverUuid among them assigns the load to someone else.
   */
  newLoad(billNumber: string, values: Partial<CargoManifest> = {}): CargoManifest {
    const contents = { shipper: 'Acme', product: `Goods ${billNumber}` };
    return new CargoManifest({
      uuid: billNumber,
      accountId: 'carrier',
      billNumber,
      driverUuid,
      ...contents,
      ...values,
    });
  }

  /**
   * The link has to be added first, because loadAfter works from the link that the cache then
   * finds for this load. If the phone does not know the load yet, only the link is stored.
   */
  takeLoad({ cache }: App, uuid: string, pickupTime = this.time.now()): void {
    const link = { cargoManifestUuid: uuid, vehicleUuid: 'any', pickupTimezone: zone };
    cache.add(new DriverCargoManifest({ ...link, driverUuid, pickupTime }));
    const load = cache.findByUuid(CargoManifest, uuid);
    if (load) cache.update(loadAfter(load, cache.driverCargoManifestOfManifest(uuid)));
  }

  deliverLoad({ cache }: App, uuid: string, deliveryType: 'Delivered' | 'Dropped' = 'Delivered'): void {
    // Only active links are searched, so a load that this phone does not hold as picked up is
    // passed over silently.
    const link = cache.activeDriverCargoManifests().find((one) => one.cargoManifestUuid === uuid);
    const delivery = { deliveryTime: this.time.now(), deliveryTimezone: zone, deliveryType };
    if (link) cache.deliver(Object.assign(link.copy(), delivery));
  }

  /** The carrier does something to a load. */
  changeLoad(uuid: string, values: Partial<CargoManifest> | null): void {
    const { operator } = this.server;
    // Read from the server, not from a phone. Values are laid over a copy and leave its other
    // fields alone; null removes the load, and an unknown id throws.
    const load = operator.services.records.all(CargoManifest).find((one) => one.uuid === uuid);
    if (!load) throw new Error(`There is no load ${uuid}.`);
    if (values) operator.put(Object.assign(load.copy(), values));
    else operator.remove(load);
  }

  giveLoadToBen = (uuid: string) => this.changeLoad(uuid, { driverUuid: codriverUuid });

  async pair(app: App): Promise<void> {
    // Ben's phone is opened at the first pairing and used again for later ones.
    this.#ben ??= await this.openPhone(ben);
    propose(app, codriverUuid, ben);
    await this.settle();
    // The app is taken from the phone only now, since a restart puts a new one in its place. By
    // this time the proposal has had 20 seconds to arrive.
    const { cache } = this.#ben.app;
    const items = codriverItems(cache.list(DriverCodriver), codriverUuid);
    for (const { link, state } of items) if (state === 'Pending') approve(this.#ben.app, link);
    await this.settle();
  }

  /**
   * Only pairings in the state "Assigned" are ended, as seen by the side that ends them. If Ben
   * has no phone yet, the list is empty and nothing happens. The call in the loop is the imported
   * function, not this method.
   */
  endPairing(by: App | 'Ben'): void {
    const app = by === 'Ben' ? this.#ben?.app : by;
    const uuid = by === 'Ben' ? codriverUuid : driverUuid;
    for (const item of codriverItems(app?.cache.list(DriverCodriver) ?? [], uuid)) {
      if (app && item.state === 'Assigned') endPairing(app, item);
    }
  }

  /** The head of a day as an officer reads it. */
  head({ dates, driverLogs }: App, daysAgo = 0): DriverLog {
    return driverLogs.getOrCreateLog(dates.dayStartDaysAgo(daysAgo), dates.getTerminalTimeZone());
  }

  /**
   * The signature is dated by the app's own clock, unlike the duty changes, so a phone that is a
   * minute fast signs a minute ahead of the simulated time.
   */
  sign({ clock, dates, driverLogs }: App, daysAgo = 0): void {
    driverLogs.sign(dates.dayStartDaysAgo(daysAgo), dates.getTerminalTimeZone(), {
      driverSignature: 'data:image/png;base64,AA',
      certificationTime: clock.now(),
      certificationTimezone: zone,
    });
  }
}
