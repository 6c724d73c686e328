import type { SignatureField } from '../fields/SignatureField.ts';
import { Page } from '../Page.ts';

/** A page to sign on. "Done" does nothing until something is drawn, and signs once. */
export abstract class SignaturePage extends Page {
  protected abstract override readonly view: {
    readonly element: HTMLElement;
    readonly canvasPanel: SignatureField;
  };
  #signed = false;

  protected override onDone(): void {
    const { canvasPanel } = this.view;
    if (this.#signed || canvasPanel.isEmpty) return;
    this.#signed = this.sign(canvasPanel.image);
    if (this.#signed) this.app.history.back();
  }

  /** Keeps the drawing, a PNG data address. False, once the driver has been told why, leaves the page as it is. */
  protected abstract sign(image: string): boolean;
}
