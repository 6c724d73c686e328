import type { DefaultViolationMessage } from '../records/DefaultViolationMessage.ts';
import { endOfDayInZone, hourMs } from '../time/zones.ts';
import { isOnDuty, type Stretch } from './duty.ts';
import { notice } from './messages.ts';
import type { JudgedDay, Period, Reset, RuleSet } from './RuleSet.ts';

const whole = ({ start, end, minutes }: Stretch): Reset => ({
  start,
  end,
  minutes,
  parts: null,
  periodStart: end,
});

const split = (parts: readonly [Stretch, Stretch]): Reset => ({
  start: parts[0].start,
  end: parts[1].end,
  minutes: parts[0].minutes + parts[1].minutes,
  parts,
  periodStart: parts[0].end,
});

/** Every break, and every pair of breaks, that opened a new duty period. */
export function findResets({ resetHours, splitPair }: RuleSet, day: JudgedDay): Reset[] {
  if (resetHours === null) return [];
  const resets: Reset[] = [];
  const midnight = endOfDayInZone(day.judgedUntil, day.zone);
  let previous: Stretch | null = null;
  for (const rest of day.breaksTaken) {
    if (rest.minutes >= resetHours * 60) {
      resets.push(whole(rest));
      previous = rest;
    } else if (rest.end !== midnight && splitPair?.canBePart(rest, day)) {
      const parts: readonly [Stretch, Stretch] | null = previous && splitPair.pair(previous, rest, day);
      if (parts) resets.push(split(parts));
      previous = rest;
    }
  }
  return resets;
}

/** The duty periods that reach into the day, oldest first. */
export const judgedPeriods = (day: JudgedDay, resets: readonly Reset[]): Period[] =>
  [null, ...resets]
    .map((opening, index) => {
      const end = resets[index]?.end ?? day.end;
      const firstWork = () => day.events.find(({ status }) => isOnDuty(status))?.time ?? end;
      return { opening, start: opening?.periodStart ?? firstWork(), end };
    })
    .filter(({ end }) => end > day.start);

function breakNotices(
  { resetHours, notices }: RuleSet,
  day: JudgedDay,
  reset: Reset,
): DefaultViolationMessage[] {
  if (reset.parts) {
    const [first, second] = reset.parts;
    return [
      notice('S1', 'Start of first on duty period for split break provision.', first.end),
      notice(
        'S2',
        'Start of second on duty period for split break provision<br/>The length of the second break will be subtracted from your 14hr limit.',
        second.end,
      ),
    ];
  }
  const hours = resetHours as number;
  const zone = notices.reset.hasZone ? day.zone : null;
  const found = [notice(String(hours), notices.reset.text, reset.start + hours * hourMs, zone)];
  if (reset.minutes >= (hours + 1) * 60 && reset.end !== endOfDayInZone(day.judgedUntil, day.zone))
    found.push(notice('0', notices.periodStart, reset.end, zone));
  return found;
}

/** The notices of the latest reset, and of the day's first break when that one is another. */
export function resetNotices(
  rules: RuleSet,
  day: JudgedDay,
  resets: readonly Reset[],
): DefaultViolationMessage[] {
  const latest = resets.at(-1);
  if (!latest) return [];
  const first = rules.notices.firstBreak(day);
  return [
    ...breakNotices(rules, day, latest),
    ...(first && first.end < latest.start ? breakNotices(rules, day, whole(first)) : []),
  ];
}

/** When the window of the latest duty period ends, and of the one before it. */
export function windowNotices(
  { onDutyWindowHours, notices }: RuleSet,
  day: JudgedDay,
  resets: readonly Reset[],
): DefaultViolationMessage[] {
  const latest = resets.at(-1);
  if (!latest) return [];
  const before = resets.findLast(({ end }) => end <= latest.start);
  const { windowEnd, longWindow } = notices;
  const zone = windowEnd.hasZone ? day.zone : null;
  const found = [...(before ? [before] : []), latest].map(({ end }) =>
    notice(String(onDutyWindowHours), windowEnd.text, end + onDutyWindowHours * hourMs, zone),
  );
  if (longWindow?.isAllowed(day, latest.periodStart)) {
    const { hours, text } = longWindow;
    found.push(notice(String(hours), text, latest.end + hours * hourMs));
  }
  return found;
}
