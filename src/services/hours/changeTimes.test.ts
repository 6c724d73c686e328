import { expect, test } from 'vitest';
import { inTimeOrder } from '../../hos/duty.ts';
import { changes } from '../../hos/testing/logDays.ts';
import {
  DriverSetting,
  type DutyStatus,
  DutyStatusLogEvent,
  DutyStatusNotification,
  type Long,
  shortStatus,
} from '../../records/index.ts';
import { formatInZone } from '../../time/formats.ts';
import { minuteMs } from '../../time/zones.ts';
import type { LogCache } from '../cache/LogCache.ts';
import { at, driverUuid, event, TestPhone, zone } from '../testing/phone.ts';
import { addProposed, addReported, statusAfterRest, timeOfNewStatus } from './changeTimes.ts';
import { toLogEvent } from './notificationEvents.ts';

/** A phone whose log has these taps from then on: "DR 0:17 SB 0:00". */
function phoneWith(taps: string, start: string): TestPhone {
  const phone = new TestPhone();
  for (const { status, time } of inTimeOrder(changes(taps, at(start), zone)))
    phone.cache.add(event(DutyStatusLogEvent, { status, time }));
  return phone;
}

/** "DR 06:00 ON 08:30" */
const logOf = (cache: LogCache) =>
  inTimeOrder(cache.dutyStatusEvents())
    .map(({ status, time }) => `${shortStatus(status)} ${formatInZone('HH:mm', time, zone)}`)
    .join(' ');

const reported = (status: DutyStatus, time: string, id: Long = 5) =>
  toLogEvent(
    new DutyStatusNotification({ id, time: at(time), timezone: zone, status }),
    driverUuid,
  ) as DutyStatusLogEvent;

function timeOfTap({ cache, clock }: TestPhone, now: string, { minutes = 15, limit = '' } = {}): string {
  clock.advance(at(now) - clock.now());
  const step = minutes * minuteMs;
  const dates = { roundTime: (time: number) => Math.round(time / step) * step };
  const hos = { nextViolation: () => (limit ? at(limit) : null) };
  return formatInZone('HH:mm', timeOfNewStatus({ cache, clock, dates, hos }), zone);
}

test.each<[name: string, log: string, now: string, time: string, more?: Parameters<typeof timeOfTap>[2]]>([
  ['a change takes the nearest quarter of an hour', 'ON 0:00', '20 20:07', '20:00'],
  ['which may lie ahead', 'ON 0:00', '20 20:08', '20:15'],
  ['or on the next day', 'ON 0:00', '20 23:53', '00:00'],
  ['or the minute, as the driver has chosen', 'ON 0:00', '20 20:08', '20:08', { minutes: 1 }],

  [
    'where another change has the quarter, it takes the present minute',
    'ON 0:15 DR 0:00',
    '20 18:17',
    '18:17',
  ],
  ['or the one after a change that lies ahead', 'ON 0:15 DR 0:00', '20 18:09', '18:16'],
  ['whichever way it came there', 'ON 0:15 DR 0:01 ON 0:00', '20 18:10', '18:17'],
  ['also in a log by minutes', 'ON 0:17 DR 0:00', '20 18:17', '18:18', { minutes: 1 }],
  ['a change that is stored for later is of no concern', 'ON 0:30 DR 0:00', '20 18:09', '18:15'],

  ['a rest keeps its quarters', 'DR 0:15 SB 0:00', '21 04:18', '04:15'],
  ['also one that began off the quarters', 'DR 0:17 SB 0:00', '21 04:12', '04:17'],
  ['and its part in the berth', 'DR 0:15 OF 0:02 SB 0:00', '21 02:18', '02:17'],
  ['a log by minutes gives none away', 'DR 0:17 SB 0:00', '21 04:16', '04:16', { minutes: 1 }],
  ['but that for which the rest had to wait', 'DR 0:16 ON 0:01 SB 0:00', '21 04:16', '04:17', { minutes: 1 }],

  ['a drive is not rounded past its limit', 'DR 0:00', '21 04:54', '04:54', { limit: '21 04:59' }],
  ['nor is a start rounded up to it', 'ON 0:00', '21 04:54', '04:54', { limit: '21 05:00' }],
  ['a later limit is of no concern', 'DR 0:00', '21 04:54', '05:00', { limit: '21 05:01' }],
])('%s', (_name, log, now, time, more) => {
  expect(timeOfTap(phoneWith(log, '20 18:00'), now, more)).toBe(time);
});

