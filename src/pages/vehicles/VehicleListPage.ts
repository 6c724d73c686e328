import '../../ui/records/logRows.css';
import {
  type DriverVehicle,
  pickupObstacle,
  toDisplayWords,
  Vehicle,
  type VehicleType,
  vehicleIcon,
} from '../../records/index.ts';
import { formatInZone } from '../../time/formats.ts';
import { icon, onTap, Template, text, type Widgets } from '../../ui/binder.ts';
import { rowsFrom } from '../../ui/fields/RenderedList.ts';
import { ListPage } from '../../ui/forms/ListPage.ts';
import { addButton } from '../../ui/Page.ts';
import { confirm } from '../../ui/shell/popups.ts';
import { attempt } from '../../ui/shell/toasts.ts';
import { explainObstacle } from './explainObstacle.ts';
import html from './VehicleListPage.html?raw';

const template = new Template('VehicleListPage', html);
const rowTemplate = template.row('vehicleListItem');

/** All vehicles that the driver may use, those in use first. A tap opens one, a swipe shows what to do with it. */
export class VehicleListPage extends ListPage {
  override readonly header = { title: 'Vehicles', back: null, done: addButton, menus: true };
  protected readonly changes = { types: [Vehicle], delay: 10 };
  protected readonly view = template.bind(this.owner, {
    vehicles: rowsFrom(rowTemplate, (vehicle: Vehicle) => this.#row(vehicle)),
    availableVehicles: rowsFrom(rowTemplate, (vehicle: Vehicle) => this.#row(vehicle)),
  });

  override shown(): void {
    this.app.history.restartDepth();
    // What is done from here has to do with no change of status.
    this.app.selectedDutyStatusEvent.clear();
    super.shown();
  }

  protected refresh(): void {
    const { cache } = this.app;
    const isInUse = ({ uuid }: Vehicle) => cache.activeDriverVehicleOfVehicle(uuid) !== null;
    const vehicles = cache.list(Vehicle);
    this.view.vehicles.items = vehicles.filter(isInUse);
    this.view.availableVehicles.items = vehicles.filter((vehicle) => !isInUse(vehicle));
  }

  protected override onDone(): void {
    this.#select(null, null);
    this.app.history.goTo('VehicleTypeSelectPage');
  }

  #row(vehicle: Vehicle): Widgets {
    const { accountId, assetId, licensePlate, type, uuid } = vehicle;
    const { cache, dates } = this.app;
    const link = cache.activeDriverVehicleOfVehicle(uuid);
    const isOwn = this.#isOwn(vehicle);
    const pickup = link?.pickupTime
      ? `Pickup ${formatInZone('MMM Do, YYYY', link.pickupTime, dates.getTerminalTimeZone())}`
      : null;
    return {
      'vehicle-item': onTap(() => this.#edit(vehicle)),
      typeIcon: icon(vehicleIcon(type as VehicleType)),
      assetId: text(assetId),
      licensePlate: text(licensePlate),
      type: text(toDisplayWords(type)),
      account: text(pickup ?? (isOwn ? '' : accountId)),
      pickupVehicle: onTap(() => this.#pickUp(vehicle), link === null),
      dropoffVehicle: onTap(() => link && this.#dropOff(vehicle, link), link !== null),
      deleteVehicle: onTap(() => this.#delete(vehicle), isOwn),
    };
  }

  #isOwn({ accountId }: Vehicle): boolean {
    return accountId === this.app.account.getLocalUser()?.accountId;
  }

  /** Nobody who comes from here picks up at once what is entered or changed. */
  #select(vehicle: Vehicle | null, link: DriverVehicle | null): void {
    const { selected } = this.app;
    selected.put('Vehicle', vehicle);
    selected.put('DriverVehicle', link);
    selected.put('VehicleEventType', null);
  }

  #edit(vehicle: Vehicle): void {
    const { history, selected } = this.app;
    this.#select(vehicle, null);
    selected.put('VehicleType', vehicle.type);
    history.setSingleStepBack(true);
    history.goTo('VehicleFormPage');
  }

  #pickUp(vehicle: Vehicle): void {
    const obstacle = pickupObstacle(vehicle, this.app.cache.vehiclesInUse());
    if (obstacle) {
      explainObstacle(this.app, this.owner, obstacle);
      return;
    }
    this.#select(vehicle, null);
    this.app.history.goTo('VehiclePickupFormPage');
  }

  #dropOff(vehicle: Vehicle, link: DriverVehicle): void {
    this.#select(vehicle, link);
    this.app.history.goTo('VehicleDropoffFormPage');
  }

  async #delete(vehicle: Vehicle): Promise<void> {
    const question =
      'Deleting this vehicle is permenant.  Once deleted you will no longer be able to generate reports about this vehicle.  Are you sure you want to continue?';
    if (!this.#isOwn(vehicle) || !(await confirm(this.owner, 'Are you sure?', question))) return;
    const { cache } = this.app;
    attempt('Failed to delete vehicle, and DriverVehicle.', 'Failed to delete vehicle!', () => {
      for (const link of cache.driverVehiclesOfVehicle(vehicle.uuid)) cache.remove(link);
      cache.remove(vehicle);
    });
  }
}
