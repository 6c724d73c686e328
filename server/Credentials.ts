import { createHmac, randomBytes, randomInt, scryptSync, timingSafeEqual } from 'node:crypto';
import type { Clock } from '../src/platform/clock.ts';
import type { Database } from './Database.ts';

/** The N of scrypt: checking a password takes a tenth of a second. */
export const passwordCost = 2 ** 15;
const mailedPasswordLifetime = 3_600_000;

const hashOf = (password: string, salt: Buffer, cost: number) =>
  // Node's own limit for the memory is just too low.
  scryptSync(password, salt, 32, { N: cost, r: 8, p: 1, maxmem: 2 ** 26 });

/** Without letters and digits that look alike. */
const characters = 'abcdefghjkmnpqrstuvwxyz23456789';
export const randomPassword = () =>
  Array.from({ length: 12 }, () => characters[randomInt(characters.length)]).join('');

/** How drivers prove who they are. */
export class Credentials {
  readonly #database: Database;
  readonly #clock: Clock;
  readonly #cost: number;

  constructor(database: Database, clock: Clock, cost: number) {
    this.#database = database;
    this.#clock = clock;
    this.#cost = cost;
  }

  set(accountId: string, password: string): void {
    this.#database.run('REPLACE INTO passwords VALUES (?, ?, NULL, NULL)', [accountId, this.#seal(password)]);
  }

  /** Using a password that came by mail makes it the account's only one. */
  check(accountId: string, password: string): boolean {
    const known = this.#database.get('SELECT * FROM passwords WHERE accountId = ?', [accountId]);
    if (!known) return false;
    if (isSealed(password, known.hash as string)) return true;
    const isMailed =
      known.mailedHash !== null &&
      (known.mailedUntil as number) > this.#clock.now() &&
      isSealed(password, known.mailedHash as string);
    if (isMailed) this.set(accountId, password);
    return isMailed;
  }

  /** A second password for those who forgot theirs; null for an unknown account. */
  makeMailedPassword(accountId: string): string | null {
    const password = randomPassword();
    const { changes } = this.#database.run(
      'UPDATE passwords SET mailedHash = ?, mailedUntil = ? WHERE accountId = ?',
      [this.#seal(password), this.#clock.now() + mailedPasswordLifetime, accountId],
    );
    return changes > 0 ? password : null;
  }

  /** Allows the upload of positions, and nothing else. It never changes, because phones ask for it only once. */
  tokenOf(accountId: string): string {
    const key = this.#database.get('SELECT tokenKey FROM server')?.tokenKey as Uint8Array;
    return createHmac('sha256', key).update(accountId).digest('hex');
  }

  isToken(accountId: string, token: string): boolean {
    const expected = Buffer.from(this.tokenOf(accountId));
    const given = Buffer.from(token);
    return given.length === expected.length && timingSafeEqual(given, expected);
  }

  #seal(password: string): string {
    const salt = randomBytes(16);
    return [this.#cost, salt.toString('hex'), hashOf(password, salt, this.#cost).toString('hex')].join(':');
  }
}

function isSealed(password: string, sealed: string): boolean {
  const [cost, salt = '', hash = ''] = sealed.split(':');
  return timingSafeEqual(hashOf(password, Buffer.from(salt, 'hex'), Number(cost)), Buffer.from(hash, 'hex'));
}
