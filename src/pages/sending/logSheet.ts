import { PrintableLog000 } from '../../graph/PrintableLog000.ts';
import { Carrier, type DriverLog } from '../../records/index.ts';
import type { AppServices } from '../../ui/AppServices.ts';

/** A daily log as the driver prints it. */
export function drawLogSheet(app: AppServices, log: DriverLog): Promise<HTMLCanvasElement> {
  const { cache, hos } = app;
  const day = hos.logDay(log.time ?? 0, log.timezone);
  const carriers = cache
    .driverTerminalsInRange(day.start, day.end)
    .flatMap(({ carrierUuid }) => cache.findByUuid(Carrier, carrierUuid) ?? []);
  return new PrintableLog000(log, day, hos.judgeDay(day)?.summary ?? null, carriers).draw();
}
