import { Carrier, DriverLogPost, Terminal } from '../../records/index.ts';
import { endOfDayInZone } from '../../time/zones.ts';
import type { AppServices } from '../../ui/AppServices.ts';
import type { DayRange } from '../../ui/fields/datePickers.ts';
import { datesOf, logOn } from './days.ts';

type Services = Pick<AppServices, 'cache' | 'dates' | 'driverLogs' | 'hos' | 'sendLogParameters'>;

/** What the server needs to make the sheets of some days: one post for each. */
export function logPosts(app: Services, range: DayRange): DriverLogPost[] {
  const { cache, hos, sendLogParameters } = app;
  const { format, terminal: chosen } = sendLogParameters;
  return datesOf(range).map((date) => {
    const log = logOn(app, date);
    const { start, zone, history, statusAtStart } = hos.logDay(log.time ?? 0, log.timezone);
    const links = chosen ? [chosen] : cache.driverTerminalsInRange(start, endOfDayInZone(start, zone));
    const work = links.flatMap((link) => {
      const carrier = cache.findByUuid(Carrier, link.carrierUuid);
      const terminal = cache.findByUuid(Terminal, link.terminalUuid);
      return carrier && terminal ? [{ carrier, terminal, id: link.driverCarrierId }] : [];
    });
    return new DriverLogPost({
      log,
      startingStatus: statusAtStart,
      events: [...history],
      carriers: work.map(({ carrier }) => carrier),
      terminals: work.map(({ terminal }) => terminal),
      driverCarrierIds: work.map(({ id }) => id),
      format,
    });
  });
}
