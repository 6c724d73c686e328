import { compareNames } from '../../records/texts.ts';
import type { Row } from '../records/ListRow.ts';
import { RowList } from '../records/RowList.ts';
import { LivePage } from './LivePage.ts';

/** As a person looks something up; what has the same title, by what is below it. */
export const byTitle = (rows: readonly Row[]): Row[] =>
  rows.toSorted(
    (a, b) =>
      compareNames(a.title ?? '', b.title ?? '') || compareNames(a.description ?? '', b.description ?? ''),
  );

function rootOfLists(): HTMLElement {
  const root = document.createElement('div');
  root.dataset.field = 'content';
  return root;
}

/** A page of records, to choose one or to look something up. */
export abstract class ListPage extends LivePage {
  /** "as given": the records have an order of their own. */
  protected readonly order: 'by title' | 'as given' = 'by title';
  protected readonly view = { element: rootOfLists() };
  readonly #lists = new Map<string, RowList>();

  /** The records as they are now. Where there are several lists, each stands below its heading. */
  protected abstract rows(): Row[] | Readonly<Record<string, Row[]>>;

  protected refresh(): void {
    const rows = this.rows();
    for (const [heading, list] of Object.entries(Array.isArray(rows) ? { '': rows } : rows)) {
      this.#list(heading).rows = this.order === 'by title' ? byTitle(list) : list;
    }
  }

  #list(heading: string): RowList {
    const known = this.#lists.get(heading);
    if (known) return known;
    const title = document.createElement('h2');
    title.className = 'list-heading';
    title.textContent = heading;
    const element = document.createElement('ion-list');
    element.inset = true;
    if (heading) element.ariaLabel = heading;
    this.element.append(...(heading ? [title] : []), element);
    const list = new RowList(element, this.owner);
    this.#lists.set(heading, list);
    return list;
  }
}
