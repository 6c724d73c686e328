import { describe, expect, test } from 'vitest';
import type { DutyStatus } from '../records/DutyStatus.ts';
import { formatInZone } from '../time/formats.ts';
import { dayMs, hourMs, startOfDate } from '../time/zones.ts';
import type { HOSValidationResult } from './HOSSummary.ts';
import { messagesInRange } from './messages.ts';
import { chosenRuleSet } from './ruleSets.ts';
import { changes, storedSettings } from './testing/logDays.ts';
import { validate } from './validate.ts';

interface Circumstances {
  /** The judged day; the changes begin at midnight of the first of `days` days that end with it. */
  date: string;
  days: number;
  zone: string;
  /** Hours after the judged day's start; long past by default. */
  nowHours: number;
  statusAtDayStart: DutyStatus;
  settings: Record<string, string | null>;
}
const ordinary: Circumstances = {
  date: '2015-06-17',
  days: 1,
  zone: 'America/Chicago',
  nowHours: 1000,
  statusAtDayStart: 'OffDuty',
  settings: {},
};

function judge(log: string, special: Partial<Circumstances> = {}): HOSValidationResult {
  const { date, days, zone, nowHours, statusAtDayStart, settings } = { ...ordinary, ...special };
  const rules = chosenRuleSet(storedSettings(settings));
  if (!rules) throw new Error('No such rules');
  const day = Temporal.PlainDate.from(date);
  const start = startOfDate(day, zone);
  const events = changes(log, startOfDate(day.subtract({ days: days - 1 }), zone), zone);
  return validate(rules, start, zone, events, statusAtDayStart, start + nowHours * hourMs);
}

const timeIn = (zone: string, pattern: string) => (instant: number | null) =>
  instant === null ? null : formatInZone(pattern, instant % 1000 === 999 ? instant + 1 : instant, zone);

/** "11 18:30-20:00" for each violation that touches the judged day. */
function violations(log: string, special: Partial<Circumstances> = {}): string[] {
  const time = timeIn(special.zone ?? ordinary.zone, 'HH:mm');
  const { messages, summary } = judge(log, special);
  return messagesInRange(messages, summary.day, summary.events.at(-1)?.time ?? 0)
    .filter(({ violation_type }) => violation_type !== 'Rule')
    .map((one) => {
      const end = time(one.violation_end_time);
      return `${one.short_message} ${time(one.violation_start_time)}-${end === '00:00' ? '24:00' : end}`;
    });
}

/** "10 16:00 10 Hr off duty reset" for each notice. */
function notices(log: string, special: Partial<Circumstances> = {}): string[] {
  const time = timeIn(special.zone ?? ordinary.zone, 'HH:mm');
  return judge(log, special)
    .messages.filter(({ violation_type }) => violation_type === 'Info' || violation_type === 'Rule')
    .map((one) => `${one.short_message} ${time(one.violation_start_time)} ${one.message}`);
}

type Case = [name: string, log: string, expected: string[], special?: Partial<Circumstances>];
const cases = (settings: Record<string, string>, table: Case[]) =>
  test.each(table)('%s', (_name, log, expected, special = {}) =>
    expect(violations(log, { ...special, settings: { ...settings, ...special.settings } })).toEqual(expected),
  );

