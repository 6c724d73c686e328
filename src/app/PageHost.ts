import type { PageName, PageNavigation } from '../services/PageName.ts';
import type { AppServices } from '../ui/AppServices.ts';
import type { Page } from '../ui/Page.ts';
import { raiseShield } from '../ui/shell/PageShell.ts';
import { toastError } from '../ui/shell/toasts.ts';
import type { PageClass, PageTable } from './pages.ts';

const startPage = 'DashboardPage';
const openToAnybody: readonly PageName[] = ['SigninPage', 'LicensePage', 'PrivacyPage'];
/** Nobody signs or sends half a log, or fills in the head of a day that may have one already. */
const ofWholeLog: readonly PageName[] = [
  'DriverLogFormPage',
  'DriverTerminalsPage',
  'EmailFaxPage',
  'SignatureEdit',
];
const redirectLimit = 99;

type Addresses = Pick<History, 'pushState' | 'replaceState'>;

interface Shown {
  readonly name: PageName;
  readonly page: Page;
}

/**
 * Shows one page at a time in its area, makes it and lets it go, and keeps the page address in step. Pages that ask
 * for another page while they are being shown wait for their turn.
 */
export class PageHost implements PageNavigation {
  #shown: Shown | null = null;
  readonly #kept = new Map<PageName, Page>();
  /** Requests that have not ended yet, the one at work included. */
  #pending = 0;
  #last: Promise<void> = Promise.resolve();
  #requestsInARow = 0;

  constructor(
    private readonly pages: PageTable,
    private readonly area: HTMLElement,
    private readonly app: AppServices,
    private readonly isSignedIn: () => boolean,
    private readonly addresses: Addresses = history,
  ) {}

  get current(): PageName | null {
    return this.#shown?.name ?? null;
  }

  /** Whether the page on the screen lets the driver choose the log day. */
  get showsDays(): boolean {
    return this.#shown?.page.header.dates === 'days';
  }

  /** From now on this page is shown whenever its name is asked for; it is never disposed of. */
  keep(name: PageName, page: Page): void {
    this.#kept.set(name, page);
  }

  /** Fails where the driver has to stay. */
  async show(name: PageName): Promise<void> {
    if (this.#isRefused(name)) throw new Error(`The log for ${name} is still to come.`);
    return this.#enqueue(() => this.#navigate(name, false)).finally(raiseShield());
  }

  /** Follows the address that the driver typed or went back to, such as "#LogsPage". */
  async followAddress(hash: string): Promise<void> {
    const name = hash.slice(1).split(';')[0] || startPage;
    if (name === this.current && this.#pending === 0) return;
    const known = Object.hasOwn(this.pages, name) || this.#kept.has(name as PageName);
    if (!known) console.error(`Invalid URL "${name}" could not be mapped to any page.`);
    const page = known && !this.#isRefused(name as PageName) ? (name as PageName) : startPage;
    this.app.history.follow(page);
    await this.#enqueue(() => this.#navigate(page, true));
  }

  #isRefused(name: PageName): boolean {
    const note = ofWholeLog.includes(name) ? this.app.toCome.noteOn('log') : '';
    if (note) toastError(note);
    return note !== '';
  }

  #enqueue(request: () => Promise<void>): Promise<void> {
    this.#pending++;
    const result = this.#last.then(request).finally(() => {
      this.#pending--;
      if (this.#pending === 0) this.#requestsInARow = 0;
    });
    this.#last = result.catch(() => {});
    return result;
  }

  async #navigate(asked: PageName, fromAddress: boolean): Promise<void> {
    if (++this.#requestsInARow >= redirectLimit) {
      this.#requestsInARow = 0;
      throw new Error(`Maximum redirect limit of ${redirectLimit} reached. Do you have a redirect loop?`);
    }
    const name = this.isSignedIn() || openToAnybody.includes(asked) ? asked : 'SigninPage';
    if (!this.#kept.has(name) && !this.pages[name]) throw new Error(`There is no page "${name}".`);
    const isFirst = this.#shown === null;
    try {
      await this.#replaceShown(name);
    } catch (cause) {
      console.error(`Failed to show ${name}.`, cause);
      await this.#showStartPage(cause);
      if (this.current !== name) toastError('The page could not be opened.');
    }
    // Whoever is only passed through leaves no entry to go back to.
    if (this.#pending > 1) return;
    this.addresses[fromAddress || isFirst ? 'replaceState' : 'pushState'](null, '', `#${this.current}`);
  }

  async #showStartPage(cause: unknown): Promise<void> {
    try {
      await this.#replaceShown(this.isSignedIn() ? startPage : 'SigninPage');
    } catch {
      throw new Error('Failed to initialize Default Page', { cause });
    }
  }

  async #replaceShown(name: PageName): Promise<void> {
    const page = await this.#make(name);
    this.#leaveShown();
    try {
      this.area.replaceChildren(page.element);
      // Every page begins at its top, for the eye, the keyboard and the screen reader.
      this.area.closest('ion-content')?.scrollToTop();
      this.area.focus();
      this.#shown = { name, page };
      page.enter();
      raiseShield(250);
    } catch (error) {
      this.#leaveShown();
      throw error;
    }
  }

  async #make(name: PageName): Promise<Page> {
    const kept = this.#kept.get(name);
    if (kept) return kept;
    const module = (await this.pages[name]?.()) as Record<PageName, PageClass>;
    return new module[name](this.app);
  }

  /** Whatever fails in a page that goes must not keep the driver from the next one. */
  #leaveShown(): void {
    if (this.#shown === null) return;
    const { name, page } = this.#shown;
    this.#shown = null;
    const steps = [
      () => page.leaving(),
      () => this.area.replaceChildren(),
      () => page.exit(),
      () => this.#kept.has(name) || page.owner.end(),
    ];
    for (const step of steps) {
      try {
        step();
      } catch (error) {
        console.error(`${name} was not left properly.`, error);
      }
    }
  }
}
