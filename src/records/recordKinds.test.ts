import { expect, test } from 'vitest';
import {
  CargoManifest,
  CommentLogEvent,
  commentsWithRecords,
  DriverCargoManifest,
  DriverTrip,
  DriverVehicle,
  DutyStatusLogEvent,
  FuelLogEvent,
  LocationLogEvent,
  LogEvent,
  RevenueLogEvent,
  recordKind,
  recordLabel,
  ScaleLogEvent,
  StateLineLogEvent,
  Vehicle,
  VehicleInspectionLogEvent,
} from './index.ts';

const semiTruck = new DriverVehicle({
  vehicleType: 'SemiTruck',
  vehicleLicensePlate: 'AB12',
  vehicleId: 'T7',
});
const delivery = new DriverCargoManifest().toDeliveryEvent();
delivery.manifest = new CargoManifest({ product: 'Eggs', shipper: 'Farm Co', billNumber: '42' });

test.each<[LogEvent, row: string[], remark: string, warning: string, underIcon: string | undefined]>([
  [new DutyStatusLogEvent({ city: 'Dallas' }), ['Off Duty', 'Dallas', ''], 'Duty Status', '', undefined],
  [
    new FuelLogEvent({ fuelAmount: 20, fuelAmountUnits: 'GALLON', totalCost: 80.5 }),
    ['Fueling', '20 GALLONS', '$80.50'],
    'Fueling',
    'Fuel',
    'Fueling',
  ],
  [
    new StateLineLogEvent({ stateExiting: 'IL', stateEntering: 'IN' }),
    ['State Line', 'IL into IN', ''],
    'State Line IL into IN',
    'State Line',
    'State Line',
  ],
  [
    new VehicleInspectionLogEvent(),
    ['Vehicle Inspection', '0 issues detected.', ''],
    'Vehicle Inspection',
    'Vehicle Inspection',
    'Inspection',
  ],
  [new CommentLogEvent({ type: 'WashTicket' }), ['Document', '', 'Wash Ticket'], 'Comment', '', 'Document'],
  [new ScaleLogEvent({ axleOne: 900, units: 'LBS' }), ['Scale', '', '900 LBS'], 'Scale', 'Scale', undefined],
  [delivery, ['Cargo Delivery', 'Eggs / Farm Co', '42'], 'Cargo Delivery', 'Cargo Delivery', 'Delivery'],
  [
    new DriverTrip({ tripNumber: '7' }).toEndEvent(),
    ['End of trip', 'Trip #: 7', ''],
    '',
    'End of Trip',
    'Trip End',
  ],
  [
    semiTruck.toDropOffEvent(),
    ['DropOff SemiTruck', 'AB12', 'T7'],
    'Vehicle Dropoff',
    'DROPOFF SEMITRUCK',
    'DropOff',
  ],
  [new DriverVehicle().toPickupEvent(), ['Pickup', '', ''], 'Vehicle Pickup', 'PICKUP ', undefined],
  [new LocationLogEvent(), ['Unknown', 'LocationLogEvent', ''], '', '', undefined],
])('%s', (event, row, remark, warning, underIcon) => {
  const kind = recordKind(event);
  expect([kind.title(event), ...kind.details(event)]).toEqual(row);
  expect(kind.remark(event)).toBe(remark);
  expect(recordLabel(event)).toBe(warning);
  expect(kind.timeline(event)?.label).toBe(underIcon);
});

test('a derived event leads to the record from which it was made', () => {
  const events = [delivery, semiTruck.toPickupEvent(), new DriverTrip().toStartEvent(), new FuelLogEvent()];
  const sources = [DriverCargoManifest, DriverVehicle, DriverTrip, LogEvent];
  expect(events.map((event) => recordKind(event).source)).toEqual(sources);
});

test('a vehicle event without type takes the icon of its vehicle', () => {
  const event = new DriverVehicle().toPickupEvent();
  event.vehicle = new Vehicle({ type: 'Bus' });
  expect(recordKind(event).timeline(event)?.icon).toBe('bus');
});

test.each<[figures: Partial<RevenueLogEvent>, text: string]>([
  [{ type: 'RatePerMile', totalDistance: 500, distanceRate: 1.25 }, 'Total revenue: $625.00'],
  [{ type: 'RatePerHour', hourlyRate: 20, hours: 0.5 }, '$10.00 total'],
  [
    { type: 'PercentageOfGross', gross: 2000, percentage: 25, totalDistance: 400, distanceUnits: 'MILE' },
    '$1.25/Mi.',
  ],
  [{ type: 'FixedPay', gross: 2000, percentage: 25, totalDistance: 400, distanceUnits: 'KM' }, '$5.00/Km.'],
  [{ type: 'FixedPay', gross: 2000, totalDistance: 0, distanceUnits: 'KM' }, ''],
  [{ type: 'FixedPay', gross: 2000, totalDistance: 400 }, ''],
  [{ type: 'RatePerHour', hourlyRate: 20 }, ''],
])('the row of revenue %j reads "%s"', (figures, text) => {
  const event = new RevenueLogEvent(figures);
  expect(recordKind(event).details(event)[0]).toBe(text);
});

test('the remarks of a status go on with the records made meanwhile', () => {
  const status = new DutyStatusLogEvent({ comments: 'fog' });
  const records = [new FuelLogEvent(), new DriverTrip().toStartEvent(), new CommentLogEvent()];
  expect(commentsWithRecords(status, records)).toBe('fog, Fueling, Comment');
  expect(commentsWithRecords(new DutyStatusLogEvent(), records)).toBe('Fueling, Comment');
});
