import { PrintableLog000 } from '../../graph/PrintableLog000.ts';
import { inTimeOrder } from '../../hos/duty.ts';
import { Carrier, type DriverLog, isWithin } from '../../records/index.ts';
import type { AppServices } from '../../ui/AppServices.ts';
import { dayOfLog } from './logPosts.ts';

/** A daily log as the driver prints it. */
export function drawLogSheet(app: AppServices, log: DriverLog): Promise<HTMLCanvasElement> {
  const { cache, dates, hos } = app;
  const { start, zone, history, statusAtStart } = dayOfLog(app, log);
  const result = hos.validate(start, zone, history, statusAtStart);
  const known = inTimeOrder(history);
  const end = dates.validationEnd(start, zone, known);
  const events = known.filter(isWithin(start, end));
  const carriers = cache
    .driverTerminalsInRange(start, end)
    .flatMap(({ carrierUuid }) => cache.findByUuid(Carrier, carrierUuid) ?? []);
  const day = { start, zone, end, statusAtStart, events };
  return new PrintableLog000(log, day, result?.summary ?? null, carriers).draw();
}
