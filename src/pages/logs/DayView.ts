import type { DailySummary } from '../../graph/DailySummary.ts';
import type { LogGraph } from '../../graph/LogGraph.ts';
import { DriverLog } from '../../records/index.ts';
import { show, showNote } from '../../ui/binder.ts';
import { followToday } from '../../ui/forms/followToday.ts';
import { LivePage } from '../../ui/forms/LivePage.ts';
import { selectedLog } from '../../ui/records/selectedLog.ts';
import { scrollTop } from '../../ui/shell/PageShell.ts';
import { judgeLog, type SelectedDay } from './selectedDay.ts';

/** The selected day with its graph and totals. It follows the records and the day. */
export abstract class DayView extends LivePage {
  protected abstract override readonly view: {
    readonly element: HTMLElement;
    readonly loading: HTMLElement;
    readonly canvasPanel: LogGraph;
    readonly dailySummary: DailySummary;
  };
  /** The header of the day, as it is stored or as it would be. */
  protected log = new DriverLog();

  /** Shows the rest of the day. */
  protected abstract drawDay(judged: SelectedDay): void;

  override shown(): void {
    super.shown();
    this.hear('DateChanged', () => {
      this.refresh();
      scrollTop();
    });
    // Drawn anew, a row that is swiped open would close under the finger.
    const isSwiped = () => this.element.querySelector('.item-sliding-active-slide') !== null;
    followToday(
      this.app,
      this.owner,
      (hasComeBack) => !hasComeBack && isSwiped(),
      () => this.refresh(),
    );
  }

  protected refresh(): void {
    const { toCome } = this.app;
    const { canvasPanel, dailySummary, loading } = this.view;
    showNote(loading, toCome.noteOn('log'));
    show(dailySummary.element, !toCome.has('log'));
    this.log = selectedLog(this.app);
    const judged = judgeLog(this.app, this.log);
    const { day, summary } = judged;
    canvasPanel.setDay(day);
    canvasPanel.drawTotals(summary);
    dailySummary.update(summary, day.start, day.end);
    this.drawDay(judged);
  }
}
