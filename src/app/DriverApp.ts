import { DevicePermissions } from '../platform/DevicePermissions.ts';
import { learnLanguage } from '../platform/device.ts';
import { disableKeyboardScroll } from '../platform/keyboard.ts';
import { takeLetterSize } from '../platform/letterSize.ts';
import { hideSplashScreen, onShellEvent, shellReady } from '../platform/shell.ts';
import { takeUpWork } from '../services/takeUpWork.ts';
import type { AppServices } from '../ui/AppServices.ts';
import { AppHeader } from '../ui/frame/AppHeader.ts';
import { LogsNavigationPanel } from '../ui/frame/LogsNavigationPanel.ts';
import { NavigationPanel } from '../ui/frame/NavigationPanel.ts';
import { Owner } from '../ui/owner.ts';
import { bringBackForm } from '../ui/records/photographed.ts';
import { closeTopmost } from '../ui/shell/overlays.ts';
import { watchMenus } from '../ui/shell/PageShell.ts';
import { alert } from '../ui/shell/popups.ts';
import { toastError } from '../ui/shell/toasts.ts';
import type { PageHost } from './PageHost.ts';
import { runAll } from './runAll.ts';
import { showSyncStatus } from './SyncStatus.ts';

/** The first page has drawn itself behind the splash screen by then. */
const splashTime = 1200;

/** The app from its start on: its first page, and what it does when the phone puts it away and takes it up again. */
export class DriverApp {
  readonly #navigation: NavigationPanel;
  readonly #days: LogsNavigationPanel;

  constructor(
    private readonly app: AppServices,
    private readonly pages: PageHost,
  ) {
    this.#navigation = new NavigationPanel(app);
    this.#days = new LogsNavigationPanel(app);
  }

  /** Signing out leaves nothing of the driver in the side menus. */
  clear(): void {
    this.#navigation.clear();
    this.#days.clear();
  }

  /** Waits neither for the server nor for the phone. */
  async start(): Promise<void> {
    const { app, pages } = this;
    try {
      element('headerRoot').replaceChildren(new AppHeader(app, () => pages.showsDays).element);
      watchMenus();
      showSyncStatus(app.events, element('events'), element('eventMessage'));
      this.#syncWhenPulled(element('refresher') as HTMLIonRefresherElement);
      if (app.account.getLocalUser()) await this.#openDashboard();
      else await pages.show('SigninPage');
      if (pages.current === null) throw new Error('No page could be shown.');
    } catch (error) {
      console.error('Failed to start.', error);
      toastError('Kovrelin failed to start properly');
    }
    element('loading').remove();
    this.#fillMenusLater();
    addEventListener('popstate', () => pages.followAddress(location.hash));
    shellReady(app.clock).then(
      () => this.#onDeviceReady(),
      (error) => {
        console.error('The app shell failed to start.', error);
        hideSplashScreen();
        toastError('Kovrelin failed to start properly');
      },
    );
  }

  /** They hold half of all components, and nobody opens one before he has seen the first page. */
  #fillMenusLater(): void {
    requestAnimationFrame(() =>
      this.app.clock.after(0, () => {
        element('navigationRoot').replaceChildren(this.#navigation.element);
        element('navigationRightRoot').replaceChildren(this.#days.element);
      }),
    );
  }

  /** Pages that are filled in stay where the finger draws them; only those with the side menus can be pulled. */
  #syncWhenPulled(refresher: HTMLIonRefresherElement): void {
    const { account, events, sync } = this.app;
    // As an attribute, for the refresher comes to life only after the first page.
    events.on('NavigationEnabled', ({ enabled }) => refresher.toggleAttribute('disabled', !enabled));
    refresher.addEventListener('ionRefresh', () => {
      if (account.getLocalUser() && !sync.isSyncInProgress()) sync.syncAll();
      refresher.complete();
    });
  }

  async #openDashboard(): Promise<void> {
    await takeUpWork(this.app);
    this.app.events.fire('LocalUserAvailable');
  }

  #onDeviceReady(): void {
    const { account, clock, location, support, tasks } = this.app;
    runAll({
      'ask for permissions': () =>
        new DevicePermissions((text) => alert(new Owner(), 'Permissions', text)).check(),
      'watch the back button': () => onShellEvent('backButton', () => this.#onBackButton()),
      'initialize geolocation watcher': () => location.init(),
      'install the support desk': () => {
        support.install();
        const user = account.getLocalUser();
        if (user) support.login(user);
      },
      'watch the app come and go': () => {
        onShellEvent('pause', () => tasks.stop());
        onShellEvent('resume', () => this.#onResume());
      },
      'bring back a form': () => bringBackForm(this.app),
      'keep the page still under the keyboard': disableKeyboardScroll,
      'learn the language': learnLanguage,
      'take the letter size': takeLetterSize,
    });
    clock.after(splashTime, hideSplashScreen);
  }

  #onResume(): void {
    const { account, location, tasks } = this.app;
    runAll({
      'ask for a position': () => location.requestPosition(),
      'sign in again': () => account.reLogin(),
      'refresh the location': () => location.refreshLocation(),
      'hide the splash screen': hideSplashScreen,
      'go on with the repeating tasks': () => tasks.start(),
    });
  }

  /** Whatever lies over the page goes first. */
  async #onBackButton(): Promise<void> {
    if (!(await closeTopmost())) this.app.history.backFromPhone();
  }
}

function element(id: string): HTMLElement {
  const found = document.getElementById(id);
  if (found === null) throw new Error(`The page has no element "${id}".`);
  return found;
}
