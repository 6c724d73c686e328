import type { Coordinates } from '../../location/distance.ts';
import { addressOf } from '../../location/GoogleGeocoder.ts';
import type { MapsService, PlaceSuggestion, PlaceType } from '../../location/MapsService.ts';
import type { Address } from '../../records/places.ts';
import type { Widget } from '../binder.ts';
import type { Owner } from '../owner.ts';
import { SuggestingTextBox } from './SuggestingTextBox.ts';

/** A text box that completes what is typed to places of the maps service. Without one it is a plain text box. */
export class AddressTextBox extends SuggestingTextBox<PlaceSuggestion> {
  readonly #selectionListeners: ((address: Address | null) => void)[] = [];

  constructor(
    row: HTMLElement,
    owner: Owner,
    private readonly maps: MapsService | null,
    type: PlaceType | null,
    near: () => Coordinates | null,
  ) {
    super(row, owner, maps && ((text) => (text === '' ? [] : maps.suggestPlaces(text, type, near()))));
    this.input.autocapitalize = 'words';
  }

  /**
   * Calls the listener twice for a place that the driver picks: with null, as only its text is known, and with its details
   * when they are there, which may be never. `onChange` has told of the new text before.
   */
  onSelect(listener: (address: Address | null) => void): void {
    this.#selectionListeners.push(listener);
  }

  protected override async onPick({ id }: PlaceSuggestion, isLatest: () => boolean): Promise<void> {
    const tell = (address: Address | null) => {
      for (const listener of this.#selectionListeners) listener(address);
    };
    tell(null);
    try {
      const place = await this.maps?.placeDetails(id);
      if (place && isLatest()) tell(addressOf(place));
    } catch (error) {
      console.error('The details of a place could not be read.', error);
    }
  }
}

/** `near`: where suggestions come from first. */
export const addressBox =
  (
    maps: MapsService | null,
    type: PlaceType | null,
    near: () => Coordinates | null = () => null,
  ): Widget<AddressTextBox> =>
  (row, owner) =>
    new AddressTextBox(row, owner, maps, type, near);
