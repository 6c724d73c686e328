import { countText, DriverContact, type Manager } from '../../records/index.ts';
import type { AppServices } from '../../ui/AppServices.ts';
import { onTap, plain, Template, text, type Widget, type Widgets } from '../../ui/binder.ts';
import { rowsFrom } from '../../ui/fields/RenderedList.ts';
import { revealOnTap } from '../../ui/fields/revealOnTap.ts';
import { askServer, NotConnected, noWait } from '../../ui/forms/askServer.ts';
import { LivePage } from '../../ui/forms/LivePage.ts';
import { Badge } from '../../ui/frame/Badge.ts';
import { addButton } from '../../ui/Page.ts';
import '../../ui/records/logRows.css';
import { toastError } from '../../ui/shell/toasts.ts';
import html from './ContactsPage.html?raw';

const template = new Template('ContactsPage', html);
const rowTemplate = template.row('contactListItem');

const unreadOf = (uuid: string | null) => `new.message.posts.count.${uuid}` as const;

type ContactCall = 'acceptDriverContact' | 'deleteDriverContact';

/** The people to write to. The server says who manages the driver; contacts are on the phone. */
export class ContactsPage extends LivePage {
  override readonly header = { title: 'Loading Contacts...', back: null, done: addButton, menus: true };
  protected readonly changes = { types: [DriverContact], delay: 100 };
  protected readonly view = template.bind(this.owner, {
    managers: rowsFrom(rowTemplate, (manager: Manager) => this.#managerRow(manager)),
    contacts: rowsFrom(rowTemplate, (contact: DriverContact) => this.#contactRow(contact)),
    requestedContacts: rowsFrom(rowTemplate, (contact: DriverContact) => this.#contactRow(contact)),
  });

  /** Lists the people as soon as there is a connection, which the page says is missing. */
  readonly #awaitConnection = this.owner.debounce(2000, () => {
    if (this.app.messages.isOnline()) this.refresh();
    else this.#awaitConnection();
  });

  constructor(app: AppServices) {
    super(app);
    this.hear('NewMessagePosts', () => this.#showPeople());
  }

  override shown(): void {
    this.app.history.clear();
    super.shown();
  }

  protected override onDone(): void {
    this.app.history.goTo('ContactSearchPage');
  }

  protected async refresh(): Promise<void> {
    const { cache, selectedContact } = this.app;
    this.#showPeople();
    this.setHeader({ title: 'Loading Contacts...' });
    try {
      await askServer(this.app, this.owner, noWait, 'findManagersForDriver', [], (managers) => {
        selectedContact.managers = managers ?? [];
      });
      this.#showPeople();
      const people = cache.list(DriverContact).length + selectedContact.managers.length;
      this.setHeader({ title: countText(people, 'No Contacts', '1 Person', 'People') });
    } catch (error) {
      if (error instanceof NotConnected) {
        this.setHeader({ title: 'No Connection!' });
        this.#awaitConnection();
        return;
      }
      console.error('Failed to get the list of managers.', error);
      this.view.managers.items = [];
      this.setHeader({ title: 'Service Unavailable!' });
    }
  }

  #showPeople(): void {
    const { contacts, managers, requestedContacts } = this.view;
    const known = this.app.cache.list(DriverContact);
    managers.items = this.app.selectedContact.managers;
    contacts.items = known.filter(({ accepted }) => accepted);
    requestedContacts.items = known.filter(({ accepted }) => !accepted);
  }

  #managerRow(manager: Manager): Widgets {
    const { accountId, name, uuid } = manager;
    return {
      contactListItem: (row) => Object.assign(row, { disabled: true }),
      'contact-item': this.#person(uuid, () => this.#writeTo(manager)),
      contactName: text(name),
      contactAccount: text(accountId),
    };
  }

  #contactRow(contact: DriverContact): Widgets {
    const { accepted, contactName, contactUuid, requested } = contact;
    const change = (call: ContactCall, verb: string, isOffered = true) =>
      onTap(({ target }) => {
        (target as Element).closest('ion-item-sliding')?.close();
        this.#change(call, verb, contact);
      }, isOffered);
    return {
      contactListItem: accepted ? plain : revealOnTap,
      'contact-item': this.#person(contactUuid, () => accepted && this.#writeTo(contact)),
      contactName: text(contactName),
      contactAccount: text(accepted ? '' : requested ? "Need contact's approval" : 'Need your approval'),
      approveContact: change('acceptDriverContact', 'approve', !accepted && !requested),
      deleteContact: change('deleteDriverContact', 'delete'),
    };
  }

  /** With the number of messages from that person that nobody has read. */
  #person(uuid: string | null, open: () => void): Widget<void> {
    return (item) => {
      const badge = new Badge('newMessages');
      badge.show(this.app.keys.getInteger(unreadOf(uuid)) ?? 0);
      item.append(badge.element);
      item.addEventListener('click', open);
    };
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
