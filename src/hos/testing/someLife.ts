/*
 * Draws a random driver's log around one judged day and returns it in two forms: events and
 * setting strings for the engine, and one status per minute with plain rule numbers for the slow
 * judge. Both forms come from the same draws, so they describe the same days. Inside the function
 * times are whole minutes since the epoch; they are multiplied by `minuteMs` where they go into an
 * event or into the outer `now`. The order of the draws is part of the outcome, since an added
 * draw shifts what the later ones receive.
 */
import type { Random } from '../../platform/testing/Random.ts';
import { DutyStatusLogEvent } from '../../records/DutyStatusLogEvent.ts';
import { minuteMs } from '../../time/zones.ts';
import type { Life, Rules, Status } from './slowJudge.ts';

/**
 * St. John's lies half an hour off the full hour, and Honolulu and Tokyo keep no summer time, so
 * day lengths and offsets differ on the same date.
 */
const zones = ['America/Chicago', 'America/St_Johns', 'America/Anchorage', 'Pacific/Honolulu', 'Asia/Tokyo'];
/** Ordinary days and those on which North America changes its clocks. */
const dates = ['2015-06-17', '2015-03-08', '2015-03-12', '2015-11-01', '2015-11-05', '2016-01-02'];
const statuses: Status[] = ['OffDuty', 'SleeperBerth', 'Driving', 'OnDutyNotDriving'];

/** Faults live at the limits: lengths in hours at which some rule begins or ends to hold, give or take a minute. */
const lengths: Record<Status, number[]> = {
  OffDuty: [0.25, 0.5, 0.5, 1, 2, 2, 3, 7, 8, 8, 9, 10, 10, 12, 24, 34, 36, 48, 72],
  SleeperBerth: [0.5, 2, 2, 3, 5, 7, 8, 8, 8, 8.5, 9, 10],
  Driving: [0.5, 1, 2, 3, 4, 5, 5.5, 8, 11, 13],
  OnDutyNotDriving: [0.25, 0.5, 1, 2, 4, 8],
};

/**
 * Spread last over the rules, so a `restartHours: null` here replaces the 34 that came with the
 * cycle.
 */
type Special = Partial<Rules>;
const usa = {
  cycleSetting: 'HoursOfService',
  cycles: [
    ['60 Hrs / 7 Days', 34],
    ['70 Hrs / 8 Days', 34],
  ] as [string, number | null][],
  optionSetting: 'RestartOption',
  options: [
    ['395.3(c)(1) - Normal 34hr Restart', {}],
    ['395.1(o) - Short haul driver', { shortHaul: true }],
    ['395.1(d) - Oil field driver', { restartHours: 24 }],
    ['395.5 - Passenger Carrying Vehicle', { vehicle: 'passenger', restartHours: null }],
  ] as [string, Special][],
};
const countries: Record<Rules['country'], typeof usa> = {
  'USA 2014': usa,
  'USA 2012': usa,
  'Alaska 2012': {
    cycleSetting: 'AlaskaHoursOfService',
    cycles: [
      ['70 Hrs / 7 Days', null],
      ['80 Hrs / 8 Days', null],
    ],
    optionSetting: 'AlaskaRestartOption',
    options: [
      ['395.1(h)(1) - Property Carrying Vehicle', {}],
      ['395.1(h)(2) - Passenger Carrying Vehicle', { vehicle: 'passenger' }],
      ['another', { vehicle: 'none' }],
    ],
  },
  'Canada 2007': {
    cycleSetting: 'CanadaHoursOfService',
    cycles: [
      ['70 Hrs / 7 Days', 36],
      ['120 Hrs / 14 Days', 72],
    ],
    optionSetting: 'RestartOption',
    options: [['', {}]],
  },
};

/** A driver's days up to one that is judged, as the engine takes them and as the slow judge does. */
export interface SomeLife {
  life: Life;
  rules: Rules;
  settings: Record<string, string>;
  /**
   * In time order, except that an event at the next midnight may stand first; the engine has to
   * sort them.
   */
  events: DutyStatusLogEvent[];
  zone: string;
  statusAtDayStart: Status;
  /**
   * In milliseconds, whereas `life.now` counts minutes.
   */
  now: number;
}

