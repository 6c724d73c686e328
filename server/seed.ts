/*
 * Fills an empty database with one connected example: two drivers who can sign in, a carrier with
 * its staff, terminal and vehicles, and a load, messages and notifications for the first driver.
 * Records are made in the order in which they refer to each other, since later ones take uuids and
 * names from what put returned for earlier ones. Times count back or forward from one shared
 * moment, so the example looks current whenever it is made.
 */
import {
  Account,
  Address,
  assetUuid,
  CargoManifest,
  Carrier,
  Customer,
  Driver,
  DriverAuthorization,
  DriverRegistration,
  DriverSetting,
  DriverTerminal,
  DutyStatusNotification,
  Manager,
  MessagePost,
  ownDriverUuid,
  StateLineNotification,
  Terminal,
  Vehicle,
} from '../src/records/index.ts';
import { registerDriver } from './accounts.ts';
import { storeNotification } from './messages.ts';
import type { OperatorServer } from './OperatorServer.ts';

const minute = 60_000;
const hour = 60 * minute;
const timezone = 'America/Chicago';

/** The drivers who can sign in to the demonstration; a carrier keeps the first of them. */
export const demoDrivers = [
  { email: 'ann@example.com', firstName: 'Ann', lastName: 'Miller' },
  { email: 'ben@example.com', firstName: 'Ben', lastName: 'Carter' },
] as const;

const northline = {
  name: 'Northline Freight',
  assetId: '1234567',
  address1: '400 W Madison St',
  city: 'Chicago',
  state: 'IL',
  postalCode: '60606',
  country: 'US',
  phone: '(312) 555-0140',
};
/**
 * Stored without an account, unlike the carrier that the demo account owns. Northline is in both
 * places, so it ends up as two Carrier records.
 */
const carrierRegister = [
  northline,
  {
    name: 'Prairie Bus Lines',
    assetId: '2345678',
    address1: '12 Depot Rd',
    city: 'Omaha',
    state: 'NE',
    postalCode: '68102',
    country: 'US',
    phone: '(402) 555-0117',
  },
  {
    name: 'Great Lakes Haulage',
    assetId: '3456789',
    address1: '88 Harbour St',
    city: 'Toronto',
    state: 'ON',
    postalCode: 'M5J 2L1',
    country: 'CA',
    phone: '(416) 555-0182',
  },
];

