/** A small red counter at the end of a menu row. Nothing to count, nothing to see. */
export class Badge {
  readonly element = document.createElement('ion-badge');
  #count = 0;

  constructor(field: string) {
    this.element.dataset.field = field;
    this.element.color = 'danger';
    this.element.slot = 'end';
    this.show(0);
  }

  get count(): number {
    return this.#count;
  }

  show(count: number): void {
    this.#count = count;
    this.element.textContent = String(count);
    this.element.classList.toggle('removed', count <= 0);
  }
}
