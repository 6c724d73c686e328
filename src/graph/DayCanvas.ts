import './graph.css';
import { DayGrid, drawGrid, drawHourLabels } from './DayGrid.ts';

export interface Margins {
  readonly left: number;
  readonly right: number;
  readonly top: number;
  readonly bottom: number;
}

/**
 * The empty grid of a day on a canvas that fills its place in the page, at the screen's own pixels. `paint` adds
 * the day; it runs at each `draw` and whenever the place changes its size.
 */
export class DayCanvas {
  readonly element = document.createElement('canvas');
  readonly #context = this.element.getContext('2d');
  /** Drawn once for each size, and copied under everything else. */
  readonly #emptyGrid = document.createElement('canvas');
  #width = 0;
  /** Null until the canvas has a place on the screen. */
  grid: DayGrid | null = null;

  constructor(
    panel: HTMLElement,
    private readonly margins: (width: number) => Margins,
    private readonly paint: (context: CanvasRenderingContext2D, grid: DayGrid, width: number) => void,
  ) {
    if (this.#context === null) {
      panel.textContent = 'Log graph not supported on this device.';
      return;
    }
    panel.append(this.element);
    new ResizeObserver(() => this.#fit()).observe(this.element);
  }

  draw(): void {
    if (this.#context === null || this.grid === null) return;
    this.#context.save();
    this.#context.resetTransform();
    this.#context.drawImage(this.#emptyGrid, 0, 0);
    this.#context.restore();
    this.paint(this.#context, this.grid, this.#width);
  }

  #fit(): void {
    const place = this.element.getBoundingClientRect();
    const { width, height } = place;
    if (width === 0 || height === 0) return;
    this.#width = width;
    // Both edges are rounded as the browser does it: a canvas one pixel wider than its place would be stretched.
    const pixels = (from: number, to: number) =>
      Math.round(to * devicePixelRatio) - Math.round(from * devicePixelRatio);
    for (const canvas of [this.element, this.#emptyGrid]) {
      canvas.width = pixels(place.left, place.right);
      canvas.height = pixels(place.top, place.bottom);
      canvas.getContext('2d')?.scale(canvas.width / width, canvas.height / height);
    }
    const { left, right, top, bottom } = this.margins(width);
    this.grid = new DayGrid(left, top, (width - left - right) / 24, (height - top - bottom) / 4);
    const context = this.#emptyGrid.getContext('2d');
    if (context !== null) {
      context.fillStyle = 'rgb(255,255,255)';
      context.fillRect(0, 0, width, height);
      drawGrid(context, this.grid);
      drawHourLabels(context, '10pt serif', left, this.grid.hourWidth, 18);
    }
    this.draw();
  }
}
