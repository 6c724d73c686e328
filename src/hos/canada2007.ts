import { dayStartAfter, minuteMs } from '../time/zones.ts';
import { drivingAfter, drivingLimit, elapsedLimit, onDutyLimit } from './checks.ts';
import { cycleStart, latestRestart } from './cycle.ts';
import { hasSleeperPeriod, isDriving, isOnDuty, limitPassed, minutesBetween } from './duty.ts';
import type { Finding } from './messages.ts';
import {
  type DayCheck,
  isOn,
  type JudgedDay,
  type RuleSet,
  type RuleSettings,
  type Settings,
  type SplitPair,
} from './RuleSet.ts';

/** A second part spent wholly in the berth, after another such or a full reset, 10 hours together. */
const splitSleeper: SplitPair = {
  canBePart: (rest, { berths }) => rest.minutes >= 2 * 60 && hasSleeperPeriod(rest, berths, rest.minutes),
  pair: (first, second) => (first.minutes + second.minutes >= 10 * 60 ? [first, second] : null),
};

const dailyDriving: Finding = {
  code: '13',
  type: 'Driving',
  text: 'Violation: Daily driving time exceeded, section 12(1)',
};
const dailyOnDuty: Finding = {
  code: '14',
  type: 'OnDutyDay',
  text: 'Violation: Daily on duty time exceeded, section 12(2)',
};
const dailyOffDuty: Finding = {
  code: 'BR',
  type: 'Driving',
  text: 'Violation: Daily off duty time requirement not met, section 14(1)(2)(3)',
};

/**
 * Where driving begins to take the day's ten hours off duty, in breaks of more than a quarter of an hour. Once there is
 * no room left for them, all driving since the last short break is to blame.
 */
function dailyRestMissed({ breaks, end: midnight, judgedUntil, start }: JudgedDay): number | null {
  const breaksOfDay = breaks
    .filter((rest) => rest.end > start && rest.start < midnight)
    .map((rest) => ({ start: Math.max(rest.start, start), end: Math.min(rest.end, midnight) }))
    .map((rest) => ({ ...rest, minutes: minutesBetween(rest.start, rest.end) }))
    .filter(({ minutes }) => minutes > 0);
  const counted = breaksOfDay.filter(({ minutes }) => minutes > 15);
  let spare = minutesBetween(start, midnight) - 10 * 60;
  let from = start;
  for (const rest of [...counted, { start: midnight, end: midnight }]) {
    const awake = minutesBetween(from, rest.start);
    if (awake > spare) {
      const passedAt = from + spare * minuteMs;
      if (passedAt >= judgedUntil) return passedAt;
      // One that lasts until midnight comes after all driving.
      return breaksOfDay.findLast(({ end, minutes }) => minutes < 30 && end < midnight)?.end ?? passedAt;
    }
    spare -= awake;
    from = rest.end;
  }
  return null;
}

/** The limits of the calendar day, whatever the duty periods are. */
const calendarDay: DayCheck = (day) => {
  const { start, end, events, judgedUntil } = day;
  const drivingPassed = limitPassed(isDriving, events, 13, start, end);
  const onDutyPassed = limitPassed(isOnDuty, events, 14, start, end);
  const found = [
    ...drivingAfter(day, dailyDriving, drivingPassed),
    ...drivingAfter(day, dailyOnDuty, onDutyPassed),
  ];
  // Who has driven after too long a day is not told of the missing rest as well.
  const isOver = Math.min(drivingPassed ?? end, onDutyPassed ?? end) < judgedUntil;
  const isTold = isOver && found.length > 0;
  return isTold ? found : [...found, ...drivingAfter(day, dailyOffDuty, dailyRestMissed(day))];
};

/** The latest break of a whole day, also one that still runs. */
const latestDayOff = (day: JudgedDay) => day.breaks.findLast(({ minutes }) => minutes >= 24 * 60) ?? null;

const fourteenDays: Finding = {
  code: '24',
  type: 'OnDutyWeekHour',
  text: 'Violation: 14 Days on duty without 24 hr restart section 25.',
};
const dayOffInFourteenDays: DayCheck = (day) => {
  const earliest = dayStartAfter(day.start, -14, day.zone);
  const dayOff = latestDayOff(day);
  // One that nobody knows ended before the first known change at the latest.
  const isOverdue = (dayOff?.end ?? day.firstKnown) < earliest;
  return isOverdue ? drivingAfter(day, fourteenDays, day.start) : [];
};

const seventyHours: Finding = {
  code: '24',
  type: 'OnDutyWeekHour',
  text: 'Violation: 70 Hrs on duty without 24 hr restart during cycle 2 section 27(b).',
};
const dayOffInSeventyHours: DayCheck = (day) => {
  const windowStart = cycleStart(day, 14);
  const passedAt = limitPassed(isOnDuty, day.events, 70, latestDayOff(day)?.end ?? windowStart, day.end);
  return drivingAfter(day, seventyHours, passedAt && Math.max(passedAt, windowStart));
};

const firstCycle = '70 Hrs / 7 Days';
const secondCycle = '120 Hrs / 14 Days';

export const canadaSettings = {
  limits: { key: 'CanadaHoursOfService', options: [firstCycle, secondCycle], byDefault: secondCycle },
  restart: null,
} as const satisfies RuleSettings;

export function canada2007(settings: Settings): RuleSet {
  const isFirstCycle = settings.getSetting(canadaSettings.limits.key, secondCycle) === firstCycle;
  const checksOnDuty = isOn(settings, 'OnDutyValidationEnabled', true);
  const restartHours = isFirstCycle ? 36 : 72;
  return {
    drivingLimitHours: 13,
    onDutyWindowHours: 14,
    cycleDays: isFirstCycle ? 7 : 14,
    cycleHours: isFirstCycle ? 70 : 120,
    zeroRecap: isOn(settings, 'ZeroRecapOption', false),
    resetHours: 8,
    splitPair: splitSleeper,
    periodChecks: [
      ...(isOn(settings, 'DrivingValidationEnabled', true)
        ? [drivingLimit(13, 'Violation: 13 Hrs driving section 13.1')]
        : []),
      ...(checksOnDuty
        ? [
            elapsedLimit(16, 'Violation: 16 Hrs elapsed since last 8 hr off-duty period, section 13(3).'),
            onDutyLimit(14, 'Violation: 14 Hrs on duty since last 8 hr off-duty period, section 13(2).'),
          ]
        : []),
    ],
    dayChecks: [calendarDay],
    cycle: checksOnDuty
      ? {
          text: isFirstCycle
            ? 'Violation: 70 Hrs on duty section 28.1(a)'
            : 'Violation: 120 Hrs on duty section section 28.1(b)',
          restart: {
            hours: restartHours,
            inRealTime: isOn(settings, 'RealTimeLoggingValue', true),
            extraMinutes: () => 0,
            choose: latestRestart,
            notice: { text: `${restartHours} Hour Off Duty Reset`, hasZone: true },
          },
          windowIsRestart: false,
          checks: [dayOffInFourteenDays, ...(isFirstCycle ? [] : [dayOffInSeventyHours])],
        }
      : null,
    notices: {
      exception: null,
      reset: { text: '8 Hour Off Duty Reset', hasZone: true },
      periodStart: 'Start Of 14 Hour On Duty Period In Day',
      windowEnd: { text: '14th hour on duty in day section 13(2)', hasZone: false },
      longWindow: null,
      firstBreak: (day) =>
        day.breaksTaken.find(({ end, minutes }) => minutes >= 8 * 60 && end >= day.start) ?? null,
    },
  };
}
