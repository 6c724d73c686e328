import type { Widget } from '../binder.ts';
import type { Owner } from '../owner.ts';
import { ListRow, type Row } from './ListRow.ts';

/** As many rows as a screen holds are drawn at a time. */
const part = 20;
/** The next ones are drawn when the driver comes this close to the last. */
const ahead = 2 * part;

/** Rows by what they show. */
function byLook(rows: readonly Row[]): Map<string, Row> {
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
export class RowList {
  #rows: ReadonlyMap<string, Row> = new Map();
  #drawn: ReadonlyMap<string, ListRow> = new Map();
  readonly #approach = new IntersectionObserver((ends) => {
    if (ends.some(({ isIntersecting }) => isIntersecting)) this.#draw(this.#drawn.size + part);
  });

  constructor(
    readonly element: HTMLElement,
    owner: Owner,
  ) {
    owner.own(() => this.#approach.disconnect());
  }

  set rows(rows: readonly Row[]) {
    this.#rows = byLook(rows);
    this.#draw(Math.max(this.#drawn.size, part));
  }

  #draw(count: number): void {
    const before = this.#drawn;
    const drawn = new Map<string, ListRow>();
    for (const [look, row] of [...this.#rows].slice(0, count)) {
      drawn.set(look, Object.assign(before.get(look) ?? new ListRow(row), { row }));
    }
    for (const [look, { element }] of before) if (!drawn.has(look)) element.remove();
    const elements = [...drawn.values()].map(({ element }) => element);
    const { children } = this.element;
    for (const [index, element] of elements.entries()) {
      if (children[index] !== element) this.element.insertBefore(element, children[index] ?? null);
    }
    this.#drawn = drawn;
    this.#approach.disconnect();
    if (drawn.size < this.#rows.size) for (const end of elements.slice(-ahead)) this.#approach.observe(end);
  }
}

export const rowList: Widget<RowList> = (element, owner) => new RowList(element, owner);
