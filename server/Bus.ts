import { randomBytes } from 'node:crypto';
import type { Clock } from '../src/platform/clock.ts';
import {
  busHeaders,
  clientBusErrors,
  decodeMessages,
  encodeMessage,
  type Message,
  message,
  type Received,
} from '../src/wire/index.ts';
import { invalid, status } from './answers.ts';

const longestWait = 25_000;
const longestSilence = 600_000;
const noMessages = '[]';
const json = { 'Content-Type': 'application/json' };

/** One app's connection, and who is signed in on it. */
export class Session {
  accountId: string | null = null;
  readonly topics = new Set<string>();
  lastSeen: number;
  lastBatch = 0;
  /** Every message that the app has not confirmed yet. */
  readonly #messages: string[] = [];
  #lastNumber = 0;
  #endWait = (_hasMessages: boolean) => {};

  constructor(openedAt: number) {
    this.lastSeen = openedAt;
  }

  send(outgoing: Message): void {
    this.#messages.push(encodeMessage(outgoing));
    this.#lastNumber++;
    this.#endWait(true);
  }

  /** Confirms the messages up to a number, and gives those after it as soon as there are any. */
  async receive(after: number, clock: Clock, signal: AbortSignal): Promise<Response> {
    this.stopWaiting();
    const firstNumber = this.#lastNumber - this.#messages.length + 1;
    this.#messages.splice(0, Math.max(after + 1 - firstNumber, 0));
    const hasMessages = this.#messages.length > 0 || (await this.#wait(clock, signal));
    return new Response(hasMessages ? `[${this.#messages.join()}]` : noMessages, {
      headers: { ...json, [busHeaders.last]: `${hasMessages ? this.#lastNumber : after}` },
    });
  }

  /** Answers the request that waits for messages, if there is one. */
  stopWaiting(): void {
    this.#endWait(false);
  }

  #wait(clock: Clock, signal: AbortSignal): Promise<boolean> {
    return new Promise((resolve) => {
      const stopClock = clock.after(longestWait, () => resolve(false));
      this.#endWait = (hasMessages) => {
        stopClock();
        resolve(hasMessages);
      };
      signal.addEventListener('abort', () => {
        stopClock();
        resolve(false);
      });
    });
  }
}

/** Takes messages from the apps and keeps what is for them until it has arrived. */
export class Bus {
  readonly #clock: Clock;
  readonly #carryOut: (session: Session, received: Message) => void;
  readonly #sessions = new Map<string, Session>();

  constructor(clock: Clock, carryOut: (session: Session, received: Message) => void) {
    this.#clock = clock;
    this.#carryOut = carryOut;
  }

  get sessions(): Iterable<Session> {
    return this.#sessions.values();
  }

  async answer(request: Request, body: string): Promise<Response> {
    const id = request.headers.get(busHeaders.session);
    this.#forgetSilent();
    if (id === null && request.method === 'GET') return this.#open();
    const session = this.#sessions.get(id ?? '');
    if (!session) return status(410);
    session.lastSeen = this.#clock.now();
    if (request.method === 'POST')
      return status(this.#take(session, Number(request.headers.get(busHeaders.batch)), body));
    const after = Number(new URL(request.url).searchParams.get('after'));
    return Number.isSafeInteger(after) ? session.receive(after, this.#clock, request.signal) : status(400);
  }

  #open(): Response {
    const id = randomBytes(32).toString('hex');
    const session = new Session(this.#clock.now());
    this.#sessions.set(id, session);
    return new Response(noMessages, { headers: { ...json, [busHeaders.session]: id } });
  }

  #forgetSilent(): void {
    const limit = this.#clock.now() - longestSilence;
    for (const [id, { lastSeen }] of this.#sessions) if (lastSeen <= limit) this.#sessions.delete(id);
  }

  /** Returns the status to answer. */
  #take(session: Session, batch: number, body: string): number {
    let received: Received[];
    try {
      received = decodeMessages(body || 'null');
    } catch {
      return 400;
    }
    if (!Number.isSafeInteger(batch) || batch < 1) return 400;
    if (batch <= session.lastBatch) return 204;
    session.lastBatch = batch;
    for (const one of received) {
      if ('message' in one) {
        this.#carryOut(session, one.message);
      } else {
        const Throwable = invalid((one.error as Error).message);
        session.send(message({ ToSubject: one.errorSubject ?? clientBusErrors, Throwable }));
      }
    }
    return 204;
  }
}
