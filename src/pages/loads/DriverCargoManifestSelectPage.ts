import { CargoManifest, DriverCargoManifest } from '../../records/index.ts';
import { onTap, Template, text, type Widgets } from '../../ui/binder.ts';
import { rowsFrom } from '../../ui/fields/RenderedList.ts';
import { offeredDriverCargoManifests } from '../../ui/forms/choices.ts';
import { LivePage } from '../../ui/forms/LivePage.ts';
import html from './DriverCargoManifestSelectPage.html?raw';

const template = new Template('DriverCargoManifestSelectPage', html);
const rowTemplate = template.row('cargoManifestListItem');

/** Which of the loads that were picked up has been delivered. */
export class DriverCargoManifestSelectPage extends LivePage {
  override readonly header = { title: 'Select Load', done: null };
  protected readonly changes = { types: [CargoManifest, DriverCargoManifest], delay: 0, onLoad: true };
  protected readonly view = template.bind(this.owner, {
    cargoManifestList: rowsFrom(rowTemplate, (link: DriverCargoManifest) => this.#row(link)),
  });

  protected refresh(): void {
    this.view.cargoManifestList.items = offeredDriverCargoManifests(this.app);
  }

  #row(link: DriverCargoManifest): Widgets {
    const { cache, history, selected } = this.app;
    return {
      cargoManifestListItem: onTap(() => {
        selected.put('DriverCargoManifest', link);
        history.goTo('CargoDeliveryFormPage');
      }),
      billNumber: text(cache.findByUuid(CargoManifest, link.cargoManifestUuid)?.billNumber ?? ''),
    };
  }
}
