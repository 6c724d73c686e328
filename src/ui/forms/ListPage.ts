import { Page } from '../Page.ts';
import { scrollTop } from '../shell/PageShell.ts';
import { type Changes, refreshOnChange } from './refreshOnChange.ts';

/** A page that lists records and follows the cache. */
export abstract class ListPage extends Page {
  /** What its lists follow from. */
  protected abstract readonly changes: Changes;

  /** Fills the lists anew. */
  protected abstract refresh(): void;

  override shown(): void {
    refreshOnChange(this.app.events, this.owner, this.changes, () => this.refresh());
    this.refresh();
    scrollTop();
  }
}
