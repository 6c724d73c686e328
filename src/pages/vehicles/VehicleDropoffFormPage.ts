import { DriverCargoManifest, DriverVehicle } from '../../records/index.ts';
import { textBox } from '../../ui/fields/textBoxes.ts';
import { formOf, heading, row, validation } from '../../ui/forms/formOf.ts';
import { proposeTime } from '../../ui/forms/proposedTimes.ts';
import { RecordPage } from '../../ui/forms/RecordPage.ts';
import { timeRow } from '../../ui/forms/times.ts';
import { ask } from '../../ui/shell/popups.ts';
import { attempt, toastError } from '../../ui/shell/toasts.ts';
import { type DroppedAlong, droppedAlong } from './vehicleQuestions.ts';

/** When the driver gave the selected vehicle back, and with it the trailers and loads that go along. */
export class VehicleDropoffFormPage extends RecordPage<DriverVehicle> {
  override readonly header = { title: 'Vehicle Dropoff' };
  protected readonly view = formOf(this.owner, 'vehicleDropoffFormContent', {
    headerTitle: heading('Vehicle Dropoff'),
    time: timeRow(this.app, 'dropoffTime'),
    dropoffComments: row('Comments', textBox),
    ...validation,
  });
  /** What the driver wants dropped off together with the vehicle. */
  #along: DroppedAlong | null = null;

  protected open(): DriverVehicle {
    const link = this.app.selected.get('DriverVehicle')?.copy() ?? new DriverVehicle();
    proposeTime(this.app, link, 'dropoffTime', link.pickupTime);
    return link;
  }

  protected override fill(link: DriverVehicle): void {
    const [inUse] = this.app.cache.vehiclesInUse([link]);
    if (inUse) this.view.headerTitle.textContent = `Vehicle # ${inUse.vehicle.assetId ?? ''}`;
  }

  protected override async check(): Promise<boolean> {
    const { cache } = this.app;
    const { dropoffTime } = this.form.record;
    const link = cache.findCached(this.form.record);
    if (link === null) {
      toastError('Error, vehicle not dropped!');
      return false;
    }
    if (!(await super.check()) || dropoffTime === null) return false;
    const [dropped] = cache.vehiclesInUse([link]);
    const loads = cache.list(DriverCargoManifest);
    const along = dropped ? droppedAlong(dropped, dropoffTime, cache.vehiclesInUse(), loads) : null;
    this.#along = null;
    if (along === null) return true;
    const { message, title } = along.question;
    const isWanted = await ask(this.owner, title, message, 'Yes', 'No');
    if (isWanted) this.#along = along;
    return isWanted !== null;
  }

  protected override store(): void {
    const { loads = [], trailers = [] } = this.#along ?? {};
    // What can't be dropped along is told, and stays open: the vehicle has been given back all the same.
    tryToDrop('load', () => {
      for (const load of loads) this.#dropLoad(load);
    });
    tryToDrop('trailer', () => {
      for (const { link } of trailers) this.#dropTrailer(link);
    });
    this.app.cache.dropOff(this.form.record);
  }

  #dropLoad(link: DriverCargoManifest): void {
    const { dropoffTime: deliveryTime, dropoffTimezone: deliveryTimezone } = this.form.record;
    const end = { deliveryTime, deliveryTimezone, deliveryType: 'Dropped' };
    this.app.cache.deliver(Object.assign(link.copy(), end));
  }

  #dropTrailer(link: DriverVehicle): void {
    const { dropoffComments, dropoffTime, dropoffTimezone } = this.form.record;
    this.app.cache.dropOff(Object.assign(link.copy(), { dropoffComments, dropoffTime, dropoffTimezone }));
  }

  protected override reportFailure(error: unknown): void {
    console.error('Failed to store a drop-off.', error);
    toastError('Failed to mark vehicle as dropped!');
  }

  protected override leave(): void {
    this.app.history.backTimes();
  }
}

function tryToDrop(what: 'load' | 'trailer', drop: () => void): void {
  const failure = `Failed to mark ${what} as dropped!`;
  attempt(failure, failure, drop);
}
