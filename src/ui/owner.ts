/** What a page or a widget started and has to stop when it goes: subscriptions, timers, open overlays. */
export class Owner {
  readonly #ends = new Set<() => void>();
  #gone = false;

  get gone(): boolean {
    return this.#gone;
  }

  /** Calls `end` once this owner goes; at once if it has gone already. Returns a way to forget it. */
  own(end: () => void): () => void {
    if (this.#gone) end();
    else this.#ends.add(end);
    return () => this.#ends.delete(end);
  }

  /** Listens to something that outlives the owner: the document, the window, a shared element. */
  listen(target: EventTarget, type: string, handler: (event: Event) => void): void {
    target.addEventListener(type, handler);
    this.own(() => target.removeEventListener(type, handler));
  }

  /**
   * Makes a trigger that runs `action` once, `delay` ms after its last call, and not at all when the owner
   * has gone by then.
   */
  debounce(delay: number, action: () => void): () => void {
    let timer: ReturnType<typeof setTimeout> | undefined;
    this.own(() => clearTimeout(timer));
    return () => {
      clearTimeout(timer);
      if (!this.#gone) timer = setTimeout(action, delay);
    };
  }

  /** Ends everything, the latest first. A failing end keeps none of the others from running. */
  end(): void {
    this.#gone = true;
    const ends = [...this.#ends].reverse();
    this.#ends.clear();
    for (const end of ends) {
      try {
        end();
      } catch (error) {
        console.error('A part of a page did not end properly.', error);
      }
    }
  }
}
