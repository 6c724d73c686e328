import {
  Address,
  CargoManifest,
  Carrier,
  Customer,
  Driver,
  DriverAuthorization,
  DriverCargoManifest,
  DriverTerminal,
  DriverTrip,
  DriverVehicle,
  simpleName,
  Terminal,
  Vehicle,
  VehicleInspectionLogEvent,
  type VehicleType,
} from '../../src/records/index.ts';
import { at, openApp, timezone } from './appFixture.ts';

const text = (time: number | null) =>
  time === null ? '' : new Date(time - 5 * 3_600_000).toISOString().slice(8, 16).replace('T', ' ');
const range = (start: number | null, end: number | null) => `${text(start)} - ${text(end)}`.trim();

/**
 * The app of Maria on the afternoon of October 13, 2026. She may use the vehicles of her carrier, "nff"; bus B7 is her
 * own. Truck 101 she has since the day before, unless she has nothing yet. In what follows, "13 06:10" is on October 13.
 */
export async function openDriver({ hasTruck = true, hasLoads = false, hasAccounts = false } = {}) {
  const log = 'SB 6:00 ON 1:00 DR 9:00 SB 14:00 ON 1:00 DR 2:00 ON 1:00';
  const app = await openApp('2026-10-12T00:00-05:00', log);
  const { account, cache, daos, settings } = app;
  const driverUuid = account.driverUuid();

  const driverAccountId = account.getLocalUser()?.accountId ?? null;
  cache.add(
    new DriverAuthorization({ accountId: 'nff', assetId: 'maria', driverAccountId, authorized: true }),
  );
  const add = (accountId: string, assetId: string, type: VehicleType, licensePlate: string) =>
    cache.add(new Vehicle({ uuid: `${assetId}@${accountId}`, accountId, assetId, type, licensePlate }));
  if (!hasTruck) {
    for (const link of cache.list(DriverVehicle)) cache.remove(link);
    for (const vehicle of cache.list(Vehicle)) cache.remove(vehicle);
  } else {
    add('nff', '115', 'StraightTruck', 'P115 871');
    add('nff', 'T204', 'Trailer', 'T204 360');
    add('nff', 'T205', 'Trailer', 'T205 361');
    add('maria', 'B7', 'Bus', 'M 4471');
  }

  /** The types of records that can't be stored at the moment. */
  const refused = new Set<string>();
  for (const change of ['add', 'update', 'remove'] as const) {
    const store = cache[change].bind(cache);
    cache[change] = (record) => {
      if (refused.has(simpleName(record))) throw new Error('The storage is full.');
      store(record);
    };
  }

  const load = (bill: string) => cache.list(CargoManifest).find((one) => one.billNumber === bill) ?? null;
  const phone = {
    app,
    /** Lets no records of these types be stored from now on. */
    refuse(types: readonly string[]) {
      refused.clear();
      for (const type of types) refused.add(type);
    },
    addTrucks(numbers: readonly string[]) {
      for (const number of numbers) add('nff', number, 'SemiTruck', `P${number}`);
    },
    /** Lets her have had a vehicle. A load named with it is still on it. */
    take(assetId: string, pickup: string, dropoff: string | null = null, billNumber: string | null = null) {
      const vehicle = cache.list(Vehicle).find((one) => one.assetId === assetId) ?? new Vehicle();
      const { accountId, type: vehicleType, uuid: vehicleUuid } = vehicle;
      const taken = { driverUuid, vehicleUuid, pickupTime: at(pickup), pickupTimezone: timezone };
      const given = dropoff && { dropoffTime: at(dropoff), dropoffTimezone: timezone };
      cache.add(new DriverVehicle({ ...taken, ...given, accountId, vehicleId: assetId, vehicleType }));
      if (billNumber === null) return;
      const state = { status: 'Loaded', loaded: true } as const;
      cache.add(new CargoManifest({ uuid: billNumber, billNumber, driverUuid, ...state }));
      cache.add(new DriverCargoManifest({ ...taken, cargoManifestUuid: billNumber }));
    },
    /** Lets her work for another carrier, too. */
    hire(name: string, hired: string, terminated: string) {
      cache.add(new Carrier({ uuid: name, name, accountId: 'maria', assetId: name }));
      const time = { dateCreated: at(hired), dateTerminated: at(terminated) };
      cache.add(new DriverTerminal({ driverUuid, carrierUuid: name, ...time }));
    },
    terminate(time: string) {
      const [link] = cache.list(DriverTerminal);
      if (link) cache.update(Object.assign(link.copy(), { dateTerminated: at(time) }));
    },

    load,
    link: (billNumber: string) => cache.driverCargoManifestOfManifest(load(billNumber)?.uuid ?? null),
    trip: (number: string) => cache.list(DriverTrip).find(({ tripNumber }) => tripNumber === number) ?? null,
    setting: (key: Parameters<typeof settings.getSetting>[0]) => settings.getSetting(key),

    /** Who has what: "101 13 06:10 - 13 16:15". */
    vehicles: () =>
      cache.list(DriverVehicle).map(({ dropoffTime, pickupTime, vehicleId, vehicleUuid }) => {
        const { assetId } = cache.findByUuid(Vehicle, vehicleUuid) ?? { assetId: vehicleId };
        return `${assetId} ${range(pickupTime, dropoffTime)}`;
      }),
    /** Where each load is: "NF-88214 Loaded: T204 13 06:30 -". */
    loads: () =>
      cache.list(CargoManifest).map(({ billNumber, status, uuid }) => {
        const link = cache.driverCargoManifestOfManifest(uuid);
        const trailer = cache.findByUuid(Vehicle, link?.vehicleUuid ?? null);
        const haul = link ? `: ${trailer?.assetId} ${range(link.pickupTime, link.deliveryTime)}` : '';
        return `${billNumber} ${status}${haul}`.trim();
      }),
    /** "4431 13 05:45 -" */
    trips: () =>
      cache
        .list(DriverTrip)
        .map(({ endTime, startTime, tripNumber }) => `${tripNumber} ${range(startTime, endTime)}`),
    destinations: () => cache.list(Address),
    /** The stored inspections: "13 06:01 Comments: vehicles; defects". */
    inspections: () =>
      cache.list(VehicleInspectionLogEvent).map((inspection) => {
        const { comments, time, uuid, vehicleOneUuid, vehicleTwoUuid, vehicleThreeUuid } = inspection;
        const vehicles = [vehicleOneUuid, vehicleTwoUuid, vehicleThreeUuid].filter(Boolean).join(', ');
        const issues = cache.vehicleIssuesOfInspection(uuid);
        const defects = issues.map(({ issue, vehicleUuid }) => `${vehicleUuid} ${issue}`).join(', ');
        return `${text(time)} ${comments}: ${vehicles}; ${defects}`;
      }),
    /** Who may have her records since when: "nff 13 00:00 - 14 00:00". */
    authorizations: () =>
      daos.DriverAuthorization.findAll().map(
        ({ accountId, authorized, endDate, endDateTimezone, startDate, startDateTimezone }) =>
          [accountId, authorized, text(startDate), startDateTimezone, text(endDate), endDateTimezone].join(
            ' ',
          ),
      ),
    /** For whom she has worked: "Northfork Freight 12 00:00 - 13 00:00". */
    employers: () =>
      cache.list(DriverTerminal).map(({ carrierUuid, dateCreated, dateTerminated }) => {
        const name = cache.findByUuid(Carrier, carrierUuid)?.name;
        return `${name} ${range(dateCreated, dateTerminated)}`;
      }),
    carriers: () => cache.list(Carrier).map(({ assetId, uuid }) => `${assetId} ${uuid}`),
    terminals: () => cache.list(Terminal).map(({ uuid }) => uuid),
  };
  if (hasLoads) addLoads(phone);
  if (hasAccounts) addAccounts(phone);
  return phone;
}

