import { expect, test } from 'vitest';
import { Carrier, DriverLog, DriverTerminal, DutyStatusLogEvent, Terminal } from '../../records/index.ts';
import { HoursOfServiceManager } from '../../services/hours/HoursOfServiceManager.ts';
import { SendLogParameters } from '../../services/selections.ts';
import { at, driverUuid, event, TestPhone, zone } from '../../services/testing/phone.ts';
import type { AppServices } from '../../ui/AppServices.ts';
import { logPosts } from './logPosts.ts';

const days = (start: string, end: string) => ({
  start: Temporal.PlainDate.from(`2024-05-${start}`),
  end: Temporal.PlainDate.from(`2024-05-${end}`),
});

/** A driver who left one carrier as the 19th began and works for another since. */
function openPhone() {
  const phone = new TestPhone();
  const { cache } = phone;
  for (const [name, from, to] of [
    ['old', '01 00:00', '19 00:00'],
    ['new', '18 12:00', null],
  ] as const) {
    cache.add(new Carrier({ uuid: name, name, assetId: name, accountId: name }));
    cache.add(new Terminal({ uuid: `${name} yard`, carrierUuid: name, assetId: name, accountId: name }));
    const link = { carrierUuid: name, terminalUuid: `${name} yard`, driverCarrierId: `17 ${name}` };
    cache.add(
      new DriverTerminal({ ...link, driverUuid, dateCreated: at(from), dateTerminated: to && at(to) }),
    );
  }
  cache.add(
    new DriverTerminal({ driverUuid, carrierUuid: 'unknown', terminalUuid: 'unknown', dateCreated: 0 }),
  );
  for (const [time, status] of [
    ['18 20:00', 'SleeperBerth'],
    ['19 07:00', 'Driving'],
    ['19 23:59', 'OffDuty'],
  ] as const) {
    cache.add(event(DutyStatusLogEvent, { time: at(time), status }));
  }
  const sendLogParameters = new SendLogParameters();
  const app = {
    cache,
    sendLogParameters,
    dates: { getTerminalTimeZone: () => zone },
    hos: new HoursOfServiceManager(phone as never),
    driverLogs: {
      getOrCreateLog: (time: number, timezone: string) =>
        new DriverLog({ time, timezone, assetUuid: driverUuid }),
    },
  } as unknown as AppServices;
  return { app, cache, sendLogParameters };
}

test('each day of the range has its post, with the carriers of that day and its history in time order', () => {
  const { app } = openPhone();
  const posts = logPosts(app, days('18', '20')).map(
    ({ carriers, driverCarrierIds, events, log, startingStatus, terminals }) => [
      log?.time === null ? null : new Date(log?.time ?? 0).toISOString(),
      startingStatus,
      events?.map(({ status }) => status),
      carriers?.map(({ name }) => name),
      terminals?.map(({ uuid }) => uuid),
      driverCarrierIds,
    ],
  );
  const sleeping = 'SleeperBerth';
  expect(posts).toEqual([
    [
      '2024-05-18T05:00:00.000Z',
      'OffDuty',
      [sleeping],
      ['old', 'new'],
      ['old yard', 'new yard'],
      ['17 old', '17 new'],
    ],
    [
      '2024-05-19T05:00:00.000Z',
      sleeping,
      [sleeping, 'Driving', 'OffDuty'],
      ['new'],
      ['new yard'],
      ['17 new'],
    ],
    [
      '2024-05-20T05:00:00.000Z',
      'OffDuty',
      [sleeping, 'Driving', 'OffDuty'],
      ['new'],
      ['new yard'],
      ['17 new'],
    ],
  ]);
});

test('a day begins with the status that the history ends with, also when two phones changed it at one instant', () => {
  const { app, cache } = openPhone();
  cache.add(event(DutyStatusLogEvent, { time: at('19 23:59'), status: 'OnDutyNotDriving' }));
  const [post] = logPosts(app, days('20', '20'));
  expect(post?.startingStatus).toBe(post?.events?.at(-1)?.status);
});

test('a chosen carrier counts on every day, whatever its dates', () => {
  const { app, cache, sendLogParameters } = openPhone();
  Object.assign(sendLogParameters, { terminal: cache.list(DriverTerminal)[0], format: 'Format 000' });
  const [post, ...others] = logPosts(app, days('20', '20'));
  expect(others).toEqual([]);
  expect([post?.format, post?.carriers?.map(({ name }) => name)]).toEqual(['Format 000', ['old']]);
});
