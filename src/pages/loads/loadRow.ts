import '../../ui/records/logRows.css';
import './loadRow.css';
import {
  CargoManifest,
  type DriverCargoManifest,
  type LoadProgress,
  loadProgresses,
} from '../../records/index.ts';
import { formatInZone } from '../../time/formats.ts';
import { hourMs, type ZoneId } from '../../time/zones.ts';
import type { AppServices } from '../../ui/AppServices.ts';
import { icon, onTap, Template, text } from '../../ui/binder.ts';
import type { Owner } from '../../ui/owner.ts';
import { confirm } from '../../ui/shell/popups.ts';
import { attempt } from '../../ui/shell/toasts.ts';
import html from './LoadRow.html?raw';

const template = new Template('LoadRow', html);

/** A load in a list: where it stands and, with a swipe, what the driver can do with it. A tap selects and opens it. */
export function loadRow(
  app: AppServices,
  owner: Owner,
  load: CargoManifest,
  page: 'CargoFormPage' | 'CargoPickupFormPage',
  afterReject = () => {},
): HTMLElement {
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
  const { element } = template.bind(owner, {
    'cargo-item': onTap(() => open(page)),
    typeIcon: icon(loadProgresses[progress].icon),
    billNumber: text(load.billNumber),
    product: text(load.product),
    description: text(loadProgresses[progress].text),
    time: text(
      time === null ? '' : formatInZone('MMM Do, h:mm a', time, zone ?? dates.getTerminalTimeZone()),
    ),
    pickupCargoManifest: onTap(() => open('CargoPickupFormPage'), canPickUp),
    deliverCargoManifest: onTap(() => open('CargoDeliveryFormPage'), progress === 'hauling'),
    rejectCargoManifest: onTap(() => reject(app, load, afterReject), canReject(app, load)),
    deleteCargoManifest: onTap(() => remove(app, owner, load), isOwn(app, load)),
  });
  element.dataset.urgency = urgency(progress, time, clock.now());
  return element;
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
  progress === 'delivered' ? status === 'Dropped' || status === 'Assigned' : progress !== 'hauling';

/** The driver is late, should hurry, or has time. */
function urgency(progress: LoadProgress, time: number | null, now: number): 'late' | 'soon' | 'none' {
  if (progress === 'delivered' || time === null) return 'none';
  if (time < now) return 'late';
  return progress === 'hauling' && time <= now + 12 * hourMs ? 'soon' : 'none';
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

async function remove(app: AppServices, owner: Owner, load: CargoManifest): Promise<void> {
  const { cache } = app;
  const question =
    'Deleting this load is permenant.  Once deleted you will no longer be able to generate reports about this load.  Are you sure you want to continue?';
  if (!isOwn(app, load) || !(await confirm(owner, 'Are you sure?', question))) return;
  attempt('Failed to delete CargoManifest record.', 'Delete failed.', () => {
    for (const link of cache.driverCargoManifestsOfManifest(load.uuid)) cache.remove(link);
    cache.remove(load);
  });
}