describe('USA 2014', () => {
  // The three limits, as drivers are taught them: after 10 hours off, 11 hours at the wheel within 14 hours, and
  // a break of half an hour before more than 8 have passed.
  cases({}, [
    ['seven hours, a break and four more', 'OF 10:00 ON 1:00 DR 7:00 OF 0:30 DR 4:00 OF 1:30', []],
    ['a minute more', 'OF 10:00 ON 1:00 DR 7:00 OF 0:30 DR 4:01 OF 1:29', ['11 22:30-22:31']],
    ['eight hours at a stretch, then a break', 'OF 10:00 DR 8:00 OF 0:30 DR 3:00 OF 2:30', []],
    ['three hours, a break, then eight', 'OF 10:00 DR 3:00 OF 0:30 DR 8:00 OF 2:30', []],
    ['a ninth hour without a break', 'OF 10:00 DR 9:00 OF 5:00', ['8 18:00-19:00']],
    ['a break of 29 minutes is none', 'OF 10:00 DR 5:00 OF 0:29 DR 4:00 OF 4:31', ['8 18:00-19:29']],
    [
      'short breaks count by the clock, also for who stops in time to work less than eight hours',
      'OF 10:00 DR 4:00 OF 0:20 DR 3:50 OF 5:50',
      ['8 18:00-18:10'],
    ],
    ['loading counts as work', 'OF 10:00 ON 6:00 DR 3:00 OF 5:00', ['8 18:00-19:00']],
    ['work without driving may go on', 'OF 10:00 DR 7:00 ON 6:00 OF 1:00', []],
    [
      'up at six, no driving after eight in the evening',
      'OF 6:00 ON 14:00 DR 1:00 OF 3:00',
      ['8 20:00-21:00', '14 20:00-21:00'],
    ],
    ['a long lunch does not stop the clock', 'OF 6:00 DR 3:00 OF 9:00 DR 3:00 OF 3:00', ['14 20:00-21:00']],
    ['ten hours off begin a new day', 'DR 6:00 OF 10:00 DR 8:00', []],
    [
      'a minute less does not',
      'DR 6:00 OF 9:59 DR 8:01',
      ['8 23:59-24:00', '11 20:59-24:00', '14 15:59-24:00'],
    ],
  ]);

  // 8 hours in the berth and 2 more off are worth 10, in either order. The hours then count from the end of the
  // first part, and the window leaves the berth out.
  describe('split sleeper berth', () => {
    cases({}, [
      ['eight hours in the berth, then two off', 'DR 6:00 SB 8:00 DR 5:00 OF 2:00 DR 3:00', []],
      ['eleven hours around the second part', 'DR 3:00 SB 8:00 DR 6:00 OF 2:00 DR 5:00', []],
      ['and no more', 'DR 2:00 SB 8:00 DR 6:00 OF 2:00 DR 6:00', ['11 23:00-24:00']],
      [
        'two hours off first: the berth stretches the window to 22 hours',
        'OF 17:00 ON 3:00 OF 2:00 DR 2:00 DR 2:00 ON 4:00 SB 8:00 DR 4:00 OF 0:30 DR 3:00 OF 2:30',
        ['14 20:00-21:30'],
        { days: 2 },
      ],
      ['off duty before the berth does not hide it', 'DR 6:00 OF 1:00 SB 8:00 DR 5:00 OF 2:00 DR 2:00', []],
      [
        'seven hours in the berth are too few',
        'DR 6:00 SB 7:00 DR 5:00 OF 3:00 DR 3:00',
        ['11 21:00-24:00', '14 14:00-18:00', '14 21:00-24:00'],
      ],
      [
        'the drive between the parts is judged with the hours before them too',
        'DR 8:00 SB 8:00 DR 4:00 OF 2:00 DR 2:00',
        ['11 19:00-20:00'],
      ],
    ]);
  });

  describe('more than a day', () => {
    const week = 'OF 8:00 ON 9:00 OF 7:00 '.repeat(6);
    cases({}, [
      [
        'a violation just after midnight is still there in the evening',
        'OF 12:00 DR 7:00 OF 0:30 DR 5:30 OF 10:00 DR 1:00 OF 10:00 DR 2:00',
        ['11 23:30-01:00'],
        { days: 2 },
      ],
      [
        'a drive that only the next day’s first change ended',
        'OF 24:00',
        ['8 08:00-24:00', '11 11:00-24:00', '14 14:00-24:00'],
        { days: 0, statusAtDayStart: 'Driving' },
      ],
      ['sixty hours in seven days', `${week}OF 8:00 DR 6:00 OF 10:00`, [], { days: 7 }],
      ['a minute more', `${week}OF 8:00 DR 6:01 OF 9:59`, ['60 14:00-14:01'], { days: 7 }],
      [
        'after 34 hours off the count begins anew',
        `ON 14:00 OF 34:00 ${'OF 8:00 ON 10:00 OF 6:00 '.repeat(4)}OF 12:00 DR 8:00 OF 4:00`,
        [],
        { days: 7 },
      ],
      [
        'the week has seven days after the clocks went forward as well',
        `OF 23:00 ON 1:00 ${week}OF 8:00 DR 6:00 OF 9:00`,
        [],
        { days: 8, date: '2015-03-12' },
      ],
      [
        'work across its start counts from midnight',
        `OF 23:00 ON 2:00 OF 7:00 ON 9:00 OF 7:00 ${week.slice(24)}OF 8:00 DR 6:00 OF 9:00`,
        ['60 14:00-15:00'],
        { days: 8, date: '2015-03-12' },
      ],
    ]);
  });

  describe('clock changes', () => {
    const log = 'DR 8:00 OF 0:30 DR 3:30 OF 13:00';
    cases({}, [
      ['spring', log, ['11 12:30-13:00'], { date: '2015-03-08' }],
      ['autumn', log, ['11 10:30-11:00'], { date: '2015-11-01' }],
    ]);
  });

  describe('today', () => {
    cases({}, [
      [
        'the drive that goes on will break the rules',
        'OF 10:00 DR 2:00',
        ['8 18:00-24:00', '11 21:00-24:00'],
        { nowHours: 12 },
      ],
      [
        'ten hours off, the last of them in the berth, are over now',
        'DR 6:00 OF 2:00 SB 8:00',
        [],
        { nowHours: 16 },
      ],
    ]);

    test('a rest that still runs counts up to now', () => {
      const { summary } = judge('DR 6:00 OF 2:00 SB 10:00', { nowHours: 17 });
      expect(summary.dailyRestart).toBe(summary.day + 17 * hourMs);
    });

    test('a restart counts once it has lasted 34 hours, and the one before it until then', () => {
      const log = 'OF 34:00 ON 10:00 OF 52:00';
      const restart = (nowHours: number, settings = {}) =>
        timeIn(
          'America/Chicago',
          'M/D HH:mm',
        )(judge(log, { days: 4, nowHours, settings }).summary.lastRestart);
      expect(restart(5)).toBe('6/15 10:00');
      expect(restart(6)).toBe('6/18 00:00');
      expect(restart(5, { RealTimeLoggingValue: 'false' })).toBe('6/18 00:00');
    });
  });

  describe('restart options', () => {
    cases({ RestartOption: '395.5 - Passenger Carrying Vehicle' }, [
      ['ten hours at the wheel, no break needed', 'OF 8:00 DR 10:00 OF 6:00', []],
      ['a minute more', 'OF 8:00 DR 10:01 OF 5:59', ['10 18:00-18:01']],
      [
        'fifteen hours of work, off duty left out',
        'ON 3:00 OF 3:00 ON 12:00 DR 1:00 OF 5:00',
        ['15 18:00-19:00'],
      ],
      ['eight hours off begin a new day', 'DR 8:00 OF 8:00 DR 8:00', []],
    ]);
    const shortHaul = { RestartOption: '395.1(o) - Short haul driver' };
    cases(shortHaul, [
      ['sixteen hours', 'OF 4:00 DR 4:00 OF 9:00 DR 4:00 OF 3:00', ['16 20:00-21:00']],
      [
        'but fourteen in the week after a long day',
        `OF 4:00 ON 14:01 OF 5:59 ${'OF 24:00 '.repeat(5)}OF 4:00 DR 4:00 OF 9:00 DR 2:00 OF 5:00`,
        ['14 18:00-19:00'],
        { days: 7 },
      ],
      [
        'a long day stays allowed after midnight',
        'OF 8:30 ON 15:00 DR 1:00 OF 23:30',
        ['8 23:30-00:30'],
        { days: 2 },
      ],
    ]);
    test('the exception is told', () =>
      expect(notices('OF 24:00', { settings: shortHaul })[0]).toBe(
        'EX 00:30 Exception: FMCSA 395.1(o) - 16 Hrs On Duty',
      ));
  });

  test('what is switched off is not judged', () => {
    const log = 'OF 6:00 DR 13:00 ON 1:00 DR 4:00';
    const judged = (settings: Record<string, string | null>) => violations(log, { settings });
    expect(judged({})).toEqual([
      '8 14:00-19:00',
      '8 20:00-24:00',
      '11 17:00-19:00',
      '11 20:00-24:00',
      '14 20:00-24:00',
    ]);
    expect(judged({ DrivingValidationEnabled: 'false' })).toEqual([
      '8 14:00-19:00',
      '8 20:00-24:00',
      '14 20:00-24:00',
    ]);
    expect(judged({ OnDutyValidationEnabled: 'FALSE' })).toEqual([
      '8 14:00-19:00',
      '8 20:00-24:00',
      '11 17:00-19:00',
      '11 20:00-24:00',
    ]);
    expect(judged({ DrivingValidationEnabled: null, OnDutyValidationEnabled: '' })).toEqual(judged({}));
  });

  test('a driver far from home is judged by the days of the terminal and told in local time', () => {
    const zone = 'America/New_York';
    const rules = chosenRuleSet(storedSettings({}));
    const start = startOfDate(Temporal.PlainDate.from('2015-06-17'), zone);
    const events = changes('OF 10:00 DR 9:00 OF 5:00', start, 'America/Los_Angeles');
    const result = rules && validate(rules, start + 23 * hourMs, zone, events, 'OffDuty', start + 9 * dayMs);
    expect(result?.messages.find(({ short_message }) => short_message === '8')).toMatchObject({
      violation_start_time: start + 18 * hourMs,
      violationStartTimezone: 'America/Los_Angeles',
    });
    expect(result?.summary.events.at(-1)).toMatchObject({ time: start + dayMs - 1, timezone: zone });
  });
});

