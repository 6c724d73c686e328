import type { RecordClass } from '../../records/record.ts';
import type { AppEvents } from '../../services/events.ts';
import type { Owner } from '../owner.ts';

export interface Changes {
  /** Records of these types, and of the kinds derived from them; without types, all records. */
  readonly types?: readonly RecordClass[];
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
  const isShown = (isOf: (type: RecordClass) => boolean) => changes.types?.some(isOf) ?? true;
  const onChange = ({ entity }: { entity: object | null }) => {
    // A deleted record may be gone before anybody can say what it was.
    if (entity === null || isShown((type) => entity instanceof type)) soon();
  };
  owner.own(events.on('CacheEntityAdded', onChange));
  owner.own(events.on('CacheEntityUpdated', onChange));
  owner.own(events.on('CacheEntityDeleted', onChange));
  owner.own(
    events.on('CacheLoaded', ({ entityType }) => isShown(({ type }) => type === entityType) && soon()),
  );
}
