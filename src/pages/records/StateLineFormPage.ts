import { isPowerUnit, RegionTables, StateLineLogEvent } from '../../records/index.ts';
import type { AppServices } from '../../ui/AppServices.ts';
import { stateSelect } from '../../ui/fields/ListSelect.ts';
import { textBox } from '../../ui/fields/textBoxes.ts';
import { offeredVehicles, truckAt, uuidsOf, vehicleSelect } from '../../ui/forms/choices.ts';
import { formOf, row } from '../../ui/forms/formOf.ts';
import { hasGoneOn, presentState } from '../../ui/forms/hereAndNow.ts';
import { LogEventPage } from '../../ui/forms/LogEventPage.ts';
import { timeRow } from '../../ui/forms/times.ts';
import { readingRow } from '../../ui/forms/units.ts';

const offeredPowerUnits = (app: AppServices) => offeredVehicles(app).filter(({ type }) => isPowerUnit(type));
const provinces = [...RegionTables.canadianProvinces().keys()].sort(RegionTables.byName);

export class StateLineFormPage extends LogEventPage<StateLineLogEvent> {
  override readonly header = { title: 'State Line' };
  protected readonly type = StateLineLogEvent;
  protected readonly view = formOf(this.owner, 'stateLineFormContent', {
    time: timeRow(this.app),
    stateExiting: row('State Exiting', stateSelect),
    stateEntering: row('State Entering', stateSelect),
    vehicle: row('Vehicle', vehicleSelect(this.app.cache), 'vehicleUuid'),
    odometer: readingRow('Odometer', this.app),
    comments: row('Comments', textBox),
  });
  protected override readonly checked = [this.view.odometer, this.view.stateEntering, this.view.stateExiting];

  /** The driver leaves the state that he entered last. */
  protected override propose(record: StateLineLogEvent): Partial<StateLineLogEvent> {
    const { app } = this;
    const time = record.time ?? 0;
    const last = app.cache.list(StateLineLogEvent).find((crossing) => (crossing.time ?? time) < time);
    const stateExiting = last?.stateEntering ?? null;
    const present = presentState(app);
    // Whoever records the line before he is over it is still in the state that he leaves.
    const isOver = present !== stateExiting && !hasGoneOn(app, time);
    const vehicleUuid = truckAt(app, time)?.uuid ?? null;
    return { stateExiting, stateEntering: isOver ? present : null, vehicleUuid };
  }

  protected override fill(): void {
    const { app, form, view } = this;
    const { stateEntering, stateExiting } = view;
    view.vehicle.items = uuidsOf(offeredPowerUnits(app));

    const allStates = stateExiting.items;
    const offerNeighbours = () => {
      const neighbours = RegionTables.neighbours(stateExiting.value);
      stateEntering.items = neighbours ? [...neighbours, ...provinces] : allStates;
    };
    offerNeighbours();
    form.onChange((name) => {
      if (name !== 'stateExiting') return;
      offerNeighbours();
      const entered = form.get('stateEntering');
      if (entered !== null && !stateEntering.items.includes(entered)) form.set('stateEntering', null);
    });
  }

  protected override check(): boolean | Promise<boolean> {
    const { stateEntering, stateExiting } = this.form.record;
    if (stateEntering !== null && stateEntering === stateExiting) {
      this.view.validationPanel.addMessage('The state entered is the state left.', this.view.stateEntering);
    }
    return super.check();
  }
}
