import { version } from '../../../package.json';
import { settings } from '../../platform/settings.ts';
import { shellPlugin } from '../../platform/shellPlugins.ts';
import {
  Carrier,
  Driver,
  DriverCodriver,
  type DriverTerminal,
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
import { onTap, plain, show, showNote, Template, text } from '../../ui/binder.ts';
import { byTitle } from '../../ui/forms/ListPage.ts';
import { LivePage } from '../../ui/forms/LivePage.ts';
import { type Row, rowList } from '../../ui/records/ListRow.ts';
import { showActionSheet } from '../../ui/shell/sheets.ts';
import { attempt, toastError } from '../../ui/shell/toasts.ts';
import { openAuthorization } from './authorizations.ts';
import { SettingList } from './SettingList.ts';
import html from './SettingsPage.html?raw';

const template = new Template('SettingsPage', html);

const codriverTexts = {
  Pending: 'Pending your approval',
  Requested: 'Pending codriver approval',
  Assigned: 'Assigned',
  Rejected: 'Rejected by codriver',
} as const;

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
  protected readonly view = template.bind(this.owner, {
    note: plain,
    driverAccounts: rowList,
    addCarrier: onTap(() => this.#addCarrier()),
    driverTerminals: rowList,
    addCodriver: onTap(() => this.app.history.goTo('DriverCodriverFormPage')),
    driverCodrivers: rowList,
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
    const { account, cache, toCome } = this.app;
    const { addCodriver, driverAccounts, driverCodrivers, driverTerminals, note, settings } = this.view;
    showNote(note, toCome.noteOnLists);
    const isOwn = ({ accountId }: Driver) => accountId === account.getLocalUser()?.accountId;
    const drivers = cache.list(Driver);
    const others = drivers.filter((driver) => !isOwn(driver));
    driverAccounts.rows = [
      ...drivers.filter(isOwn).map((driver) => this.#accountRow(driver)),
      ...byTitle(others.map((driver) => this.#accountRow(driver))),
    ];
    driverTerminals.rows = byTitle(cache.currentDriverTerminals().map((link) => this.#terminalRow(link)));
    const codrivers = codriverItems(cache.list(DriverCodriver), account.driverUuid());
    driverCodrivers.rows = byTitle(codrivers.map((item) => this.#codriverRow(item)));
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

  #accountRow(driver: Driver): Row {
    const { account, history, selected, toCome } = this.app;
    const { accountId, firstName, lastName } = driver;
    const isOwn = accountId === account.getLocalUser()?.accountId;
    const isPerson = accountId?.includes('@') && !isOwn;
    const isAuthorized = isOwn || openAuthorization(this.app, driver) !== null;
    const isUnknown = !isAuthorized && toCome.has('rest');
    const sharing = isAuthorized ? 'DeauthorizeAccountPage' : 'SharedAccountPage';
    return {
      title: isOwn ? 'Your Account' : isPerson ? 'Codriver Account' : 'Carrier Account',
      description: isPerson ? fullName(firstName, lastName) : accountId,
      note: isAuthorized ? 'Authorized' : isUnknown ? 'Still to come' : 'Not Authorized',
      tone: isAuthorized ? 'good' : null,
      open: isUnknown
        ? null
        : () => {
            selected.put('Driver', driver);
            history.goTo(isOwn ? 'MyAccountPage' : sharing);
          },
    };
  }

  #terminalRow(link: DriverTerminal): Row {
    const { cache, dates, history, selected } = this.app;
    const { carrierUuid, dateTerminated, terminalUuid } = link;
    const terminal = cache.findByUuid(Terminal, terminalUuid);
    return {
      title: cache.findByUuid(Carrier, carrierUuid)?.name ?? 'Missing carrier',
      description: terminal && placeText(terminal),
      note: dateTerminated ? formatInZone('MM/DD/YYYY', dateTerminated, dates.getTerminalTimeZone()) : null,
      actions: {
        Terminate() {
          selected.put('DriverTerminal', link);
          history.goTo('TerminateDriverTerminalPage');
        },
        Delete: () =>
          attempt('Failed to delete driver terminal.', 'Delete failed.', () => cache.remove(link)),
      },
    };
  }

  #codriverRow(item: CodriverItem): Row {
    const { link, state } = item;
    const { accountId, codriverFirstName, codriverLastName } = link;
    // What the driver has proposed names himself; the other one is known by the account alone.
    const isOwnProposal = state === 'Requested' || state === 'Rejected';
    const isPending = state === 'Pending';
    const { app } = this;
    return {
      title: isOwnProposal ? accountId : fullName(codriverFirstName, codriverLastName),
      description: codriverTexts[state],
      actions: {
        Approve: isPending ? () => this.#changeCodriver('approve', () => approve(app, link)) : null,
        Reject: isPending ? () => this.#changeCodriver('reject', () => reject(app, link)) : null,
        Delete: isPending ? null : () => this.#changeCodriver('delete', () => endPairing(app, item)),
      },
    };
  }

  /** The lists follow from the cache. */
  #changeCodriver(verb: 'approve' | 'reject' | 'delete', change: () => void): void {
    try {
      change();
    } catch (error) {
      console.error(`Failed to ${verb === 'delete' ? 'delete' : 'update'} driver codriver`, error);
      toastError(`Failed to ${verb} codriver [${(error as Error).message}]`);
    }
  }
}
