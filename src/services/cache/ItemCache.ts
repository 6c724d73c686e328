import type { Long, RecordBase, RecordClass, StoredRecord } from '../../records/index.ts';
import type { EntityDao } from '../../store/EntityDao.ts';

export const uuidOf = (record: RecordBase): string | null =>
  'uuid' in record ? (record.uuid as string | null) : null;

/** A record that has got another id. */
interface Move {
  readonly oldId: Long;
  readonly uuid: string | null;
  newId: Long;
  /** Another record has the old id since. */
  taken: boolean;
}

/** What is particular to the records of one type. */
export interface ItemTraits<R> {
  /** Reads those that are kept in memory; without it, all. */
  load?(): R[];
  /** Puts them in order and leaves out what the driver isn't to see. */
  arrange?(records: readonly R[]): R[];
  /** All stored versions of one record, for the types that have versions. */
  versionsOf?(uuid: string): R[];
}

/** The cached records of one type and its kinds. */
export class ItemCache<R extends StoredRecord = StoredRecord> {
  /** Replaced at each change: a list that somebody is walking through stays as it is. */
  records: readonly R[] = [];
  readonly #traits: ItemTraits<R>;
  #moves: Move[] = [];

  constructor(
    readonly dao: EntityDao<R>,
    traits: ItemTraits<R>,
  ) {
    this.#traits = traits;
  }

  get type(): RecordClass {
    return this.dao.recordClass;
  }

  load(): void {
    this.#set(this.#traits.load?.() ?? this.dao.findAll());
  }

  clear(): void {
    this.records = [];
    this.#moves = [];
  }

  /** Puts a record last, in place of the one with its id. */
  put(record: R): void {
    this.#set([...this.records.filter(({ id }) => id !== record.id), record]);
  }

  /** Returns the first that was there. */
  drop(gone: readonly StoredRecord[]): R | null {
    const isGone = ({ id }: StoredRecord) => gone.some((one) => one.id === id);
    const dropped = this.records.find(isGone) ?? null;
    this.#set(this.records.filter((record) => !isGone(record)));
    return dropped;
  }

  #set(records: readonly R[]): void {
    this.records = this.#traits.arrange?.(records) ?? records;
    for (const move of this.#moves) move.taken ||= records.some(({ id }) => id === move.oldId);
  }

  /** The newest comes last: whatever interrupts their removal, no older one comes up. */
  allVersions(record: R): R[] {
    const uuid = uuidOf(record);
    if (!this.#traits.versionsOf || uuid === null) return [record];
    const version = (one: R) => Number(Reflect.get(one, 'version'));
    return this.#traits.versionsOf(uuid).sort((a, b) => version(a) - version(b));
  }

  /** The store has a record under another id. */
  idChanged(oldId: Long, newId: Long): void {
    const moved = this.dao.find(newId);
    if (!moved) throw new Error(`The store has no record with the new id ${newId}.`);
    const uuid = uuidOf(moved);
    for (const move of this.#moves) if (move.newId === oldId && move.uuid === uuid) move.newId = newId;
    this.#moves.push({ oldId, newId, uuid, taken: false });
    this.records = this.records.map((record) => (record.id === oldId ? moved : record));
  }

  /** The id that a record has by now. Once another record has the old id, only the uuid tells them apart. */
  presentId(id: Long | null, uuid: string | null): Long | null {
    const move = this.#moves.findLast(
      (one) => one.oldId === id && (one.uuid === null || uuid === null ? !one.taken : one.uuid === uuid),
    );
    return move ? move.newId : id;
  }
}
