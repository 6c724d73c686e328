import { getOrAdd, inZone, type ZoneId, zoneOrDevice } from './zones.ts';

const months = ['Jan', 'Feb', 'Mar', 'Apr', 'May', 'Jun', 'Jul', 'Aug', 'Sep', 'Oct', 'Nov', 'Dec'];
const weekdays = ['Mon', 'Tue', 'Wed', 'Thu', 'Fri', 'Sat', 'Sun'];

const twoDigits = (value: number) => String(value).padStart(2, '0');
const hourOf12 = (hour: number) => hour % 12 || 12;

function ordinal(day: number): string {
  const suffix = day > 10 && day < 20 ? 'th' : (['th', 'st', 'nd', 'rd'][day % 10] ?? 'th');
  return `${day}${suffix}`;
}

interface Fields {
  year: number;
  month: number;
  day: number;
  hour: number;
  minute: number;
  second: number;
}

interface Token {
  write(time: Temporal.PlainDateTime): string;
  /** What the token accepts when a text is read, and the fields that it fills. */
  pattern: string;
  read?(text: string, fields: Partial<Fields>): Partial<Fields>;
}

const number = (field: keyof Fields, pattern = '\\d{1,2}') => ({
  pattern,
  read: (text: string) => ({ [field]: Number.parseInt(text, 10) }),
});
const halfOfDay = {
  pattern: '[AaPp][Mm]',
  read: (text: string, { hour = 0 }: Partial<Fields>) => ({
    hour: (hour % 12) + (/^p/i.test(text) ? 12 : 0),
  }),
};

const tokens: Record<string, Token> = {
  YYYY: { write: (t) => String(t.year).padStart(4, '0'), ...number('year', '\\d{4}') },
  MMM: {
    write: (t) => months[t.month - 1] as string,
    pattern: months.join('|'),
    read: (text) => ({ month: months.findIndex((name) => name.toLowerCase() === text.toLowerCase()) + 1 }),
  },
  MM: { write: (t) => twoDigits(t.month), ...number('month') },
  M: { write: (t) => String(t.month), ...number('month') },
  Do: { write: (t) => ordinal(t.day), ...number('day', '\\d{1,2}(?:st|nd|rd|th)') },
  DD: { write: (t) => twoDigits(t.day), ...number('day') },
  D: { write: (t) => String(t.day), ...number('day') },
  ddd: { write: (t) => weekdays[t.dayOfWeek - 1] as string, pattern: weekdays.join('|') },
  HH: { write: (t) => twoDigits(t.hour), ...number('hour') },
  hh: { write: (t) => twoDigits(hourOf12(t.hour)), ...number('hour') },
  h: { write: (t) => String(hourOf12(t.hour)), ...number('hour') },
  mm: { write: (t) => twoDigits(t.minute), ...number('minute') },
  ss: { write: (t) => twoDigits(t.second), ...number('second') },
  A: { write: (t) => (t.hour < 12 ? 'AM' : 'PM'), ...halfOfDay },
  a: { write: (t) => (t.hour < 12 ? 'am' : 'pm'), ...halfOfDay },
};

/** Longest tokens first, and text in square brackets as one piece. */
const tokenOrBrackets = new RegExp(
  `\\[[^\\]]*\\]|${Object.keys(tokens)
    .sort((a, b) => b.length - a.length)
    .join('|')}`,
  'g',
);

export const formatDateTime = (pattern: string, time: Temporal.PlainDateTime): string =>
  pattern.replace(tokenOrBrackets, (part) => tokens[part]?.write(time) ?? part.slice(1, -1));

export const formatInZone = (pattern: string, instant: number, zone: ZoneId): string =>
  formatDateTime(pattern, inZone(instant, zone).toPlainDateTime());

/** On the phone's wall clock. */
export const format = (pattern: string, instant: number): string => formatInZone(pattern, instant, null);

/** The date and time that a text names; null where it has another form, or there is no such date. */
export function parseDateTime(text: string, pattern: string): Temporal.PlainDateTime | null {
  const parts = pattern.split(new RegExp(`(${tokenOrBrackets.source})`));
  const literally = (literal: string) => literal.replace(/[.*+?^${}()|\\/]/g, '\\$&');
  const source = parts.map((part) => (tokens[part] ? `(${tokens[part].pattern})` : literally(part)));
  const values = new RegExp(`^${source.join('')}$`, 'i').exec(text.trim());
  if (!values) return null;
  const fields: Partial<Fields> = {};
  for (const [index, token] of parts.flatMap((part) => tokens[part] ?? []).entries()) {
    Object.assign(fields, token.read?.(values[index + 1] as string, fields));
  }
  try {
    return Temporal.PlainDateTime.from(fields as Fields, { overflow: 'reject' });
  } catch {
    return null;
  }
}

/** By zone: making one takes longer than the rest of a row that shows a time. */
const zoneNames = new Map<string, Intl.DateTimeFormat>();

/** "CST" or "CDT", whichever is in force at the instant. */
export function zoneAbbreviation(instant: number, zone: ZoneId): string {
  const timeZone = zoneOrDevice(zone);
  // Only the Canadian English names know every North American zone, Newfoundland among them.
  const make = () => new Intl.DateTimeFormat('en-CA', { timeZone, timeZoneName: 'short' });
  const names = getOrAdd(zoneNames, timeZone, make);
  return names.formatToParts(instant).find((part) => part.type === 'timeZoneName')?.value ?? '';
}