describe('USA 2012', () => {
  const usa2012 = { 'government.regulations': 'USA 2012' };
  cases(usa2012, [
    ['a new driver may drive', 'DR 5:00 OF 3:00 DR 3:00 OF 13:00', []],
    [
      'buses need the break too',
      'OF 10:00 DR 9:00 OF 5:00',
      ['8 18:00-19:00'],
      { settings: { RestartOption: '395.5 - Passenger Carrying Vehicle' } },
    ],
  ]);

  // Two nights, and a week between two restarts unless the driver marks one.
  const restarts: [name: string, log: string, restart: string | null, close: boolean][] = [
    ['from ten in the evening', 'ON 22:00 OF 34:00 ON 112:00', '6/13 08:00', false],
    ['from six in the morning', 'ON 6:00 OF 46:59 ON 115:01', null, false],
    ['until five after the second night', 'ON 6:00 OF 47:00 ON 115:00', '6/13 05:00', false],
    [
      'the second of two close ones does not count',
      'OF 34:00 ON 14:00 OF 48:00 ON 72:00',
      '6/12 10:00',
      true,
    ],
    ['unless it is marked', 'OF 34:00 ON 14:00 OF! 48:00 ON 72:00', '6/15 00:00', false],
    ['the latest marked one counts', 'OF! 34:00 ON 14:00 OF! 48:00 ON 72:00', '6/15 00:00', true],
  ];
  test.each(restarts)('a restart %s', (_name, log, restart, close) => {
    const { messages, summary } = judge(log, { days: 7, settings: { ...usa2012, HoursOfService: '' } });
    expect(messages.some(({ message }) => message?.startsWith('Two 34 hr'))).toBe(close);
    const { cycleHours } = summary;
    expect(cycleHours).toBe(70);
    expect(timeIn('America/Chicago', 'M/D HH:mm')(summary.lastRestart)).toBe(restart);
  });
});

