import { Page } from '../Page.ts';
import { scrollTop } from '../shell/PageShell.ts';
import { type Changes, refreshOnChange } from './refreshOnChange.ts';

/** A page that shows records and follows the cache. */
export abstract class LivePage extends Page {
  /** Any record may have a part in what it shows, not only those that it lists. */
  protected readonly changes: Changes = { delay: 50 };

  /** Shows the records anew. */
  protected abstract refresh(): void;

  override shown(): void {
    refreshOnChange(this.app.events, this.owner, this.changes, () => this.refresh());
    this.refresh();
    scrollTop();
  }
}
