import { afterSilence, type Clock } from '../platform/clock.ts';
import { type Http, readText } from '../platform/http.ts';
import { busHeaders } from '../wire/index.ts';

/** `status` 0: there was no answer at all. `retryCount`: how many attempts in a row had failed before this one. */
export interface TransportError {
  readonly status: number;
  readonly error: Error;
  readonly retryCount: number;
}

export type BusState = 'connecting' | 'disconnecting' | 'online' | 'offline';

/** Something to send. */
export interface Outgoing {
  readonly text: string;
}

export interface TransportSurroundings {
  readonly http: Http;
  readonly clock: Clock;
  /** Of the server's bus. */
  readonly address: string;
  /** The server knows nothing any more, and nothing waits. What is sent in here goes out first. */
  readonly onNewSession: () => void;
  /** Returns what delivers the texts; null when this can't be all that the server said, which is asked again then. */
  readonly read: (texts: string) => (() => void) | null;
  /** The server will never take this. */
  readonly onRefused: (sent: readonly Outgoing[], error: Error) => void;
  readonly onState: (state: BusState) => void;
  readonly onError: (error: TransportError) => void;
}

/** Longer than the server holds an empty request. Behind a picture that fills the line, one takes its time to get there. */
const pollPatience = (isSending: boolean) => (isSending ? 120_000 : 40_000);
const batchSize = 1_000_000;
/** Enough for the slowest connection: 1 kB a second. Whether there still is one shows the request for news. */
const postPatience = (text: string) => 60_000 + text.length;
const longestPause = 30_000;

class RequestFailed extends Error {
  constructor(readonly status: number) {
    super(`The server answered ${status}.`);
  }
}

/** What the server remembers of this phone, and the phone of the server. */
interface Session {
  readonly id: string;
  /** Whether the server has answered in this session. One that it forgets before that is a failure. */
  isKnown: boolean;
  lastReceived: string;
  batchNumber: number;
}

/** The requests of one attempt, which end together. */
class Connection extends AbortController {
  isSending = false;
  /** A part of an answer has come, and the rest has not. */
  isReceiving = false;
}

/**
 * Carries texts to the server and back over HTTP, each once and in its order, whatever gets lost on the way. What can't
 * be sent waits. A text is never logged.
 */
export class Transport {
  readonly #with: TransportSurroundings;
  #waiting: Outgoing[] = [];
  /** What is on its way, or has to be sent again because nobody knows whether it arrived. */
  #batch: Outgoing[] = [];
  #session: Session | null = null;
  /** Null between two attempts. */
  #connection: Connection | null = null;
  #cancelRetry = () => {};
  #failures = 0;
  #requests = 0;
  #online = false;

  constructor(surroundings: TransportSurroundings) {
    this.#with = surroundings;
  }

  /** HTTP requests under way. */
  get outstandingRequests(): number {
    return this.#requests;
  }

  /** Whether something is on its way, in either direction. The request that waits for news doesn't count. */
  get isTransferring(): boolean {
    return this.#connection !== null && (this.#connection.isSending || this.#connection.isReceiving);
  }

  /** Names the session as long as the server answers in it. */
  get session(): string | null {
    return this.#online ? (this.#session?.id ?? null) : null;
  }

