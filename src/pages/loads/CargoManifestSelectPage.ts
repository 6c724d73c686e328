import { ListPage } from '../../ui/forms/ListPage.ts';
import { addButton } from '../../ui/Page.ts';
import { addLoad } from './addLoad.ts';
import { loadRow } from './loadRow.ts';

/** Which of the waiting loads the driver picks up. */
export class CargoManifestSelectPage extends ListPage {
  override readonly header = { title: 'Select Load', done: addButton };

  protected rows() {
    const { cache, history } = this.app;
    const showLoads = () => history.goTo('CargoManifestsPage');
    return {
      cargoManifestList: cache
        .unassignedCargoManifests()
        .map((load) => loadRow(this.app, this.owner, load, 'CargoPickupFormPage', showLoads)),
    };
  }

  protected override onDone(): void {
    addLoad(this.app, this.owner);
  }
}
