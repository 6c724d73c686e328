/**
 * A second opinion on the rules, written without a look at the engine: it walks through a driver's life minute
 * by minute. Far too slow for a phone, and simple enough to be checked against the law by reading.
 */
export type Status = 'OffDuty' | 'SleeperBerth' | 'Driving' | 'OnDutyNotDriving';

export interface Life {
  /** The minute (since 1970) of the first status, then one status for each minute up to the end of the day. */
  first: number;
  statuses: Status[];
  /** The first minutes of the validated day, of the next one, and of each of the 15 days before, latest first. */
  day: number;
  nextDay: number;
  daysBefore: number[];
  /** What lies after this minute has not happened yet. */
  judgedUntil: number;
  now: number;
  isToday: boolean;
  /** When the driver's own records begin. */
  firstKnown: number;
  minuteOfDay(minute: number): number;
  /** Minutes at which the driver declared a break a reset, or declared that it is none. */
  marks: Map<number, boolean>;
}

interface Opinion {
  /** By the beginning of the violation's text: the minutes of the day that it covers. */
  violations: Map<string, Set<number>>;
  dailyRestart: number | null;
  lastRestart: number | null;
}

interface Run {
  from: number;
  to: number;
}
const length = ({ from, to }: Run) => to - from;
const hours = (count: number) => count * 60;

type Test = (status: Status) => boolean;
const drives: Test = (status) => status === 'Driving';
const works: Test = (status) => status === 'Driving' || status === 'OnDutyNotDriving';
const rests: Test = (status) => !works(status);
const sleeps: Test = (status) => status === 'SleeperBerth';

function runs(life: Life, test: Test, from: number, to: number): Run[] {
  const found: Run[] = [];
  for (let minute = Math.max(from, life.first); minute < to; minute++) {
    if (!test(life.statuses[minute - life.first] as Status)) continue;
    const last = found.at(-1);
    if (last?.to === minute) last.to++;
    else found.push({ from: minute, to: minute + 1 });
  }
  return found;
}

const total = (life: Life, test: Test, from: number, to: number) =>
  runs(life, test, from, to).reduce((sum, run) => sum + length(run), 0);

interface Opening {
  /** Where the duty period starts that the reset opens, and where the reset itself is over. */
  start: number;
  end: number;
  berthMinutes: number;
}

type Vehicle = 'property' | 'passenger' | 'none';
export interface Rules {
  country: 'USA 2014' | 'USA 2012' | 'Alaska 2012' | 'Canada 2007';
  vehicle: Vehicle;
  shortHaul: boolean;
  cycleDays: number;
  cycleHours: number;
  restartHours: number | null;
  realTime: boolean;
}

/** A time in the berth that has ended: the driver is no longer there in the minute that follows. */
function endedBerth(life: Life, rest: Run, minutes: number): Run | undefined {
  return runs(life, sleeps, rest.from, rest.to).find(
    (berth) => length(berth) >= minutes && life.statuses[berth.to - life.first] !== 'SleeperBerth',
  );
}

function openings(life: Life, rules: Rules): Opening[] {
  const isUsa = rules.country.startsWith('USA');
  if (rules.vehicle === 'none') return [];
  const reset = rules.country === 'Canada 2007' || rules.vehicle === 'passenger' ? hours(8) : hours(10);
  const found: Opening[] = [];
  let before: Run | null = null;
  for (const rest of runs(life, rests, life.first, life.judgedUntil)) {
    if (length(rest) >= reset) {
      found.push({ start: rest.to, end: rest.to, berthMinutes: 0 });
      before = rest;
      continue;
    }
    const lastsToMidnight = rest.to === life.nextDay;
    if (length(rest) < hours(2) || lastsToMidnight) continue;
    if (isUsa && rules.vehicle === 'property') {
      const firstBerth: Run | undefined = before ? endedBerth(life, before, hours(8)) : undefined;
      const secondBerth = endedBerth(life, rest, hours(8));
      if (before && (firstBerth || secondBerth))
        found.push({
          start: firstBerth && length(before) < hours(10) ? firstBerth.to : before.to,
          end: secondBerth?.to ?? rest.to,
          berthMinutes: secondBerth ? length(secondBerth) : 0,
        });
      before = rest;
    }
    if (rules.country === 'Canada 2007' && endedBerth(life, rest, length(rest))) {
      if (before && length(before) + length(rest) >= hours(10))
        found.push({ start: before.to, end: rest.to, berthMinutes: 0 });
      before = rest;
    }
  }
  return found;
}

