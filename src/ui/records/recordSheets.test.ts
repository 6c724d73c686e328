import { expect, test } from 'vitest';
import {
  CargoManifest,
  type CargoManifestStatus,
  DriverCargoManifest,
  DriverTerminal,
  DriverTrip,
  DriverVehicle,
  DutyStatusLogEvent,
  LocationLogEvent,
  LogEvent,
  type RecordClass,
  recordKindOf,
  recordTypes,
  simpleName,
  Vehicle,
  type VehicleType,
} from '../../records/index.ts';
import type { PageName } from '../../services/PageName.ts';
import { type ActionType, Selected, SelectedLogEvents } from '../../services/selections.ts';
import { at, driverUuid, TestPhone } from '../../services/testing/phone.ts';
import type { AppServices } from '../AppServices.ts';
import { icons } from '../icons.ts';
import { Owner } from '../owner.ts';
import { openNewRecord } from './recordForms.ts';
import { recordChoices } from './recordSheets.ts';

/** A driver who looks at the log of May 19 on the day after. */
class Driver {
  readonly #phone = new TestPhone();
  readonly settings = new Map<string, string>();
  readonly pages: PageName[] = [];
  readonly selected = new Selected();
  readonly app = {
    cache: this.#phone.cache,
    selected: this.selected,
    selectedLogEvents: new SelectedLogEvents(),
    settings: { getSetting: (key: string) => this.settings.get(key) ?? null },
    toCome: this.#phone.toCome,
    dates: { selectedDayStart: () => at('19 00:00'), selectedDayEnd: () => at('20 00:00') - 1 },
    history: { goTo: (page: PageName) => this.pages.push(page) },
  } as unknown as AppServices;

  has(...records: Parameters<TestPhone['cache']['add']>[0][]): this {
    for (const record of records) this.#phone.cache.add(record);
    return this;
  }
  drives(type: VehicleType, pickup = '18 08:00', dropoff: string | null = null): this {
    const vehicle = new Vehicle({ uuid: `${type} ${pickup}`, type });
    const dropoffTime = dropoff === null ? null : at(dropoff);
    const link = { driverUuid, vehicleUuid: vehicle.uuid, pickupTime: at(pickup), dropoffTime };
    return this.has(vehicle, new DriverVehicle(link));
  }
  hauls(uuid: string, pickup: string | null, delivery: string | null = null): this {
    this.isGiven(uuid, null);
    if (pickup === null) return this;
    const times = { pickupTime: at(pickup), deliveryTime: delivery === null ? null : at(delivery) };
    return this.has(new DriverCargoManifest({ driverUuid, cargoManifestUuid: uuid, ...times }));
  }
  isGiven(uuid: string, status: CargoManifestStatus | null): this {
    return this.has(new CargoManifest({ uuid, driverUuid, status }));
  }
  worksFor(...carriers: string[]): this {
    return this.has(...carriers.map((carrierUuid) => new DriverTerminal({ driverUuid, carrierUuid })));
  }

  choices(sheet: Parameters<typeof recordChoices>[1], reason: ActionType) {
    this.selected.put('ActionType', reason);
    return recordChoices(this.app, sheet);
  }
  choose(text: string, sheet: Parameters<typeof recordChoices>[1], reason: ActionType): PageName | undefined {
    this.choices(sheet, reason)
      .find((choice) => choice.text === text)
      ?.open(this.app, new Owner());
    return this.pages.at(-1);
  }
}

/** A position is no record that a driver makes; a change of status and what comes from a link open in forms of theirs. */
const recorded = recordTypes.filter(
  (type): type is RecordClass<LogEvent> =>
    type.prototype instanceof LogEvent &&
    ![LocationLogEvent, DutyStatusLogEvent].includes(type as never) &&
    recordKindOf(type as RecordClass<LogEvent>).source === LogEvent,
);
test.each(recorded.map((type) => [simpleName(type), type] as const))(
  'a %s has an icon, a place on a sheet and a form',
  (_, type) => {
    const { icon, name } = recordKindOf(type);
    expect(Object.keys(icons)).toContain(icon);
    const offered = ownerOperator().drives('SemiTruck').choices('All', 'All');
    expect(offered.map(({ text }) => text)).toContain(name);
    const driver = new Driver();
    openNewRecord(driver.app, type);
    expect(driver.pages).toHaveLength(1);
  },
);

