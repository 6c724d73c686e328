import '../../ui/records/logRows.css';
import { version } from '../../../package.json';
import { settings } from '../../platform/settings.ts';
import { shellPlugin } from '../../platform/shellPlugins.ts';
import {
  Carrier,
  Driver,
  DriverAuthorization,
  DriverCodriver,
  DriverSetting,
  DriverTerminal,
  fullName,
  placeText,
  Terminal,
} from '../../records/index.ts';
import {
  approve,
  type CodriverItem,
  canPropose,
  codriverItems,
  endPairing,
  reject,
} from '../../services/codrivers.ts';
import type { PageName } from '../../services/PageName.ts';
import { formatInZone } from '../../time/formats.ts';
import { onTap, show, Template, text, type Widgets } from '../../ui/binder.ts';
import { rowsFrom } from '../../ui/fields/RenderedList.ts';
import { revealOnTap } from '../../ui/fields/revealOnTap.ts';
import { LivePage } from '../../ui/forms/LivePage.ts';
import { showActionSheet } from '../../ui/shell/sheets.ts';
import { attempt, toastError } from '../../ui/shell/toasts.ts';
import { openAuthorization } from './authorizations.ts';
import { SettingList } from './SettingList.ts';
import html from './SettingsPage.html?raw';
import './settings.css';

const template = new Template('SettingsPage', html);
const accountRow = template.row('driverListItem');
const terminalRow = template.row('driverTerminal');
const codriverRow = template.row('driverCodriver');

const codriverTexts = {
  Pending: 'Pending your approval',
  Requested: 'Pending codriver approval',
  Assigned: 'Assigned',
  Rejected: 'Rejected by codriver',
} as const;

type CodriverChange = 'approve' | 'reject' | 'delete';

const newOrExisting: { text: string; page: PageName }[] = [
  { text: 'New Carrier', page: 'CarrierFormPage' },
  { text: 'Existing Carrier', page: 'CarrierItemSelectPage' },
];

/** Keeps a log of its own, which helps to find out why positions are missing. */
const recorder = () => shellPlugin('BackgroundGeolocation');
const { technicalSupportEmail: mailbox } = settings;

