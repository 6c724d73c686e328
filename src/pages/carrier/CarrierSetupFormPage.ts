import { assetUuid, Carrier } from '../../records/index.ts';
import type { AppServices } from '../../ui/AppServices.ts';
import { CarrierForm } from './CarrierForm.ts';

/** The carrier of a new driver: the one that was found, or one to type in. */
export class CarrierSetupFormPage extends CarrierForm {
  override readonly header = { title: 'Carrier Setup', back: 'Back', done: 'Next' };
  constructor(app: AppServices) {
    super(app);
    this.view.searchButton.remove();
    this.view.useForTerminal.value = true;
  }

  protected open(): Carrier {
    const { account, selectedCarrier } = this.app;
    const carrier = selectedCarrier.carrier?.copy() ?? new Carrier();
    // Made here at an earlier visit, it follows the DOT number until the carrier is stored.
    const accountId = account.getLocalUser()?.accountId ?? null;
    const isOwnUuid = carrier.uuid === assetUuid({ assetId: carrier.assetId, accountId });
    if (carrier.id === null && isOwnUuid) carrier.uuid = null;
    return carrier;
  }
}
