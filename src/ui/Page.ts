import type { AppEventType, Observer } from '../services/events.ts';
import type { AppServices } from './AppServices.ts';
import { dayTitle } from './frame/dayTitle.ts';
import { Owner } from './owner.ts';

/** A caption, or a caption with an icon before it. The icon "spinner" shows that the button is busy. */
type HeaderButton = string | { readonly label: string; readonly icon: string };

interface Arrows {
  readonly previous: boolean;
  readonly next: boolean;
}

/** What the header bar shows while a page is there. `null` hides a button. */
interface PageHeader {
  /** `null`: the selected log day. */
  readonly title: string | null;
  readonly back: string | null;
  readonly done: HeaderButton | null;
  /** Whether the side menus can be opened. */
  readonly menus: boolean;
  /** "days": title and arrows choose the log day. Otherwise the page's own arrows, and which of them lead on. */
  readonly dates: 'days' | Arrows | null;
}

/** Most pages are forms that somebody opened: they are left with "Cancel" or "Done". */
const formHeader: PageHeader = { title: null, back: 'Cancel', done: 'Done', menus: false, dates: null };

const noButton = { label: 'Done', icon: null };

/** The button of pages with a list that the driver can add to. */
export const addButton = { label: ' Add', icon: 'plus' };

/**
 * A screen. It is made new for each visit and gone afterwards; only the dashboard is kept. While it is there,
 * its life is: constructor, `shown`, `leaving`, `hidden`, end of its `owner`.
 */
export abstract class Page {
  /** What differs from a form's header when the page opens. */
  readonly header: Partial<PageHeader> = {};
  protected abstract readonly view: { readonly element: HTMLElement };
  /** Subscriptions, timers and widgets of this page end with it. */
  readonly owner = new Owner();
  #changes: Partial<PageHeader> = {};
  #isShown = false;

  constructor(protected readonly app: AppServices) {
    this.hear('DoneButtonClicked', () => this.#isShown && this.onDone());
  }

  /** Hears an event as long as the page is there. */
  protected hear<T extends AppEventType>(type: T, observer: Observer<T>): void {
    this.owner.own(this.app.events.on(type, observer));
  }

  get element(): HTMLElement {
    return this.view.element;
  }

  /** Changes the header. From a page that has been left it changes nothing. */
  protected setHeader(change: Partial<PageHeader>): void {
    this.#changes = { ...this.#changes, ...change };
    if (this.#isShown) this.#fireHeader(change);
  }

  /** Shows in the header that the driver has to wait; returns the way back to the button that was there. */
  protected showBusy(button: HeaderButton): () => void {
    this.setHeader({ done: { label: '', icon: 'spinner' } });
    return () => this.setHeader({ done: button });
  }

  /** The driver tapped the header's right button, whatever stands on it. */
  protected onDone(): void {}

  /** The page stands on the screen, below its header. */
  shown(): void {}

  /** The page is about to be taken off the screen. */
  leaving(): void {}

  /** The page is off the screen. */
  hidden(): void {}

  /** The page host's word that the page has just been placed on the screen. */
  enter(): void {
    this.#isShown = true;
    this.#fireHeader({ ...formHeader, ...this.header, ...this.#changes });
    this.shown();
  }

  /** The page host's word that the page has just been taken off. */
  exit(): void {
    this.#isShown = false;
    this.hidden();
  }

  #fireHeader({ back, done, dates, menus, title }: Partial<PageHeader>): void {
    const { events } = this.app;
    if (back !== undefined) {
      events.fire('BackButtonVisibility', { visible: back !== null, label: back ?? 'Cancel' });
    }
    if (done !== undefined) {
      const { label, icon } = typeof done === 'string' ? { label: done, icon: null } : (done ?? noButton);
      events.fire('DoneButtonVisibility', { visible: done !== null, label, icon });
    }
    if (dates !== undefined) {
      const showDate = dates === 'days';
      const arrows = showDate ? this.app.dates.daysBeside() : dates;
      const [previousEnabled, nextEnabled] = [arrows?.previous ?? false, arrows?.next ?? false];
      events.fire('DateSelectionEnabled', { showDate, previousEnabled, nextEnabled });
    }
    if (menus !== undefined) events.fire('NavigationEnabled', { enabled: menus });
    if (title !== undefined) events.fire('SetHeaderTitle', { title: title ?? dayTitle(this.app.dates) });
  }
}