test.each([5, 2 ** 40, 2n ** 63n - 1n])(
  'beside reports of an engine device each tap has its own minute, whatever id they have: %s',
  (id) => {
    const phone = phoneWith('ON 0:45 DR 0:00', '20 18:00');
    phone.cache.add(reported('Driving', '20 18:41:20', id));
    expect(timeOfTap(phone, '20 20:08')).toBe('20:08');
  },
);

test.each([
  [
    'the driver has yet to accept one',
    new DutyStatusNotification({ time: at('20 18:41'), status: 'Driving' }),
  ],
  [
    'the phone has yet to hear of the first one',
    new DriverSetting({ key: 'automatic.logging', value: 'Automatic' }),
  ],
])('so it has while %s', (_name, record) => {
  const phone = phoneWith('ON 0:45 DR 0:00', '20 18:00');
  phone.cache.add(record);
  expect(timeOfTap(phone, '20 20:08')).toBe('20:08');
});

test('a rest has back the minute of a stop that another version has stored to the second', () => {
  const phone = phoneWith('OF 0:00', '20 18:01');
  const time = at('20 18:00:20');
  phone.cache.add(Object.assign(reported('OnDutyNotDriving', '20 18:00:20'), { time }));
  expect(timeOfTap(phone, '20 18:30')).toBe('18:31');
});

test('a report has the uuid under which phones and servers know it already', () => {
  expect(reported('Driving', '20 08:15:20').uuid).toBe('NZDANZC=-0000000018F96246A405');
});

test.each<[name: string, taps: string, status: DutyStatus, time: string, log: string]>([
  ['"On Duty" comes before the drive', 'OF 2:15 ON 0:00', 'Driving', '08:08', 'OF 06:00 ON 08:07 DR 08:08'],
  ['also in its minute', 'OF 2:15 ON 0:00', 'Driving', '08:15', 'OF 06:00 ON 08:14 DR 08:15'],
  ['if that is free', 'ON 2:07 OF 0:08 ON 0:00', 'Driving', '08:08', 'ON 06:00 OF 08:07 DR 08:08'],
  ['and no other drive has it', 'DR 2:08 ON 0:00', 'Driving', '08:08', 'DR 06:00 DR 08:08'],
  [
    'nor a rest that would lack it',
    'ON 1:37 OF 0:31 ON 0:00',
    'Driving',
    '08:07',
    'ON 06:00 OF 07:37 DR 08:07',
  ],
  ['nor a night in the berth', 'OF 0:08 SB 10:00 ON 0:00', 'Driving', '16:08', 'OF 06:00 SB 06:08 DR 16:08'],
  ['also from the next minute', 'OF 2:09 ON 0:00', 'Driving', '08:08', 'OF 06:00 ON 08:07 DR 08:08'],
  [
    'also at the end of a rest off the quarters',
    'ON 2:07 OF 0:15 ON 0:00',
    'Driving',
    '08:16',
    'ON 06:00 OF 08:07 ON 08:15 DR 08:16',
  ],
  ['but not from further away', 'OF 2:30 ON 0:00', 'Driving', '08:21', 'OF 06:00 DR 08:21 ON 08:30'],
  ['nor where it was not rounded', 'OF 2:13 ON 0:00', 'Driving', '08:08', 'OF 06:00 DR 08:08 ON 08:13'],
  ['a rest alone stays', 'DR 2:15 OF 0:00', 'Driving', '08:08', 'DR 06:00 DR 08:08 OF 08:15'],
  [
    'unless it has the minute of the drive',
    'ON 2:08 OF 0:00',
    'Driving',
    '08:08',
    'ON 06:00 OF 08:07 DR 08:08',
  ],

  [
    'a rest comes after the stop',
    'DR 2:15 OF 0:00',
    'OnDutyNotDriving',
    '08:18',
    'DR 06:00 ON 08:18 OF 08:19',
  ],
  ['also by a slow clock', 'DR 2:17 OF 0:00', 'OnDutyNotDriving', '08:20', 'DR 06:00 ON 08:20 OF 08:21'],
  ['also one in its minute', 'DR 2:15 SB 0:00', 'OffDuty', '08:15', 'DR 06:00 OF 08:15 SB 08:16'],
  ['but not from further away', 'DR 2:15 OF 0:00', 'OnDutyNotDriving', '08:24', 'DR 06:00 OF 08:15 ON 08:24'],
  [
    'nor does it go past the next change',
    'DR 2:15 OF 0:04 SB 0:00',
    'OnDutyNotDriving',
    '08:18',
    'DR 06:00 ON 08:18 SB 08:19',
  ],
  ['so does work', 'DR 2:15 ON 0:00', 'OffDuty', '08:15', 'DR 06:00 OF 08:15 ON 08:16'],
  ['unless it was noticed', 'DR 2:15 ON 0:00', 'OnDutyNotDriving', '08:15', 'DR 06:00 ON 08:15'],
  [
    'work that was tapped earlier stays',
    'DR 2:15 ON 0:00',
    'OnDutyNotDriving',
    '08:18',
    'DR 06:00 ON 08:15 ON 08:18',
  ],
  [
    'a drive that was tapped in its minute stands for the report',
    'ON 2:08 DR 0:00',
    'Driving',
    '08:08',
    'ON 06:00 DR 08:08',
  ],
  ['and so does one that was rounded', 'ON 2:15 DR 0:00', 'Driving', '08:08', 'ON 06:00 DR 08:08'],
  [
    'or had to wait behind "On Duty"',
    'OF 2:08 ON 0:01 DR 0:00',
    'Driving',
    '08:08',
    'OF 06:00 ON 08:07 DR 08:08',
  ],
  [
    'a drive ends in the minute in which it was tapped',
    'ON 2:08 DR 0:00',
    'OnDutyNotDriving',
    '08:08',
    'ON 06:00 ON 08:08',
  ],
  [
    'as does one that had to wait until the drive was over',
    'ON 2:08 ON 0:01 DR 0:00',
    'OnDutyNotDriving',
    '08:08',
    'ON 06:00 ON 08:08',
  ],
])('%s, whether it is reported once or twice: %s', (_name, taps, status, time, log) => {
  const { cache } = phoneWith(taps, '20 06:00');
  // A server that has forgotten the first sends it under another id.
  for (const id of [1, 2]) {
    expect(addReported(cache, reported(status, `20 ${time}:40`, id))).toBe(true);
    expect(logOf(cache)).toBe(log);
  }
});

