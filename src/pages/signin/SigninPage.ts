import { settings } from '../../platform/settings.ts';
import { DriverRegistration, LocalUser } from '../../records/index.ts';
import { takeUpWork } from '../../services/takeUpWork.ts';
import type { AppServices } from '../../ui/AppServices.ts';
import { onTap, plain, show, Template, tag } from '../../ui/binder.ts';
import { checkBox } from '../../ui/fields/CheckBox.ts';
import { FocusManager } from '../../ui/fields/FocusManager.ts';
import { savingMessage } from '../../ui/fields/LoadingMessage.ts';
import { textBox } from '../../ui/fields/textBoxes.ts';
import { validationPanel } from '../../ui/fields/ValidationPanel.ts';
import { bind } from '../../ui/forms/binding.ts';
import { orAbsent } from '../../ui/forms/formOf.ts';
import { Page } from '../../ui/Page.ts';
import { scrollTop } from '../../ui/shell/PageShell.ts';
import { alert } from '../../ui/shell/popups.ts';
import { errorTypes, ServerError, type UserImpl } from '../../wire/index.ts';
import './SigninPage.css';
import html from './SigninPage.html?raw';

const template = new Template('SigninPage', html);

const isOfType = (error: unknown, type: keyof typeof errorTypes) =>
  error instanceof ServerError && error.is(errorTypes[type]);

/** The server's reason, without the part of the sign-in name that nobody is to see. */
const reasonOf = (error: unknown) =>
  (error instanceof Error ? error.message : String(error)).replaceAll(settings.signInNamePrefix, '');

/** However it was typed. */
const emailOf = (typed: string | null) => `${typed}`.trim().toLowerCase();

