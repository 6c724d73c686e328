import type { Widget } from '../binder.ts';
import { Owner } from '../owner.ts';

/** Makes the element of one row. What the row starts goes with `owner`: with the row. */
type RowRenderer<T> = (item: T, owner: Owner) => HTMLElement;

/** A list whose rows are made anew whenever its items are set. */
class RenderedList<T> {
  #rows = new Owner();

  constructor(
    readonly element: HTMLElement,
    owner: Owner,
    private readonly render: RowRenderer<T>,
  ) {
    owner.own(() => this.#rows.end());
  }

  set items(items: readonly T[]) {
    this.#rows.end();
    this.#rows = new Owner();
    this.element.replaceChildren(...items.map((item) => this.render(item, this.#rows)));
  }
}

export const renderedList =
  <T>(render: RowRenderer<T>): Widget<RenderedList<T>> =>
  (element, owner) =>
    new RenderedList(element, owner, render);
