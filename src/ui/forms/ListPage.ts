import { compareNames } from '../../records/texts.ts';
import { showNote } from '../binder.ts';
import { type Row, rowList } from '../records/ListRow.ts';
import type { RowList } from '../records/RowList.ts';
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
  /** What stands above a list, by its name. */
  protected readonly headings: Readonly<Record<string, string>> = {};
  protected readonly view = { element: rootOfLists() };
  readonly #note = Object.assign(document.createElement('div'), { className: 'to-come' });
  readonly #lists = new Map<string, RowList<Row>>();

  /** The records as they are now, by the name of their list. */
  protected abstract rows(): Readonly<Record<string, Row[]>>;

  /** Says that something is missing in the lists; blank if nothing is. */
  protected noteOnMissing(): string {
    return this.app.toCome.noteOnLists;
  }

  protected refresh(): void {
    if (!this.#note.isConnected) this.element.prepend(this.#note);
    showNote(this.#note, this.noteOnMissing());
    for (const [name, rows] of Object.entries(this.rows())) {
      this.#list(name).rows = this.order === 'by title' ? byTitle(rows) : rows;
    }
  }

  #list(name: string): RowList<Row> {
    const known = this.#lists.get(name);
    if (known) return known;
    const element = document.createElement('ion-list');
    element.inset = true;
    element.dataset.field = name;
    const heading = this.headings[name];
    if (heading) {
      const title = document.createElement('h2');
      title.className = 'list-heading';
      title.textContent = element.ariaLabel = heading;
      this.element.append(title);
    }
    this.element.append(element);
    const list = rowList(element, this.owner);
    this.#lists.set(name, list);
    return list;
  }
}
