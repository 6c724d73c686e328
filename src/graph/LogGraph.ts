import type { HOSSummary } from '../hos/HOSSummary.ts';
import type { DefaultViolationMessage } from '../records/DefaultViolationMessage.ts';
import { DutyStatus, shortStatus } from '../records/DutyStatus.ts';
import { DayCanvas, type Margins } from './DayCanvas.ts';
import { type DayGrid, drawStatusLine, type LogDay, limitViolations, markViolations } from './DayGrid.ts';
import { roundedHoursByStatus } from './totals.ts';

/** From here on the graph itself writes the row codes and totals; `graph.css` knows the same width. */
const roomyWidth = 520;

const margins = (width: number): Margins =>
  width < roomyWidth
    ? { left: 8, right: 8, top: 20, bottom: 5 }
    : { left: 35, right: 50, top: 20, bottom: 5 };

const markedTypes = [...limitViolations, 'Speed', 'Record'] as const;

/**
 * A log day as the grid of the paper log. It fills its panel and follows its size. On a narrow screen the row
 * codes stand beside it, and the totals in the page's `DailySummary`.
 */
export class LogGraph {
  readonly #canvas: DayCanvas;
  #day: LogDay | null = null;
  #summary: HOSSummary | null = null;
  #violations: readonly DefaultViolationMessage[] = [];

  constructor(panel: HTMLElement) {
    const codes = document.createElement('div');
    codes.append(
      ...DutyStatus.names.map((status) => {
        const code = document.createElement('span');
        code.textContent = shortStatus(status);
        return code;
      }),
    );
    panel.classList.add('log-graph');
    panel.replaceChildren(codes);
    this.#canvas = new DayCanvas(panel, margins, (...canvas) => this.#paint(...canvas));
  }

  /** Shows another day, or the same one changed, still without totals and violations. */
  setDay(day: LogDay): void {
    this.#day = day;
    this.#summary = null;
    this.#violations = [];
    this.#canvas.draw();
  }

  drawTotals(summary: HOSSummary | null): void {
    this.#summary = summary;
    this.#canvas.draw();
  }

  drawViolations(messages: readonly DefaultViolationMessage[]): void {
    this.#violations = messages;
    this.#canvas.draw();
  }

  #paint(context: CanvasRenderingContext2D, grid: DayGrid, width: number): void {
    const day = this.#day;
    if (day === null) return;
    drawStatusLine(context, grid, day, 2);
    markViolations(context, grid, day, markedTypes, this.#violations);
    if (this.#summary === null || width < roomyWidth) return;
    const hours = roundedHoursByStatus(this.#summary, day.start, day.end);
    context.font = '10pt serif';
    context.fillStyle = '#000';
    DutyStatus.names.forEach((status, row) => {
      const baseline = grid.top + (row + 1) * grid.rowHeight - 7;
      context.fillText(shortStatus(status), 8, baseline);
      context.fillText(hours[status].toFixed(2), grid.right + 5, baseline);
    });
  }
}
