import { CargoManifest, type DriverCargoManifest } from '../../records/index.ts';
import { formatInZone } from '../../time/formats.ts';
import { offeredDriverCargoManifests } from '../../ui/forms/choices.ts';
import { ListPage } from '../../ui/forms/ListPage.ts';

/** Which of the loads that were picked up has been delivered. */
export class DriverCargoManifestSelectPage extends ListPage {
  override readonly header = { title: 'Select Load', done: null };
  protected override readonly headings = { hauledList: 'Hauling', cargoManifestList: 'Delivered' };

  protected rows() {
    const { cache, dates, history, selected } = this.app;
    const pickupOf = ({ pickupTime }: DriverCargoManifest) =>
      pickupTime && `Pickup ${formatInZone('MMM Do, h:mm a', pickupTime, dates.getTerminalTimeZone())}`;
    const row = (link: DriverCargoManifest) => ({
      title: cache.findByUuid(CargoManifest, link.cargoManifestUuid)?.billNumber ?? '',
      // A load that was dropped and taken again stands here twice.
      description: pickupOf(link) || null,
      open() {
        selected.put('DriverCargoManifest', link);
        history.goTo('CargoDeliveryFormPage');
      },
    });
    const links = offeredDriverCargoManifests(this.app);
    return {
      hauledList: links.filter(({ deliveryTime }) => deliveryTime === null).map(row),
      cargoManifestList: links.filter(({ deliveryTime }) => deliveryTime !== null).map(row),
    };
  }
}
