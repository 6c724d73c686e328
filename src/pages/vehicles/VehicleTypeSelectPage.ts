import type { VehicleType } from '../../records/index.ts';
import { VehicleTypeChoice } from './VehicleTypeChoice.ts';

/** What kind of vehicle the driver wants to enter. */
export class VehicleTypeSelectPage extends VehicleTypeChoice {
  override readonly header = { title: 'Select vehicle type', back: 'Back', done: null };
  protected choose(type: VehicleType): void {
    const { history, selected } = this.app;
    selected.put('VehicleType', type);
    selected.put('Vehicle', null);
    history.goTo('VehicleFormPage');
  }
}
