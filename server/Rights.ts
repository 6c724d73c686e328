import { Driver } from '../src/records/index.ts';
import { accountTopic } from '../src/wire/index.ts';
import type { Records } from './Records.ts';

/** What a signed-in driver may name as their own. */
export class Rights {
  readonly accountId: string;
  /** The driver as each account keeps them: their own, and every carrier that has added them. */
  readonly rows: readonly Driver[];
  readonly account: ReadonlySet<unknown>;
  readonly accounts: ReadonlySet<unknown>;
  readonly uuids: ReadonlySet<unknown>;

  constructor(records: Records, accountId: string) {
    this.accountId = accountId;
    this.rows = records.all(Driver).filter((row) => row.assetId === accountId && !row.deleted);
    this.account = new Set([accountId]);
    this.accounts = new Set(this.rows.map((row) => row.accountId));
    this.uuids = new Set(this.rows.map((row) => row.uuid));
  }

  /** Whether a topic is about one of the driver's rows or accounts. */
  mayHear(topic: string): boolean {
    return this.rows.some((row) => row.uuid === topic || accountTopic(row.accountId) === topic);
  }

  get name(): string {
    return this.rows.find((row) => row.accountId === this.accountId)?.name ?? this.accountId;
  }
}
