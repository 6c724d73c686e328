/*
 * Builds the rule set for a driver in the USA from his settings, for either of two years. `usa`
 * looks up the chosen option, takes limits, checks and notices from its vehicle, and adds what the
 * year changes. The result holds numbers and check functions that are run later against a judged
 * day. Settings are read while the set is built, so a changed setting takes effect only in a newly
 * built one.
 */
import { dayMs, dayStartAfter, hourInZone, minuteInZone } from '../time/zones.ts';
import { drivingLimit, eightHourRule, elapsedLimit, onDutyLimit } from './checks.ts';
import { latestRestart, restarts } from './cycle.ts';
import { firstLongSleeperPeriod, isOnDuty, longBerth, minutesIn, type Stretch } from './duty.ts';
import { type Finding, message } from './messages.ts';
import {
  type DayCheck,
  isOn,
  type JudgedDay,
  type Period,
  type PeriodCheck,
  type RestartRule,
  type RuleSet,
  type RuleSettings,
  type Settings,
  type SplitPair,
} from './RuleSet.ts';

/**
 * In minutes, to compare with the `minutes` of a stretch.
 */
const longBreak = 10 * 60;

/** Two successive breaks of 2 hours or more, one of them holding 8 hours in the berth. */
const splitSleeper: SplitPair = {
  canBePart: (rest) => rest.minutes >= 2 * 60,
  // Null means that neither break holds a long berth period. A first break under 10 hours shrinks
  // to its berth period, the second shrinks whenever it has one. A 9-hour break with 8 hours in
  // the berth, then 2 hours off duty, gives the 8-hour period and the whole 2-hour break.
  pair(first, second, { berths }) {
    const firstBerth = firstLongSleeperPeriod(first, berths);
    const secondBerth = firstLongSleeperPeriod(second, berths);
    if (!firstBerth && !secondBerth) return null;
    return [first.minutes < longBreak && firstBerth ? firstBerth : first, secondBerth ?? second];
  },
};

/** The window leaves out the berth time of a split's second part; before any reset, the first such time in it. */
function berthMs(day: JudgedDay, { opening, start }: Period, windowEnd: number): number {
  // An opening without `parts` leaves out nothing. Without an opening, the search takes berth
  // periods that begin inside the window and stay under 10 hours.
  const berth = opening
    ? opening.parts && firstLongSleeperPeriod(opening.parts[1], day.berths)
    : day.berths.find(
        (one) =>
          one.minutes >= longBerth && one.minutes < longBreak && one.start >= start && one.start < windowEnd,
      );
  // The whole period counts, even where it runs on past `windowEnd`.
  return berth ? berth.end - berth.start : 0;
}

/**
 * Both windows leave out the same berth time, so the short-haul exception changes the hours and
 * the text alone.
 */
const propertyWindow = elapsedLimit(14, '14 Hrs on duty without break 395.3(a)(2) FMCSA', berthMs);
const shortHaulWindow = elapsedLimit(16, '16 Hrs on duty without break 395.1(o) FMCSA', berthMs);

/** A short-haul driver may stay out longer once in seven days: if he sets out after six days without a long one. */
const allowsLongDay = (day: JudgedDay, dutyStart: number): boolean =>
  [1, 2, 3, 4, 5, 6].every((daysAgo) => {
    // The spans join without a gap: 1 day ago runs from offset -1 to 0, 6 days ago from -6 to -5.
    // The day of `dutyStart` itself is not looked at.
    const start = dayStartAfter(dutyStart, -daysAgo, day.zone);
    const end = dayStartAfter(dutyStart, 1 - daysAgo, day.zone);
    // Exactly 840 minutes still passes; one longer day among the six refuses the exception.
    return minutesIn(isOnDuty, day.events, start, end) <= 14 * 60;
  });

/** The day's first long break, unless a split pair came before it. */
function firstBreakOfDay(day: JudgedDay): Stretch | null {
  // The latest finished break of at least 2 but under 10 hours.
  let previous: Stretch | null = null;
  for (const rest of day.breaksTaken) {
    // A break that began before midnight still counts if it ends within the day.
    if (rest.end < day.start || rest.minutes < 2 * 60) continue;
    if (rest.minutes >= longBreak) return rest;
    // This break is cut off by the end of judging and may still grow, so it cannot yet be half of
    // a pair. The test for 10 hours must come first, or a long break still going on would be
    // missed.
    if (rest.end === day.judgedUntil) continue;
    // The lengths of whole breaks decide here, not the time in the berth.
    if (previous && Math.max(previous.minutes, rest.minutes) >= longBerth) return null;
    previous = rest;
  }
  return null;
}