const ownerOperator = () => {
  const driver = new Driver();
  driver.settings.set('revenue.employment.type', 'Owner Operator').set('revenue.type', 'Per Load');
  return driver;
};
const trip = () => new DriverTrip({ driverUuid, tripNumber: '7', startTime: at('18 08:00') });

test.each<[situation: string, Driver, Parameters<Driver['choices']>, offered: string]>([
  [
    'a driver without a truck',
    new Driver(),
    ['All', 'All'],
    'Vehicle Pickup, Trip Start, Trip End, Expense, Document',
  ],
  [
    'an owner operator with a truck',
    ownerOperator().drives('SemiTruck'),
    ['All', 'All'],
    'Fuel, Vehicle Pickup, Trailer Pickup, Vehicle Dropoff, Trip Start, Trip End, Load Pickup, Load Delivery, Vehicle Inspection, Vehicle Maintenance, Scale, Yard Work, Expense, Revenue, State Line, Document',
  ],
  [
    'on duty without anything',
    new Driver(),
    ['OnDutyNotDriving', 'History'],
    'Vehicle Pickup, Trip Start, Expense, State Line, Document',
  ],
  [
    'on duty with a straight truck, a load, a trip and a carrier',
    ownerOperator().drives('StraightTruck').hauls('eggs', '18 09:00').worksFor('nff').has(trip()),
    ['OnDutyNotDriving', 'History'],
    'Fuel, Trailer Pickup, Vehicle Dropoff, Trip Start, Trip End, Load Pickup, Load Delivery, Vehicle Inspection, Vehicle Maintenance, Yard Work, Expense, Revenue, State Line, Document',
  ],
  [
    'on duty now, with a trailer and a load that both went on the day that is looked at',
    new Driver()
      .drives('Trailer', '18 08:00', '19 12:00')
      .hauls('eggs', '18 09:00', '19 11:00')
      .worksFor('nff'),
    ['OnDutyNotDriving', 'WhatsNext'],
    'Vehicle Pickup, Vehicle Dropoff, Trip Start, Expense, State Line, Document',
  ],
  ['driving', ownerOperator(), ['Driving', 'WhatsNext'], 'State Line, Comment'],
  ['in the berth', ownerOperator(), ['SleeperBerth', 'History'], 'Expense, Revenue, Document'],
])('%s is offered what can be recorded', (_, driver, sheet, offered) => {
  expect(
    driver
      .choices(...sheet)
      .map(({ text }) => text)
      .join(', '),
  ).toBe(offered);
});

const driver = () => new Driver().drives('SemiTruck').drives('Trailer').worksFor('nff');
test.each<[situation: string, Driver, item: string, ActionType, PageName]>([
  ['one load waits', driver().hauls('eggs', null), 'Load Pickup', 'History', 'CargoPickupFormPage'],
  [
    'two loads wait',
    driver().hauls('eggs', null).hauls('milk', null),
    'Load Pickup',
    'History',
    'CargoManifestSelectPage',
  ],
  [
    'one of two was rejected',
    driver().hauls('eggs', null).isGiven('milk', 'DriverRejected'),
    'Load Pickup',
    'History',
    'CargoPickupFormPage',
  ],
  [
    'the only one was rejected',
    driver().isGiven('milk', 'DriverRejected'),
    'Load Pickup',
    'History',
    'CargoManifestSelectPage',
  ],
  [
    'the only ones were cancelled or delivered',
    driver().isGiven('milk', 'Cancelled').isGiven('eggs', 'Delivered'),
    'Load Pickup',
    'History',
    'CargoFormPage',
  ],
  ['no load waits', driver(), 'Load Pickup', 'History', 'CargoFormPage'],
  ['none waits, of two carriers', driver().worksFor('lakes'), 'Load Pickup', 'History', 'CarrierSelectPage'],
  [
    'one load was on the truck that day',
    driver().hauls('eggs', '18 09:00', '19 11:00').hauls('milk', '20 09:00'),
    'Load Delivery',
    'History',
    'CargoDeliveryFormPage',
  ],
  [
    'two are on it now',
    driver().hauls('eggs', '18 09:00').hauls('milk', '20 09:00'),
    'Load Delivery',
    'WhatsNext',
    'DriverCargoManifestSelectPage',
  ],
])('where %s, the sheet leads to the right page', (_, driver, item, reason, page) => {
  expect(driver.choose(item, 'OnDutyNotDriving', reason)).toBe(page);
});
