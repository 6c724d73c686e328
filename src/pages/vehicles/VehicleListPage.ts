import {
  type DriverVehicle,
  toDisplayWords,
  type Vehicle,
  type VehicleType,
  vehicleIcon,
} from '../../records/index.ts';
import { formatInZone } from '../../time/formats.ts';
import { ListPage } from '../../ui/forms/ListPage.ts';
import { addButton } from '../../ui/Page.ts';
import { askToDeleteOwn } from '../../ui/records/deleteOwn.ts';
import type { Row } from '../../ui/records/ListRow.ts';
import { explainObstacle } from './explainObstacle.ts';
import { pickupObstacle } from './vehicleQuestions.ts';
import { noteOnVehiclesLeftOut } from './vehiclesLeftOut.ts';

/** All vehicles that the driver may use, those in use first. A tap opens one, a swipe shows what to do with it. */
export class VehicleListPage extends ListPage {
  override readonly header = { title: 'Vehicles', back: null, done: addButton, menus: true };
  protected override readonly headings = { vehicles: 'Operating', availableVehicles: 'Available' };

  override shown(): void {
    this.app.history.restartDepth();
    // What is done from here has to do with no change of status.
    this.app.selectedDutyStatusEvent.clear();
    super.shown();
  }

  protected override noteOnMissing(): string {
    return super.noteOnMissing() || noteOnVehiclesLeftOut(this.app);
  }

  protected rows() {
    const { cache } = this.app;
    const inUse = new Map(cache.vehiclesInUse().map(({ vehicle }) => [vehicle.uuid, vehicle]));
    return {
      vehicles: [...inUse.values()].map((vehicle) => this.#row(vehicle)),
      availableVehicles: cache.availableVehicles().map((vehicle) => this.#row(vehicle)),
    };
  }

  protected override onDone(): void {
    this.#select(null, null);
    this.app.history.goTo('VehicleTypeSelectPage');
  }

  #row(vehicle: Vehicle): Row {
    const { accountId, assetId, licensePlate, type, uuid } = vehicle;
    const { cache, dates } = this.app;
    const link = cache.activeDriverVehicleOfVehicle(uuid);
    const isOwn = this.#isOwn(vehicle);
    const pickup = link?.pickupTime
      ? `Pickup ${formatInZone('MMM Do, YYYY', link.pickupTime, dates.getTerminalTimeZone())}`
      : null;
    return {
      icon: vehicleIcon(type as VehicleType),
      title: assetId,
      description: toDisplayWords(type),
      figure: licensePlate,
      note: pickup ?? (isOwn ? null : accountId),
      open: () => this.#edit(vehicle),
      actions: {
        Pickup: link ? null : () => this.#pickUp(vehicle),
        Dropoff: link && (() => this.#dropOff(vehicle, link)),
        Delete: isOwn ? () => askToDeleteOwn(this.app, this.owner, vehicle) : null,
      },
    };
  }

  /** One that was deleted on another phone, and is still in use here, can't be deleted again. */
  #isOwn({ accountId, id }: Vehicle): boolean {
    return id !== null && accountId === this.app.account.getLocalUser()?.accountId;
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
}
