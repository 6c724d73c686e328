import type { AppEventDetails } from '../../services/events.ts';
import { startOfDate } from '../../time/zones.ts';
import type { AppServices } from '../AppServices.ts';
import { onTap, plain, show, Template, tag } from '../binder.ts';
import { Owner } from '../owner.ts';
import { closeKeyboard, openLeftMenu, setMenuActive } from '../shell/PageShell.ts';
import { showPopover } from '../shell/popover.ts';
import html from './AppHeader.html?raw';
import { dayTitle } from './dayTitle.ts';
import { headerMenu, logMenu, type MenuItem } from './headerMenus.ts';

const template = new Template('AppHeader', html);

/** The bar above every page. Pages drive it by events only, and it tells them by events what was tapped. */
export class AppHeader {
  readonly #owner = new Owner();
  readonly #view = template.bind(this.#owner, {
    headerNavigationButton: onTap(openLeftMenu),
    headerBackButton: onTap(() => this.app.history.back()),
    headerLeftButton: tag('ion-button', () => this.#goToPrevious()),
    headerTitle: plain,
    headerRightButton: tag('ion-button', () => this.#goToNext()),
    headerDoneButton: onTap(() => this.#finish()),
  });
  readonly element = this.#view.element;
  readonly #dayButton = document.createElement('button');
  /** Title and arrows choose the log day; otherwise they are the page's own. */
  #dateMode = true;
  #isBusy = false;

  constructor(
    private readonly app: AppServices,
    /** Whether the page on the screen has a log day to choose. */
    private readonly pageShowsDays: () => boolean,
  ) {
    const view = this.#view;
    this.#dayButton.type = 'button';

    const { events } = app;
    events.on('SetHeaderTitle', ({ title }) => {
      if (!this.#dateMode) view.headerTitle.textContent = title;
    });
    events.on('DateChanged', () => this.#showDay());
    events.on('DateSelectionEnabled', (enabled) => this.#enableDates(enabled));
    events.on('LinkEvent', ({ link }) => this.#followLink(link));
    events.on('BackButtonVisibility', ({ visible, label }) => {
      view.headerBackButton.textContent = label;
      show(view.headerBackButton, visible);
      show(view.headerNavigationButton, !visible);
    });
    events.on('DoneButtonVisibility', (done) => this.#showDone(done));
    events.on('NavigationEnabled', ({ enabled }) => {
      setMenuActive(enabled);
      show(view.headerNavigationButton, enabled);
    });
    events.on('PopoverVisibility', ({ visible }) => visible && this.#openMenu(headerMenu(app, this.#owner)));
    events.on('LogPopoverVisibility', ({ visible }) => visible && this.#openMenu(logMenu(app)));

    this.#dayButton.addEventListener('click', () => this.#pickDay());

    view.headerTitle.textContent = 'KOVRELIN';
    const { headerNavigationButton, headerBackButton, headerDoneButton } = view;
    for (const button of [headerNavigationButton, headerBackButton, headerDoneButton]) show(button, false);
    this.#showArrows(false);
  }

  #goToPrevious(): void {
    if (this.#dateMode) this.app.dates.previousDay();
    else this.app.events.fire('PreviousButtonClicked');
  }
  #goToNext(): void {
    if (this.#dateMode) this.app.dates.nextDay();
    else this.app.events.fire('NextButtonClicked');
  }
  #finish(): void {
    if (this.#isBusy) return;
    closeKeyboard();
    this.app.events.fire('DoneButtonClicked');
  }

  #showDay(): void {
    if (!this.#dateMode) return;
    this.#dayButton.textContent = dayTitle(this.app.dates);
    this.#view.headerTitle.replaceChildren(this.#dayButton);
  }

  #enableDates(dates: AppEventDetails['DateSelectionEnabled']): void {
    // The log day changes under pages that show none: the dashboard selects today.
    if (dates.showDate && !this.pageShowsDays()) return;
    const { headerLeftButton, headerRightButton } = this.#view;
    this.#dateMode = dates.showDate;
    this.#showDay();
    this.#showArrows(dates.previousEnabled || dates.nextEnabled);
    headerLeftButton.disabled = !dates.previousEnabled;
    headerRightButton.disabled = !dates.nextEnabled;
  }

  #followLink(link: AppEventDetails['LinkEvent']['link']): void {
    if (link === 'Logs' && this.pageShowsDays()) {
      this.#dateMode = true;
      this.#showDay();
      this.#showArrows(true);
    } else if (link === 'Dashboard' || link === 'EnforcementView') {
      this.#dateMode = false;
      this.#view.headerTitle.textContent = 'KOVRELIN';
      this.#showArrows(false);
    }
  }

  #showArrows(visible: boolean): void {
    show(this.#view.headerLeftButton, visible);
    show(this.#view.headerRightButton, visible);
  }

  #showDone({ visible, label, icon }: AppEventDetails['DoneButtonVisibility']): void {
    const button = this.#view.headerDoneButton;
    this.#isBusy = icon === 'spinner';
    button.replaceChildren(label);
    if (icon !== null) {
      const image = document.createElement(this.#isBusy ? 'ion-spinner' : 'ion-icon');
      if (!this.#isBusy) image.setAttribute('icon', icon);
      image.ariaHidden = 'true';
      image.slot = label.trim() ? 'start' : 'icon-only';
      button.prepend(image);
    }
    button.setAttribute('aria-label', label.trim() || (this.#isBusy ? 'Loading' : 'Menu'));
    show(button, visible);
  }

  async #pickDay(): Promise<void> {
    const { dates } = this.app;
    const zone = dates.getTerminalTimeZone();
    const limits = { min: dates.firstAllowedDay(), max: dates.lastAllowedDay() };
    const { pickDay } = await import('../fields/datePickers.ts');
    const day = await pickDay(
      this.#owner,
      this.#dayButton,
      'Log day',
      dates.getSelectedDay(),
      limits,
      'bubble',
    );
    if (day !== null) dates.selectDay(startOfDate(day, zone));
  }

  async #openMenu(items: readonly MenuItem[]): Promise<void> {
    const item = await showPopover(this.#owner, this.#view.headerDoneButton, items);
    item?.choose();
  }
}