/** Whom the driver works for and with, who may see his records, and by which settings his log is kept. */
export class SettingsPage extends LivePage {
  override readonly header = { title: 'Account', back: null, done: null, menus: true };
  protected readonly changes = {
    types: [Driver, DriverAuthorization, DriverCodriver, DriverTerminal, Carrier, Terminal, DriverSetting],
    delay: 100,
    onLoad: true,
  };
  protected readonly view = template.bind(this.owner, {
    driverAccounts: rowsFrom(accountRow, (driver: Driver) => this.#accountRow(driver)),
    addCarrier: onTap(() => this.#addCarrier()),
    driverTerminals: rowsFrom(terminalRow, (link: DriverTerminal) => this.#terminalRow(link)),
    addCodriver: onTap(() => this.app.history.goTo('DriverCodriverFormPage')),
    driverCodrivers: rowsFrom(codriverRow, (item: CodriverItem) => this.#codriverRow(item)),
    settings: (element, owner) => new SettingList(element, owner, this.app, false),
    version: text(`Version: ${version}`),
    emailTechSupport: onTap(() => mailbox && recorder()?.emailLog(mailbox), !!mailbox && !!recorder()),
  });

  override shown(): void {
    const { history, selectedCarrier } = this.app;
    history.clear();
    super.shown();
    if (!selectedCarrier.openCarrierChoice) return;
    selectedCarrier.openCarrierChoice = false;
    this.#addCarrier();
  }

  protected refresh(): void {
    const { account, cache } = this.app;
    const { addCodriver, driverAccounts, driverCodrivers, driverTerminals, settings } = this.view;
    driverAccounts.items = cache.list(Driver);
    driverTerminals.items = cache.currentDriverTerminals();
    const codrivers = codriverItems(cache.list(DriverCodriver), account.driverUuid());
    driverCodrivers.items = codrivers;
    show(addCodriver, canPropose(codrivers));
    settings.refresh();
  }

  async #addCarrier(): Promise<void> {
    const { cache, history } = this.app;
    if (cache.list(Carrier).length === 0) {
      history.goTo('CarrierFormPage');
      return;
    }
    const choice = await showActionSheet(this.owner, 'Add new or existing carrier?', newOrExisting);
    if (choice) history.goTo(choice.page);
  }

  #accountRow(driver: Driver): Widgets {
    const { account, history, selected } = this.app;
    const { accountId, firstName, lastName } = driver;
    const isOwn = accountId === account.getLocalUser()?.accountId;
    const isPerson = accountId?.includes('@') && !isOwn;
    const isAuthorized = isOwn || openAuthorization(this.app, driver) !== null;
    const sharing = isAuthorized ? 'DeauthorizeAccountPage' : 'SharedAccountPage';
    return {
      driverListItem: onTap(() => {
        selected.put('Driver', driver);
        history.goTo(isOwn ? 'MyAccountPage' : sharing);
      }),
      accountTitle: text(isOwn ? 'Your Account' : isPerson ? 'Codriver Account' : 'Carrier Account'),
      accountId: text(isPerson ? fullName(firstName, lastName) : accountId),
      accountEnabled(element) {
        element.textContent = isAuthorized ? 'Authorized' : 'Not Authorized';
        element.classList.add(isAuthorized ? 'badge-balanced' : 'badge-assertive');
      },
    };
  }

  #terminalRow(link: DriverTerminal): Widgets {
    const { cache, dates, history, selected } = this.app;
    const { carrierUuid, dateTerminated, terminalUuid } = link;
    const terminal = cache.findByUuid(Terminal, terminalUuid);
    const day = dateTerminated && formatInZone('MM/DD/YYYY', dateTerminated, dates.getTerminalTimeZone());
    return {
      driverTerminal: revealOnTap,
      carrierName: text(cache.findByUuid(Carrier, carrierUuid)?.name ?? 'Missing carrier'),
      terminalAddress: text(terminal && placeText(terminal)),
      dateTerminated: text(day || ''),
      terminateDriverTerminal: onTap(() => {
        selected.put('DriverTerminal', link);
        history.goTo('TerminateDriverTerminalPage');
      }),
      deleteDriverTerminal: onTap(() =>
        attempt('Failed to delete driver terminal.', 'Delete failed.', () => cache.remove(link)),
      ),
    };
  }

  #codriverRow(item: CodriverItem): Widgets {
    const { link, state } = item;
    const { accountId, codriverFirstName, codriverLastName } = link;
    // What the driver has proposed names himself; the other one is known by the account alone.
    const isOwnProposal = state === 'Requested' || state === 'Rejected';
    const isPending = state === 'Pending';
    const offer = (verb: CodriverChange, change: () => void, isOffered: boolean) =>
      onTap(() => this.#changeCodriver(verb, change), isOffered);
    return {
      driverCodriver: revealOnTap,
      accountId: text(isOwnProposal ? accountId : fullName(codriverFirstName, codriverLastName)),
      status: text(codriverTexts[state]),
      approveDriverCodriver: offer('approve', () => approve(this.app, link), isPending),
      disapproveDriverCodriver: offer('reject', () => reject(this.app, link), isPending),
      deleteDriverCodriver: offer('delete', () => endPairing(this.app, item), !isPending),
    };
  }

  /** The lists follow from the cache. */
  #changeCodriver(verb: CodriverChange, change: () => void): void {
    try {
      change();
    } catch (error) {
      console.error(`Failed to ${verb === 'delete' ? 'delete' : 'update'} driver codriver`, error);
      toastError(`Failed to ${verb} codriver [${(error as Error).message}]`);
    }
  }
}
