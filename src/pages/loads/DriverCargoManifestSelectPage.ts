import { CargoManifest } from '../../records/index.ts';
import { offeredDriverCargoManifests } from '../../ui/forms/choices.ts';
import { ListPage } from '../../ui/forms/ListPage.ts';

/** Which of the loads that were picked up has been delivered. */
export class DriverCargoManifestSelectPage extends ListPage {
  override readonly header = { title: 'Select Load', done: null };

  protected rows() {
    const { cache, history, selected } = this.app;
    return {
      cargoManifestList: offeredDriverCargoManifests(this.app).map((link) => ({
        title: cache.findByUuid(CargoManifest, link.cargoManifestUuid)?.billNumber ?? '',
        open() {
          selected.put('DriverCargoManifest', link);
          history.goTo('CargoDeliveryFormPage');
        },
      })),
    };
  }
}
