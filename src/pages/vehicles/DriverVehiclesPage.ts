import { CargoManifest, type DriverVehicle, VehicleInspectionLogEvent } from '../../records/index.ts';
import { formatInZone } from '../../time/formats.ts';
import { offeredDriverVehicles } from '../../ui/forms/choices.ts';
import { ListPage } from '../../ui/forms/ListPage.ts';
import type { Row } from '../../ui/records/ListRow.ts';
import { ask } from '../../ui/shell/popups.ts';
import { loadedVehicleQuestion } from './vehicleQuestions.ts';

/** Which of their vehicles the driver drops off or, during an inspection, has found a defect on. */
export class DriverVehiclesPage extends ListPage {
  override readonly header = { title: 'Select Vehicle', done: null };
  protected override readonly headings = { driverVehicles: 'Operating', droppedOffVehicles: 'Dropped Off' };
  /** The latest first. */
  protected override readonly order = 'as given';

  protected rows() {
    const reason = this.app.selected.get('ActionType') ?? 'WhatsNext';
    const links = offeredDriverVehicles(this.app, reason).sort(
      (a, b) => (b.pickupTime ?? 0) - (a.pickupTime ?? 0),
    );
    const isInUse = ({ dropoffTime }: DriverVehicle) => dropoffTime === null;
    return {
      driverVehicles: links.filter(isInUse).map((link) => this.#row(link)),
      droppedOffVehicles: links.filter((link) => !isInUse(link)).map((link) => this.#row(link)),
    };
  }

  #row(link: DriverVehicle): Row {
    const { cache, dates, history, selected, selectedLogEvents } = this.app;
    const { assetId, licensePlate, type } = cache.vehicleOf(link);
    const { pickupTime } = link;
    const pickup = pickupTime && formatInZone('MMM Do, h:mm a', pickupTime, dates.getTerminalTimeZone());
    return {
      title: [type?.toUpperCase(), assetId].filter(Boolean).join(' - '),
      description: pickup ? `Pickup ${pickup}` : null,
      note: licensePlate,
      open: () => {
        selected.put('DriverVehicle', link);
        if (!selectedLogEvents.get(VehicleInspectionLogEvent)) this.#dropOff(link);
        else history.goTo(type === 'Trailer' ? 'TrailerIssuesPage' : 'TruckIssuesPage');
      },
    };
  }

  async #dropOff({ dropoffTime, vehicleUuid }: DriverVehicle): Promise<void> {
    const { cache, history, selected } = this.app;
    // Whoever corrects an old drop-off has no load to deliver first.
    const [load] = dropoffTime === null ? cache.activeDriverCargoManifestsOfVehicle(vehicleUuid) : [];
    const { message, title } = loadedVehicleQuestion;
    const isDropped = load !== undefined && (await ask(this.owner, title, message));
    if (isDropped === null) return;
    if (load && isDropped) {
      selected.put('DriverCargoManifest', Object.assign(load.copy(), { deliveryType: 'Dropped' }));
      selected.put('CargoManifest', cache.findByUuid(CargoManifest, load.cargoManifestUuid));
      history.goToFirst('CargoDeliveryFormPage', 'VehicleDropoffFormPage');
    } else {
      history.goTo('VehicleDropoffFormPage');
    }
  }
}
