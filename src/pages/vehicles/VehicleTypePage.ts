import type { VehicleType } from '../../records/index.ts';
import type { AppServices } from '../../ui/AppServices.ts';
import { show } from '../../ui/binder.ts';
import { explainObstacle } from './explainObstacle.ts';
import { VehicleTypeChoice } from './VehicleTypeChoice.ts';
import { typeObstacle } from './vehicleQuestions.ts';

/** What kind of power unit the driver picks up: one at a time. */
export class VehicleTypePage extends VehicleTypeChoice {
  override readonly header = this.app.history.initialSetup
    ? { title: 'Add Vehicle', done: 'Skip' }
    : { title: 'Select Vehicle Type', done: null };

  constructor(app: AppServices) {
    super(app);
    show(this.view.trailersLink, false);
  }

  protected override onDone(): void {
    this.app.history.goTo('SettingsSetupPage');
  }

  protected async choose(type: VehicleType): Promise<void> {
    const { cache, history, selected, selectedDutyStatusEvent } = this.app;
    const statusChange = selectedDutyStatusEvent.getSelected();
    const obstacle = typeObstacle(type, cache.vehiclesInUse(), statusChange?.time ?? null);
    if (obstacle) {
      const isOk = await explainObstacle(this.app, this.owner, obstacle);
      if (isOk === false) history.back();
      return;
    }
    selected.put('VehicleType', type);
    selected.put('Vehicle', null);
    const isKnown = cache
      .availableVehicles(statusChange?.time ?? undefined)
      .some((vehicle) => vehicle.type === type);
    history.goTo(isKnown ? 'VehiclesPage' : 'VehicleFormPage');
  }
}
