import { isSameReading, lastReadBefore, odometerInUnits } from '../../hos/odometers.ts';
import { isReported } from '../../hos/reports.ts';
import { DriverCodriver, type DutyStatusLogEvent, pairingsInForce } from '../../records/index.ts';
import type { LogCache } from '../../services/cache/LogCache.ts';
import { hasEngineDevice } from '../../services/hours/changeTimes.ts';

/** The changes of status around an event's time. The event itself, as it is stored, is none of them. */
export function neighbours(
  cache: Pick<LogCache, 'dutyStatusEvents' | 'findCached'>,
  event: DutyStatusLogEvent,
) {
  const time = event.time ?? 0;
  const own = cache.findCached(event);
  const others = cache.dutyStatusEvents().filter((other) => other !== own);
  return {
    previous: others.find((other) => (other.time ?? 0) < time) ?? null,
    next: others.findLast((other) => (other.time ?? 0) > time) ?? null,
  };
}

/** What to ask the driver about an odometer that does not go with the reading before; null where it does. */
export function odometerQuestion(
  cache: LogCache,
  event: DutyStatusLogEvent,
  driverUuid: string,
): string | null {
  const odometer = odometerInUnits(event, 'MILE');
  const time = event.time ?? 0;
  const own = cache.findCached(event);
  const earlier = cache.dutyStatusEvents().filter((other) => other !== own && (other.time ?? 0) < time);
  const read = lastReadBefore(time, earlier, cache.handovers());
  // An engine device may have another odometer than the dashboard.
  if (odometer === null || read === null || isReported(read.change)) return null;
  if (isSameReading(odometer, read.odometer, 'MILE')) return null;
  if (odometer < read.odometer) {
    return 'The odometer entered is less than the odometer from your previous duty status event, are you sure this is right?';
  }
  const hasDriven = earlier.some(
    ({ status, time }) => status === 'Driving' && (time ?? 0) >= read.change.time,
  );
  if (hasDriven) return null;
  // The phone may not have heard of a drive yet, and a co-driver may have driven on.
  if (hasEngineDevice(cache)) return null;
  if (pairingsInForce(cache.list(DriverCodriver), driverUuid, time).length > 0) return null;
  return 'Your previous status was not driving, but your new odometer is greater than your previous odometer. Is this correct?';
}
