import { expect, test } from 'vitest';
import {
  CargoLogEvent,
  type DutyStatus,
  DutyStatusLogEvent,
  FuelLogEvent,
  type LogEvent,
  type RecordClass,
  StateLineLogEvent,
  VehicleLogEvent,
} from '../../records/index.ts';
import { at, event, TestPhone, zone } from '../../services/testing/phone.ts';
import { formatInZone } from '../../time/formats.ts';
import { minuteMs } from '../../time/zones.ts';
import type { AppServices } from '../AppServices.ts';
import { timeOfNewRecord, timeOfNewStatus } from './proposedTimes.ts';

const quarter = 15 * minuteMs;

/** A log that counts in quarters of an hour, with a change of status. */
function logAt(now: string, [status, time]: [DutyStatus, string], passed: string | null = null): AppServices {
  const { cache, clock } = new TestPhone();
  clock.advance(at(`20 ${now}`) - clock.now());
  cache.add(event(DutyStatusLogEvent, { time: at('20 06:00'), status: 'OffDuty' }));
  cache.add(event(DutyStatusLogEvent, { time: at(`20 ${time}`), status }));
  const selected = passed && event(DutyStatusLogEvent, { time: at(`20 ${passed}`) });
  return {
    cache,
    clock,
    dates: {
      getTerminalTimeZone: () => zone,
      roundTime: (time: number) => Math.round(time / quarter) * quarter,
    },
    selectedDutyStatusEvent: { getSelected: () => selected },
  } as unknown as AppServices;
}

test.each<[name: string, RecordClass<LogEvent>, change: [DutyStatus, string], time: string, passed?: string]>(
  [
    ['a record is made now', CargoLogEvent, ['OnDutyNotDriving', '12:00'], '12:10'],
    ['or after the change that it is about', CargoLogEvent, ['OnDutyNotDriving', '12:00'], '08:01', '08:00'],
    ['a load, after going on duty for it', CargoLogEvent, ['OnDutyNotDriving', '12:15'], '12:16'],
    ['a state line, before that', StateLineLogEvent, ['OnDutyNotDriving', '12:15'], '12:10'],
    ['a vehicle, at any time', VehicleLogEvent, ['OnDutyNotDriving', '12:15'], '12:10'],
    ['a load, before a change entered for later', CargoLogEvent, ['OnDutyNotDriving', '14:00'], '12:10'],
  ],
)('%s', (_name, _kind, change, time, passed) => {
  const proposed = timeOfNewRecord(logAt('12:10', change, passed)).time;
  expect(formatInZone('HH:mm', proposed, zone)).toBe(time);
});

test.each<[name: string, now: string, record: [RecordClass<LogEvent>, string] | null, time: string]>([
  ['a change of status is rounded', '12:06', null, '12:00'],
  ['but not to before what was done until then', '12:06', [FuelLogEvent, '12:04'], '12:05'],
  ['nor to the same minute', '12:04', [FuelLogEvent, '12:04'], '12:05'],
  ['what lies further back is of no concern', '12:06', [FuelLogEvent, '11:59'], '12:00'],
  ['nor is what was wrong before', '12:06', [StateLineLogEvent, '12:04'], '12:00'],
  ['rounded up, it follows anyway', '12:09', [FuelLogEvent, '12:08'], '12:15'],
])('%s', (_name, now, record, time) => {
  const app = logAt(now, ['OnDutyNotDriving', '11:00']);
  if (record) app.cache.add(event(record[0], { time: at(`20 ${record[1]}`) }));
  expect(formatInZone('HH:mm', timeOfNewStatus(app), zone)).toBe(time);
});
