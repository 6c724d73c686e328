import { type CargoManifest, Vehicle } from '../../records/index.ts';
import { deleteOwn } from '../../services/deleteOwn.ts';
import type { AppServices } from '../AppServices.ts';
import type { Owner } from '../owner.ts';
import { confirm } from '../shell/popups.ts';
import { attempt } from '../shell/toasts.ts';

/** Deletes a vehicle or load that the driver has entered himself, if he is sure. */
export async function askToDeleteOwn(
  app: AppServices,
  owner: Owner,
  record: Vehicle | CargoManifest,
): Promise<void> {
  const [what, logged, told] =
    record instanceof Vehicle
      ? ['vehicle', 'Failed to delete vehicle, and DriverVehicle.', 'Failed to delete vehicle!']
      : ['load', 'Failed to delete CargoManifest record.', 'Delete failed.'];
  const question = `Deleting this ${what} is permenant.  Once deleted you will no longer be able to generate reports about this ${what}.  The logs of past days keep its number; if you picked it up today, it goes from today's log.  Are you sure you want to continue?`;
  if (await confirm(owner, 'Are you sure?', question)) attempt(logged, told, () => deleteOwn(app, record));
}