test.each<[name: string, tap: DutyStatus, proposed: string, report: DutyStatus, log: string]>([
  ['a rest comes after the stop', 'OffDuty', '08:30', 'OnDutyNotDriving', 'DR 06:00 ON 08:30 OF 08:31'],
  ['also by a slow clock', 'OffDuty', '08:27', 'OnDutyNotDriving', 'DR 06:00 ON 08:30 OF 08:31'],
  ['the same is said once', 'OnDutyNotDriving', '08:30', 'OnDutyNotDriving', 'DR 06:00 ON 08:30'],
  [
    'work that has no minute gives way to the drive',
    'OnDutyNotDriving',
    '08:30',
    'Driving',
    'DR 06:00 DR 08:30',
  ],
  ['work of long ago stays', 'OnDutyNotDriving', '07:10', 'Driving', 'DR 06:00 ON 07:10 DR 08:30'],
])('%s, whether the report comes before "Done" or after it', (_name, status, proposed, noticed, log) => {
  for (const isEarly of [true, false]) {
    const { cache } = phoneWith('DR 0:00', '20 06:00');
    const report = () => addReported(cache, reported(noticed, '20 08:30:10'));
    if (isEarly) report();
    addProposed(cache, event(DutyStatusLogEvent, { status, time: at(`20 ${proposed}`), comments: 'Dock 5' }));
    if (!isEarly) report();
    expect(logOf(cache)).toBe(log);
    expect(cache.dutyStatusEvents().filter(({ comments }) => comments === 'Dock 5')).toHaveLength(1);
  }
});

test.each([
  ['has its odometer', 1120, 1120],
  ['leaves what the driver has typed where the device has none', null, 1000],
])('a report that takes the place of a tap %s', (_name, told, odometer) => {
  const { cache } = phoneWith('DR 2:08 ON 0:00', '20 06:00');
  for (const tap of cache.dutyStatusEvents())
    cache.update(Object.assign(tap.copy(), { odometer: 1000, odometerUnits: 'MILE' }));
  const report = { odometer: told, odometerUnits: 'MILE' };
  addReported(cache, Object.assign(reported('OnDutyNotDriving', '20 08:08:40'), report));
  expect(cache.dutyStatusEvents().map((change) => change.odometer)).toEqual([odometer, 1000]);
});