export function someLife(country: Rules['country'], random: Random): SomeLife {
  const zone = random.of(zones);
  const date = Temporal.PlainDate.from(random.of(dates));
  // Goes by the calendar and not by steps of 1440 minutes: 2015-03-08 in Chicago has only 1380.
  const minuteOf = (daysLater: number) =>
    date.add({ days: daysLater }).toZonedDateTime(zone).epochMilliseconds / minuteMs;
  const [day, nextDay] = [minuteOf(0), minuteOf(1)];
  // The nearest day comes first: index 0 is yesterday.
  const daysBefore = Array.from({ length: 15 }, (_, index) => minuteOf(-index - 1));

  // Repeated entries are weights: half of the lives are judged today, a third in the past.
  const kind = random.of(['today', 'today', 'today', 'past', 'past', 'tomorrow'] as const);
  const isToday = kind === 'today';
  // All three values are drawn whichever is used. For `tomorrow` the result lies 1 to 1300 minutes
  // before midnight, which even a day of 1380 minutes keeps on the day before.
  const now = {
    today: day + Math.floor(random.next() * (nextDay - day)),
    past: nextDay + Math.floor(random.next() * 9999),
    tomorrow: day - 1 - Math.floor(random.next() * 1300),
  }[kind];
  const knownDays = random.of([0, 1, 2, 5, 9, 15, 15, 15]);
  // The two upper bounds keep the first event within reach of the loop below, which therefore adds
  // at least one.
  let minute = Math.min(minuteOf(-knownDays) + Math.floor(random.next() * 900), now, nextDay - 1);
  const events: DutyStatusLogEvent[] = [];
  // Holds just the minutes with an explicit true or false; an unmarked event has no entry.
  const marks = new Map<number, boolean>();
  let status = random.of(statuses);
  // Some drivers enter a change before it happens.
  const lastEntry = kind !== 'past' && random.next() < 0.8 ? now : nextDay - 1;
  while (minute <= lastEntry) {
    const mark = random.of([null, null, null, null, true, false]);
    events.push(
      new DutyStatusLogEvent({ time: minute * minuteMs, timezone: zone, status, resetBreak: mark }),
    );
    if (mark !== null) marks.set(minute, mark);
    // An 8-hour stretch becomes 480 minutes in half of the draws, otherwise 479, 481 or 495, which
    // falls on and around the limit.
    minute += Math.max(1, Math.round(random.of(lengths[status]) * 60) + random.of([0, 0, 0, 1, -1, 15]));
    // After time off, work follows more often than chance would give. Elsewhere the same status
    // can come twice running, so stretches made of several events occur too.
    status = random.of(
      random.next() < 0.6 && status === 'OffDuty' ? (['Driving', 'OnDutyNotDriving'] as const) : statuses,
    );
  }

  const statusAtDayStart = random.of(statuses);
  const first = Math.min(day, (events[0]?.time ?? day * minuteMs) / minuteMs);
  const lived: Status[] = [];
  // One pass suffices because the events are still in time order here. Index -1 stands for the
  // minutes before the first event, which take `statusAtDayStart`.
  for (let at = first, index = -1; at < nextDay; at++) {
    while ((events[index + 1]?.time ?? Number.POSITIVE_INFINITY) <= at * minuteMs) index++;
    lived.push((events[index]?.status as Status) ?? (events.length > 0 ? statusAtDayStart : 'OffDuty'));
  }
  const lastEvent = (events.at(-1)?.time ?? 0) / minuteMs;

  const { cycleSetting, cycles, optionSetting, options } = countries[country];
  const [cycle, cycleRestartHours] = random.of(cycles);
  // '70 Hrs / 8 Days' splits into '70', '8' and an empty rest; the first two become 70 hours and 8
  // days.
  const [cycleHours, cycleDays] = cycle.split(/\D+/).map(Number) as [number, number];
  const [option, special] = random.of(options);
  const realTime = random.next() < 0.7;

  // Only for a past day has the next midnight already been reached, so this event never lies ahead
  // of `now`.
  const isLaterKnown = kind === 'past' && random.next() < 0.3;
  const later = new DutyStatusLogEvent({ time: nextDay * minuteMs, timezone: zone, status });
  return {
    zone,
    events: isLaterKnown ? [later, ...events] : events,
    statusAtDayStart,
    now: now * minuteMs,
    settings: {
      'government.regulations': country,
      RealTimeLoggingValue: String(realTime),
      [cycleSetting]: cycle,
      [optionSetting]: option,
    },
    rules: {
      country,
      vehicle: 'property',
      shortHaul: false,
      cycleDays,
      cycleHours,
      restartHours: cycleRestartHours,
      realTime,
      ...special,
    },
    life: {
      first,
      statuses: lived,
      day,
      nextDay,
      daysBefore,
      isToday,
      now,
      judgedUntil: kind === 'past' ? nextDay : lastEvent > now ? lastEvent : isToday ? now : day,
      firstKnown: events.length > 0 ? (events[0]?.time as number) / minuteMs : day,
      // Reads the wall clock, so when clocks go back two different minutes give the same result.
      minuteOfDay(at) {
        const time = Temporal.Instant.fromEpochMilliseconds(at * minuteMs).toZonedDateTimeISO(zone);
        return time.hour * 60 + time.minute;
      },
      marks,
    },
  };
}
