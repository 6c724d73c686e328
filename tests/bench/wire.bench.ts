import { Driver, DriverTrip, DutyStatusLogEvent, FuelLogEvent } from '../../src/records/index.ts';
import { decodeMessages, encodeMessage, message } from '../../src/wire/index.ts';
import type { Comparison } from './run.ts';

/** As many records as a driver's phone holds, in the mix that a synchronisation carries. */
const records = Array.from({ length: 5000 }, (_, index) => {
  const common = { id: 1_000_000_000 + index, uuid: `driver@account-${index}` };
  const event = {
    ...common,
    assetUuid: 'driver@account',
    timezone: 'America/Chicago',
    time: 1_750_000_000_000 + index * 1_800_000,
    lastModified: 1_750_000_000_000,
    comments: index % 3 === 0 ? 'Waited for the dock 4/5' : null,
  };
  const position = { latitude: 41.8781 + index / 1e4, longitude: -87.6298 - index / 1e4 };
  switch (index % 8) {
    case 0:
      return new FuelLogEvent({ ...event, ...position, type: 'Diesel', totalCost: 512.4 });
    case 1:
      return new DriverTrip({ ...common, driverUuid: 'driver@account', startTime: event.time });
    case 2:
      return new Driver({ ...common, firstName: 'José', lastName: 'Miller', dateOfBirth: -86_400_000 });
    default:
      return new DutyStatusLogEvent({
        ...event,
        ...position,
        status: 'Driving',
        city: 'Chicago',
        state: 'IL',
        odometer: 250_000.5 + index,
        odometerUnits: 'mi',
      });
  }
});
const encoded = `[${encodeMessage(message({ MethodReply: records }))}]`;
/** What the network needs; without it, a long text is put together only when somebody reads it. */
const bytes = (text: string) => new TextEncoder().encode(text);
const plain = JSON.stringify(records);

export const comparisons: readonly Comparison[] = [
  {
    name: 'encoding 5,000 records against JSON.stringify',
    measured: () => bytes(encodeMessage(message({ MethodReply: records }))),
    against: () => bytes(JSON.stringify(records)),
  },
  {
    name: 'decoding them against JSON.parse of the same records as plain JSON',
    measured: () => decodeMessages(encoded),
    against: () => JSON.parse(plain),
  },
  {
    name: 'decoding them against JSON.parse of the same text',
    measured: () => decodeMessages(encoded),
    against: () => JSON.parse(encoded),
  },
];
