import { type VehicleType, vehicleIcon } from '../../records/index.ts';
import { Template, type Widget } from '../../ui/binder.ts';
import { iconNamed } from '../../ui/icons.ts';
import { Page } from '../../ui/Page.ts';
import html from './VehicleTypeChoice.html?raw';

const template = new Template('VehicleTypeChoice', html);

/** A page that asks for a kind of vehicle. */
export abstract class VehicleTypeChoice extends Page {
  protected readonly view = template.bind(this.owner, {
    semiTruckLink: this.#link('SemiTruck'),
    straightTruckLink: this.#link('StraightTruck'),
    trailersLink: this.#link('Trailer'),
    bussesLink: this.#link('Bus'),
  });

  #link(type: VehicleType): Widget<HTMLElement> {
    return (link) => {
      link.prepend(iconNamed(vehicleIcon(type), 'start'));
      link.addEventListener('click', () => this.choose(type));
      return link;
    };
  }

  protected abstract choose(type: VehicleType): void;
}