export type DriverPhone = Awaited<ReturnType<typeof openDriver>>;

/**
 * She drives with trailer T204; T205 she gave back the day before. Of her loads, one is on its way, one was delivered, and
 * two wait. Trip 4431 is under way. Three customers are known.
 */
function addLoads({ app: { account, cache }, take }: DriverPhone): void {
  const driverUuid = account.driverUuid();
  cache.add(new Carrier({ uuid: 'nff@nff', name: 'Northfork Freight', accountId: 'nff', assetId: 'nff' }));
  for (const name of ['Mill 10', 'Mill 2', 'Acme Foods']) cache.add(new Customer({ uuid: name, name }));
  take('T205', '12 06:10', '12 16:00');
  take('T204', '13 06:10');

  const enter = (
    billNumber: string,
    product: string,
    schedule: [string, string],
    state: Partial<CargoManifest>,
  ) => {
    const load = new CargoManifest({
      uuid: `nff@nff-${driverUuid}-${billNumber}`,
      accountId: 'nff',
      carrierUuid: 'nff@nff',
      driverUuid,
      billNumber,
      product,
      shipper: 'Harlan Mills',
      scheduledPickupTime: at(schedule[0]),
      scheduledPickupTimezone: timezone,
      scheduledDeliveryTime: at(schedule[1]),
      scheduledDeliveryTimezone: timezone,
      ...state,
    });
    load.pickupAddress = new Address({
      name: 'Harlan Mills',
      lineOne: '900 Mill St',
      lineTwo: 'Gate 3',
      city: 'Joliet',
      state: 'IL',
      postalCode: '60432',
      country: 'US',
      notes: 'Ring twice',
      latitude: 41.5,
      longitude: -88.1,
    });
    cache.add(load);
    return load.uuid;
  };
  const delivered = { status: 'Delivered', loaded: true, delivered: true } as const;
  const onTheWay = { status: 'Loaded', loaded: true } as const;
  const steel = enter('NF-88190', 'Steel coils', ['12 06:00', '12 15:00'], delivered);
  const paper = enter('NF-88214', 'Paper rolls', ['13 06:00', '13 20:00'], onTheWay);
  enter('NF-88230', 'Canned tomatoes', ['14 08:00', '15 08:00'], { status: 'Assigned' });
  enter('M-17', 'Furniture', ['13 10:00', '14 12:00'], { status: 'Assigned', accountId: 'maria' });

  const haul = (cargoManifestUuid: string | null, vehicleUuid: string, pickup: string, end: object) => {
    const taken = { driverUuid, pickupTime: at(pickup), pickupTimezone: timezone };
    cache.add(new DriverCargoManifest({ ...taken, cargoManifestUuid, vehicleUuid, ...end }));
  };
  const delivery = { deliveryTime: at('12 15:30'), deliveryTimezone: timezone, deliveryType: 'Delivered' };
  haul(steel, 'T205@nff', '12 06:30', delivery);
  haul(paper, 'T204@nff', '13 06:30', {});

  const trip = { driverUuid, accountId: 'maria', startTimezone: timezone };
  const end = { endTime: at('12 17:00'), endTimezone: timezone };
  cache.add(
    new DriverTrip({ ...trip, uuid: 'trip-1', tripNumber: '4417', startTime: at('12 05:45'), ...end }),
  );
  cache.add(new DriverTrip({ ...trip, uuid: 'trip-2', tripNumber: '4431', startTime: at('13 05:45') }));
}

/**
 * Account "nff" of Northfork Freight, for whom she works, may have her records. Account "plains", which lists her too, and
 * her co-driver Ben may not.
 */
function addAccounts({ app: { cache, daos } }: DriverPhone): void {
  for (const accountId of ['maria', 'nff', 'plains', 'ben@example.com']) {
    const name = { firstName: 'Ben', lastName: 'Carter' };
    daos.Driver.persist(new Driver({ uuid: `maria@${accountId}`, accountId, assetId: 'maria', ...name }));
  }
  for (const [uuid, accountId, assetId, name] of [
    ['nff@nff', 'nff', '1234567', 'Northfork Freight'],
    ['own', 'maria', '22', 'Ortega Hauling'],
    ['foreign', 'plains', '33', 'Plains Lines'],
  ] as const) {
    const yard = { accountId, carrierUuid: uuid, city: 'Joliet', state: 'IL' };
    cache.add(new Carrier({ uuid, accountId, assetId, name }));
    cache.add(new Terminal({ uuid: `${uuid}-yard`, ...yard }));
  }
  cache.loadAll();
}
