import type { RecordBase, RecordClass } from '../../records/record.ts';
import type { AppEvents } from '../../services/events.ts';
import type { Owner } from '../owner.ts';

export interface Changes {
  /** Records of these types, and of the kinds derived from them. */
  readonly types: readonly RecordClass[];
  /** A burst of changes gives one refresh, this long (in ms) after the last. */
  readonly delay: number;
}

/** Keeps what a page shows up to date with the cache, until the page has gone. */
export function refreshOnChange(
  events: AppEvents,
  owner: Owner,
  changes: Changes,
  refresh: () => void,
): void {
  const soon = owner.debounce(changes.delay, refresh);
  const isShown = (entity: RecordBase) => changes.types.some((type) => entity instanceof type);
  const onChange = ({ entity }: { entity: object | null }) => {
    // A deleted record may be gone before anybody can say what it was.
    if (entity === null || isShown(entity as RecordBase)) soon();
  };
  owner.own(events.on('CacheEntityAdded', onChange));
  owner.own(events.on('CacheEntityUpdated', onChange));
  owner.own(events.on('CacheEntityDeleted', onChange));
  const isShownType = (name: string) => changes.types.some(({ type }) => type === name);
  owner.own(events.on('CacheLoaded', ({ entityType }) => isShownType(entityType) && soon()));
}
