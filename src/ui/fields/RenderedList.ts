import type { Widget } from '../binder.ts';

/** A list whose rows are made anew whenever its items are set. */
class RenderedList<T> {
  constructor(
    readonly element: HTMLElement,
    private readonly render: (item: T) => HTMLElement,
  ) {}

  set items(items: readonly T[]) {
    this.element.replaceChildren(...items.map((item) => this.render(item)));
  }
}

export const renderedList =
  <T>(render: (item: T) => HTMLElement): Widget<RenderedList<T>> =>
  (element) =>
    new RenderedList(element, render);
