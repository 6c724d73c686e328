import type { Widget } from '../binder.ts';

/** The next rows are drawn when the driver comes this close to the last. */
const ahead = 5;

/** A list whose rows are made anew whenever its items are set, so many at a time. */
class RenderedList<T> {
  #waiting: readonly T[] = [];
  readonly #approach = new IntersectionObserver((ends) => {
    if (ends.some(({ isIntersecting }) => isIntersecting)) this.#draw(this.part);
  });

  constructor(
    readonly element: HTMLElement,
    private readonly render: (item: T) => HTMLElement,
    private readonly part: number,
  ) {}

  set items(items: readonly T[]) {
    const count = Math.max(this.element.childElementCount, this.part);
    this.element.replaceChildren();
    this.#waiting = items;
    this.#draw(count);
  }

  #draw(count: number): void {
    this.element.append(...this.#waiting.slice(0, count).map((item) => this.render(item)));
    this.#waiting = this.#waiting.slice(count);
    this.#approach.disconnect();
    if (this.#waiting.length === 0) return;
    for (const row of [...this.element.children].slice(-ahead)) this.#approach.observe(row);
  }
}

export const renderedList =
  <T>(render: (item: T) => HTMLElement, part = Number.POSITIVE_INFINITY): Widget<RenderedList<T>> =>
  (element) =>
    new RenderedList(element, render, part);
