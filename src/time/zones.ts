/**
 * Instants are milliseconds since 1970 UTC, zones are IANA ids. Operations without a zone work on the
 * phone's own wall clock. An empty or unknown zone id counts as the phone's zone.
 */
export type ZoneId = string | null;

export const minuteMs = 60_000;
export const quarterHour = 15 * minuteMs;
export const hourMs = 3_600_000;
/** Only for distances: a log day has 23 to 25 hours. */
export const dayMs = 86_400_000;

/** Whether a pause is over. A clock that was set back makes it no longer than it is. */
export const hasPassed = (pauseMs: number, start: number, now: number): boolean =>
  Math.abs(now - start) >= pauseMs;

/** The start of the minute that holds the instant. */
export const truncateToMinute = (instant: number): number => Math.floor(instant / minuteMs) * minuteMs;

/** What has no time shares its minute with nothing. */
export const isSameMinute = (a: number | null, b: number | null): boolean =>
  a !== null && b !== null && truncateToMinute(a) === truncateToMinute(b);

export function deviceZone(): string {
  return new Intl.DateTimeFormat().resolvedOptions().timeZone;
}

export function getOrAdd<Key, Value>(map: Map<Key, Value>, key: Key, make: () => Value): Value {
  let value = map.get(key);
  if (value === undefined) {
    value = make();
    map.set(key, value);
  }
  return value;
}

const zonesWithData = new Map<string, boolean>();

const hasData = (zone: string): boolean =>
  getOrAdd(zonesWithData, zone, () => {
    try {
      new Intl.DateTimeFormat('en', { timeZone: zone });
      return true;
    } catch {
      return false;
    }
  });

export function zoneOrDevice(zone: ZoneId): string {
  return zone && hasData(zone) ? zone : deviceZone();
}

/** One zone can go by several ids, as "US/Central" and "America/Chicago" do. */
export function sameZone(a: ZoneId, b: ZoneId): boolean {
  return inZone(0, a).equals(inZone(0, b));
}

export function inZone(instant: number, zone: ZoneId): Temporal.ZonedDateTime {
  return Temporal.Instant.fromEpochMilliseconds(instant).toZonedDateTimeISO(zoneOrDevice(zone));
}

interface DaySpan {
  date: Temporal.PlainDate;
  start: number;
  nextStart: number;
}

/** Days looked up before, by zone and by the UTC days they touch: the rules ask for the same few over and over. */
const knownDays = new Map<string, Map<number, DaySpan[]>>();

function dayAt(instant: number, zone: ZoneId): DaySpan {
  const id = zoneOrDevice(zone);
  const candidates = getOrAdd(
    getOrAdd(knownDays, id, () => new Map()),
    Math.floor(instant / dayMs),
    () => [],
  );
  for (const day of candidates) if (day.start <= instant && instant < day.nextStart) return day;
  const date = inZone(instant, id).toPlainDate();
  const day = { date, start: startOfDate(date, id), nextStart: startOfDate(date.add({ days: 1 }), id) };
  candidates.push(day);
  return day;
}

export const startOfDayInZone = (instant: number, zone: ZoneId): number => dayAt(instant, zone).start;

/** 23:59:59.999, never the start of the next day. */
export const endOfDayInZone = (instant: number, zone: ZoneId): number => dayAt(instant, zone).nextStart - 1;

export const dateInZone = (instant: number, zone: ZoneId): Temporal.PlainDate => dayAt(instant, zone).date;

export const startOfDate = (date: Temporal.PlainDate, zone: ZoneId): number =>
  date.toZonedDateTime(zoneOrDevice(zone)).epochMilliseconds;

export const endOfDate = (date: Temporal.PlainDate, zone: ZoneId): number =>
  startOfDate(date.add({ days: 1 }), zone) - 1;

/** The start of the day that lies so many calendar days after (before, when negative) the one that holds the instant. */
export function dayStartAfter(instant: number, days: number, zone: ZoneId): number {
  // Noon lies in the right day whatever the clocks did in between.
  return startOfDayInZone(startOfDayInZone(instant, zone) + (days + 0.5) * dayMs, zone);
}

export const sameDateInZone = (a: number, b: number, zone: ZoneId): boolean =>
  startOfDayInZone(a, zone) === startOfDayInZone(b, zone);

/** The day of the second instant at the time of day of the first. In an hour that comes twice it stays in the same one. */
export function copyTimeOfDay(time: number, day: number, zone: ZoneId = null): number {
  const date = dateInZone(day, zone);
  return inZone(time, zone).with({ year: date.year, month: date.month, day: date.day }).epochMilliseconds;
}

/** The instant at which the second zone's clocks show what the first zone's show at the given one. */
export const zoneWallClockToZone = (instant: number, from: ZoneId, to: ZoneId): number =>
  inZone(instant, from).toPlainDateTime().toZonedDateTime(zoneOrDevice(to)).epochMilliseconds;

export const dayOfYearInZone = (instant: number, zone: ZoneId): number => dateInZone(instant, zone).dayOfYear;

function timeOfDayMinutes(instant: number, zone: ZoneId): number {
  const { start, nextStart } = dayAt(instant, zone);
  if (nextStart - start === dayMs) return Math.floor((instant - start) / minuteMs);
  const time = inZone(instant, zone);
  return time.hour * 60 + time.minute;
}

export const hourInZone = (instant: number, zone: ZoneId): number =>
  Math.floor(timeOfDayMinutes(instant, zone) / 60);
export const minuteInZone = (instant: number, zone: ZoneId): number => timeOfDayMinutes(instant, zone) % 60;

/** The instant at which the zone's clocks show that; in an hour that comes twice, the one on the side of `near`. */
export function instantAt(time: Temporal.PlainDateTime, zone: ZoneId, near: number): number {
  const { year, month, day, hour, minute, second, millisecond } = time;
  return inZone(near, zone).with({ year, month, day, hour, minute, second, millisecond }).epochMilliseconds;
}

/** The earliest and the latest time that the clocks show between two instants, also if an hour comes twice meanwhile. */
export function shownBetween(from: number, to: number, zone: ZoneId) {
  const change = inZone(to, zone).getTimeZoneTransition('previous')?.epochMilliseconds ?? from;
  const instants = change > from ? [from, change - minuteMs, change, to] : [from, to];
  const times = instants.map((instant) => inZone(instant, zone).toPlainDateTime());
  const [min = null] = times.sort(Temporal.PlainDateTime.compare);
  return { min, max: times.at(-1) ?? null };
}

/** A field past its range carries on: minute 60 is the next hour's minute 0. */
export function setTimeOfDayInZone(
  instant: number,
  zone: ZoneId,
  hours: number,
  minutes: number,
  seconds: number,
  milliseconds: number,
): number {
  const midnight = dateInZone(instant, zone).toPlainDateTime();
  return instantAt(midnight.add({ hours, minutes, seconds, milliseconds }), zone, instant);
}

/** False for instants more than 24 hours apart, also on a day of 25 hours; `sameDateInZone` has no such limit. */
export const sameDayInZones = (a: number, zoneA: ZoneId, b: number, zoneB: ZoneId): boolean =>
  Math.abs(a - b) <= dayMs && dayOfYearInZone(a, zoneA) === dayOfYearInZone(b, zoneB);

export const sameDayInZone = (a: number, b: number, zone: ZoneId): boolean =>
  sameDayInZones(a, zone, b, zone);
