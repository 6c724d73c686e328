import { expect, test } from 'vitest';
import { DutyStatusLogEvent, FuelLogEvent, type LogEvent, logEventItems, VehicleLogEvent } from './index.ts';

test('records belong to the status in force, at the time of a change to the new one', () => {
  const at = <E extends LogEvent>(event: E, time: string) => {
    event.time = Date.parse(`2024-05-01T${time}Z`);
    event.comments = time;
    return event;
  };
  const [beforeAll, atChange, later] = ['05:00', '08:00', '09:30'].map((time) =>
    at(new FuelLogEvent(), time),
  );
  const events = [
    at(new DutyStatusLogEvent({ status: 'Driving', city: 'Dallas' }), '08:00'),
    at(new DutyStatusLogEvent({ status: 'OffDuty' }), '06:00'),
  ];
  const end = Date.parse('2024-05-01T10:00:30Z');
  const items = logEventItems([later, atChange, beforeAll, ...events] as LogEvent[], end);
  expect(items.map(({ status, duration, remarkEvents }) => [status, duration, remarkEvents])).toEqual([
    ['OffDuty', 7_200_000, []],
    ['Driving', 7_200_000, [atChange, later]],
  ]);
  expect(items[1]).toMatchObject({
    city: 'Dallas',
    remarks: '08:00',
    dutyStatusLogEvent: events[0],
    fake: false,
  });
});

test('what was recorded beside a change that was rounded belongs to the status of its tap', () => {
  const at = (time: string) => Date.parse(`2024-05-01T${time}Z`);
  const changes = (
    [
      ['SleeperBerth', '00:00'],
      ['OnDutyNotDriving', '05:00'],
      ['Driving', '05:15'],
    ] as const
  ).map(([status, time]) => new DutyStatusLogEvent({ status, time: at(time) }));
  const records = ['04:40', '04:53', '05:17', '05:30'].map(
    (comments) => new FuelLogEvent({ time: at(comments), comments }),
  );
  const pickup = new VehicleLogEvent({ time: at('04:54'), comments: 'truck' });
  const items = logEventItems([...changes, ...records, pickup], at('06:00'));
  expect(items.map(({ remarkEvents }) => remarkEvents?.map(({ comments }) => comments))).toEqual([
    ['04:40'],
    ['04:53', 'truck', '05:17'],
    ['05:30'],
  ]);
});

test('of two changes at one instant, made on two phones, the one in force has the time that follows', () => {
  const changes = (['Driving', 'OffDuty'] as const).map(
    (status) => new DutyStatusLogEvent({ status, time: 0 }),
  );
  expect(logEventItems(changes, 60_000).map(({ status, duration }) => [status, duration])).toEqual([
    ['OffDuty', 0],
    ['Driving', 60_000],
  ]);
});