/** Fills an empty server with what somebody needs to try the app. Returns false where there is something already. */
export function seed(server: OperatorServer, password: string): boolean {
  // Any account counts as something already there. The carrier's account stored below makes a
  // second call stop here.
  if (server.services.records.all(Account).length > 0) return false;
  server.change((services) => {
    const { clock, records } = services;
    // Cut to the whole minute: 12:34:56 becomes 12:34:00, and every time derived from it below
    // falls on a full minute too.
    const now = Math.floor(clock.now() / minute) * minute;
    for (const driver of demoDrivers)
      registerDriver(services, new DriverRegistration({ ...driver, password, agreedToTerms: true }));

    // The carrier
    const accountId = 'northline';
    // The uuid is derived from the same pair that is stored beside it, so the three fields cannot
    // disagree. Everything made with this helper belongs to the carrier's account.
    const asset = (assetId: string) => ({ accountId, assetId, uuid: assetUuid({ accountId, assetId }) });
    records.put(new Account({ accountId, accountType: 'Corporate', companyName: northline.name }));
    const manager = records.put(
      new Manager({ ...asset('dispatch'), firstName: 'Mia', lastName: 'Lopez', status: 'Active' }),
    );
    const carrier = records.put(
      new Carrier({ ...northline, ...asset(northline.assetId), timeZone: timezone, status: 'Active' }),
    );
    const terminal = records.put(
      new Terminal({
        ...asset('Joliet yard'),
        carrierUuid: carrier.uuid,
        address1: '2100 Channahon Rd',
        city: 'Joliet',
        state: 'IL',
        postalCode: '60436',
        country: 'US',
        timeZone: timezone,
        status: 'Active',
      }),
    );
    // Split in two because the trailer takes the status and weight but has no fuel type or make.
    const vehicle = { status: 'Active', taxableGrossWeight: 80_000 } as const;
    const truck = { ...vehicle, fuelType: 'Diesel', make: 'Freightliner' } as const;
    for (const one of [
      new Vehicle({ ...asset('101'), ...truck, type: 'SemiTruck', licensePlate: 'P101 445' }),
      new Vehicle({ ...asset('115'), ...truck, type: 'StraightTruck', licensePlate: 'P115 871' }),
      new Vehicle({ ...asset('T204'), ...vehicle, type: 'Trailer', licensePlate: 'T204 360' }),
    ])
      records.put(one);
    for (const listed of carrierRegister) records.put(new Carrier(listed));

    // Its driver
    const { email: driverAccountId, ...name } = demoDrivers[0];
    // This uuid comes from the driver's own account, whereas driver.uuid below comes from the
    // carrier's account and its asset id. Records that phones find by driverUuid need this one.
    const driverUuid = ownDriverUuid(driverAccountId);
    // Midnight in Chicago, which is still on standard time on that day, so 06:00 UTC.
    const hired = Date.parse('2024-03-04T00:00:00-06:00');
    // The asset id has to be the driver's account id: the phone's query for this row matches
    // assetId against the account that is signed in.
    const driver = records.put(
      new Driver({ ...asset(driverAccountId), ...name, email: driverAccountId, status: 'Active' }),
    );
    // Names the Driver row above by the same accountId and assetId, while driverAccountId is what
    // makes the record the driver's to see.
    records.put(
      new DriverAuthorization({
        accountId,
        assetId: driverAccountId,
        driverAccountId,
        authorized: true,
        startDate: hired,
        startDateTimezone: timezone,
      }),
    );
    records.put(
      new DriverTerminal({
        driverUuid,
        accountId: driverAccountId,
        carrierUuid: carrier.uuid,
        terminalUuid: terminal.uuid,
        driverCarrierId: '17',
        dateCreated: hired,
      }),
    );
    records.put(
      new DriverSetting({
        driverAccountId,
        key: 'revenue.employment.type',
        value: 'Owner Operator',
        lastModified: now,
      }),
    );
    // Belongs to the driver's account, not the carrier's, because phones are given only customers
    // of their own account. The asset helper would put it under the carrier.
    const customer = records.put(
      new Customer({
        name: 'Harvest Foods',
        assetId: 'harvest',
        accountId: driverAccountId,
        uuid: assetUuid({ assetId: 'harvest', accountId: driverAccountId }),
        firstName: 'Olivia',
        lastName: 'Grant',
        phone: '(815) 555-0133',
        status: 'Active',
      }),
    );

    // Refers to the driver twice: driverUuid decides whose phone gets the load, carrierDriverUuid
    // points to the carrier's row for the same person. Pickup is three hours ahead and delivery
    // nine, so the load is still to be done.
    const load = new CargoManifest({
      uuid: `${carrier.uuid}-${driverUuid}-${now}`,
      accountId,
      billNumber: '80417',
      status: 'Assigned',
      loaded: false,
      delivered: false,
      carrierUuid: carrier.uuid,
      customerUuid: customer.uuid,
      driverUuid,
      carrierDriverUuid: driver.uuid,
      dispatcherUuid: manager.uuid,
      dispatcherName: manager.name,
      shipper: customer.name,
      product: 'Canned tomatoes',
      consignee: 'Lakeside Markets',
      grossWeight: 38_000,
      routedDistance: 182,
      routedDistanceUnits: 'MILE',
      scheduledPickupTime: now + 3 * hour,
      scheduledPickupTimezone: timezone,
      scheduledDeliveryTime: now + 9 * hour,
      scheduledDeliveryTimezone: timezone,
    });
    load.pickupAddress = new Address({
      name: 'Harvest Foods',
      lineOne: '900 Mill St',
      city: 'Joliet',
      state: 'IL',
      postalCode: '60432',
      country: 'US',
      latitude: 41.525,
      longitude: -88.0817,
    });
    load.deliveryAddress = new Address({
      name: 'Lakeside Markets',
      lineOne: '3300 S Tillotson Ave',
      city: 'Muncie',
      state: 'IN',
      postalCode: '47302',
      country: 'US',
      latitude: 40.1934,
      longitude: -85.3864,
    });
    records.put(load);

    // In a post assetUuid is the sender. The driver appears here by the uuid of the carrier's row,
    // on both sides of the conversation.
    const fromManager = {
      assetUuid: manager.uuid,
      recipientUuid: driver.uuid,
      senderDisplayName: manager.name,
      timezone,
    };
    const fromDriver = {
      assetUuid: driver.uuid,
      recipientUuid: manager.uuid,
      senderDisplayName: driver.name,
      timezone,
    };
    // Put directly, since storePost would replace these past times with the time of arrival. The
    // question is 120 minutes old and was read at 119, the reply 115 and read at 114.
    for (const post of [
      { ...fromManager, message: 'Can you take bill 80417 to Muncie today?', time: now - 2 * hour },
      { ...fromDriver, message: 'Yes. Which trailer?', time: now - 2 * hour + 5 * minute },
    ])
      records.put(new MessagePost({ ...post, timeViewed: post.time + minute }));
    // Has no timeViewed, so the driver starts with one unread message.
    records.put(
      new MessagePost({ ...fromManager, message: 'T204, it stands at dock 3.', time: now - 10 * minute }),
    );

    const place = { timezone, odometerUnits: 'MILE' };
    // The two fit together as one trip: an hour and 46 miles lie between going on duty in Joliet
    // and crossing into Indiana. The account is passed along because a notification does not carry
    // it.
    for (const notification of [
      new DutyStatusNotification({
        ...place,
        time: now - 5 * hour,
        status: 'OnDutyNotDriving',
        city: 'Joliet',
        state: 'IL',
        odometer: 215_310,
        latitude: 41.525,
        longitude: -88.0817,
      }),
      new StateLineNotification({
        ...place,
        time: now - 4 * hour,
        stateExiting: 'IL',
        stateEntering: 'IN',
        odometer: 215_356,
        latitude: 41.4765,
        longitude: -87.5256,
      }),
    ])
      storeNotification(services, driverAccountId, notification);
  });
  return true;
}
