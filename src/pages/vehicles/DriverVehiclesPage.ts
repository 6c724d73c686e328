import '../../ui/records/logRows.css';
import {
  CargoManifest,
  DriverVehicle,
  loadedVehicleQuestion,
  Vehicle,
  VehicleInspectionLogEvent,
} from '../../records/index.ts';
import { onTap, Template, text, type Widgets } from '../../ui/binder.ts';
import { rowsFrom } from '../../ui/fields/RenderedList.ts';
import { offeredDriverVehicles } from '../../ui/forms/choices.ts';
import { ListPage } from '../../ui/forms/ListPage.ts';
import { confirm } from '../../ui/shell/popups.ts';
import html from './DriverVehiclesPage.html?raw';

const template = new Template('DriverVehiclesPage', html);
const rowTemplate = template.row('driver-vehicle-item');

/** Which of their vehicles the driver drops off or, during an inspection, has found a defect on. */
export class DriverVehiclesPage extends ListPage {
  override readonly header = { title: 'Select Vehicle', done: null };
  protected readonly changes = { types: [DriverVehicle], delay: 50 };
  protected readonly view = template.bind(this.owner, {
    driverVehicles: rowsFrom(rowTemplate, (link: DriverVehicle) => this.#row(link)),
  });

  protected refresh(): void {
    const reason = this.app.selected.get('ActionType') ?? 'WhatsNext';
    this.view.driverVehicles.items = offeredDriverVehicles(this.app, reason);
  }

  #row(link: DriverVehicle): Widgets {
    // The link keeps the data of a vehicle that has left the phone.
    const { assetId, licensePlate, type } = this.app.cache.findByUuid(Vehicle, link.vehicleUuid) ?? {
      assetId: link.vehicleId,
      licensePlate: link.vehicleLicensePlate,
      type: link.vehicleType,
    };
    return {
      'driver-vehicle-item': onTap(() => {
        const { history, selected, selectedLogEvents } = this.app;
        selected.put('DriverVehicle', link);
        if (!selectedLogEvents.get(VehicleInspectionLogEvent)) this.#dropOff(link);
        else history.goTo(type === 'Trailer' ? 'TrailerIssuesPage' : 'TruckIssuesPage');
      }),
      assetId: text([type?.toUpperCase(), assetId].filter(Boolean).join(' - ')),
      licensePlate: text(licensePlate),
    };
  }

  async #dropOff({ dropoffTime, vehicleUuid }: DriverVehicle): Promise<void> {
    const { cache, history, selected } = this.app;
    // Whoever corrects an old drop-off has no load to deliver first.
    const [load] = dropoffTime === null ? cache.activeDriverCargoManifestsOfVehicle(vehicleUuid) : [];
    const { message, title } = loadedVehicleQuestion;
    if (load && (await confirm(this.owner, title, message))) {
      selected.put('DriverCargoManifest', load);
      selected.put('CargoManifest', cache.findByUuid(CargoManifest, load.cargoManifestUuid));
      history.goTo('CargoDeliveryFormPage');
    } else if (!this.owner.gone) {
      history.goTo('VehicleDropoffFormPage');
    }
  }
}