test('what was typed at a tap stays when a drive ends the rest in its place', () => {
  const { cache } = phoneWith('OF 0:30 ON 0:00', '20 06:00');
  for (const tap of cache.dutyStatusEvents())
    cache.update(Object.assign(tap.copy(), { comments: tap.status }));
  addReported(cache, reported('Driving', '20 06:30:40'));
  expect(cache.dutyStatusEvents()).toMatchObject([
    { status: 'Driving', comments: 'OnDutyNotDriving' },
    { status: 'OffDuty' },
  ]);
});

test.each<[heard: string, inForce: DutyStatus]>([
  ['Driving 10, OnDutyNotDriving 50', 'OnDutyNotDriving'],
  ['OnDutyNotDriving 50, Driving 10', 'OnDutyNotDriving'],
  ['OnDutyNotDriving 10, Driving 50', 'Driving'],
  ['Driving 50, OnDutyNotDriving 10', 'Driving'],
  ['OnDutyNotDriving 10, OnDutyNotDriving 50, Driving 30', 'OnDutyNotDriving'],
])(
  'of what is reported within a minute, the last one is in force, whichever is heard first: %s',
  (heard, inForce) => {
    const { cache } = new TestPhone();
    for (const [, status, second] of heard.matchAll(/(\w+) (\d+)/g))
      expect(addReported(cache, reported(status as DutyStatus, `20 08:15:${second}`))).toBe(true);
    expect(cache.dutyStatusEvents().map(({ status }) => status)).toEqual([inForce]);
  },
);

test('a move of some yards leaves the rest before it where it was', () => {
  const { cache } = phoneWith('OF 0:00', '20 08:00');
  addReported(cache, reported('Driving', '20 08:08:10'));
  addReported(cache, reported('OnDutyNotDriving', '20 08:08:50'));
  expect(cache.dutyStatusEvents()).toMatchObject([
    { status: 'OnDutyNotDriving', time: at('20 08:08') },
    { status: 'OffDuty', time: at('20 08:00') },
  ]);
});

test.each([
  ['', 'ON 2:08 SB 0:00', [], 'ON 06:00 ON 08:08 SB 08:09'],
  [', also after a stop at the gate', 'DR 2:08 SB 0:00', ['08:07:40'], 'DR 06:00 ON 08:08 SB 08:09'],
])('a rest that was tapped in the minute of such a move comes after it%s', (_name, taps, stops, log) => {
  const { cache } = phoneWith(taps, '20 06:00');
  for (const time of stops) addReported(cache, reported('OnDutyNotDriving', `20 ${time}`));
  addReported(cache, reported('Driving', '20 08:08:10'));
  addReported(cache, reported('OnDutyNotDriving', '20 08:08:30'));
  expect(logOf(cache)).toBe(log);
});

test('what was reported gives way to no other report', () => {
  const { cache } = new TestPhone();
  addReported(cache, reported('OnDutyNotDriving', '20 08:15'));
  addReported(cache, reported('Driving', '20 08:10'));
  expect(cache.dutyStatusEvents().map(({ status }) => status)).toEqual(['OnDutyNotDriving', 'Driving']);
});

test.each<[taps: string, told: string, shown: DutyStatus | null]>([
  ['OF 0:00', 'Driving 08:40 OnDutyNotDriving 11:50', 'OnDutyNotDriving'],
  ['OF 0:00', 'Driving 11:40', 'Driving'],
  ['OF 4:00 SB 0:00', 'Driving 08:40 OnDutyNotDriving 11:50', null],
  ['OF 0:00', 'OnDutyNotDriving 08:01', null],
  ['ON 0:00', 'Driving 08:40 OnDutyNotDriving 11:50', null],
  // He has driven for himself, and would not log that his work begins.
  ['OF 0:00', 'Driving 08:40 OnDutyNotDriving 09:00', null],
])('after "%s", and "%s" waits to be accepted, the driver reads %s', (taps, told, shown) => {
  const { cache, clock } = phoneWith(taps, '20 08:00');
  clock.advance(at('20 15:30') - clock.now());
  for (const [, status, time] of told.matchAll(/(\w+) (\S+)/g))
    cache.add(new DutyStatusNotification({ time: at(`20 ${time}`), status: status as DutyStatus }));
  expect(statusAfterRest(cache, clock.now())).toBe(shown);
});
