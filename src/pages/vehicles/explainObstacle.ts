import type { AppServices } from '../../ui/AppServices.ts';
import type { Owner } from '../../ui/owner.ts';
import { ask } from '../../ui/shell/popups.ts';
import type { PickupObstacle } from './vehicleQuestions.ts';

/**
 * Says why a vehicle can't be picked up. "OK" leads to the drop-off that has to come first, and from there back. Null:
 * there was no answer.
 */
export async function explainObstacle(
  { history, selected }: AppServices,
  owner: Owner,
  { dropFirst, message, title }: PickupObstacle,
): Promise<boolean | null> {
  const isOk = await ask(owner, title, message);
  if (isOk && dropFirst) {
    selected.put('DriverVehicle', dropFirst.link);
    history.setSingleStepBack(true);
    history.goTo('VehicleDropoffFormPage');
  }
  return isOk;
}
