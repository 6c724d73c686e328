import { isPowerUnit, RegionTables, StateLineLogEvent } from '../../records/index.ts';
import type { AppServices } from '../../ui/AppServices.ts';
import { Template } from '../../ui/binder.ts';
import { dateTimeBox } from '../../ui/fields/datePickers.ts';
import { stateSelect } from '../../ui/fields/ListSelect.ts';
import { numberBox, textBox } from '../../ui/fields/textBoxes.ts';
import { offeredVehicles, uuidsOf, vehicleSelect } from '../../ui/forms/choices.ts';
import { formMessages } from '../../ui/forms/FormPage.ts';
import { LogEventPage } from '../../ui/forms/LogEventPage.ts';
import { presentState } from '../../ui/forms/places.ts';
import { attachReading } from '../../ui/forms/units.ts';
import html from './StateLineFormPage.html?raw';

const template = new Template('StateLineFormPage', html);

const offeredPowerUnits = (app: AppServices) => offeredVehicles(app).filter(({ type }) => isPowerUnit(type));
const provinces = [...RegionTables.canadianProvinces().keys()].sort();

export class StateLineFormPage extends LogEventPage<StateLineLogEvent> {
  override readonly header = { title: 'State Line' };
  protected readonly type = StateLineLogEvent;
  protected readonly view = template.bind(this.owner, {
    time: dateTimeBox,
    stateExiting: stateSelect,
    stateEntering: stateSelect,
    vehicle: vehicleSelect(this.app.cache),
    odometer: numberBox,
    comments: textBox,
    ...formMessages,
  });
  protected override readonly checked = [this.view.odometer, this.view.stateEntering, this.view.stateExiting];

  /** The driver leaves the state that he entered last. */
  protected override propose(record: StateLineLogEvent, time: number): void {
    const last = this.app.cache.list(StateLineLogEvent).find((crossing) => (crossing.time ?? time) < time);
    record.stateExiting ??= last?.stateEntering ?? null;
    record.stateEntering ??= presentState(this.app);
    record.vehicleUuid ??= offeredPowerUnits(this.app)[0]?.uuid ?? null;
  }

  protected fill(): void {
    const { app, form, view } = this;
    const { stateEntering, stateExiting } = view;
    view.vehicle.items = uuidsOf(offeredPowerUnits(app));
    form.attach(view, 'stateExiting', 'stateEntering', 'comments').attach({ vehicleUuid: view.vehicle });
    attachReading(app, form, view.odometer, 'odometer');
    this.enterOrder = [view.odometer, view.comments];

    const allStates = stateExiting.items;
    const offerNeighbours = () => {
      const neighbours = RegionTables.neighbours(stateExiting.value);
      stateEntering.items = neighbours ? [...neighbours, ...provinces] : allStates;
      return neighbours;
    };
    offerNeighbours();
    stateExiting.onChange(() => {
      const [first] = offerNeighbours() ?? [];
      if (first !== undefined) form.set('stateEntering', first);
    });
  }
}