/** What differs between the two kinds of vehicles. */
const propertyCarrying = {
  drivingLimitHours: 11,
  onDutyWindowHours: 14,
  resetHours: 10,
  splitPair: splitSleeper,
  driving: drivingLimit(11, '11 Hrs daily driving without break 395.3(b)(1) FMCSA'),
  onDuty: propertyWindow,
  notices: {
    reset: { text: '10 Hr off duty reset', hasZone: false },
    periodStart: 'Start of 14 Hr on duty period in day',
    windowEnd: { text: '14th Hour On Duty in Day - 395.3(a)(2)', hasZone: true },
    longWindow: null,
    firstBreak: firstBreakOfDay,
  },
};
/**
 * Needs the same keys as the property-carrying set, because `usa` takes them apart without asking
 * which it has. It also recognises this object by identity, so a copy would be given the 8-hour
 * rule in 2014.
 */
const passengerCarrying = {
  drivingLimitHours: 10,
  onDutyWindowHours: 15,
  resetHours: 8,
  splitPair: null,
  driving: drivingLimit(10, '10 Hrs daily driving 395.5(a)(1) FMCSA'),
  onDuty: onDutyLimit(15, '15 Hrs on duty without break 395.5(a)(2) FMCSA'),
  notices: {
    reset: { text: '8 Hr off duty reset', hasZone: false },
    periodStart: 'Start of 15 Hr on duty period in day',
    windowEnd: { text: '15th Hour On Duty in Day - 395.5(a)(2)', hasZone: true },
    longWindow: null,
    firstBreak: (day: JudgedDay) => day.breaksTaken.find(({ minutes }) => minutes >= 8 * 60) ?? null,
  },
};
/**
 * The check and the notice for the 16th hour share `allowsLongDay`, so they follow the same
 * condition. Driving limit, reset and split pair stay those of property-carrying vehicles.
 */
const shortHaul = {
  ...propertyCarrying,
  onDuty: ((day, period) =>
    (allowsLongDay(day, period.start) ? shortHaulWindow : propertyWindow)(day, period)) satisfies PeriodCheck,
  notices: {
    ...propertyCarrying.notices,
    longWindow: {
      hours: 16,
      text: '16th Hour On Duty in Day - 395.1(o) Exception',
      isAllowed: allowsLongDay,
    },
  },
};

interface Option {
  readonly vehicle: typeof propertyCarrying | typeof passengerCarrying | typeof shortHaul;
  /**
   * Null means that no restart shortens the cycle; `usa` then adds no restart checks either.
   */
  readonly restartHours: number | null;
  /**
   * `validate` shows this text as a message at half past midnight of the judged day.
   */
  readonly exception: string | null;
}
const normalOption: Option = { vehicle: propertyCarrying, restartHours: 34, exception: null };
const normalRestart = '395.3(c)(1) - Normal 34hr Restart';
/**
 * The keys are both the choices offered, in this order, and the values looked up from the
 * settings. A setting that matches none of them gets `normalOption`, so rewording a key changes
 * the rules of drivers who had chosen it.
 */
const restartOptions = new Map<string, Option>([
  [normalRestart, normalOption],
  [
    '395.1(l)(m)(n) - 24hr Restart',
    { ...normalOption, restartHours: 24, exception: 'Exception: FMCSA 395.1(l)(m)(n) - 24 Restart' },
  ],
  [
    '395.1(o) - Short haul driver',
    { ...normalOption, vehicle: shortHaul, exception: 'Exception: FMCSA 395.1(o) - 16 Hrs On Duty' },
  ],
  [
    '395.1(d) - Oil field driver',
    { ...normalOption, restartHours: 24, exception: 'Exception: FMCSA 395.1(d) - 24 Hr. Restart Oil Field' },
  ],
  ['395.5 - Passenger Carrying Vehicle', { ...normalOption, vehicle: passengerCarrying, restartHours: null }],
]);

const sixtyHours = '60 Hrs / 7 Days';
const seventyHours = '70 Hrs / 8 Days';

/**
 * The cycle's `byDefault` is not what `usa` assumes while the setting is missing: it then takes 60
 * hours.
 */
export const usaSettings = {
  limits: { key: 'HoursOfService', options: [sixtyHours, seventyHours], byDefault: seventyHours },
  restart: { key: 'RestartOption', options: [...restartOptions.keys()], byDefault: normalRestart },
} as const satisfies RuleSettings;

/** What differs between the two years. */
interface Year {
  readonly eightHours: Omit<Finding, 'code'>;
  /** Whether the 8-hour rule binds passenger-carrying vehicles as well. */
  readonly eightHoursForAll: boolean;
  /**
   * The text for 60 hours is the same in both years, so only this one is kept here.
   */
  readonly seventyHours: string;
  readonly restart: Pick<RestartRule, 'extraMinutes' | 'choose'>;
  /**
   * Called only when the chosen option has a restart.
   */
  restartChecks(restart: RestartRule): readonly DayCheck[];
}

