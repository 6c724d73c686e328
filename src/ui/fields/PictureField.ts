import camera from '@tabler/icons/outline/camera.svg?raw';
import type { ImageCaptureCallback, ImageTarget } from '../../services/ImageManager.ts';
import type { Widget } from '../binder.ts';
import { iconNamed, registerIcons } from '../icons.ts';
import { Field } from './Field.ts';

registerIcons({ camera });

interface Images {
  takePicture(target: ImageTarget, callback: ImageCaptureCallback): Promise<void>;
  showImage(target: ImageTarget, name: string): Promise<void>;
}

/** The rows with a record's picture and the camera. Its value is the picture's name. */
class PictureField extends Field<string | null> implements ImageTarget {
  readonly #image = document.createElement('img');
  readonly #loading = document.createElement('ion-item');
  readonly #take = document.createElement('ion-item');
  #name: string | null = null;
  #arrival: Promise<void> | null = null;

  constructor(
    card: HTMLElement,
    private readonly images: Images,
  ) {
    super(card);
    card.classList.replace('field', 'picture-field');
    this.#image.dataset.field = 'base64Picture';
    this.#image.alt = 'Picture of this record';
    this.#loading.dataset.field = 'loadingImage';
    const spinner = document.createElement('ion-spinner');
    spinner.ariaHidden = 'true';
    this.#loading.append(spinner, 'Loading image');
    this.#take.dataset.field = 'takePicture';
    this.#take.button = true;
    this.#take.detail = false;
    this.#take.append(iconNamed('camera'), 'Take Picture');
    this.#take.addEventListener('click', () => this.#takePicture());
    card.replaceChildren(this.#image, this.#loading, this.#take);
    this.clearPicture();
  }

  protected read(): string | null {
    return this.#name;
  }
  protected show(name: string | null): void {
    this.#name = name;
    if (name?.trim()) this.images.showImage(this, name);
    else this.clearPicture();
  }
  override get arrival(): Promise<void> | null {
    return this.#arrival;
  }
  override set label(label: string) {
    this.#take.lastChild?.replaceWith(label);
  }

  showLoading(): void {
    this.#display(this.#loading);
  }
  showPicture(dataUrl: string): void {
    this.#image.src = dataUrl;
    this.#display(this.#image);
  }
  clearPicture(): void {
    this.#display(null);
  }

  #display(shown: HTMLElement | null): void {
    for (const element of [this.#image, this.#loading])
      element.classList.toggle('removed', element !== shown);
  }

  #takePicture(): void {
    const before = this.#name;
    this.showLoading();
    this.#arrival = new Promise((arrived) => {
      const end = () => {
        // Without a new picture, the earlier one stays, in the record and on the page.
        if (this.#name === before) this.show(before);
        arrived();
      };
      const onImageSaved = (name: string) => {
        this.#name = name;
        this.announceChange();
        end();
      };
      this.images.takePicture(this, { onImageSaved, onImageFailed: end }).then(end);
    });
  }
}

export const pictureField =
  (images: Images): Widget<PictureField> =>
  (card) =>
    new PictureField(card, images);
