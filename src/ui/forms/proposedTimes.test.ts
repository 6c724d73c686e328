import { expect, test } from 'vitest';
import { inTimeOrder } from '../../hos/duty.ts';
import { changes } from '../../hos/testing/logDays.ts';
import { DutyStatusLogEvent, DutyStatusNotification } from '../../records/index.ts';
import { at, driverUuid, event, TestPhone, zone } from '../../services/testing/phone.ts';
import { toLogEvent } from '../../sync/notificationEvents.ts';
import { formatInZone } from '../../time/formats.ts';
import { minuteMs } from '../../time/zones.ts';
import type { AppServices } from '../AppServices.ts';
import { timeOfNewRecord, timeOfNewStatus } from './proposedTimes.ts';

/** A log whose changes begin at six in the evening: "DR 0:17 SB 0:00". */
function logAt(now: string, log: string, { minutes = 15, limit = '', passed = '' } = {}): AppServices {
  const { cache, clock } = new TestPhone();
  clock.advance(at(now) - clock.now());
  for (const { status, time } of inTimeOrder(changes(log, at('20 18:00'), zone)))
    cache.add(event(DutyStatusLogEvent, { status, time }));
  const step = minutes * minuteMs;
  return {
    cache,
    clock,
    dates: {
      getTerminalTimeZone: () => zone,
      roundTime: (time: number) => Math.round(time / step) * step,
      timeResolutionMinutes: () => minutes,
    },
    hos: { nextViolation: () => (limit ? at(limit) : null) },
    selectedDutyStatusEvent: { getSelected: () => passed && event(DutyStatusLogEvent, { time: at(passed) }) },
  } as unknown as AppServices;
}

test('a record is made now, or after the change that it is about', () => {
  const timeOf = (app: AppServices) => formatInZone('HH:mm', timeOfNewRecord(app).time, zone);
  expect(timeOf(logAt('20 20:10', 'ON 2:15 DR 0:00'))).toBe('20:10');
  expect(timeOf(logAt('20 20:10', 'ON 2:15 DR 0:00', { passed: '20 18:00' }))).toBe('18:01');
});

test.each<[name: string, log: string, now: string, time: string, more?: Parameters<typeof logAt>[2]]>([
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
  ['one that began off the quarters lasts until now', 'DR 0:17 SB 0:00', '21 04:18', '04:18'],
  ['off duty and in the berth alike', 'DR 0:17 OF 1:43 SB 0:00', '21 04:18', '04:18'],
  ['and gets two minutes that it lacks', 'DR 0:17 SB 0:00', '21 04:15', '04:17'],
  ['but not more', 'DR 0:18 SB 0:00', '21 04:15', '04:15'],
  ['unless the change before it took one', 'DR 0:17 ON 0:01 SB 0:00', '21 04:15', '04:18'],
  ['nor where no rule counts it', 'DR 0:02 OF 0:01 SB 0:00', '20 18:09', '18:15'],
  ['a log by minutes adds none', 'DR 0:17 SB 0:00', '21 04:16', '04:16', { minutes: 1 }],
  ['but that one', 'DR 0:16 ON 0:01 SB 0:00', '21 04:16', '04:17', { minutes: 1 }],
  ['eight hours in the berth stay eight', 'DR 0:15 OF 0:02 SB 0:00', '21 02:18', '02:18'],
  ['also where the rest began on a quarter just before', 'DR 0:15 OF 0:01 SB 0:00', '21 02:08', '02:16'],

  ['a drive is not rounded past its limit', 'DR 0:00', '21 04:54', '04:54', { limit: '21 04:59' }],
  ['but up to it', 'DR 0:00', '21 04:54', '05:00', { limit: '21 05:00' }],
])('%s', (_name, log, now, time, more) => {
  expect(formatInZone('HH:mm', timeOfNewStatus(logAt(now, log, more)), zone)).toBe(time);
});

test('between drives that an engine device reports, each change has its own minute', () => {
  const app = logAt('20 20:08', 'OF 0:00');
  const noticed = { id: 5, timezone: zone } as const;
  for (const [status, time] of [
    ['Driving', '20 18:31'],
    ['OnDutyNotDriving', '20 20:02'],
  ] as const) {
    const change = toLogEvent(new DutyStatusNotification({ ...noticed, status, time: at(time) }), driverUuid);
    if (change) app.cache.add(change);
  }
  expect(formatInZone('HH:mm', timeOfNewStatus(app), zone)).toBe('20:08');
});

test('a rest that an engine device has reported to the second is not a minute short', () => {
  const app = logAt('21 06:03', 'ON 0:00', { minutes: 1 });
  app.cache.add(event(DutyStatusLogEvent, { status: 'OffDuty', time: at('20 20:03') + 40_000 }));
  expect(formatInZone('HH:mm:ss', timeOfNewStatus(app), zone)).toBe('06:04:00');
});