function usa(settings: Settings, year: Year): RuleSet {
  const option =
    restartOptions.get(settings.getSetting(usaSettings.restart.key, normalRestart) ?? normalRestart) ??
    normalOption;
  // What remains in `limits` goes into the rule set as it is, so a key added to the vehicles
  // appears there too.
  const { driving, onDuty, notices, ...limits } = option.vehicle;
  const { restartHours, exception } = option;
  // Until the driver's choice is known, the shorter cycle is the safe one.
  const isSixtyHours = settings.getSetting(usaSettings.limits.key, sixtyHours) === sixtyHours;
  const restart: RestartRule | null = restartHours
    ? {
        ...year.restart,
        hours: restartHours,
        inRealTime: isOn(settings, 'RealTimeLoggingValue', true),
        notice: { text: '34 Hour Off Duty Reset', hasZone: false },
      }
    : null;
  // Switches off the on-duty window and the whole cycle together.
  const checksOnDuty = isOn(settings, 'OnDutyValidationEnabled', true);
  return {
    ...limits,
    cycleDays: isSixtyHours ? 7 : 8,
    cycleHours: isSixtyHours ? 60 : 70,
    zeroRecap: isOn(settings, 'ZeroRecapOption', false),
    periodChecks: [
      ...(option.vehicle === passengerCarrying && !year.eightHoursForAll
        ? []
        : [eightHourRule(year.eightHours)]),
      ...(isOn(settings, 'DrivingValidationEnabled', true) ? [driving] : []),
      ...(checksOnDuty ? [onDuty] : []),
    ],
    dayChecks: [],
    cycle: checksOnDuty
      ? {
          text: isSixtyHours ? '60 Hrs on duty 395.3(b)(1) FMCSA' : year.seventyHours,
          restart,
          windowIsRestart: false,
          checks: restart ? year.restartChecks(restart) : [],
        }
      : null,
    notices: { ...notices, exception },
  };
}

const year2014: Year = {
  eightHours: {
    type: 'Driving',
    text: 'May drive only if 8 hours or less have passed since end of driver’s\nlast off-duty or sleeper berth period of at least 30 minutes.',
  },
  eightHoursForAll: false,
  seventyHours: '70 Hrs on duty 395.3(b)(2) FMCSA',
  restart: { extraMinutes: () => 0, choose: latestRestart },
  restartChecks: () => [],
};

/**
 * A fixed length, not calendar days: across a change of clocks it ends at another hour of the day.
 */
const restartDistance = 7 * dayMs;

/** A restart takes in two nights: one begun between 01:01 and 18:59 lasts until 05:00 two days later. */
function minutesToEvening(rest: Stretch, day: JudgedDay): number {
  // Minutes since local midnight. A rest begun at 13:00 gives 780 and needs 1140 - 780 = 360 more,
  // so 34 hours become 40 and end at 05:00 two days later. At 01:00 or 19:00 exactly nothing is
  // added.
  const begun = hourInZone(rest.start, day.zone) * 60 + minuteInZone(rest.start, day.zone);
  return begun > 60 && begun < 19 * 60 ? 19 * 60 - begun : 0;
}

/** Restarts lie a week apart. The driver can mark one that counts all the same. */
function latestAllowedRestart(earned: readonly Stretch[]): Stretch | null {
  // The distance is measured from the last restart that counted, not from one passed over. With
  // unmarked starts on days 0, 5 and 8, day 5 is passed over and day 8 counts. The rests must come
  // in time order.
  let chosen: Stretch | null = null;
  for (const rest of earned) {
    if (!chosen || rest.opening.resetBreak || rest.start - chosen.start >= restartDistance) chosen = rest;
  }
  return chosen;
}

const closeRestarts =
  (restart: RestartRule): DayCheck =>
  (day) => {
    const finding: Finding = {
      code: String(restart.hours),
      type: 'OnDutyWeekHour',
      text: "Two 34 hr reset breaks within the last 168 hrs, specify 'Reset Break' at the start of the 34 hr. break.",
    };
    // Searches with the same rule as the cycle, so a rest too short under its extra minutes is not
    // compared here.
    const found = restarts(restart, day);
    return found
      .filter((later, index) => {
        // Undefined for the first restart, which therefore yields no message. Equal marks leave
        // open which of the two counts; a mark on just one of them settles it.
        const earlier = found[index - 1];
        return (
          earlier &&
          later.start - earlier.start < restartDistance &&
          later.opening.resetBreak === earlier.opening.resetBreak
        );
      })
      .map(({ end }) => message(finding, end, end));
  };

const year2012: Year = {
  eightHours: {
    type: 'DrivingBreak',
    text: '8 hrs consecutive driving without break 395.3(ii) FMCSA',
  },
  eightHoursForAll: true,
  seventyHours:
    '70 Hrs on duty 395.3(b)(2) FMCSA \n34 Hr restart must include two periods b/w 1a.m. and 5a.m.',
  restart: {
    // An endless extra length means that a rest the driver marked with false can never be long
    // enough.
    extraMinutes: (rest, day) =>
      rest.opening.resetBreak === false ? Number.POSITIVE_INFINITY : minutesToEvening(rest, day),
    choose: latestAllowedRestart,
  },
  restartChecks: (restart) => [closeRestarts(restart)],
};

export const usa2014 = (settings: Settings): RuleSet => usa(settings, year2014);
export const usa2012 = (settings: Settings): RuleSet => usa(settings, year2012);
