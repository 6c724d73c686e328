import '../../ui/records/logRows.css';
import './loadRow.css';
import { CargoManifest, type LoadProgress, loadProgress, loadProgresses } from '../../records/index.ts';
import { format } from '../../time/formats.ts';
import { hourMs } from '../../time/zones.ts';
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
): HTMLElement {
  const { cache, clock, history, selected } = app;
  const link = cache.driverCargoManifestOfManifest(load.uuid);
  const progress = loadProgress(link);
  const time = {
    waiting: load.scheduledPickupTime,
    hauling: load.scheduledDeliveryTime,
    delivered: link?.deliveryTime ?? null,
  }[progress];
  const canPickUp = progress === 'waiting' && cache.activeTrailersAndStraightTrucks().length > 0;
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
    time: text(time === null ? '' : format('MMM Do, h:mm a', time)),
    pickupCargoManifest: onTap(() => open('CargoPickupFormPage'), canPickUp),
    deliverCargoManifest: onTap(() => open('CargoDeliveryFormPage'), progress === 'hauling'),
    rejectCargoManifest: onTap(() => reject(app, load, page === 'CargoFormPage'), canReject(app, load)),
    deleteCargoManifest: onTap(() => remove(app, owner, load), isOwn(app, load)),
  });
  element.dataset.urgency = urgency(progress, time, clock.now());
  return element;
}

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
  app.cache.driverCargoManifestOfManifest(load.uuid) === null;

function reject(app: AppServices, { uuid }: CargoManifest, isInList: boolean): void {
  const { cache, history } = app;
  const load = cache.findByUuid(CargoManifest, uuid);
  if (load === null || !canReject(app, load)) return;
  const isRejected = attempt('Failed to update cargo manifest.', 'Failed to reject cargo manifest.', () =>
    cache.update(Object.assign(load.copy(), { status: 'DriverRejected' })),
  );
  if (isRejected && !isInList) history.goTo('CargoManifestsPage');
}

async function remove(app: AppServices, owner: Owner, load: CargoManifest): Promise<void> {
  const { cache } = app;
  const question =
    'Deleting this load is permenant.  Once deleted you will no longer be able to generate reports about this load.  Are you sure you want to continue?';
  if (!isOwn(app, load) || !(await confirm(owner, 'Are you sure?', question))) return;
  attempt('Failed to delete CargoManifest record.', 'Delete failed.', () => {
    const link = cache.driverCargoManifestOfManifest(load.uuid);
    if (link) cache.remove(link);
    cache.remove(load);
  });
}