describe('Alaska 2012', () => {
  cases({ 'government.regulations': 'Alaska 2012' }, [
    ['fifteen hours at the wheel', 'OF 8:00 DR 16:00', ['15 23:00-24:00']],
    [
      'twenty hours after the last rest',
      'OF 2:00 DR 5:00 OF 9:00 DR 5:00 ON 1:00 DR 2:00',
      ['20 22:00-24:00'],
    ],
    [
      'an unknown option leaves the driver without any rest',
      'DR 10:00 OF 10:00 DR 4:00',
      ['20 20:00-24:00'],
      { settings: { AlaskaRestartOption: '395.1(h)(3)' } },
    ],
  ]);
});

describe('Canada 2007', () => {
  const canada = { 'government.regulations': 'Canada 2007' };
  cases(canada, [
    ['thirteen hours at the wheel', 'OF 8:00 DR 13:00 OF 3:00', []],
    [
      'a minute more breaks the day’s limit and the shift’s',
      'OF 8:00 DR 13:01 OF 2:59',
      ['13 21:00-21:01', '13 21:00-21:01'],
    ],
    ['fourteen hours of work', 'OF 8:00 ON 14:00 DR 1:00 OF 1:00', ['14 22:00-23:00', '14 22:00-23:00']],
    [
      'sixteen hours after the last rest',
      'OF 4:00 DR 4:00 OF 7:00 DR 4:00 OF 2:00 DR 2:00 OF 1:00',
      ['16 21:00-23:00'],
    ],
    [
      'ten hours off in a day, in breaks of more than a quarter of an hour',
      'OF 9:28 DR 4:00 OF 0:16 DR 4:00 OF 0:16 DR 5:00 ON 1:00',
      [],
    ],
    [
      'shorter ones do not count',
      'OF 9:30 DR 4:00 OF 0:15 DR 4:00 OF 0:15 DR 5:00 ON 1:00',
      ['BR 18:00-23:00'],
    ],
    [
      'a short rest before midnight changes nothing',
      'OF 9:30 DR 4:00 OF 0:15 DR 6:00 ON 3:55 OF 0:20',
      ['BR 13:45-19:45'],
    ],
    [
      'nor does more work make the missing rest good',
      'OF 9:15 DR 4:00 OF 0:15 DR 4:00 OF 0:15 DR 2:00 ON 4:15',
      ['BR 17:45-19:45'],
    ],
    [
      'while there is room for the ten hours, only the drive that goes on will take it',
      'OF 6:00 ON 2:00 DR 3:00 OF 0:15 DR 2:45',
      [
        '13 21:15-24:00',
        '16 22:00-24:00',
        '14 20:15-24:00',
        '13 21:15-24:00',
        '14 20:15-24:00',
        'BR 20:00-24:00',
      ],
      { nowHours: 14 },
    ],
    ['two rests in the berth add up to ten hours', 'DR 6:00 SB 5:00 DR 5:00 SB 5:00 DR 2:00 OF 1:00', []],
    ['off duty they do not', 'DR 6:00 OF 5:00 DR 5:00 SB 5:00 DR 2:00 OF 1:00', ['16 21:00-23:00']],
  ]);
  const worked = 'OF 10:00 DR 4:00 OF 10:00 ';
  cases(canada, [
    ['fourteen days without a day off', worked.repeat(16), ['24 10:00-14:00'], { days: 16 }],
    ['a new driver had one before', worked.repeat(14), [], { days: 14 }],
    ['the day off ended fourteen days ago', `OF 24:00 ${worked.repeat(15)}`, [], { days: 16 }],
    ['or one day earlier', `OF 24:00 ${worked.repeat(16)}`, ['24 10:00-14:00'], { days: 17 }],
    [
      'seventy hours without a day off',
      `OF 24:00 ${'OF 10:00 ON 12:00 OF 2:00 '.repeat(5)}OF 10:00 DR 11:00 OF 3:00`,
      ['24 20:00-21:00'],
      { days: 7 },
    ],
  ]);
});

