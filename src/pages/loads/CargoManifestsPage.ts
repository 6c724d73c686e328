import { CargoManifest, sortLoads } from '../../records/index.ts';
import { Template } from '../../ui/binder.ts';
import { renderedList } from '../../ui/fields/RenderedList.ts';
import { LivePage } from '../../ui/forms/LivePage.ts';
import { addButton } from '../../ui/Page.ts';
import { addLoad } from './addLoad.ts';
import html from './CargoManifestsPage.html?raw';
import { loadRow } from './loadRow.ts';

const template = new Template('CargoManifestsPage', html);

/** The driver's loads, the one that is due last on top. */
export class CargoManifestsPage extends LivePage {
  override readonly header = { title: 'Loads', back: null, done: addButton, menus: true };
  protected readonly changes = { types: [CargoManifest], delay: 0 };
  protected readonly view = template.bind(this.owner, {
    cargos: renderedList((load: CargoManifest) => loadRow(this.app, this.owner, load, 'CargoFormPage')),
  });

  override shown(): void {
    const { clock, dates, history, selected, selectedDutyStatusEvent } = this.app;
    history.restartDepth();
    // What is done from here has to do with no earlier day and no change of status.
    dates.showDay(clock.now());
    selected.put('ActionType', null);
    selectedDutyStatusEvent.clear();
    super.shown();
  }

  protected refresh(): void {
    const { cache, clock } = this.app;
    const isDeclined = (load: CargoManifest) => ['rejected', 'cancelled'].includes(cache.loadProgress(load));
    const loads = cache.list(CargoManifest).filter((load) => !isDeclined(load));
    this.view.cargos.items = sortLoads(loads, clock.now(), 'latest first');
  }

  protected override onDone(): void {
    addLoad(this.app, this.owner);
  }
}
