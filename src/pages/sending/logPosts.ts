import { inTimeOrder } from '../../hos/duty.ts';
import { Carrier, type DriverLog, DriverLogPost, Terminal } from '../../records/index.ts';
import { endOfDayInZone, startOfDayInZone } from '../../time/zones.ts';
import type { AppServices } from '../../ui/AppServices.ts';
import type { DayRange } from '../../ui/fields/datePickers.ts';
import { datesOf, logOn } from './days.ts';

type Services = Pick<AppServices, 'cache' | 'dates' | 'driverLogs' | 'hos' | 'sendLogParameters'>;

/** A log's day in the log's own zone, with the duty statuses that tell how it began, latest first. */
export function dayOfLog({ hos }: Pick<Services, 'hos'>, { time, timezone: zone }: DriverLog) {
  const start = startOfDayInZone(time ?? 0, zone);
  return { start, end: endOfDayInZone(start, zone), zone, ...hos.historyOf(start, zone) };
}

/** What the server needs to make the sheets of some days: one post for each. */
export function logPosts(app: Services, range: DayRange): DriverLogPost[] {
  const { cache, sendLogParameters } = app;
  const { format, terminal: chosen } = sendLogParameters;
  return datesOf(range).map((date) => {
    const log = logOn(app, date);
    const { start, end, history, statusAtStart } = dayOfLog(app, log);
    const work = (chosen ? [chosen] : cache.driverTerminalsInRange(start, end)).flatMap((link) => {
      const carrier = cache.findByUuid(Carrier, link.carrierUuid);
      const terminal = cache.findByUuid(Terminal, link.terminalUuid);
      return carrier && terminal ? [{ carrier, terminal, id: link.driverCarrierId }] : [];
    });
    return new DriverLogPost({
      log,
      startingStatus: statusAtStart,
      events: inTimeOrder(history),
      carriers: work.map(({ carrier }) => carrier),
      terminals: work.map(({ terminal }) => terminal),
      driverCarrierIds: work.map(({ id }) => id),
      format,
    });
  });
}