describe('notices', () => {
  const log = 'OF 11:00 DR 3:00 OF 10:00';
  const table: [regulations: string, log: string, expected: string[]][] = [
    [
      'USA 2014',
      log,
      [
        '10 00:00 10 Hr off duty reset',
        '10 10:00 10 Hr off duty reset',
        '0 11:00 Start of 14 Hr on duty period in day',
        '14 01:00 14th Hour On Duty in Day - 395.3(a)(2)',
        '14 14:00 14th Hour On Duty in Day - 395.3(a)(2)',
      ],
    ],
    [
      'Alaska 2012',
      log,
      [
        '10 00:00 10 Hour Off Duty Reset',
        '10 10:00 10 Hour Off Duty Reset',
        '0 11:00 Start Of 20 Hour On Duty Period In Day',
        '20 07:00 20th Hour On Duty in Day - 395.1(h)(ii)',
        '20 20:00 20th Hour On Duty in Day - 395.1(h)(ii)',
      ],
    ],
    [
      'Canada 2007',
      log,
      [
        '8 22:00 8 Hour Off Duty Reset',
        '8 08:00 8 Hour Off Duty Reset',
        '0 11:00 Start Of 14 Hour On Duty Period In Day',
        '14 01:00 14th hour on duty in day section 13(2)',
        '14 14:00 14th hour on duty in day section 13(2)',
      ],
    ],
    [
      'USA 2012',
      'SB 8:00 DR 6:00 OF 2:00 DR 4:00 OF 4:00',
      [
        'S1 08:00 Start of first on duty period for split break provision.',
        'S2 16:00 Start of second on duty period for split break provision<br/>The length of the second break will be subtracted from your 14hr limit.',
        '14 06:00 14th Hour On Duty in Day - 395.3(a)(2)',
      ],
    ],
  ];
  test.each(table)('%s', (regulations, log, expected) =>
    expect(notices(log, { settings: { 'government.regulations': regulations } })).toEqual(expected),
  );
});
