import { latestChangeTime } from '../../hos/duty.ts';
import { inUnits, lastRead, odometerInUnits } from '../../hos/odometers.ts';
import { offsetFrom } from '../../location/distance.ts';
import { RegionTables } from '../../records/regions.ts';
import { truncateToMinute } from '../../time/zones.ts';
import type { AppServices } from '../AppServices.ts';

/** Whether something that happened at that instant is only entered now. */
const isPast = ({ clock }: Pick<AppServices, 'clock'>, instant: number) =>
  instant < truncateToMinute(clock.now());

/** Whether the driver's status has changed since: what was before that may have been elsewhere. */
export const hasGoneOn = ({ cache, clock }: Pick<AppServices, 'cache' | 'clock'>, time: number): boolean =>
  cache.dutyStatusEventsBetween(time + 1, clock.now()).length > 0;

/** The moment whose place and odometer go with a record of that time. A drive names only the place where it began. */
export const momentOf = (app: Pick<AppServices, 'cache' | 'clock'>, time: number): number =>
  hasGoneOn(app, time) ? time : app.clock.now();

/** The code of the state in which the phone is. */
export function presentState({ location }: Pick<AppServices, 'location'>): string | null {
  const state = location.currentAddress?.state ?? null;
  return RegionTables.codeForName(state) ?? state;
}

/** The state in which something happens at that instant: in the past, the one that the log names. */
export const stateAt = (app: Pick<AppServices, 'cache' | 'clock' | 'location'>, instant: number) =>
  isPast(app, instant) ? (app.cache.dutyStatusAt(instant)?.state ?? null) : presentState(app);

/**
 * Where the phone is, in the fields of a change of status. Null while the place has no name: the last position may be that
 * of hours ago.
 */
export function presentPlace(app: Pick<AppServices, 'location' | 'settings'>) {
  const { currentAddress: address, lastLocation: position } = app.location;
  if (address === null) return null;
  const { city, latitude, longitude } = address;
  const state = presentState(app);
  const unit = app.settings.distanceUnit();
  // A place of the list says itself how far away it is: its coordinates are those of the phone.
  const isMeasured = address.local || position === null || latitude === null || longitude === null;
  return {
    city,
    state,
    country: address.country ?? RegionTables.countryOfState(state),
    latitude: position?.latitude ?? null,
    longitude: position?.longitude ?? null,
    ...(isMeasured
      ? {
          direction: address.direction,
          // The unit may have been chosen since: a new driver knows the place before the units.
          distance: inUnits(address.distance, address.distanceUnits, unit),
          distanceUnits: unit,
        }
      : offsetFrom({ latitude, longitude }, position, unit)),
  };
}

/**
 * The latest reading of the odometer, in the unit of the settings, for something that happens at that instant. Now, it may
 * be that of a change which was rounded up. There is none once the driver has changed to another truck.
 */
export function latestReading(
  { cache, clock, settings }: Pick<AppServices, 'cache' | 'clock' | 'settings'>,
  instant = clock.now(),
) {
  const latest = isPast({ clock }, instant) ? instant : latestChangeTime(instant);
  const odometerUnits = settings.distanceUnit();
  const change = lastRead(latest, cache.dutyStatusEvents(), cache.handovers())?.change ?? null;
  const reading = change && odometerInUnits(change, odometerUnits);
  // A converted one has more digits than any odometer.
  const odometer = reading === null || reading === change?.odometer ? reading : Math.round(reading);
  return { odometer, odometerUnits };
}
