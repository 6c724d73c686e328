import { CargoManifest } from '../../records/index.ts';
import { Template } from '../../ui/binder.ts';
import { renderedList } from '../../ui/fields/RenderedList.ts';
import { LivePage } from '../../ui/forms/LivePage.ts';
import { addButton } from '../../ui/Page.ts';
import { addLoad } from './addLoad.ts';
import html from './CargoManifestSelectPage.html?raw';
import { loadRow } from './loadRow.ts';

const template = new Template('CargoManifestSelectPage', html);

/** Which of the waiting loads the driver picks up. */
export class CargoManifestSelectPage extends LivePage {
  override readonly header = { title: 'Select Load', done: addButton };
  protected readonly changes = { types: [CargoManifest], delay: 0, onLoad: true };
  protected readonly view = template.bind(this.owner, {
    cargoManifestList: renderedList((load: CargoManifest) =>
      loadRow(this.app, this.owner, load, 'CargoPickupFormPage', () =>
        this.app.history.goTo('CargoManifestsPage'),
      ),
    ),
  });

  protected refresh(): void {
    this.view.cargoManifestList.items = this.app.cache.unassignedCargoManifests();
  }

  protected override onDone(): void {
    addLoad(this.app, this.owner);
  }
}
