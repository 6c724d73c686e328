import { classOf, haveSameState, type Long, type RecordBase, type RecordClass } from '../records/index.ts';
import { EntityDao } from './EntityDao.ts';
import type { openStores } from './EntityStore.ts';

export type Stores = ReturnType<typeof openStores>;

const idOf = (record: RecordBase) => Reflect.get(record, 'id') as Long;

/** Whether the server has the record as it is. */
export function isSent({ expected, sent }: Stores, record: RecordBase): boolean {
  const known = expected.heldFor(record);
  return known !== null && haveSameState(known, record) && !sent.hasEntry(classOf(record), idOf(record));
}

/** The records of a type and its kinds that the driver has added, changed or deleted without the server's knowledge. */
export function unsentRecords<R extends RecordBase>(stores: Stores, type: RecordClass<R>): R[] {
  const { live, expected, sent } = stores;
  const isDeleted = (record: R) => !live.hasEntry(classOf(record), idOf(record));
  return [
    ...new EntityDao(live, type).findAll().filter((record) => !isSent(stores, record)),
    ...[expected, sent].flatMap((store) => new EntityDao(store, type).findAll().filter(isDeleted)),
  ];
}
