import './graph.css';
import type { DutyStatus } from '../records/DutyStatus.ts';
import { statusBadge } from './statusBadge.ts';

const svg = 'http://www.w3.org/2000/svg';

function circle(name: string): SVGCircleElement {
  const element = document.createElementNS(svg, 'circle');
  element.setAttribute('class', name);
  for (const [key, value] of Object.entries({ cx: 50, cy: 50, r: 46, pathLength: 1 })) {
    element.setAttribute(key, String(value));
  }
  return element;
}

function span(className: string, text: string): HTMLElement {
  const element = document.createElement('span');
  element.className = className;
  element.textContent = text;
  return element;
}

/** The hours that are left in a status, as a ring that empties and as a time in it. */
export class CircleChart {
  readonly #arc = circle('arc');
  readonly #time = document.createElement('div');
  #maximum = 14;
  #value = 0;

  constructor(
    private readonly element: HTMLElement,
    status: DutyStatus,
  ) {
    const ring = document.createElementNS(svg, 'svg');
    ring.setAttribute('viewBox', '0 0 100 100');
    ring.setAttribute('aria-hidden', 'true');
    ring.append(circle('track'), this.#arc);
    this.#time.className = 'time-left';
    element.classList.add('circle-chart');
    element.dataset.status = status;
    element.replaceChildren(ring, this.#time, statusBadge(status));
    this.#draw();
  }

  /** Below 0 the limit has been passed, and the whole ring is red. */
  setMaxValue(hours: number): void {
    this.#maximum = hours;
    this.#draw();
  }

  setCurrentValue(hours: number): void {
    this.#value = hours;
    if (hours < 0) this.#maximum = hours;
    // Until then a 0 says nothing, and must not alarm anybody.
    this.element.classList.add('known');
    this.#draw();
  }

  /** Nothing is known any more. */
  clear(): void {
    this.#value = 0;
    this.element.classList.remove('known');
    this.#draw();
  }

  #draw(): void {
    const isPassed = this.#maximum < 0;
    const share = isPassed ? 1 : this.#maximum === 0 ? 0 : Math.min(this.#value / this.#maximum, 1);
    this.#arc.setAttribute('stroke-dasharray', share === 1 ? 'none' : `${share} 1`);
    // Hours are sums of minutes; cut off instead of rounded, one in three would show a minute less.
    const minutes = Math.round(Math.abs(this.#value) * 60);
    this.element.classList.toggle('passed', isPassed);
    this.element.classList.toggle('used-up', this.#value < 0 || minutes === 0);
    this.element.classList.toggle('long', minutes >= 600);
    this.#time.replaceChildren(
      `${this.#value < 0 ? '-' : ''}${Math.floor(minutes / 60)}`,
      span('unit', 'h '),
      String(minutes % 60).padStart(2, '0'),
      span('unit', 'm'),
    );
  }
}
