import {
  CargoManifest,
  type DriverCargoManifest,
  type LoadProgress,
  loadProgresses,
} from '../../records/index.ts';
import { formatInZone } from '../../time/formats.ts';
import { hourMs, type ZoneId } from '../../time/zones.ts';
import type { AppServices } from '../../ui/AppServices.ts';
import type { Owner } from '../../ui/owner.ts';
import { askToDeleteOwn } from '../../ui/records/deleteOwn.ts';
import type { Row } from '../../ui/records/ListRow.ts';
import { attempt } from '../../ui/shell/toasts.ts';

/** A load in a list: where it stands and, with a swipe, what the driver can do with it. A tap selects and opens it. */
export function loadRow(
  app: AppServices,
  owner: Owner,
  load: CargoManifest,
  page: 'CargoFormPage' | 'CargoPickupFormPage',
  afterReject = () => {},
): Row {
  const { cache, clock, dates, history, selected } = app;
  const link = cache.driverCargoManifestOfManifest(load.uuid);
  const progress = cache.loadProgress(load);
  const [time, zone] = shownTime(load, link, progress);
  const canPickUp = isToPickUp(load, progress) && cache.activeTrailersAndStraightTrucks().length > 0;
  const open = (next: typeof page | 'CargoDeliveryFormPage') => {
    selected.put('CargoManifest', load);
    selected.put('DriverCargoManifest', next === 'CargoDeliveryFormPage' ? link : null);
    history.goTo(next);
  };
  return {
    icon: loadProgresses[progress].icon,
    title: load.billNumber,
    description: loadProgresses[progress].text,
    figure: load.product,
    note: time === null ? null : formatInZone('MMM Do, h:mm a', time, zone ?? dates.getTerminalTimeZone()),
    tone: urgency(progress, time, clock.now()),
    open: () => open(page),
    actions: {
      Pickup: canPickUp ? () => open('CargoPickupFormPage') : null,
      Deliver: progress === 'hauling' ? () => open('CargoDeliveryFormPage') : null,
      Reject: canReject(app, load) ? () => reject(app, load, afterReject) : null,
      Delete: isOwn(app, load) ? () => askToDeleteOwn(app, owner, load) : null,
    },
  };
}

/**
 * The time of what comes next, or came last, in the zone in which its form shows it: a schedule in the customer's, null
 * stands for the terminal's.
 */
function shownTime(
  load: CargoManifest,
  link: DriverCargoManifest | null,
  progress: LoadProgress,
): readonly [number | null, ZoneId] {
  if (progress === 'delivered') return [link?.deliveryTime ?? null, null];
  return progress === 'hauling'
    ? [load.scheduledDeliveryTime, load.scheduledDeliveryTimezone]
    : [load.scheduledPickupTime, load.scheduledPickupTimezone];
}

/** Who gave back truck, trailer and load for the night takes the same load again in the morning. */
const isToPickUp = ({ status }: CargoManifest, progress: LoadProgress) =>
  progress === 'delivered'
    ? status === 'Dropped' || status === 'Assigned'
    : progress === 'waiting' || progress === 'rejected';

/** The driver is late, should hurry, or has time. */
function urgency(progress: LoadProgress, time: number | null, now: number): Row['tone'] {
  if (progress === 'delivered' || time === null) return null;
  if (time < now) return 'late';
  return progress === 'hauling' && time <= now + 12 * hourMs ? 'soon' : null;
}

const isOwn = ({ account }: AppServices, { accountId }: CargoManifest) =>
  accountId === account.getLocalUser()?.accountId;

/** A load that a carrier has assigned can be declined until it is picked up. */
const canReject = (app: AppServices, load: CargoManifest) =>
  !isOwn(app, load) &&
  (load.status ?? 'Assigned') === 'Assigned' &&
  app.cache.loadProgress(load) === 'waiting';

function reject(app: AppServices, { uuid }: CargoManifest, afterwards: () => void): void {
  const { cache } = app;
  const load = cache.findByUuid(CargoManifest, uuid);
  if (load === null || !canReject(app, load)) return;
  const isRejected = attempt('Failed to update cargo manifest.', 'Failed to reject cargo manifest.', () =>
    cache.update(Object.assign(load.copy(), { status: 'DriverRejected' })),
  );
  if (isRejected) afterwards();
}
