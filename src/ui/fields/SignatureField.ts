import SignaturePad from 'signature_pad';
import type { Widget } from '../binder.ts';
import type { Owner } from '../owner.ts';
import { scrollLock } from '../shell/PageShell.ts';
import './fields.css';

/** Also room for the width of the pen. */
const margin = 8;

/** From the first to the last of some positions, with a margin, on a pad of that length. */
const extent = (positions: readonly number[], length: number) =>
  [
    Math.max(0, Math.floor(Math.min(...positions) - margin)),
    Math.min(length, Math.ceil(Math.max(...positions) + margin)),
  ] as const;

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

  /**
   * The strokes as a PNG data address, at the size at which they were drawn: signatures are stored with every day. The
   * empty pad around them would leave a dot of them on a log sheet.
   */
  get image(): string {
    const { clientWidth, clientHeight } = this.#canvas;
    const points = this.#pad.toData().flatMap((stroke) => stroke.points);
    const [left, right] = extent(
      points.map(({ x }) => x),
      clientWidth,
    );
    const [top, bottom] = extent(
      points.map(({ y }) => y),
      clientHeight,
    );
    const strokes = document.createElement('canvas');
    strokes.width = right - left;
    strokes.height = bottom - top;
    strokes.getContext('2d')?.drawImage(this.#canvas, -left, -top, clientWidth, clientHeight);
    return strokes.toDataURL('image/png');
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
