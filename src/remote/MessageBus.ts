import {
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
import {
  type BusState,
  type Outgoing,
  Transport,
  type TransportError,
  type TransportSurroundings,
} from './Transport.ts';

/** What became of a call. `request` is null when the call never left the app. */
export type Answer =
  { readonly reply: unknown } | { readonly error: Error; readonly request: Message | null };

export interface BusEvents {
  state: BusState;
  transportError: TransportError;
  /** An error that no call claims. */
  error: Error;
}

interface Call extends Outgoing {
  readonly request: Message;
  readonly subjects: readonly [reply: string, error: string];
  readonly answer: (answer: Answer) => void;
}

interface BusSurroundings extends Pick<TransportSurroundings, 'http' | 'clock' | 'address'> {
  /** Whatever is called in here goes out before everything that waits. */
  readonly onNewSession: () => void;
}

const highestCallNumber = 1_000_000;

/** Brings what the server says to whoever asked for it or listens to its topic. A message body is never logged. */
export class MessageBus {
  readonly #transport: Transport;
  readonly #greet: () => void;
  readonly #listeners: { [Event in keyof BusEvents]: ((detail: BusEvents[Event]) => void)[] } = {
    state: [],
    transportError: [],
    error: [],
  };
  #topics = new Map<string, ((message: Message) => void)[]>();
  /** Every call without an answer, by the subjects of its answer. */
  #calls = new Map<string, Call>();
  #callNumber = 0;
  /** The last answer of the server that made no sense. */
  #unreadable: string | null = null;

  constructor({ onNewSession, ...line }: BusSurroundings) {
    this.#greet = onNewSession;
    this.#transport = new Transport({
      ...line,
      onNewSession: () => this.#sendAnew(),
      read: (texts) => this.#read(texts),
      onRefused: (sent, error) => this.#refuse(sent, error),
      onState: (state) => this.#tell('state', state),
      onError: (error) => this.#tell('transportError', error),
    });
  }

  /** HTTP requests under way. */
  get outstandingRequests(): number {
    return this.#transport.outstandingRequests;
  }

  get isTransferring(): boolean {
    return this.#transport.isTransferring;
  }

  get session(): string | null {
    return this.#transport.session;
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
    this.#transport.connect();
  }

  /** Ends the session with everything that waits for it: topics, unsent messages and calls without an answer. */
  renew(): void {
    this.stop();
    this.connect();
  }

  stop(): void {
    this.#transport.stop();
    this.#topics = new Map();
    this.#calls = new Map();
  }

  subscribe(topic: string, handler: (message: Message) => void): void {
    this.#topics.set(topic, [...(this.#topics.get(topic) ?? []), handler]);
    this.#transport.send(subscription('Subscribe', topic));
  }

  /** Takes every handler off the topic. */
  unsubscribe(topic: string): void {
    if (this.#topics.delete(topic)) this.#transport.send(subscription('Unsubscribe', topic));
  }

  /** `answer` is told once. Returns what takes the call back and tells whether it could: it may have left already. */
  call(called: Message, answer: (answer: Answer) => void): () => boolean {
    this.#callNumber = this.#callNumber === highestCallNumber ? 0 : this.#callNumber + 1;
    const subject = `${called.get('ToSubject')}.${called.get('CommandType')}:${this.#callNumber}`;
    const subjects = [`${subject}:RespondTo:RPC`, `${subject}:Errors:RPC`] as const;
    const request = new Map([...called, ['ReplyTo', subjects[0]], ['ErrorTo', subjects[1]]]);
    const call: Call = { text: encodeMessage(request), request, subjects, answer };
    for (const answerSubject of subjects) this.#calls.set(answerSubject, call);
    this.#transport.send(call);
    return () => {
      const isBack = this.#transport.takeBack(call);
      if (isBack) this.#forget(call);
      return isBack;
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

  /** To a server that doesn't know this phone. */
  #sendAnew(): void {
    const unanswered = new Set(this.#calls.values());
    this.#greet();
    for (const topic of this.#topics.keys()) this.#transport.send(subscription('Subscribe', topic));
    for (const call of unanswered) this.#transport.send(call);
  }

  #read(texts: string): (() => void) | null {
    try {
      const received = decodeMessages(texts);
      return () => this.#receive(received);
    } catch (error) {
      // What comes again as it was is all that the server has to say, and would come for ever.
      if (texts === this.#unreadable) return () => this.report(error as Error);
      this.#unreadable = texts;
      return null;
    }
  }

  #receive(received: readonly Received[]): void {
    const calls = this.#calls;
    for (const one of received) {
      // A handler may end the session, and what is left belongs to the driver who went.
      if (this.#calls !== calls) return;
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

  #refuse(sent: readonly Outgoing[], error: Error): void {
    for (const call of new Set(this.#calls.values()))
      if (sent.includes(call)) this.#answer(call, { error, request: call.request });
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
}

const subscription = (command: 'Subscribe' | 'Unsubscribe', topic: string): Outgoing => ({
  text: encodeMessage(message({ ToSubject: serverBus, CommandType: command, Subject: topic })),
});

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
