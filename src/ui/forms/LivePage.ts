import { Page } from '../Page.ts';
import { scrollTop } from '../shell/PageShell.ts';
import { type Changes, refreshOnChange } from './refreshOnChange.ts';

/** A page that shows records and follows the cache. */
export abstract class LivePage extends Page {
  /** What it shows follows from these. */
  protected abstract readonly changes: Changes;

  /** Shows the records anew. */
  protected abstract refresh(): void;

  override shown(): void {
    refreshOnChange(this.app.events, this.owner, this.changes, () => this.refresh());
    this.refresh();
    scrollTop();
  }
}
