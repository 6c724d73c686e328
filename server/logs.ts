import { type DriverLogPost, longStatus, placeText } from '../src/records/index.ts';

/** One day's log in the words of a mail or fax. */
function dayText({ log, events, startingStatus }: DriverLogPost): string {
  const inLogsZone = (time: number | null, style: Intl.DateTimeFormatOptions) =>
    time === null
      ? ''
      : new Intl.DateTimeFormat('en-US', { timeZone: log?.timezone ?? 'UTC', ...style }).format(time);
  const dateOf = (time: number | null) => inLogsZone(time, { dateStyle: 'full' });
  const date = dateOf(log?.time ?? null);
  // The phone sends the days before, too: the rules look back.
  const ofDay = (events ?? []).filter(({ time }) => dateOf(time) === date);
  return [
    `${date}, ${log?.driverName}`,
    `00:00  ${longStatus(startingStatus)}`,
    ...ofDay.map((event) =>
      [
        inLogsZone(event.time, { hour: '2-digit', minute: '2-digit', hourCycle: 'h23' }),
        event.longStatus,
        placeText(event),
      ].join('  '),
    ),
  ].join('\n');
}

export const logsText = (posts: readonly DriverLogPost[]) => posts.map(dayText).join('\n\n');
