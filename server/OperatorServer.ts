import { type Clock, systemClock } from '../src/platform/clock.ts';
import type { MessagePost, Notification, StoredRecord } from '../src/records/index.ts';
import {
  argumentsOf,
  busHeaders,
  busPath,
  calledBy,
  clientBusErrors,
  errorTypes,
  type Message,
  message,
  ServerError,
  serverBus,
  servicePath,
} from '../src/wire/index.ts';
import type { AppFiles } from './AppFiles.ts';
import { invalid, status } from './answers.ts';
import { Bus, type Session } from './Bus.ts';
import { Credentials, passwordCost } from './Credentials.ts';
import { type DriversCall, driversCalls, type OpenCall, openCalls } from './calls.ts';
import type { Database } from './Database.ts';
import { storeNotification, storePost } from './messages.ts';
import { Outbox } from './Outbox.ts';
import { takePosition } from './positions.ts';
import { type Change, Records } from './Records.ts';
import { Rights } from './Rights.ts';
import type { DriverVisit, Services, Visit } from './Services.ts';
import { announcementsOf } from './sharedTypes.ts';

export interface ServerOptions {
  readonly clock?: Clock;
  readonly passwordCost?: number;
  /** The built app, for browsers. */
  readonly appFiles?: AppFiles;
  /** Where else than from this server an app may come from, such as "https://localhost" on a phone. */
  readonly allowedOrigins?: readonly string[];
}

type Handler<Context> = (visit: Context, ...values: unknown[]) => unknown;

/** A request may hold a picture. */
export const largestBody = 20_000_000;

/** The server that drivers' apps talk to. What its operator does to the records is announced like any change. */
export class OperatorServer {
  readonly services: Services;
  readonly #bus: Bus;
  readonly #options: ServerOptions;
  #isStopped = false;

  constructor(database: Database, options: ServerOptions = {}) {
    const clock = options.clock ?? systemClock;
    this.#options = options;
    this.#bus = new Bus(clock, (session, received) => this.#carryOut(session, received));
    this.services = {
      clock,
      database,
      records: new Records(database),
      credentials: new Credentials(database, clock, options.passwordCost ?? passwordCost),
      outbox: new Outbox(database, clock),
      sessions: () => this.#bus.sessions,
    };
  }

  async answer(request: Request): Promise<Response> {
    const response = await this.#route(request);
    const origin = request.headers.get('Origin') ?? '';
    if (this.#options.allowedOrigins?.includes(origin)) {
      response.headers.set('Access-Control-Allow-Origin', origin);
      response.headers.set('Access-Control-Expose-Headers', `${busHeaders.session}, ${busHeaders.last}`);
      response.headers.set(
        'Access-Control-Allow-Headers',
        `Content-Type, ${busHeaders.session}, ${busHeaders.batch}`,
      );
      // Or the app would ask before almost every request.
      response.headers.set('Access-Control-Max-Age', '7200');
    }
    response.headers.set('Vary', 'Origin');
    return response;
  }

  /** Changes records as the operator, all of them or none. */
  change<T>(work: (services: Services) => T): T {
    return this.#transaction(null, () => work(this.services));
  }

  put<R extends StoredRecord>(record: R): R {
    return this.change(({ records }) => records.put(record));
  }

  remove(record: StoredRecord): void {
    this.change(({ records }) => records.remove(record));
  }

  /** Sends a message in the name of a manager, or of anybody else. */
  post(post: MessagePost): MessagePost {
    return this.change((services) => storePost(services, post, post.senderDisplayName ?? ''));
  }

  notify(accountId: string, notification: Notification): void {
    this.change((services) => storeNotification(services, accountId, notification));
  }

  /** Ends the requests that wait for messages, and carries nothing out any more. */
  stop(): void {
    this.#isStopped = true;
    for (const session of this.#bus.sessions) session.stopWaiting();
  }

  async #route(request: Request): Promise<Response> {
    const { pathname } = new URL(request.url);
    if (request.method === 'OPTIONS') return status(204);
    const body = await request.text();
    if (this.#isStopped) return status(503);
    if (Buffer.byteLength(body) > largestBody) return status(413);
    if (pathname === busPath) return this.#bus.answer(request, body);
    if (pathname === `${servicePath}Location` && request.method === 'POST')
      return takePosition(this.services, request, body);
    return this.#options.appFiles?.answer(pathname) ?? status(404);
  }

  #carryOut(session: Session, received: Message): void {
    if (received.get('ToSubject') === serverBus) {
      const topic = received.get('Subject');
      if (typeof topic !== 'string') return;
      if (received.get('CommandType') === 'Subscribe') session.topics.add(topic);
      else session.topics.delete(topic);
      return;
    }
    try {
      const reply = this.#transaction(session, () => this.#call(session, received));
      if (received.has('ReplyTo'))
        session.send(message({ ToSubject: received.get('ReplyTo'), MethodReply: reply ?? null }));
    } catch (error) {
      let stated = error;
      if (!(error instanceof ServerError)) {
        console.error('A call failed.', error);
        stated = new ServerError(errorTypes.RuntimeException, 'Server error');
      }
      session.send(message({ ToSubject: received.get('ErrorTo') ?? clientBusErrors, Throwable: stated }));
    }
  }

  #call(session: Session, received: Message): unknown {
    const name = calledBy(received);
    const values = name && argumentsOf(name, received);
    if (!name || !values) throw invalid('There is no such call.');
    const visit: Visit = { ...this.services, session };
    const openCall = openCalls[name as OpenCall] as Handler<Visit> | undefined;
    if (openCall) return openCall(visit, ...values);
    if (session.accountId === null)
      throw new ServerError(errorTypes.UnauthenticatedException, 'Nobody is signed in.');
    const me = new Rights(this.services.records, session.accountId);
    const driversCall = driversCalls[name as DriversCall] as Handler<DriverVisit>;
    return driversCall({ ...visit, me }, ...values);
  }

  #transaction<T>(cause: Session | null, work: () => T): T {
    const { result, changes } = this.services.records.transaction(work);
    if (changes.length > 0) this.#announce(changes, cause);
    return result;
  }

  /** Tells every other session that has subscribed to a topic and may hear of it. */
  #announce(changes: readonly Change[], cause: Session | null): void {
    const announcements = new Map(
      changes.flatMap(announcementsOf).map((one) => [`${one.command} ${one.topic}`, one]),
    );
    for (const session of this.#bus.sessions) {
      if (session === cause || session.accountId === null || session.topics.size === 0) continue;
      const me = new Rights(this.services.records, session.accountId);
      for (const { topic, command } of announcements.values()) {
        if (session.topics.has(topic) && me.mayHear(topic))
          session.send(message({ ToSubject: topic, CommandType: command }));
      }
    }
  }
}
