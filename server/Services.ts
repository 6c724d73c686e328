/*
 * Three interfaces, each extending the one before, state how much a piece of code may rely on:
 * first the shared stores and the clock, then also the session that asks, then also the rights of
 * its driver.
 */
import type { Clock } from '../src/platform/clock.ts';
import type { Session } from './Bus.ts';
import type { Credentials } from './Credentials.ts';
import type { Database } from './Database.ts';
import type { Outbox } from './Outbox.ts';
import type { Records } from './Records.ts';
import type { Rights } from './Rights.ts';

/** What the calls work with. */
export interface Services {
  readonly clock: Clock;
  readonly database: Database;
  readonly records: Records;
  readonly credentials: Credentials;
  readonly outbox: Outbox;
  readonly sessions: () => Iterable<Session>;
}

export interface Visit extends Services {
  readonly session: Session;
}

/** The visit of a signed-in driver. */
export interface DriverVisit extends Visit {
  readonly me: Rights;
}
