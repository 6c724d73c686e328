import { afterSilence, type Clock } from '../platform/clock.ts';
import { type Http, readText } from '../platform/http.ts';
import {
  busHeaders,
  clientBusErrors,
  decodeMessages,
  encodeMessage,
  errorTypes,
  type Message,
  message,
  type Received,
  ServerError,
  serverBus,
} from '../wire/index.ts';

/** What became of a call. `request` is null when the call never left the app. */
export type Answer =
  { readonly reply: unknown } | { readonly error: Error; readonly request: Message | null };

/** `status` 0: there was no answer at all. `retryCount`: how many attempts in a row had failed before this one. */
export interface TransportError {
  readonly status: number;
  readonly error: Error;
  readonly retryCount: number;
}

export type BusState = 'connecting' | 'disconnecting' | 'online' | 'offline';

export interface BusEvents {
  state: BusState;
  transportError: TransportError;
  /** An error that no call claims. */
  error: Error;
}

interface Outgoing {
  readonly text: string;
}
interface Call extends Outgoing {
  readonly request: Message;
  readonly subjects: readonly [reply: string, error: string];
  readonly answer: (answer: Answer) => void;
}

interface BusSurroundings {
  readonly http: Http;
  readonly clock: Clock;
  /** Of the bus itself, see `serverAddress`. */
  readonly address: string;
  /** Whatever is called in here goes out before everything that waits. */
  readonly onNewSession: () => void;
}

/** Longer than the server holds an empty request. Begins anew with each piece of an answer. */
const pollPatience = 40_000;
const batchSize = 1_000_000;
/** Enough for a slow connection: 4 kB a second. */
const postPatience = (text: string) => 60_000 + text.length / 4;
const longestPause = 30_000;
const highestCallNumber = 1_000_000;

class RequestFailed extends Error {
  constructor(readonly status: number) {
    super(`The server answered ${status}.`);
  }
}

/**
 * Carries messages to the server and back over HTTP, each once and in its order, whatever gets lost on the way. What
 * can't be sent waits. A message body is never logged.
 */
