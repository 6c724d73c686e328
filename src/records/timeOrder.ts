import type { DutyStatus } from './DutyStatus.ts';

interface Versioned {
  uuid: string | null;
  version: number | null;
  deleted: boolean | null;
}

/**
 * The newest version of each record, in the order in which they first appear, without deleted ones: a deletion
 * hides the older versions too. Derived events have no uuid and don't belong here.
 */
export function latestVersions<R extends Versioned>(records: readonly R[]): R[] {
  const latest = new Map<string | null, R>();
  for (const record of records) {
    const kept = latest.get(record.uuid);
    if (!kept || (record.version ?? 0) > (kept.version ?? 0)) latest.set(record.uuid, record);
  }
  return [...latest.values()].filter((record) => !record.deleted);
}

interface Timed {
  time: number | null;
}
/** Sorts events, their list items and notifications. */
export const latestFirst = (a: Timed, b: Timed) => (b.time ?? 0) - (a.time ?? 0);

/** Whether something was recorded in a range of time, both ends included. */
export const isWithin =
  (start: number, end: number) =>
  ({ time }: Timed) =>
    time !== null && start <= time && time <= end;

const compare = (a: string | null, b: string | null) => ((a ?? '') < (b ?? '') ? -1 : Number(a !== b));

interface Listed extends Timed, Versioned {
  readonly status?: DutyStatus | null;
}
/**
 * Of two changes in one minute the later one, as far as their statuses tell: an engine device may have reported a stop to one
 * phone, and the driver tapped his rest on another.
 */
const latestStatusFirst: readonly DutyStatus[] = ['Driving', 'SleeperBerth', 'OffDuty', 'OnDutyNotDriving'];
const placeOf = ({ status }: Listed) => (status ? latestStatusFirst.indexOf(status) : -1);

/** As the log lists its events. Of two at one instant the same comes first on each phone, whatever was edited since. */
export const latestEventFirst = (a: Listed, b: Listed) =>
  latestFirst(a, b) || placeOf(a) - placeOf(b) || compare(a.uuid, b.uuid);

interface PickedUp {
  pickupTime: number | null;
}

/** Sorts what the driver has taken. Of two taken at one instant the same comes first, whatever was edited since. */
export const earliestPickupFirst =
  <R extends PickedUp>(uuidOf: (link: R) => string | null) =>
  (a: R, b: R) =>
    (a.pickupTime ?? 0) - (b.pickupTime ?? 0) || compare(uuidOf(a), uuidOf(b));
