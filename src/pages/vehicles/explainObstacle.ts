import type { PickupObstacle } from '../../records/index.ts';
import type { AppServices } from '../../ui/AppServices.ts';
import type { Owner } from '../../ui/owner.ts';
import { confirm } from '../../ui/shell/popups.ts';

/** Says why a vehicle can't be picked up. "OK" leads to the drop-off that has to come first, and from there back. */
export async function explainObstacle(
  { history, selected }: AppServices,
  owner: Owner,
  { dropFirst, message, title }: PickupObstacle,
): Promise<boolean> {
  const isOk = await confirm(owner, title, message);
  if (isOk && dropFirst) {
    selected.put('DriverVehicle', dropFirst.link);
    history.setSingleStepBack(true);
    history.goTo('VehicleDropoffFormPage');
  }
  return isOk;
}
