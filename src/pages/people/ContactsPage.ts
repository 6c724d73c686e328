import { countText, DriverContact, type Manager } from '../../records/index.ts';
import { minuteMs } from '../../time/zones.ts';
import type { AppServices } from '../../ui/AppServices.ts';
import { askServer, NotConnected, noWait } from '../../ui/forms/askServer.ts';
import { ListPage } from '../../ui/forms/ListPage.ts';
import { addButton } from '../../ui/Page.ts';
import type { Row } from '../../ui/records/ListRow.ts';
import { toastError } from '../../ui/shell/toasts.ts';

const unreadKey = (uuid: string | null) => `new.message.posts.count.${uuid}` as const;

type ContactCall = 'acceptDriverContact' | 'deleteDriverContact';

/** The people to write to. The server says who manages the driver; contacts are on the phone. */
export class ContactsPage extends ListPage {
  override readonly header = { title: 'Loading Contacts...', back: null, done: addButton, menus: true };
  /** No others: the page asks the server each time. */
  protected override readonly changes = { types: [DriverContact], delay: 100 };
  protected override readonly headings = {
    managers: 'Managers',
    contacts: 'Contacts',
    requestedContacts: 'Requested Contacts',
  };

  /** Asks the server again for the people whom it did not tell. */
  readonly #awaitService = this.owner.debounce(minuteMs, () => this.refresh());
  /** Lists the people as soon as there is a connection, which the page says is missing. */
  readonly #awaitConnection = this.owner.debounce(2000, () => {
    if (this.app.messages.isOnline()) this.refresh();
    else this.#awaitConnection();
  });

  constructor(app: AppServices) {
    super(app);
    this.hear('NewMessagePosts', () => super.refresh());
  }

  override shown(): void {
    this.app.history.clear();
    super.shown();
  }

  protected override onDone(): void {
    this.app.history.goTo('ContactSearchPage');
  }

  protected override async refresh(): Promise<void> {
    const { cache, selectedContact } = this.app;
    super.refresh();
    this.setHeader({ title: 'Loading Contacts...' });
    try {
      await askServer(this.app, this.owner, noWait, 'findManagersForDriver', [], (managers) => {
        selectedContact.managers = managers ?? [];
      });
      super.refresh();
      const people = cache.list(DriverContact).length + selectedContact.managers.length;
      this.setHeader({ title: countText(people, 'No Contacts', '1 Person', 'People') });
    } catch (error) {
      if (error instanceof NotConnected) {
        this.setHeader({ title: 'No Connection!' });
        this.#awaitConnection();
        return;
      }
      console.error('Failed to get the list of managers.', error);
      selectedContact.managers = [];
      super.refresh();
      this.setHeader({ title: 'Service Unavailable!' });
      this.#awaitService();
    }
  }

  protected rows() {
    const known = this.app.cache.list(DriverContact);
    const rowsOf = (contacts: DriverContact[]) => contacts.map((contact) => this.#contactRow(contact));
    return {
      managers: this.app.selectedContact.managers.map((manager) => this.#managerRow(manager)),
      contacts: rowsOf(known.filter(({ accepted }) => accepted)),
      requestedContacts: rowsOf(known.filter(({ accepted }) => !accepted)),
    };
  }

  #managerRow(manager: Manager): Row {
    return {
      title: manager.name,
      description: manager.accountId,
      unread: this.#unreadOf(manager.uuid),
      open: () => this.#writeTo(manager),
    };
  }

  #contactRow(contact: DriverContact): Row {
    const { accepted, contactName, contactUuid, requested } = contact;
    return {
      title: contactName,
      description: accepted ? null : requested ? "Need contact's approval" : 'Need your approval',
      unread: this.#unreadOf(contactUuid),
      open: accepted ? () => this.#writeTo(contact) : null,
      actions: {
        Accept: accepted || requested ? null : () => this.#change('acceptDriverContact', 'approve', contact),
        Delete: () => this.#change('deleteDriverContact', 'delete', contact),
      },
    };
  }

  /** The number of messages from that person that nobody has read. */
  #unreadOf(uuid: string | null): number {
    return this.app.keys.getInteger(unreadKey(uuid)) ?? 0;
  }

  #writeTo(contact: Manager | DriverContact): void {
    const { history, selectedContact } = this.app;
    selectedContact.contact = contact;
    history.goTo('MessagesPage');
  }

  /** The lists follow from the synchronisation. */
  async #change(call: ContactCall, verb: string, contact: DriverContact): Promise<void> {
    const wait = () => this.showBusy(addButton);
    const synchronise = () => this.app.events.fire('SyncRequired', { entityTypeName: DriverContact.type });
    try {
      await askServer(this.app, this.owner, wait, call, [contact], synchronise);
    } catch (error) {
      console.error(`Failed to ${verb} a contact.`, error);
      toastError(
        error instanceof NotConnected
          ? 'Failed! No connection to server.'
          : `Failed to ${verb} contact [${(error as Error).message}].`,
      );
    }
  }
}
