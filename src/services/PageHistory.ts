import type { Clock } from '../platform/clock.ts';
import type { PageName, PageNavigation } from './PageName.ts';
import type { StorageKeys } from './StorageKeys.ts';

interface Step {
  readonly page: PageName;
  /** `backTimes` leads from here to the page before. */
  readonly isSingle: boolean;
  /** The driver is on the way to it, or has left entries there: no way back leads past it. */
  readonly isWaiting: boolean;
}

/** Where the driver is and came from. Replaced at each step, so that a step that failed can be taken back. */
interface Steps {
  /** The pages before the current one, the latest last. */
  readonly stack: readonly Step[];
  readonly current: Step | null;
  /** Forward steps since the last root page. */
  readonly depth: number;
}
type Arrival = Steps & { readonly current: Step };

const atRoot = { stack: [], depth: 0 } as const;
const rootStep = (page: PageName): Step => ({ page, isSingle: false, isWaiting: false });
const legalPages: readonly (PageName | undefined)[] = ['LicensePage', 'PrivacyPage'];

/** Leads the driver to a page and back to where they came from. */
export class PageHistory {
  #steps: Steps = { ...atRoot, current: null };
  /** The step to a page that is not on the screen yet. */
  #coming: Step | null = null;
  #singleStepBack = false;

  constructor(
    private readonly navigation: PageNavigation,
    /** Of the driver who is signed in. */
    private readonly accountId: () => string | null,
    private readonly keys: Pick<StorageKeys, 'getAccount'>,
    private readonly showPhoneHome: () => void,
    private readonly clock: Clock,
  ) {}

  /** Ends when the page stands on the screen, or could not be shown and the driver is where they were. */
  async goTo(page: PageName): Promise<void> {
    await this.#goTo(page, []);
  }

  /** Opens a page on the way to another one: there the driver gets, whether he does anything here or cancels. */
  async goToFirst(page: PageName, next: PageName): Promise<void> {
    await this.#goTo(page, [{ ...rootStep(next), isWaiting: true }]);
  }

  async #goTo(page: PageName, between: readonly Step[]): Promise<void> {
    const before = this.#steps;
    // The driver has tapped again meanwhile.
    if (this.#coming?.page === page) return;
    const stack = [...before.stack, ...(before.current === null ? [] : [before.current]), ...between];
    const current = { ...rootStep(page), isSingle: this.#singleStepBack };
    this.#singleStepBack = false;
    // The step stands before the page is shown: a root page clears the history when it appears.
    await this.#take({ stack, current, depth: before.depth + 1 + between.length }, before);
  }

  /** Returns one step, or several. A `goTo` in the same callback still comes first. */
  back(times = 1): void {
    if (times < 1) return;
    this.clock.after(10, () => {
      const { current } = this.#steps;
      let steps = this.#previous(this.#steps);
      for (let step = 1; step < times && !steps.current.isWaiting; step++) steps = this.#previous(steps);
      // The next step back skips a page that can't be shown again.
      this.#take(steps, { ...steps, current });
    });
  }

  /** What the driver has entered on this page waits for him, however many pages the next task returns. */
  waitHere(): void {
    const { current } = this.#steps;
    if (current) this.#steps = { ...this.#steps, current: { ...current, isWaiting: true } };
  }

  /** Returns to the page that waits for the driver, if there is one. */
  backToWaiting(): boolean {
    const { stack } = this.#steps;
    const isAwaited = stack.some(({ isWaiting }) => isWaiting);
    if (isAwaited) this.back(stack.length);
    return isAwaited;
  }

  /** Returns to where the current task began, or some pages further. */
  backTimes(further = 0): void {
    const { current, depth } = this.#steps;
    this.back((current?.isSingle ? 1 : depth) + further);
  }

  /** The phone's own back button. On the first page, with or without a user, it leaves the app. */
  backFromPhone(): void {
    const { current } = this.navigation;
    const onDashboard = this.#steps.stack.length === 0 && current === 'DashboardPage';
    if (this.accountId() !== null ? onDashboard : current === 'SigninPage') {
      this.restartDepth();
      this.showPhoneHome();
    } else {
      this.back();
    }
  }

  /** The browser's own buttons lead the driver to that page, mostly back to one where they were. */
  follow(page: PageName): void {
    const { depth, stack } = this.#steps;
    const index = stack.findLastIndex((step) => step.page === page);
    this.#steps = {
      stack: index < 0 ? stack : stack.slice(0, index),
      current: stack[index] ?? rootStep(page),
      depth: index < 0 ? depth : depth - (stack.length - index),
    };
  }

  /** Makes `backTimes` return one step only, from the page that is opened next. */
  setSingleStepBack(singleStep: boolean): void {
    this.#singleStepBack = singleStep;
  }

  /** Whether a new driver is being led through the first-time set-up. No restart ends it. */
  get initialSetup(): boolean {
    const accountId = this.accountId();
    return accountId !== null && accountId === this.keys.getAccount('setup.account');
  }

  /** Here begins what `backTimes` returns to. */
  restartDepth(): void {
    this.#steps = { ...this.#steps, depth: 0 };
  }

  /** Forgets where the driver came from: a root page is there, or nobody is signed in any more. */
  clear(): void {
    const { current } = this.#steps;
    // Whoever is back on a root page has ended what he left it for.
    const isOver = current?.isWaiting === true;
    this.#steps = { ...atRoot, current: isOver ? { ...current, isWaiting: false } : current };
  }

  #previous({ current, depth, stack }: Steps): Arrival {
    const signin = { stack, current: rootStep('SigninPage'), depth: depth - 1 };
    if (this.accountId() === null) return signin;
    const step = stack.at(-1);
    if (step !== undefined) return { stack: stack.slice(0, -1), current: step, depth: depth - 1 };
    if (legalPages.includes(current?.page)) return signin;
    return { ...atRoot, current: rootStep('DashboardPage') };
  }

  async #take(steps: Arrival, ifItFails: Steps): Promise<void> {
    this.#steps = steps;
    this.#coming = steps.current;
    try {
      await this.navigation.show(steps.current.page);
      // Another page may have come up instead, such as the one for signing in.
      const { current: page } = this.navigation;
      if (this.#steps.current === steps.current) {
        this.#steps = { ...this.#steps, current: page && { ...steps.current, page } };
      }
    } catch (error) {
      console.error(`Failed to goTo page ${steps.current.page}`, error);
      if (this.#steps === steps) this.#steps = ifItFails;
    } finally {
      if (this.#coming === steps.current) this.#coming = null;
    }
  }
}
