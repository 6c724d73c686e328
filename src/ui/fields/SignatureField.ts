import SignaturePad from 'signature_pad';
import type { Widget } from '../binder.ts';
import type { Owner } from '../owner.ts';
import { scrollLock } from '../shell/PageShell.ts';
import './fields.css';

/** An area to sign in with a finger. The page stands still as long as it is there. */
export class SignatureField {
  readonly #canvas = document.createElement('canvas');
  readonly #pad = new SignaturePad(this.#canvas);

  constructor(panel: HTMLElement, owner: Owner) {
    panel.classList.add('signature-field', 'card');
    if (this.#canvas.getContext('2d') === null) {
      panel.textContent = 'Signature pad not supported on this device.';
      return;
    }
    this.#canvas.role = 'img';
    this.#canvas.ariaLabel = 'Signature';
    panel.replaceChildren(this.#canvas);
    // Also comes once the panel has its first size. A pad of another size starts empty.
    const observer = new ResizeObserver(() => this.#fit(panel));
    observer.observe(panel);
    owner.own(() => observer.disconnect());
    owner.own(() => this.#pad.off());
    owner.own(scrollLock());
  }

  get isEmpty(): boolean {
    return this.#pad.isEmpty();
  }

  /** The drawing as a PNG data address, at the size at which it was drawn: signatures are stored with every day. */
  get image(): string {
    const { clientWidth, clientHeight } = this.#canvas;
    const small = document.createElement('canvas');
    small.width = clientWidth;
    small.height = clientHeight;
    small.getContext('2d')?.drawImage(this.#canvas, 0, 0, clientWidth, clientHeight);
    return small.toDataURL('image/png');
  }

  #fit({ clientWidth, clientHeight }: HTMLElement): void {
    const scale = window.devicePixelRatio;
    this.#canvas.width = clientWidth * scale;
    this.#canvas.height = clientHeight * scale;
    this.#canvas.getContext('2d')?.scale(scale, scale);
    this.#pad.clear();
  }
}

export const signatureField: Widget<SignatureField> = (panel, owner) => new SignatureField(panel, owner);
