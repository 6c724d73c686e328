import type { AppServices } from '../../ui/AppServices.ts';
import type { Owner } from '../../ui/owner.ts';
import { confirm } from '../../ui/shell/popups.ts';

/** Opens the form of a new load, by way of the carrier where the driver works for several. */
export async function addLoad({ cache, history, selected }: AppServices, owner: Owner): Promise<void> {
  const [assignment, another] = cache.currentDriverTerminals();
  if (!assignment) {
    const question =
      'You may only create a Load record once you have one or more assigned carriers. Please goto the Account page and create a Carrier.';
    if (await confirm(owner, 'No assigned Carrier.', question)) history.goTo('SettingsPage');
    return;
  }
  selected.put('CargoManifest', null);
  selected.put('DriverTerminal', another ? null : assignment);
  history.goTo(another ? 'CarrierSelectPage' : 'CargoFormPage');
}