export function slowJudge(life: Life, rules: Rules): Opinion {
  const { day, nextDay } = life;
  const violations = new Map<string, Set<number>>();
  const isDriving = (minute: number) => drives(life.statuses[minute - life.first] as Status);
  const isWorking = (minute: number) => works(life.statuses[minute - life.first] as Status);
  function accuse(text: string, minute: number) {
    if (minute < day || minute >= nextDay) return;
    if (!violations.has(text)) violations.set(text, new Set());
    violations.get(text)?.add(minute);
  }
  /** Every minute at the wheel that begins after so much of something was already done. */
  function limit(
    text: string,
    from: number,
    to: number,
    counts: (minute: number) => boolean,
    allowed: number,
  ) {
    let counted = 0;
    for (let minute = Math.max(from, life.first); minute < to; minute++) {
      if (counted >= allowed && isDriving(minute)) accuse(text, minute);
      if (counts(minute)) counted++;
    }
  }

  const opened = openings(life, rules);
  const firstWork = runs(life, works, life.first, nextDay)[0]?.from ?? nextDay;
  const periods = [
    { start: firstWork, end: opened[0]?.end ?? nextDay, berthMinutes: null as number | null },
    ...opened.map((opening, index) => ({ ...opening, end: opened[index + 1]?.end ?? nextDay })),
  ];
  const always = () => true;
  const isUsa = rules.country.startsWith('USA');
  const midnights = [nextDay, day, ...life.daysBefore];
  function hadLongDayBefore(setOut: number): boolean {
    const today = midnights.findIndex((midnight) => midnight <= setOut);
    return [1, 2, 3, 4, 5, 6].some((daysAgo) => {
      const [from = life.first, to = life.first] = [
        midnights[today + daysAgo],
        midnights[today + daysAgo - 1],
      ];
      return total(life, works, from, to) > hours(14);
    });
  }

  for (const { start, end, berthMinutes } of periods) {
    if (isUsa && rules.vehicle === 'passenger') {
      limit('10 Hrs daily driving', start, end, isDriving, hours(10));
      limit('15 Hrs on duty', start, end, isWorking, hours(15));
    } else if (isUsa) {
      limit('11 Hrs daily driving', start, end, isDriving, hours(11));
      const window = rules.shortHaul && !hadLongDayBefore(start) ? 16 : 14;
      const berth =
        berthMinutes ??
        runs(life, sleeps, start, end)
          .filter((one) => length(one) >= hours(8) && length(one) < hours(10))
          .filter((one) => one.from < start + hours(window))
          .map(length)[0] ??
        0;
      limit(`${window} Hrs on duty without`, start, end, always, hours(window) + berth);
    } else if (rules.country === 'Alaska 2012') {
      limit('Violation: 15 Hrs driving', start, end, isDriving, hours(15));
      limit('Violation: 20 Hrs on duty', start, end, always, hours(20));
    } else {
      limit('Violation: 13 Hrs driving', start, end, isDriving, hours(13));
      limit('Violation: 14 Hrs on duty since', start, end, isWorking, hours(14));
      limit('Violation: 16 Hrs elapsed', start, end, always, hours(16));
    }
  }

  if (rules.country === 'USA 2012' || (rules.country === 'USA 2014' && rules.vehicle === 'property')) {
    const text = rules.country === 'USA 2012' ? '8 hrs consecutive' : 'May drive only';
    const joined: Run[] = [];
    for (const work of runs(life, works, life.first, nextDay)) {
      const run = joined.at(-1);
      if (run && work.from - run.to < 30) run.to = work.to;
      else joined.push(work);
    }
    for (const { from, to } of joined) {
      for (let minute = from + hours(8); minute < to; minute++) if (isDriving(minute)) accuse(text, minute);
    }
  }

  if (rules.country === 'Canada 2007') {
    limit('Violation: Daily driving time', day, nextDay, isDriving, hours(13));
    limit('Violation: Daily on duty time', day, nextDay, isWorking, hours(14));
    const breaks = runs(life, rests, day, nextDay);
    const isAwake = (minute: number) =>
      !breaks.some((rest) => length(rest) > 15 && rest.from <= minute && minute < rest.to);
    /** The minute that is one too many, counted from the day's start. */
    function oneTooMany(counts: (minute: number) => boolean, allowed: number): number {
      let counted = 0;
      for (let minute = day; minute < nextDay; minute++)
        if (counts(minute) && ++counted > allowed) return minute;
      return nextDay;
    }
    const hasHappened = (minute: number) => minute < Math.min(life.judgedUntil, nextDay);
    const isTold = ['Violation: Daily driving time', 'Violation: Daily on duty time'].some((text) =>
      violations.has(text),
    );
    const isOver =
      isTold &&
      (hasHappened(oneTooMany(isDriving, hours(13))) || hasHappened(oneTooMany(isWorking, hours(14))));
    const restGone = oneTooMany(isAwake, nextDay - day - hours(10));
    // A break that lasts to midnight is followed by no driving of this day.
    const short = breaks.filter((rest) => length(rest) < 30 && rest.to < nextDay).at(-1);
    const from = hasHappened(restGone) && short ? short.to : restGone;
    if (!isOver && restGone < nextDay) limit('Violation: Daily off duty time', from, nextDay, always, 0);
  }

  // The cycle. Breaks count to midnight here, as if the driver went on resting.
  const breaks = runs(life, rests, life.first, nextDay);
  const windowStart = life.daysBefore[rules.cycleDays - 2] as number;
  function isRestart(rest: Run, until: number): boolean {
    if (rules.restartHours === null) return false;
    let needed = hours(rules.restartHours);
    if (rules.country === 'USA 2012') {
      if (life.marks.get(rest.from) === false) return false;
      const begun = life.minuteOfDay(rest.from);
      if (begun >= 61 && begun <= 1139) needed += 1140 - begun;
    }
    return Math.min(rest.to, until) - rest.from >= needed;
  }
  const restarts = breaks.filter((rest) => {
    const isRunning = rules.realTime && life.isToday && rest.to > life.now;
    return isRestart(rest, isRunning ? life.now : rest.to);
  });
  let restart: Run | null = restarts.at(-1) ?? null;
  if (rules.country === 'USA 2012') {
    restart = null;
    for (const rest of restarts) {
      const isMarked = life.marks.get(rest.from) === true;
      if (!restart || isMarked || rest.from - restart.from >= hours(168)) restart = rest;
    }
    const allRestarts = breaks.filter((rest) => isRestart(rest, rest.to));
    allRestarts.forEach((later, index) => {
      const earlier = allRestarts[index - 1];
      if (!earlier || later.from - earlier.from >= hours(168)) return;
      if (life.marks.get(later.from) !== life.marks.get(earlier.from)) return;
      // It is told at the end of the break: the day's last minute when that is midnight.
      accuse('Two 34 hr reset breaks', later.to === nextDay ? nextDay - 1 : later.to);
    });
  }

  const cycleText = {
    'USA 2014': `${rules.cycleHours} Hrs on duty`,
    'USA 2012': `${rules.cycleHours} Hrs on duty`,
    'Alaska 2012': `Violation: ${rules.cycleHours} Hrs on duty`,
    'Canada 2007': `Violation: ${rules.cycleHours} Hrs on duty section`,
  }[rules.country];
  const counted = restart && restart.to >= windowStart ? restart.to : windowStart;
  limit(cycleText, counted, nextDay, isWorking, hours(rules.cycleHours));
  const isExceeded = total(life, works, windowStart, nextDay) > hours(rules.cycleHours);
  const isOutdated = restart !== null && restart.to < windowStart;

  if (rules.country === 'Canada 2007') {
    const dayOff = breaks.filter((rest) => length(rest) >= hours(24)).at(-1);
    const fourteenDaysAgo = life.daysBefore[13] as number;
    const isOverdue = (dayOff?.to ?? life.firstKnown) < fourteenDaysAgo;
    if (isOverdue) limit('Violation: 14 Days on duty', day, nextDay, always, 0);
    if (rules.cycleHours === 120)
      limit('Violation: 70 Hrs on duty without', dayOff?.to ?? windowStart, nextDay, isWorking, hours(70));
  }

  return {
    violations,
    dailyRestart: opened.at(-1)?.start ?? null,
    lastRestart:
      rules.country === 'Alaska 2012' ? windowStart : isExceeded && isOutdated ? null : (restart?.to ?? null),
  };
}
