import { dayMs, hourMs, minuteMs } from './zones.ts';

const units: [lengthMs: number, one: string, many: string][] = [
  [31_557_600_000, 'year', 'years'],
  [2_629_800_000, 'month', 'months'],
  [7 * dayMs, 'week', 'weeks'],
  [dayMs, 'd', 'd'],
  [hourMs, 'h', 'h'],
  [minuteMs, 'm', 'm'],
  [1000, 'second', 'seconds'],
  [1, 'millisecond', 'milliseconds'],
];

/** "45m", "1.5h", "10h 15m", "1d 2h 30m": halves are written only when nothing larger stands before them. */
export function durationText(durationMs: number): string {
  const parts: string[] = [];
  let rest = durationMs;
  for (const [length, one, many] of units) {
    if (rest <= 0) break;
    const exact = rest / length;
    const count = parts.length === 0 && Number.isInteger(exact * 2) ? exact : Math.floor(exact);
    if (count > 0) parts.push(`${count}${count === 1 ? one : many}`);
    rest -= count * length;
  }
  return parts.join(' ') || '0';
}

const ages: [lengthMs: number, unit: Intl.RelativeTimeFormatUnit][] = [
  [365 * dayMs, 'year'],
  [30 * dayMs, 'month'],
  [dayMs, 'day'],
  [hourMs, 'hour'],
  [minuteMs, 'minute'],
  [1000, 'second'],
];

/** How far an instant lies from now: "5 minutes ago", "yesterday". */
export function relativeText(instant: number, now: number): string {
  const distance = instant - now;
  const [length, unit] = ages.find(([length]) => Math.abs(distance) >= length) ?? [1000, 'second'];
  return new Intl.RelativeTimeFormat('en', { numeric: 'auto' }).format(Math.trunc(distance / length), unit);
}