  send(outgoing: Outgoing): void {
    this.#waiting.push(outgoing);
    if (!this.#connection) this.#reconnect();
    else if (this.#session) this.#transmit(this.#connection, this.#session);
  }

  /** Whether it could: it may have left already. */
  takeBack(outgoing: Outgoing): boolean {
    const index = this.#waiting.indexOf(outgoing);
    if (index >= 0) this.#waiting.splice(index, 1);
    return index >= 0;
  }

  /** Connects at once, whatever is under way. */
  connect(): void {
    this.#disconnect();
    this.#reconnect();
  }

  /** Ends the session, with everything that waits for it. */
  stop(): void {
    this.#with.onState('disconnecting');
    this.#online = false;
    this.#disconnect();
    this.#session = null;
    this.#waiting = [];
    this.#batch = [];
  }

  #disconnect(): void {
    this.#cancelRetry();
    this.#connection?.abort();
    this.#connection = null;
  }

  #reconnect(): void {
    this.#cancelRetry();
    const connection = new Connection();
    this.#connection = connection;
    if (!this.#online) this.#with.onState('connecting');
    this.#attempt(connection, async () => {
      const session = this.#session ?? (await this.#open(connection));
      this.#transmit(connection, session);
      while (!connection.signal.aborted) await this.#receive(connection, session);
    });
  }

  /** The first request of a connection that fails ends all of them. */
  async #attempt(connection: Connection, work: () => Promise<void>): Promise<void> {
    try {
      await work();
    } catch (error) {
      this.#fail(connection, error as Error);
    }
  }

  #fail(connection: Connection, error: Error): void {
    if (this.#connection !== connection) return;
    this.#disconnect();
    const status = error instanceof RequestFailed ? error.status : 0;
    const hasExpired = status === 410 && this.#session?.isKnown;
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
      this.#with.onState('offline');
    }
    this.#with.onError({ status, error, retryCount });
  }

  #succeed(session: Session): void {
    this.#failures = 0;
    session.isKnown = true;
    if (this.#online) return;
    this.#online = true;
    this.#with.onState('online');
  }

  /**
   * The answer of the server itself; anything else that answers in its place is a failure. The patience begins anew with
   * each piece of it.
   */
  async #request(
    connection: Connection,
    path: string,
    patience: number,
    request: RequestInit = {},
    onPiece = () => {},
  ) {
    const { http, clock, address } = this.#with;
    const headers: Record<string, string> = { ...(request.headers as Record<string, string>) };
    if (this.#session) headers[busHeaders.session] = this.#session.id;
    const giveUp = () => this.#fail(connection, new Error('The server did not answer in time.'));
    // A line rarely outlives the sleep of the phone, and nothing has failed then.
    const connectAnew = () => this.#connection === connection && this.connect();
    let endPatience = afterSilence(clock, patience, giveUp, connectAnew);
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
        onPiece();
      });
      connection.signal.throwIfAborted();
      return { status: response.status, headers: response.headers, text };
    } finally {
      this.#requests--;
      endPatience();
    }
  }

  async #open(connection: Connection): Promise<Session> {
    const { status, headers } = await this.#request(connection, '', pollPatience(false));
    const id = headers.get(busHeaders.session);
    if (status !== 200 || id === null) throw new RequestFailed(status);
    const session = { id, isKnown: false, lastReceived: '0', batchNumber: 0 };
    this.#session = session;
    this.#batch = [];
    this.#waiting = [];
    this.#with.onNewSession();
    return session;
  }

  async #receive(connection: Connection, session: Session): Promise<void> {
    const path = `?after=${session.lastReceived}`;
    const patience = pollPatience(connection.isSending);
    const { status, headers, text } = await this.#request(connection, path, patience, {}, () => {
      connection.isReceiving = true;
    });
    connection.isReceiving = false;
    const last = headers.get(busHeaders.last);
    if (status !== 200 || last === null || text === '') throw new RequestFailed(status);
    const deliver = this.#with.read(text);
    if (!deliver) throw new Error('The answer was cut short.');
    session.lastReceived = last;
    this.#succeed(session);
    deliver();
  }

  #transmit(connection: Connection, session: Session): void {
    if (connection.isSending) return;
    connection.isSending = true;
    this.#attempt(connection, async () => {
      // What one callback sends goes out together.
      await null;
      while (!connection.signal.aborted && this.#fillBatch(session)) await this.#post(connection, session);
      connection.isSending = false;
    });
  }

  /** Makes the next batch of what waits, unless one is still without an answer. False if there is nothing to send. */
  #fillBatch(session: Session): boolean {
    if (this.#batch.length > 0) return true;
    if (this.#waiting.length === 0) return false;
    let size = 0;
    const end = this.#waiting.findIndex(({ text }, index) => {
      size += text.length + 1;
      return size > batchSize && index > 0;
    });
    this.#batch = this.#waiting.splice(0, end < 0 ? this.#waiting.length : end);
    session.batchNumber++;
    return true;
  }

  async #post(connection: Connection, session: Session): Promise<void> {
    const body = `[${this.#batch.map(({ text }) => text).join()}]`;
    const { status } = await this.#request(connection, '', postPatience(body), {
      method: 'POST',
      headers: { 'Content-Type': 'application/json', [busHeaders.batch]: `${session.batchNumber}` },
      body,
    });
    if (status !== 204 && status !== 400 && status !== 413) throw new RequestFailed(status);
    const sent = this.#batch;
    this.#batch = [];
    this.#succeed(session);
    if (status === 204) return;
    const reason = status === 413 ? 'This is too much to send.' : 'The server refused the message.';
    this.#with.onRefused(sent, new Error(reason));
  }
}
