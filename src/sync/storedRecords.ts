import type { Long, RecordBase } from '../records/index.ts';
import type { EntityStore } from '../store/EntityStore.ts';

/** Stores a state from outside, also in the place of a record that was deleted here. */
export function putRecord<R extends RecordBase>(store: EntityStore, record: R): R {
  if (!store.heldFor(record)) store.detach(record);
  return store.merge(record);
}

export function removeRecord(store: EntityStore, record: RecordBase): void {
  store.remove(store.heldFor(record) ?? record);
}

/** Gives a stored record another id; null: a new one. */
export function moveRecord<R extends RecordBase>(store: EntityStore, record: R, id: Long | null): R {
  const moved = putRecord(store, Object.assign(record.copy(), { id }));
  removeRecord(store, record);
  return moved;
}
