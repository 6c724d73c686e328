import { CargoManifest, type DriverCargoManifest } from '../../records/index.ts';
import { formatInZone } from '../../time/formats.ts';
import { offeredDriverCargoManifests } from '../../ui/forms/choices.ts';
import { ListPage } from '../../ui/forms/ListPage.ts';
import type { Row } from '../../ui/records/ListRow.ts';

/** Which of the loads that were picked up has been delivered. */
export class DriverCargoManifestSelectPage extends ListPage {
  override readonly header = { title: 'Select Load', done: null };
  protected override readonly headings = { hauledList: 'Hauling', cargoManifestList: 'Delivered' };

  protected rows() {
    const links = offeredDriverCargoManifests(this.app);
    const hauled = links.filter(({ deliveryTime }) => deliveryTime === null);
    // What was delivered and has left the phone since has no number to choose it by.
    const delivered = links.filter((link) => !hauled.includes(link) && this.#loadOf(link) !== null);
    return {
      hauledList: hauled.map((link) => this.#row(link)),
      cargoManifestList: delivered.map((link) => this.#row(link)),
    };
  }

  #loadOf({ cargoManifestUuid }: DriverCargoManifest): CargoManifest | null {
    return this.app.cache.findByUuid(CargoManifest, cargoManifestUuid);
  }

  #row(link: DriverCargoManifest): Row {
    const { dates, history, selected } = this.app;
    const { pickupTime } = link;
    const pickup = pickupTime && formatInZone('MMM Do, h:mm a', pickupTime, dates.getTerminalTimeZone());
    return {
      title: this.#loadOf(link)?.billNumber ?? '',
      // A load that was dropped and taken again stands here twice.
      description: pickup ? `Pickup ${pickup}` : null,
      open() {
        selected.put('DriverCargoManifest', link);
        history.goTo('CargoDeliveryFormPage');
      },
    };
  }
}
