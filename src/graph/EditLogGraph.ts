import type { DefaultViolationMessage } from '../records/DefaultViolationMessage.ts';
import { DutyStatus, shortStatus } from '../records/DutyStatus.ts';
import { DayCanvas } from './DayCanvas.ts';
import type { DayEdits } from './DayEdits.ts';
import { type DayGrid, drawStatusLine, limitViolations, markViolations } from './DayGrid.ts';

/** The handles lie in the margins: below the grid for the time, right of it for the status. */
const margins = { left: 16, right: 51, top: 20, bottom: 50 };
/** Half of what a thumb needs; the handle itself is smaller. */
const reach = 24;

/**
 * The log graph on which the driver corrects a day by finger or mouse: drags the selected change by its two
 * handles, or taps an empty minute to add one. Everything else happens to the `edits`, and the graph follows.
 */
export class EditLogGraph {
  readonly #canvas: DayCanvas;
  #violations: readonly DefaultViolationMessage[] = [];
  #dragsTime = false;
  #dragsStatus = false;
  /** How far from its middle the finger holds the handle: a mere touch must not move the change. */
  #grip = { x: 0, y: 0 };
  /** The click that ends a drag adds no change. */
  #isTap = false;

  constructor(
    panel: HTMLElement,
    private readonly edits: DayEdits,
  ) {
    panel.classList.add('log-graph');
    panel.replaceChildren();
    this.#canvas = new DayCanvas(
      panel,
      () => margins,
      (context, grid) => this.#paint(context, grid),
    );
    edits.onSelection(() => this.#canvas.draw());

    const canvas = this.#canvas.element;
    // Otherwise the page scrolls under the finger and takes the drag away.
    canvas.style.touchAction = 'none';
    canvas.addEventListener('pointerdown', (event) => event.isPrimary && this.#press(event));
    canvas.addEventListener('pointermove', (event) => event.isPrimary && this.#move(event));
    canvas.addEventListener('click', (event) => this.#tap(event));
    canvas.addEventListener('pointerup', () => this.#release());
    for (const lost of ['pointercancel', 'pointerleave'] as const) {
      canvas.addEventListener(lost, () => this.isDragging && this.#release());
    }
  }

  get isDragging(): boolean {
    return this.#dragsTime || this.#dragsStatus;
  }

  /** Marks them until the next ones are known. */
  drawViolations(messages: readonly DefaultViolationMessage[]): void {
    this.#violations = messages;
    this.#canvas.draw();
  }

  #press({ offsetX: x, offsetY: y }: MouseEvent): void {
    const { grid } = this.#canvas;
    const { selected, day } = this.edits;
    this.#isTap = true;
    if (grid === null || selected === null) return;
    this.#grip = { x: x - grid.x(selected.time, day.zone), y: y - grid.y(selected.status) };
    this.#dragsTime = y > grid.bottom && Math.abs(this.#grip.x) < reach;
    this.#dragsStatus = x > grid.right && Math.abs(this.#grip.y) < reach;
    this.#isTap = !this.isDragging;
  }

  #move({ offsetX: x, offsetY: y }: MouseEvent): void {
    const { grid } = this.#canvas;
    if (grid === null) return;
    if (this.#dragsTime) this.edits.dragTime(grid.hoursAt(x - this.#grip.x));
    if (this.#dragsStatus) this.edits.dragStatus(grid.statusAt(y - this.#grip.y));
  }

  #release(): void {
    this.#dragsTime = false;
    this.#dragsStatus = false;
    this.edits.selectEvent(this.edits.selected);
  }

  #tap({ offsetX: x, offsetY: y }: MouseEvent): void {
    const { grid } = this.#canvas;
    if (!this.#isTap || grid === null) return;
    if (x > grid.left && x < grid.right && y > grid.top && y < grid.bottom) {
      this.edits.addEventAt(grid.hoursAt(x), grid.statusAt(y));
    }
  }

  #paint(context: CanvasRenderingContext2D, grid: DayGrid): void {
    const { selected, day } = this.edits;
    drawStatusLine(context, grid, day, 2, selected);
    markViolations(context, grid, day, limitViolations, this.#violations);
    if (selected !== null) {
      drawHandle(context, grid.x(selected.time, day.zone), grid.bottom, 0);
      drawHandle(context, grid.right, grid.y(selected.status), -Math.PI / 2);
    }
    context.font = '12pt serif';
    DutyStatus.names.forEach((status, row) => {
      context.fillStyle = status === selected?.status ? '#fff' : '#000';
      context.fillText(shortStatus(status), grid.right + 22, grid.top + (row + 1) * grid.rowHeight - 14);
    });
  }
}

/** A tab with its tip at the point; unturned, it hangs below. */
function drawHandle(context: CanvasRenderingContext2D, x: number, y: number, turn: number): void {
  context.save();
  context.translate(x, y);
  context.rotate(turn);
  context.beginPath();
  context.moveTo(-4, 16);
  context.lineTo(0, 0);
  context.lineTo(4, 16);
  context.quadraticCurveTo(16, 16, 16, 28);
  context.lineTo(16, 38);
  context.quadraticCurveTo(16, 49, 4, 49);
  context.lineTo(-4, 49);
  context.quadraticCurveTo(-16, 49, -16, 38);
  context.lineTo(-16, 28);
  context.quadraticCurveTo(-16, 16, -4, 16);
  context.closePath();
  context.fillStyle = 'rgb(56, 126, 245)';
  context.fill();
  context.strokeStyle = '#000';
  context.lineWidth = 1;
  context.stroke();
  context.restore();
}
