import { Driver, email as emailTrait, isBlank, toDisplayWords } from '../../records/index.ts';
import type { AppServices } from '../../ui/AppServices.ts';
import { boxWith, textBox } from '../../ui/fields/textBoxes.ts';
import { askServer, busyButton, NotConnected, type Wait } from '../../ui/forms/askServer.ts';
import { FormPage } from '../../ui/forms/FormPage.ts';
import { formOf, row, validation, wideButton } from '../../ui/forms/formOf.ts';
import { once } from '../../ui/forms/once.ts';
import { closeKeyboard } from '../../ui/shell/PageShell.ts';
import { alert, confirm } from '../../ui/shell/popups.ts';
import { toastError } from '../../ui/shell/toasts.ts';

const { constraint: wellFormed } = emailTrait();

interface Wording {
  readonly title: string;
  readonly labels: readonly [email: string, firstName: string, lastName: string];
  /** What the other driver is to become. */
  readonly role: 'contact' | 'codriver';
  readonly notFound: string;
}

/** Finds another driver by e-mail address. Whoever has no account yet can be invited. */
export abstract class PersonSearch extends FormPage {
  protected readonly view = formOf(this.owner, 'driverCodriverFormContent', {
    email: row('', boxWith({ type: 'email', autocomplete: 'off', enterkeyhint: 'search' }, textBox)),
    firstName: row('First Name:', textBox),
    lastName: row('Last Name:', textBox),
    ...validation,
    searchButton: wideButton('Search'),
  });
  readonly #wording: Wording;
  /** As far as the last search could tell. */
  #isRegistered = true;

  constructor(app: AppServices, wording: Wording) {
    super(app);
    this.#wording = wording;
    this.setHeader({ title: wording.title, done: null });
    const { email, firstName, lastName, searchButton } = this.view;
    [email.label, firstName.label, lastName.label] = wording.labels;
    firstName.hidden = lastName.hidden = true;
    const search = once(() => this.#search());
    searchButton.addEventListener('click', search);
    email.onEnter(() => firstName.hidden && search());
    // The names, and what was wrong with them, belong to the address that was searched for.
    email.onChange(() => {
      this.view.validationPanel.clear();
      this.#askForName(false);
    });
  }

  /** Makes the driver with this address what he is to become. Fails with the reason. */
  protected abstract add(email: string, firstName: string, lastName: string): void | Promise<void>;

  /** Identifies the driver of the typed address. */
  protected get accountId(): string {
    return this.view.email.value.trim().toLowerCase();
  }

  /** For what "Done" asks of the server. */
  protected readonly busyHeader: Wait = () => this.showBusy('Done');

  #askForName(isAsked: boolean): void {
    const { firstName, lastName, searchButton } = this.view;
    firstName.hidden = lastName.hidden = !isAsked;
    searchButton.fill = isAsked ? 'outline' : 'solid';
    this.setHeader({ done: isAsked ? 'Done' : null });
  }

  async #search(): Promise<void> {
    const { email, firstName, lastName, searchButton, validationPanel } = this.view;
    const { notFound, role } = this.#wording;
    const searched = email.value;
    closeKeyboard();
    firstName.value = lastName.value = '';
    validationPanel.clear();
    this.#isRegistered = true;
    try {
      const wait = busyButton(searchButton);
      const driver = await askServer(this.app, this.owner, wait, 'searchForDriverByEmail', [searched]);
      if (email.value !== searched) return;
      this.#isRegistered = driver !== null;
      firstName.value = driver?.firstName ?? '';
      lastName.value = driver?.lastName ?? '';
      if (!driver) validationPanel.addMessage(notFound);
    } catch (error) {
      if (error instanceof NotConnected) {
        validationPanel.addMessage('No network connection');
        return;
      }
      console.error('Failed to search for driver', error);
      validationPanel.addMessage(`Please enter ${role} name.`);
      validationPanel.addMessage('Failed to search for driver.');
    }
    this.#askForName(true);
  }

  protected check(): boolean {
    const { email, firstName, lastName, validationPanel } = this.view;
    const { accountId } = this;
    const isOwn = accountId === this.app.account.getLocalUser()?.accountId?.toLowerCase();
    const isOther = accountId !== '' && !isOwn && wellFormed.accepts(accountId);
    const role = toDisplayWords(this.#wording.role);
    const rules = [
      [email, isOther, 'Valid email address required.'],
      [firstName, !isBlank(firstName.value), `${role} first name required.`],
      [lastName, !isBlank(lastName.value), `${role} last name required.`],
    ] as const;
    for (const [field, isValid, message] of rules) if (!isValid) validationPanel.addMessage(message, field);
    return validationPanel.isEmpty;
  }

  protected async store(): Promise<void> {
    const { email, firstName, lastName } = this.view;
    const { role } = this.#wording;
    const address = email.value;
    try {
      await this.add(address, firstName.value, lastName.value);
    } catch (cause) {
      if (cause instanceof NotConnected) throw cause;
      throw new Error(`Failed to save ${role}: ${(cause as Error).message}`, { cause });
    }
    if (this.#isRegistered) return;
    const question = `Your ${role} is not currently registered with kovrelin. Would you like to invite them to use KOVRELIN?`;
    if (await confirm(this.owner, `${toDisplayWords(role)} not registered`, question))
      await this.#invite(address);
  }

  async #invite(address: string): Promise<void> {
    const { account, cache } = this.app;
    const inviter = cache.findByUuid(Driver, account.driverUuid());
    const invitation: [Driver | null, string] = [inviter, address];
    try {
      await askServer(this.app, this.owner, this.busyHeader, 'inviteDriver', invitation);
    } catch (cause) {
      if (!(cause instanceof NotConnected)) throw new Error('Failed to send invite.', { cause });
      toastError('No network connection available.');
    }
  }

  protected override reportFailure(error: unknown): void {
    const { message } = error as Error;
    console.error(message, error);
    if (!(error instanceof NotConnected)) {
      this.view.validationPanel.addMessage(message);
      return;
    }
    alert(
      this.owner,
      'No connection!',
      'We could not add this contact due to a failed network connection, please try again later.',
    );
  }
}
