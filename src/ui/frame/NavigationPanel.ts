import type { LinkId } from '../../services/events.ts';
import type { PageName } from '../../services/PageName.ts';
import type { AppServices } from '../AppServices.ts';
import { icon, onTap, Template, text } from '../binder.ts';
import { Owner } from '../owner.ts';
import { closeMenus, openRightMenu } from '../shell/PageShell.ts';
import { toastError } from '../shell/toasts.ts';
import { Badge } from './Badge.ts';
import html from './NavigationPanel.html?raw';

const template = new Template('NavigationPanel', html);
const entryTemplate = template.row('entry');

interface Entry {
  readonly field: string;
  readonly caption: string;
  readonly icon: string;
  readonly page: PageName | null;
  readonly link: LinkId | null;
}

// biome-ignore format: a table is read by its columns
const entries: readonly Entry[] = [
  { field: 'dashboardLink', caption: 'Dashboard', icon: 'layout-dashboard', page: 'DashboardPage', link: 'Dashboard' },
  { field: 'logsLink', caption: 'Logs', icon: 'chart-line', page: 'LogsPage', link: 'Logs' },
  { field: 'recordsLink', caption: 'Records', icon: 'list-details', page: 'ShowAllRecordsPage', link: null },
  { field: 'loadLink', caption: 'Loads', icon: 'package', page: 'CargoManifestsPage', link: null },
  { field: 'vehiclesLink', caption: 'Vehicles', icon: 'truck', page: 'VehicleListPage', link: 'Vehicles' },
  { field: 'messagesLink', caption: 'Messages', icon: 'messages', page: 'ContactsPage', link: 'Messages' },
  { field: 'enforcementLink', caption: 'Enforcement View', icon: 'shield-check', page: 'EnforcementPage', link: 'EnforcementView' },
  { field: 'settingsLink', caption: 'Account', icon: 'user-circle', page: 'SettingsPage', link: 'Settings' },
  { field: 'supportLink', caption: 'Help & FAQ', icon: 'lifebuoy', page: null, link: null },
  { field: 'shareLink', caption: 'Share with friends', icon: 'share', page: 'ShareAppPage', link: null },
];

const unreadMessages = 'new.message.posts.count';

/** The main menu. */
export class NavigationPanel {
  readonly #owner = new Owner();
  readonly element = template.bind(this.#owner, {}).element;
  readonly #newMessages = new Badge('newMessages');
  readonly #newIssues = new Badge('newIssues');
  /** What an entry does besides opening its page. */
  readonly #actions: Readonly<Record<string, () => void>> = {
    logsLink: () => this.app.dates.selectDay(this.app.dates.dayStartDaysAgo(0)),
    messagesLink: () => {
      this.app.keys.putInteger(unreadMessages, 0);
      this.#showNewMessages();
    },
    supportLink: () => this.#openSupport(),
  };

  constructor(private readonly app: AppServices) {
    for (const entry of entries) {
      const { element } = entryTemplate.bind(this.#owner, {
        entry: onTap(() => this.#open(entry)),
        icon: icon(entry.icon),
        caption: text(entry.caption),
      });
      element.dataset.field = entry.field;
      if (entry.field === 'messagesLink') element.append(this.#newMessages.element);
      if (entry.field === 'supportLink') element.append(this.#newIssues.element);
      this.element.append(element);
    }
    for (const change of ['NewMessagePosts', 'MessagesRead'] as const)
      app.events.on(change, () => this.#showNewMessages());
    this.#showNewMessages();
    app.support.setCountReceiver((count) => this.#newIssues.show(count));
  }

  /** At sign-out, once the counter is gone. */
  clear(): void {
    this.#showNewMessages();
    this.#newIssues.show(0);
  }

  #showNewMessages(): void {
    this.#newMessages.show(this.app.keys.getInteger(unreadMessages) ?? 0);
  }

  async #open({ field, page, link }: Entry): Promise<void> {
    const closed = closeMenus();
    const isSignedIn = this.app.account.getLocalUser() !== null;
    if (isSignedIn) this.#actions[field]?.();
    if (page === null) return;
    // The page has the last word on its header.
    if (isSignedIn && link !== null) this.app.events.fire('LinkEvent', { link });
    await this.app.history.goTo(page);
    // The other days of the cycle stand beside today's log.
    if (!isSignedIn || link !== 'Logs') return;
    await closed;
    openRightMenu();
  }

  #openSupport(): void {
    const { messages, support } = this.app;
    const hasAnswers = this.#newIssues.count > 0;
    this.#newIssues.show(0);
    if (!messages.isOnline()) toastError('No connection to Internet!');
    else if (hasAnswers) support.showConversation();
    else support.showFaqs();
  }
}
