import type { Clock } from '../../src/platform/clock.ts';

interface Timer {
  readonly at: number;
  readonly order: number;
  action: (() => void) | null;
}

/** Time that passes from one event to the next, each with everything that follows from it at once. */
export class SimulatedTime implements Clock {
  #now: number;
  #count = 0;
  /** Latest first. */
  #timers: Timer[] = [];

  constructor(now: string) {
    this.#now = Date.parse(now);
  }

  now(): number {
    return this.#now;
  }

  after(delay: number, action: () => void): () => void {
    const timer: Timer = { at: this.#now + Math.max(delay, 0), order: this.#count++, action };
    let low = 0;
    let high = this.#timers.length;
    while (low < high) {
      const middle = (low + high) >> 1;
      if ((this.#timers[middle] as Timer).at > timer.at) low = middle + 1;
      else high = middle;
    }
    this.#timers.splice(low, 0, timer);
    return () => {
      timer.action = null;
    };
  }

  async pass(duration: number): Promise<void> {
    const end = this.#now + duration;
    await settled();
    for (let next = this.#timers.at(-1); next && next.at <= end; next = this.#timers.at(-1)) {
      this.#timers.pop();
      if (!next.action) continue;
      this.#now = next.at;
      next.action();
      await settled();
    }
    this.#now = end;
  }
}

/** Ends when everything has happened that waits for nothing but its turn. */
const settled = () => new Promise((resolve) => setImmediate(resolve));
