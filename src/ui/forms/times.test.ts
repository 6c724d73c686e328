import { expect, test } from 'vitest';
import {
  CargoLogEvent,
  type DutyStatus,
  DutyStatusLogEvent,
  type LogEvent,
  type RecordClass,
  StateLineLogEvent,
  VehicleLogEvent,
} from '../../records/index.ts';
import { at, event, TestPhone, zone } from '../../services/testing/phone.ts';
import { formatInZone } from '../../time/formats.ts';
import { minuteMs } from '../../time/zones.ts';
import type { AppServices } from '../AppServices.ts';
import { timeOfNewRecord } from './times.ts';

const quarter = 15 * minuteMs;

/** At 12:10, by a log that counts in quarters of an hour. */
function proposed(kind: RecordClass<LogEvent>, change: [DutyStatus, string], passed: string | null): string {
  const { cache, clock } = new TestPhone();
  clock.advance(at('20 12:10') - clock.now());
  cache.add(event(DutyStatusLogEvent, { time: at('20 06:00'), status: 'OffDuty' }));
  const [status, time] = change;
  cache.add(event(DutyStatusLogEvent, { time: at(`20 ${time}`), status }));
  const selected = passed && event(DutyStatusLogEvent, { time: at(`20 ${passed}`) });
  const app = {
    cache,
    clock,
    dates: {
      getTerminalTimeZone: () => zone,
      roundTime: (time: number) => Math.round(time / quarter) * quarter,
    },
    selectedDutyStatusEvent: { getSelected: () => selected },
  } as unknown as AppServices;
  return formatInZone('HH:mm', timeOfNewRecord(app, kind).time, zone);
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
)('%s', (_name, kind, change, time, passed) => {
  expect(proposed(kind, change, passed ?? null)).toBe(time);
});
