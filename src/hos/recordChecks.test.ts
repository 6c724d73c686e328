import { describe, expect, test } from 'vitest';
import {
  CommentLogEvent,
  ExpenseLogEvent,
  FuelLogEvent,
  ScaleLogEvent,
  StateLineLogEvent,
} from '../records/classes.ts';
import { DutyStatusLogEvent } from '../records/DutyStatusLogEvent.ts';
import { hourMs, minuteMs } from '../time/zones.ts';
import { recordViolations, speedViolations, wrongStatusOf } from './recordChecks.ts';

describe('speed', () => {
  const drive = (miles: number | null, minutes: number, odometerUnits = 'MILE', start = 1) => {
    const at = (minute: number) => ({ time: (start + minute) * minuteMs });
    return [
      new DutyStatusLogEvent({ ...at(0), status: 'Driving', odometer: 1000, odometerUnits: 'MILE' }),
      new DutyStatusLogEvent({ ...at(0.5), status: 'Driving', odometer: null }),
      new DutyStatusLogEvent({ ...at(minutes), status: 'OffDuty', odometer: miles, odometerUnits }),
    ];
  };
  const cases: [
    name: string,
    events: DutyStatusLogEvent[],
    isMetric: boolean,
    expected: (string | null)[],
  ][] = [
    ['75 miles in an hour', drive(1075, 60), false, []],
    ['a little more', drive(1075.5, 60), false, ['Speed violation 75 MPH.']],
    ['shown in kilometres', drive(1080, 60), true, ['Speed violation 128 KmH.']],
    ['readings in two units', drive(1001 / 0.621371192237, 60, 'KM'), false, []],
    ['two readings at one instant', drive(1100, 0), false, []],
    ['no reading at the end', drive(null, 60), false, []],
    [
      '24 miles in 27 minutes, of which the quarters of an hour leave 15',
      drive(1024, 15, 'MILE', 0),
      false,
      [],
    ],
    ['more than that explains', drive(1040, 15, 'MILE', 0), false, ['Speed violation 80 MPH.']],
    [
      'seven minutes right after a change that was rounded up',
      [new DutyStatusLogEvent({ time: 0, status: 'OffDuty' }), ...drive(1007, 1)],
      false,
      [],
    ],
    [
      'seven minutes right after a rest of whole quarters of an hour',
      [new DutyStatusLogEvent({ time: -44 * minuteMs, status: 'OffDuty' }), ...drive(1007, 1)],
      false,
      [],
    ],
    [
      'the same after a move in the yard that was rounded, too, and left the number as it stood',
      [...drive(1000, 15, 'MILE', 0), ...drive(1035, 2, 'MILE', 30)],
      false,
      [],
    ],
    [
      'the same after a drive whose end nobody has read',
      [
        new DutyStatusLogEvent({ time: -hourMs, status: 'Driving', odometer: 980 }),
        new DutyStatusLogEvent({ time: -hourMs / 2, status: 'OffDuty' }),
        ...drive(1000, 11),
        ...drive(1014, 5, 'MILE', 20),
      ],
      false,
      [],
    ],
    [
      'a number that was mistyped, as the next one tells',
      [...drive(9050, 60), ...drive(1100, 60, 'MILE', 120).slice(2)],
      false,
      [],
    ],
    ['an end that was not rounded', drive(1030, 14), false, ['Speed violation 83 MPH.']],
  ];
  test.each(cases)('%s', (_name, events, isMetric, expected) =>
    expect(speedViolations(events, isMetric ? 121 : 75, isMetric).map(({ message }) => message)).toEqual(
      expected,
    ),
  );

  test('another truck is judged by its own readings', () => {
    const [first, second] = [drive(null, 60), drive(72_925, 60, 'MILE', 122)];
    Object.assign(second[0] ?? {}, { odometer: 72_830 });
    const found = speedViolations([...first, ...second], 75, false, [90 * minuteMs]);
    expect(found.map(({ message }) => message)).toEqual(['Speed violation 95 MPH.']);
  });
});

describe('records made under an unsuitable duty status', () => {
  const statuses = [
    new DutyStatusLogEvent({ time: 4 * hourMs, status: 'OnDutyNotDriving' }),
    new DutyStatusLogEvent({ time: 2 * hourMs, status: 'Driving' }),
  ];
  const at = (hours: number, minutes = 0) => ({
    time: hours * hourMs + minutes * minuteMs,
    timezone: 'America/Chicago',
  });

  test('are told with the status that suits them', () => {
    const records = [
      new FuelLogEvent(at(1)),
      new ExpenseLogEvent({ ...at(1), category: 'Meals' }),
      new ScaleLogEvent(at(3)),
      new StateLineLogEvent(at(3)),
      new CommentLogEvent(at(3)),
      new ScaleLogEvent(at(5)),
      new StateLineLogEvent(at(5)),
    ];
    const found = recordViolations(records, statuses);
    expect(found.map(({ message }) => message)).toEqual([
      'You have Fuel with a duty status of Off Duty. We recommend changing your  duty status to On Duty, or changing your record date & time.',
      'You have Scale with a duty status of Driving. We recommend changing your  duty status to On Duty, or changing your record date & time.',
      'You have State Line with a duty status of On Duty Not Driving. We recommend changing your  duty status to Driving, or changing your record date & time.',
    ]);
    expect(found[0]).toMatchObject({
      short_message: 'R',
      violation_type: 'Record',
      violation_end_time: hourMs + minuteMs,
      violationEndTimezone: 'America/Chicago',
    });
  });

  test.each([
    ['eight minutes before its status', new StateLineLogEvent(at(1, 52)), 'OffDuty'],
    ['seven minutes before', new StateLineLogEvent(at(1, 53)), null],
    ['seven minutes after', new StateLineLogEvent(at(4, 7)), null],
    ['eight minutes after', new StateLineLogEvent(at(4, 8)), 'OnDutyNotDriving'],
  ])('are none where a rounded change explains it: %s', (_name, record, status) =>
    expect(wrongStatusOf(record, statuses)).toBe(status),
  );
});
