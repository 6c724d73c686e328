import type { Clock } from '../platform/clock.ts';
import type { Http } from '../platform/http.ts';
import type { KeyValueStorage } from '../platform/storage.ts';
import {
  type Arguments,
  type CallName,
  callMessage,
  errorTypes,
  fits,
  isUnauthenticated,
  type Message,
  type Reply,
  remoteCalls,
  ServerError,
  UserImpl,
} from '../wire/index.ts';
import { type Answer, MessageBus } from './MessageBus.ts';
import { SignedInUser } from './SignedInUser.ts';

interface RemoteSurroundings {
  readonly http: Http;
  readonly clock: Clock;
  readonly storage: KeyValueStorage;
  /** Of the bus, see `serverAddress`. */
  readonly address: string;
  /** Reports whether the phone has any connection, at once and at every change. */
  readonly watchNetwork: (report: (online: boolean) => void) => () => void;
  /** Signs the stored user in again, if there is one. The server knows nobody in a new session. */
  readonly reLogin: () => void;
}

/** The server as the app sees it: one call for everything that can be asked of it. */
export class Remote {
  readonly bus: MessageBus;
  readonly #with: RemoteSurroundings;
  readonly #user: SignedInUser;
  #hasNetwork = true;
  #stopWatching = () => {};
  #signInNumber = 0;
  /** The last question for a sign of life, with all who wait for it. */
  #isAlive: { takeBack: () => boolean; waiting: ((answer: Answer) => void)[] } | null = null;

  constructor(surroundings: RemoteSurroundings) {
    const { http, clock, address, storage } = surroundings;
    this.#with = surroundings;
    this.#user = new SignedInUser(storage);
    this.bus = new MessageBus({ http, clock, address, onNewSession: () => this.#greet() });
  }

  start(): void {
    this.#stopWatching = this.#with.watchNetwork((online) => {
      this.#hasNetwork = online;
      this.bus.connect();
    });
  }

  stop(): void {
    this.#stopWatching();
    this.bus.stop();
  }

  /** Whether the phone has any connection, whatever the state of the bus. */
  isOnline(): boolean {
    return this.#hasNetwork;
  }

  /** Whether something is on its way. Over a slow line, an answer that is missing may only be late. */
  get isTransferring(): boolean {
    return this.bus.isTransferring;
  }

  /** The server keeps what it announces within one, and nothing in between. Null while it can't be reached. */
  get session(): string | null {
    return this.#hasNetwork ? this.bus.session : null;
  }

  /** Grows with every sign-out: what was begun under another number belongs to another driver. */
  get signInNumber(): number {
    return this.#signInNumber;
  }

  /** Nothing of the driver who signed out goes out any more, and no answer comes in. */
  endSignIn(): void {
    this.#signInNumber++;
    this.#isAlive = null;
    this.#user.set(UserImpl.anonymous());
    this.bus.renew();
  }

  /**
   * Waits for a connection as long as it takes. Without `onError`, a failure goes to the bus's listeners of errors.
   * Returns what takes the call back as long as it has not left, and tells whether it could.
   */
  call<Name extends CallName>(
    name: Name,
    values: Arguments<Name>,
    onReply: (reply: Reply<Name>) => void,
    onError: ((error: Error, request: Message | null) => void) | null = null,
  ): () => boolean {
    const { reply: expected, restricted } = remoteCalls[name];
    const signInNumber = this.#signInNumber;
    const answered = (answer: Answer) => {
      if (signInNumber !== this.#signInNumber) return;
      if ('reply' in answer && (expected === null || fits(expected, answer.reply))) {
        if (answer.reply instanceof UserImpl) this.#user.set(answer.reply);
        onReply((expected && answer.reply) as Reply<Name>);
        return;
      }
      const { error, request } =
        'error' in answer
          ? answer
          : { error: new Error(`The reply to ${name} can't be read.`), request: null };
      // The server knows better than the app, which asks it next time.
      if (restricted && request && isUnauthenticated(error)) this.#user.forget();
      if (onError) onError(error, request);
      else this.bus.report(error);
    };

    const user = this.#user.get();
    if (name === 'getUser' && user) {
      onReply(user as Reply<Name>);
      return () => false;
    }
    if (restricted && user?.isAnonymous) {
      const error = new ServerError(errorTypes.UnauthenticatedException, 'Nobody is signed in.');
      answered({ error, request: null });
      return () => false;
    }
    if (name === 'logout') this.#user.set(UserImpl.anonymous());
    return name === 'isAlive'
      ? this.#askForLife(answered)
      : this.bus.call(callMessage(name, values), answered);
  }

  /** As `call`, for those who wait for the reply. It never comes when the driver signs out meanwhile. */
  ask<Name extends CallName>(name: Name, ...values: Arguments<Name>): Promise<Reply<Name>> {
    return new Promise((resolve, reject) => this.call(name, values, resolve, reject));
  }

  #greet(): void {
    this.#with.reLogin();
    this.call(
      'getUncachedUser',
      [],
      () => {},
      (error) => console.error('The server did not tell who is signed in.', error),
    );
  }

  /** One question is enough for all who wait for a connection. */
  #askForLife(answered: (answer: Answer) => void): () => boolean {
    const waiting = this.#isAlive?.takeBack() ? [...this.#isAlive.waiting, answered] : [answered];
    const takeBack = this.bus.call(callMessage('isAlive', []), (answer) => {
      for (const tell of waiting) tell(answer);
    });
    this.#isAlive = { takeBack, waiting };
    return takeBack;
  }
}