/** Signs a driver in, or up, and helps out when the password is forgotten. */
export class SigninPage extends Page {
  override readonly header = { title: 'KOVRELIN', back: null, done: null };
  protected readonly view = template.bind(this.owner, {
    firstName: textBox,
    lastName: textBox,
    phone: textBox,
    email: textBox,
    password: textBox,
    agreedToTerms: checkBox,
    receiveOffers: checkBox,
    registrationSuccess: plain,
    validationPanel,
    loginMessage: savingMessage,
    loginButton: tag('ion-button', () => this.#onLogin()),
    signup: tag('ion-button', () => this.#onSignup()),
    signin: tag('ion-button', () => this.#changeMode(false)),
    forgotPassword: tag('ion-button', () => this.#onForgotPassword()),
    showTerms: onTap(() => this.#read('LicensePage')),
    showPrivacy: onTap(() => this.#read('PrivacyPage')),
  });
  /** The sign-up that the driver has left to read what he agrees to. */
  readonly #begun = this.app.selected.get('DriverRegistration');
  readonly #registration = bind(this.#begun ?? new DriverRegistration());
  readonly #focus = new FocusManager(this.element);
  #isSigningUp = false;
  /** The call whose answer the driver waits for. */
  #request: object | null = null;

  constructor(app: AppServices) {
    super(app);
    const view = this.view;
    for (const name of ['firstName', 'lastName', 'phone', 'email', 'password'] as const) {
      orAbsent(this.#registration, view[name], name);
    }
    this.#registration.attach(view, 'agreedToTerms').attach({ subscription: view.receiveOffers });
    for (const name of ['firstName', 'lastName'] as const) {
      view[name].row.addEventListener('ionChange', () => this.#capitalise(name));
    }
    view.password.onEnter(() => {
      if (!this.#isSigningUp && !view.loginButton.disabled) this.#onLogin();
    });
    this.hear('BusError', () => this.#onBusError());
    this.#setMode(this.#begun !== null);
    app.selected.put('DriverRegistration', null);
  }

  #read(page: 'LicensePage' | 'PrivacyPage'): void {
    const { history, selected } = this.app;
    const entries = Object.assign(this.#registration.record.copy(), { password: null });
    if (this.#isSigningUp) selected.put('DriverRegistration', entries);
    history.goTo(page);
  }

  /** Whoever is signed in has no business here. */
  override shown(): void {
    const { account, support, tasks } = this.app;
    tasks.held = true;
    const user = account.getLocalUser();
    if (!user) return;
    support.login(user);
    takeUpWork(this.app).catch((error) => console.error('Failed to initilize SigninPage', error));
  }

  /** Other rows appear above the button, so the driver is shown where the form begins. */
  #changeMode(isSigningUp: boolean): void {
    this.#setMode(isSigningUp);
    if (isSigningUp) this.#registration.set('subscription', true);
    this.view.loginMessage.hide();
    scrollTop();
  }

  #setMode(isSigningUp: boolean): void {
    const view = this.view;
    this.#isSigningUp = isSigningUp;
    const ofSignUp = [view.firstName, view.lastName, view.phone, view.agreedToTerms, view.receiveOffers];
    for (const field of ofSignUp) field.hidden = !isSigningUp;
    for (const button of [view.loginButton, view.forgotPassword]) show(button, !isSigningUp);
    show(view.signin, isSigningUp);
    show(view.signup, true);
    view.signup.fill = isSigningUp ? 'solid' : 'outline';
    const { email, firstName, lastName, password, phone } = view;
    this.#focus.fields = isSigningUp ? [firstName, lastName, phone, email, password] : [email, password];
    view.validationPanel.clear();
  }

  #capitalise(name: 'firstName' | 'lastName'): void {
    const text = this.#registration.get(name);
    if (text) this.#registration.set(name, text.charAt(0).toUpperCase() + text.slice(1));
  }

  /** Shows that the driver has to wait. Returns whether it is still for what begins now. */
  #wait(text: string): () => boolean {
    const request = {};
    this.#request = request;
    this.view.loginMessage.show(text, true);
    this.#setBusy(true);
    return () => this.#request === request && !this.owner.gone;
  }

  #stopWaiting(): void {
    this.#request = null;
    this.view.loginMessage.hide();
    this.#setBusy(false);
  }

  #fail(message: string): void {
    this.#stopWaiting();
    this.view.loginMessage.showError(message);
  }

  #setBusy(isBusy: boolean): void {
    const { forgotPassword, loginButton, signin, signup } = this.view;
    for (const button of [loginButton, signup, signin, forgotPassword]) button.disabled = isBusy;
    // The message stands in the place of the main button.
    show(this.#isSigningUp ? signup : loginButton, !isBusy);
  }

  /** The answer may still come, and then counts. */
  #onBusError(): void {
    if (!this.#request) return;
    this.#setBusy(false);
    this.view.loginMessage.showError('Failed! Server error.');
  }

  #onLogin(): void {
    if (this.app.messages.isOnline()) this.#signIn();
    else this.#fail('No connection to server.');
  }

  async #signIn(): Promise<void> {
    const { remote } = this.app;
    const [email, password] = [this.view.email.text, this.view.password.text];
    const credentials = [`${settings.signInNamePrefix}${email}`, password] as const;
    const isCurrent = this.#wait('Signing in...');
    try {
      const user = await remote.ask('login', ...credentials).catch(async (error) => {
        if (!isOfType(error, 'AlreadyLoggedInException') || !isCurrent()) throw error;
        // Whoever is signed in there may be the driver who had this phone before.
        await remote.ask('logout');
        return remote.ask('login', ...credentials);
      });
      // A late answer must not sign in somebody other than who has tried since.
      if (isCurrent()) this.#welcome(user, email, password);
    } catch (error) {
      const isRefused = isOfType(error, 'FailedAuthenticationException');
      const reason = isRefused ? 'Invalid credentials.' : reasonOf(error);
      console.error('1: Login failed!', reason);
      if (isCurrent()) this.#fail(`Login failed! ${reason}`);
    }
  }

  #welcome(signedIn: UserImpl | null, email: string, password: string): void {
    const { account, events, history, keys, support, sync, toCome } = this.app;
    const property = (name: string) => signedIn?.properties?.get(name) ?? null;
    const user = new LocalUser({
      accountId: property('account.id'),
      token: property('account.token'),
      firstName: property('firstName'),
      lastName: property('lastName'),
      email: property('email'),
      password,
    });
    if (user.accountId === null) throw new Error('The server named no account.');
    const signedUp = keys.getAccount('setup.account');
    const isNewDriver = signedUp === emailOf(email) || signedUp === user.accountId;
    if (isNewDriver) keys.putAccount('setup.account', user.accountId);
    toCome.begin(isNewDriver);
    account.setLocalUser(user);
    this.#wait('Login successful!');
    support.login(user);
    account.beginFirstSync();
    if (isNewDriver) {
      history.goTo('CarrierSetupPage');
    } else {
      sync.syncAll();
      history.goTo('DashboardPage');
    }
    events.fire('LocalUserAvailable');
  }

  #onSignup(): void {
    if (!this.#isSigningUp) {
      this.#changeMode(true);
      return;
    }
    const { agreedToTerms, email, firstName, lastName, loginMessage, password, validationPanel } = this.view;
    validationPanel.clear();
    loginMessage.hide();
    const checked = [email, password, firstName, lastName, agreedToTerms];
    validationPanel.validate(this.#registration.record, checked);
    if (!validationPanel.isEmpty) return;
    if (this.app.messages.isOnline()) this.#register();
    else this.#fail('No connection, Try again');
  }

  async #register(): Promise<void> {
    const isCurrent = this.#wait('Please wait!');
    try {
      const registration = this.#registration.record.copy();
      const account = await this.app.remote.ask('registerDriver', registration);
      // The sign-in may spell the account's id in another way.
      if (account) this.app.keys.putAccount('setup.account', emailOf(registration.email));
      if (this.owner.gone) return;
      if (!account) {
        this.#fail('Registration failed, Please try again.');
        return;
      }
      this.#setMode(false);
      show(this.view.registrationSuccess, true);
      this.#signIn();
    } catch (error) {
      const isKnown = isOfType(error, 'AccountAlreadyExistsRegistrationException');
      this.#refuse(error, isKnown ? 'Email address already registered.' : 'Server error.', isCurrent());
    }
  }

  async #onForgotPassword(): Promise<void> {
    const { email, loginMessage, validationPanel } = this.view;
    validationPanel.clear();
    loginMessage.hide();
    if (email.entered === null) {
      validationPanel.addMessage('Enter your email address!');
      return;
    }
    if (!this.app.messages.isOnline()) {
      this.#fail('No connection, Try again');
      return;
    }
    const isCurrent = this.#wait('Please wait!');
    try {
      const isSent = await this.app.remote.ask('resetDriverPasswordByEmail', email.entered);
      if (!isCurrent()) return;
      this.#stopWaiting();
      if (isSent) alert(this.owner, 'Success!', 'Check your email!');
      else alert(this.owner, 'Failed!', 'Your password reset has failed!');
    } catch (error) {
      this.#refuse(error, 'Server error.', isCurrent());
    }
  }

  #refuse(error: unknown, message: string, isAwaited: boolean): void {
    console.error(`The server responded with an exception ${reasonOf(error)}`);
    if (!isAwaited) return;
    this.#stopWaiting();
    this.view.validationPanel.addMessage(message);
  }
}
