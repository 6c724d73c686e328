import { toDisplayWords } from '../../records/index.ts';
import { ListPage } from '../../ui/forms/ListPage.ts';
import { addButton } from '../../ui/Page.ts';
import { noteOnVehiclesLeftOut } from './vehiclesLeftOut.ts';

/** Which vehicle of the chosen type the driver picks up. */
export class VehiclesPage extends ListPage {
  readonly #type = this.app.selected.get('VehicleType');
  override readonly header = { title: `Select ${toDisplayWords(this.#type) ?? ''}`, done: addButton };

  protected override noteOnMissing(): string {
    return super.noteOnMissing() || noteOnVehiclesLeftOut(this.app);
  }

  protected rows() {
    const { cache, history, selected, selectedDutyStatusEvent } = this.app;
    return {
      vehicles: cache
        .availableVehicles(selectedDutyStatusEvent.getSelected()?.time ?? undefined)
        .filter(({ type }) => type === this.#type)
        .map((vehicle) => ({
          title: vehicle.assetId,
          note: vehicle.licensePlate,
          open() {
            selected.put('Vehicle', vehicle);
            selected.put('DriverVehicle', null);
            history.goTo('VehiclePickupFormPage');
          },
        })),
    };
  }

  /** The new vehicle is then there to be chosen. */
  protected override onDone(): void {
    const { history, selected } = this.app;
    selected.put('VehicleEventType', null);
    selected.put('Vehicle', null);
    selected.put('DriverVehicle', null);
    history.setSingleStepBack(true);
    history.goTo('VehicleFormPage');
  }
}
