import type { Owner } from '../owner.ts';

/** A row on the screen. */
interface DrawnRow<Row> {
  readonly element: HTMLElement;
  /** What it shows, and what a tap does. A later one that looks the same can take its place. */
  row: Row;
}

/** Rows by what they show. */
function byLook<Row>(rows: readonly Row[]): Map<string, Row> {
  const looks = new Map<string, Row>();
  for (const row of rows) {
    const look = JSON.stringify(row, (_, value) => typeof value === 'function' || value);
    looks.set(looks.has(look) ? `${look} ${looks.size}` : look, row);
  }
  return looks;
}

/**
 * A list of any length. What is seen first is drawn first, the rest as the driver scrolls. When the list changes, rows
 * that look as before stay, and with them its place, the focus and what a swipe has opened.
 */
export class RowList<Row extends object> {
  #rows: ReadonlyMap<string, Row> = new Map();
  #drawn: ReadonlyMap<string, DrawnRow<Row>> = new Map();
  readonly #approach = new IntersectionObserver((ends) => {
    if (ends.some(({ isIntersecting }) => isIntersecting)) this.#draw(this.#drawn.size + this.part);
  });

  constructor(
    readonly element: HTMLElement,
    owner: Owner,
    private readonly Drawn: new (row: Row) => DrawnRow<Row>,
    /** So many are drawn at a time. */
    private readonly part: number,
  ) {
    owner.own(() => this.#approach.disconnect());
  }

  set rows(rows: readonly Row[]) {
    this.#rows = byLook(rows);
    this.#draw(Math.max(this.#drawn.size, this.part));
  }

  #draw(count: number): void {
    const before = this.#drawn;
    const drawn = new Map<string, DrawnRow<Row>>();
    for (const [look, row] of [...this.#rows].slice(0, count)) {
      drawn.set(look, Object.assign(before.get(look) ?? new this.Drawn(row), { row }));
    }
    for (const [look, { element }] of before) if (!drawn.has(look)) element.remove();
    const elements = [...drawn.values()].map(({ element }) => element);
    const { children } = this.element;
    for (const [index, element] of elements.entries()) {
      if (children[index] !== element) this.element.insertBefore(element, children[index] ?? null);
    }
    this.#drawn = drawn;
    this.#approach.disconnect();
    if (drawn.size === this.#rows.size) return;
    // Whoever reads one of the last rows finds the next ones there.
    for (const end of elements.slice(-this.part)) this.#approach.observe(end);
  }
}