export class MessageBus {
  readonly #with: BusSurroundings;
  readonly #listeners: { [Event in keyof BusEvents]: ((detail: BusEvents[Event]) => void)[] } = {
    state: [],
    transportError: [],
    error: [],
  };
  readonly #topics = new Map<string, ((message: Message) => void)[]>();
  /** Every call without an answer, by the subjects of its answer. */
  readonly #calls = new Map<string, Call>();
  #waiting: Outgoing[] = [];
  /** What is on its way, or has to be sent again because nobody knows whether it arrived. */
  #batch: Outgoing[] = [];
  #batchNumber = 0;
  #callNumber = 0;
  #session: string | null = null;
  /** Whether the server has answered in this session. One that it forgets before that is a failure. */
  #isSessionKnown = false;
  #lastReceived = '0';
  /** The requests of the present attempt; null between two attempts. */
  #connection: AbortController | null = null;
  /** The connection that is sending at present. */
  #transmitting: AbortController | null = null;
  #cancelRetry = () => {};
  #failures = 0;
  #requests = 0;
  /** The connection over which a part of an answer has come, and the rest has not. */
  #arriving: AbortController | null = null;
  #online = false;

  constructor(surroundings: BusSurroundings) {
    this.#with = surroundings;
  }

  /** HTTP requests under way. */
  get outstandingRequests(): number {
    return this.#requests;
  }

  /** Whether something is on its way, in either direction. The request that waits for news doesn't count. */
  get isTransferring(): boolean {
    const connection = this.#connection;
    return connection !== null && (connection === this.#transmitting || connection === this.#arriving);
  }

  /** Returns the end of the subscription. */
  on<Event extends keyof BusEvents>(event: Event, listener: (detail: BusEvents[Event]) => void): () => void {
    const listeners = this.#listeners[event] as ((detail: BusEvents[Event]) => void)[];
    listeners.push(listener);
    return () => {
      const index = listeners.indexOf(listener);
      if (index >= 0) listeners.splice(index, 1);
    };
  }

  /** Connects at once: at the start of the app, and whenever the network has changed. */
  connect(): void {
    this.#disconnect();
    this.#reconnect();
  }

  /** Ends the session with everything that waits for it: topics, unsent messages and calls without an answer. */
  renew(): void {
    this.stop();
    this.#reconnect();
  }

  stop(): void {
    this.#tell('state', 'disconnecting');
    this.#online = false;
    this.#disconnect();
    this.#session = null;
    this.#topics.clear();
    this.#calls.clear();
    this.#waiting = [];
    this.#batch = [];
  }

  subscribe(topic: string, handler: (message: Message) => void): void {
    this.#topics.set(topic, [...(this.#topics.get(topic) ?? []), handler]);
    this.#send({ text: subscription('Subscribe', topic) });
  }

  /** Takes every handler off the topic. */
  unsubscribe(topic: string): void {
    if (this.#topics.delete(topic)) this.#send({ text: subscription('Unsubscribe', topic) });
  }

  /** `answer` is told once. Returns what takes the call back and tells whether it could: it may have left already. */
  call(called: Message, answer: (answer: Answer) => void): () => boolean {
    this.#callNumber = this.#callNumber === highestCallNumber ? 0 : this.#callNumber + 1;
    const subject = `${called.get('ToSubject')}.${called.get('CommandType')}:${this.#callNumber}`;
    const subjects = [`${subject}:RespondTo:RPC`, `${subject}:Errors:RPC`] as const;
    const request = new Map([...called, ['ReplyTo', subjects[0]], ['ErrorTo', subjects[1]]]);
    const call: Call = { text: encodeMessage(request), request, subjects, answer };
    for (const answerSubject of subjects) this.#calls.set(answerSubject, call);
    this.#send(call);
    return () => {
      const index = this.#waiting.indexOf(call);
      if (index < 0) return false;
      this.#waiting.splice(index, 1);
      this.#forget(call);
      return true;
    };
  }

  /** An error that no call claims. */
  report(error: Error): void {
    if (this.#listeners.error.length === 0) console.error('The server reported an error.', error);
    this.#tell('error', error);
  }

  #forget({ subjects }: Call): void {
    for (const subject of subjects) this.#calls.delete(subject);
  }

  #tell<Event extends keyof BusEvents>(event: Event, detail: BusEvents[Event]): void {
    for (const listener of [...this.#listeners[event]] as ((detail: BusEvents[Event]) => void)[]) {
      try {
        listener(detail);
      } catch (error) {
        console.error('A listener of the message bus failed.', error);
      }
    }
  }

  #send(outgoing: Outgoing): void {
    this.#waiting.push(outgoing);
    if (!this.#connection) this.#reconnect();
    else if (this.#session !== null) this.#transmit(this.#connection);
  }

  #disconnect(): void {
    this.#cancelRetry();
    this.#connection?.abort();
    this.#connection = null;
  }

  #reconnect(): void {
    this.#cancelRetry();
    const connection = new AbortController();
    this.#connection = connection;
    if (!this.#online) this.#tell('state', 'connecting');
    this.#attempt(connection, async () => {
      if (this.#session === null) await this.#open(connection);
      this.#transmit(connection);
      while (!connection.signal.aborted) await this.#receive(connection);
    });
  }

  /** Runs requests of one connection; the first that fails ends all of them. */
  async #attempt(connection: AbortController, work: () => Promise<void>): Promise<void> {
    try {
      await work();
    } catch (error) {
      this.#fail(connection, error as Error);
    }
  }

  #fail(connection: AbortController, error: Error): void {
    if (this.#connection !== connection) return;
    this.#disconnect();
    const status = error instanceof RequestFailed ? error.status : 0;
    const hasExpired = status === 410 && this.#session !== null && this.#isSessionKnown;
    if (status === 410) this.#session = null;
    if (hasExpired) {
      // The server was restarted, or did not hear of the phone for too long: nothing is wrong with the connection.
      this.#online = false;
      this.#reconnect();
      return;
    }
    const retryCount = this.#failures++;
    const pause = Math.min(1000 * 2 ** retryCount, longestPause);
    this.#cancelRetry = this.#with.clock.after(pause, () => this.#reconnect());
    if (this.#online) {
      this.#online = false;
      this.#tell('state', 'offline');
    }
    this.#tell('transportError', { status, error, retryCount });
  }

  #succeed(): void {
    this.#failures = 0;
    this.#isSessionKnown = true;
    if (this.#online) return;
    this.#online = true;
    this.#tell('state', 'online');
  }

  /** The answer of the server itself; anything else that answers in its place is a failure. */
  async #request(
    connection: AbortController,
    path: string,
    patience: number,
    request: RequestInit,
    heard = () => {},
  ) {
    const { http, clock, address } = this.#with;
    const headers: Record<string, string> = { ...(request.headers as Record<string, string>) };
    if (this.#session !== null) headers[busHeaders.session] = this.#session;
    const giveUp = () => this.#fail(connection, new Error('The server did not answer in time.'));
    let endPatience = clock.after(patience, giveUp);
    this.#requests++;
    try {
      const response = await http(address + path, {
        ...request,
        headers,
        cache: 'no-store',
        signal: connection.signal,
      });
      const text = await readText(response, () => {
        endPatience();
        endPatience = afterSilence(clock, patience, giveUp);
        heard();
      });
      connection.signal.throwIfAborted();
      return { status: response.status, headers: response.headers, text };
    } finally {
      this.#requests--;
      endPatience();
    }
  }

  async #open(connection: AbortController): Promise<void> {
    const { status, headers } = await this.#request(connection, '', pollPatience, {});
    const session = headers.get(busHeaders.session);
    if (status !== 200 || session === null) throw new RequestFailed(status);
    this.#session = session;
    this.#isSessionKnown = false;
    this.#lastReceived = '0';
    this.#batchNumber = 0;
    this.#batch = [];
    this.#waiting = [];
    const unanswered = new Set(this.#calls.values());
    this.#with.onNewSession();
    for (const topic of this.#topics.keys()) this.#waiting.push({ text: subscription('Subscribe', topic) });
    this.#waiting.push(...unanswered);
  }

  async #receive(connection: AbortController): Promise<void> {
    const { status, headers, text } = await this.#request(
      connection,
      `?after=${this.#lastReceived}`,
      pollPatience,
      {},
      () => {
        if (!connection.signal.aborted) this.#arriving = connection;
      },
    );
    this.#arriving = null;
    const last = headers.get(busHeaders.last);
    if (status !== 200 || last === null) throw new RequestFailed(status);
    // Counts as received whatever it holds, or the server would repeat a damaged message for ever.
    this.#lastReceived = last;
    this.#succeed();
    let received: Received[];
    try {
      received = decodeMessages(text);
    } catch (error) {
      this.report(error as Error);
      return;
    }
    const session = this.#session;
    for (const one of received) {
      // A handler may end the session, and what is left belongs to the driver who went.
      if (this.#session !== session) return;
      this.#deliver(one);
    }
  }

  #deliver(received: Received): void {
    const subject = 'message' in received ? received.message.get('ToSubject') : received.subject;
    const call = this.#calls.get(subject as string);
    if (call) this.#answer(call, answerOf(received, call));
    else if ('error' in received) this.report(received.error as Error);
    else if (subject === clientBusErrors) this.report(errorOf(received.message));
    else {
      const { message } = received;
      for (const handler of this.#topics.get(subject as string) ?? []) this.#guard(() => handler(message));
    }
  }

  #answer(call: Call, answer: Answer): void {
    this.#forget(call);
    this.#guard(() => call.answer(answer));
  }

  /** What fails in a callback stops nothing else. */
  #guard(callback: () => void): void {
    try {
      callback();
    } catch (error) {
      this.report(error as Error);
    }
  }

  #transmit(connection: AbortController): void {
    if (this.#transmitting === connection) return;
    this.#transmitting = connection;
    this.#attempt(connection, async () => {
      // What one callback sends goes out together.
      await null;
      while (!connection.signal.aborted && this.#hasBatch()) await this.#post(connection);
      if (this.#transmitting === connection) this.#transmitting = null;
    });
  }

  /** Whether there is something to send: a batch without an answer, or else what waits. */
  #hasBatch(): boolean {
    if (this.#batch.length > 0) return true;
    if (this.#waiting.length === 0) return false;
    let size = 0;
    const end = this.#waiting.findIndex(({ text }, index) => {
      size += text.length + 1;
      return size > batchSize && index > 0;
    });
    this.#batch = this.#waiting.splice(0, end < 0 ? this.#waiting.length : end);
    this.#batchNumber++;
    return true;
  }

  async #post(connection: AbortController): Promise<void> {
    const body = `[${this.#batch.map(({ text }) => text).join()}]`;
    const { status } = await this.#request(connection, '', postPatience(body), {
      method: 'POST',
      headers: { 'Content-Type': 'application/json', [busHeaders.batch]: `${this.#batchNumber}` },
      body,
    });
    if (status !== 204 && status !== 400 && status !== 413) throw new RequestFailed(status);
    const sent = this.#batch;
    this.#batch = [];
    this.#succeed();
    if (status === 204) return;
    const error = new Error(status === 413 ? 'This is too much to send.' : 'The server refused the message.');
    for (const call of new Set(this.#calls.values())) {
      if (sent.includes(call)) this.#answer(call, { error, request: call.request });
    }
  }
}

const subscription = (command: 'Subscribe' | 'Unsubscribe', topic: string) =>
  encodeMessage(message({ ToSubject: serverBus, CommandType: command, Subject: topic }));

function errorOf(received: Message): Error {
  const error = received.get('Throwable');
  const text = received.get('ErrorMessage');
  return error instanceof Error
    ? error
    : new ServerError(errorTypes.Throwable, typeof text === 'string' ? text : 'No details provided');
}

function answerOf(received: Received, { request, subjects }: Call): Answer {
  if ('error' in received) return { error: received.error as Error, request };
  const { message } = received;
  if (message.get('ToSubject') === subjects[0]) return { reply: message.get('MethodReply') ?? null };
  const details = message.get('AdditionalDetails') ?? null;
  return { error: errorOf(message), request: new Map(request).set('AdditionalDetails', details) };
}
