import '../../ui/records/logRows.css';
import { toDisplayWords, Vehicle } from '../../records/index.ts';
import { onTap, Template, text, type Widgets } from '../../ui/binder.ts';
import { rowsFrom } from '../../ui/fields/RenderedList.ts';
import { ListPage } from '../../ui/forms/ListPage.ts';
import { addButton } from '../../ui/Page.ts';
import html from './VehiclesPage.html?raw';

const template = new Template('VehiclesPage', html);
const rowTemplate = template.row('vehicle-item');

/** Which vehicle of the chosen type the driver picks up. */
export class VehiclesPage extends ListPage {
  readonly #type = this.app.selected.get('VehicleType');
  override readonly header = { title: `Select ${toDisplayWords(this.#type) ?? ''}`, done: addButton };
  protected readonly changes = { types: [Vehicle], delay: 150 };
  protected readonly view = template.bind(this.owner, {
    vehicles: rowsFrom(rowTemplate, (vehicle: Vehicle) => this.#row(vehicle)),
  });

  protected refresh(): void {
    const { cache } = this.app;
    this.view.vehicles.items = cache
      .list(Vehicle)
      .filter(({ type, uuid }) => type === this.#type && !cache.activeDriverVehicleOfVehicle(uuid));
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

  #row(vehicle: Vehicle): Widgets {
    const { history, selected } = this.app;
    return {
      'vehicle-item': onTap(() => {
        selected.put('Vehicle', vehicle);
        selected.put('DriverVehicle', null);
        history.goTo('VehiclePickupFormPage');
      }),
      assetId: text(vehicle.assetId),
      licensePlate: text(vehicle.licensePlate),
    };
  }
}
