import { CargoManifest, sortLoads } from '../../records/index.ts';
import { ListPage } from '../../ui/forms/ListPage.ts';
import { addButton } from '../../ui/Page.ts';
import { addLoad } from './addLoad.ts';
import { loadRow } from './loadRow.ts';

/** The driver's loads, the one that is due last on top. */
export class CargoManifestsPage extends ListPage {
  override readonly header = { title: 'Loads', back: null, done: addButton, menus: true };
  protected override readonly order = 'as given';

  override shown(): void {
    const { clock, dates, history, selected, selectedDutyStatusEvent } = this.app;
    history.restartDepth();
    // What is done from here has to do with no earlier day and no change of status.
    dates.showDay(clock.now());
    selected.put('ActionType', null);
    selectedDutyStatusEvent.clear();
    super.shown();
  }

  protected rows() {
    const { cache, clock } = this.app;
    const isDeclined = (load: CargoManifest) => ['rejected', 'cancelled'].includes(cache.loadProgress(load));
    const loads = cache.list(CargoManifest).filter((load) => !isDeclined(load));
    return {
      cargos: sortLoads(loads, clock.now(), 'latest first').map((load) =>
        loadRow(this.app, this.owner, load, 'CargoFormPage'),
      ),
    };
  }

  protected override onDone(): void {
    addLoad(this.app, this.owner);
  }
}
