import { DriverLog, shownNumber, valuesOf } from '../records/index.ts';
import type { StorageKeys } from './StorageKeys.ts';

/** What the driver can type in the head of a day. A distance goes with its unit. */
const entries = [
  'codriverName',
  'tractorNumbers',
  'trailerNumbers',
  'manifestNumbers',
  'shipperAndProducts',
  'comments',
  'driverDistance',
  'vehicleDistance',
  'beginningOdometer',
  'endingOdometer',
] as const satisfies readonly (keyof DriverLog)[];
export type Entry = (typeof entries)[number];

const fieldsOf = (entry: Entry) =>
  DriverLog.fields.filter(({ name }) => name === entry || name === `${entry}Units`);

/** As it is shown. Forms store a blank text for none, and distances with three places. */
export const readingOf = (log: DriverLog, entry: Entry): string =>
  fieldsOf(entry)
    .map(({ name }) => valuesOf(log)[name])
    .map((value) => (typeof value === 'number' ? shownNumber(Number(value.toFixed(3))) : (value ?? '')))
    .join(' ');

export const changedEntries = (before: DriverLog, after: DriverLog): Entry[] =>
  entries.filter((entry) => readingOf(before, entry) !== readingOf(after, entry));

/** Gives a head these entries of another one. */
export function takeOver(some: readonly Entry[], from: DriverLog, to: DriverLog): DriverLog {
  const fields = some.flatMap(fieldsOf).map(({ name }) => [name, valuesOf(from)[name]]);
  return Object.assign(to, Object.fromEntries(fields));
}

/** What each entry of a head read when it was noted, and whether the driver had typed it. */
type Note = Readonly<Partial<Record<Entry, readonly [reading: string, isTyped: boolean]>>>;

const noteOf = (log: DriverLog, typed: readonly Entry[]): Note =>
  Object.fromEntries(entries.map((entry) => [entry, [readingOf(log, entry), typed.includes(entry)]]));

/**
 * Knows which entries of his logs the driver has typed. That is noted beside the heads, whose fields have no place for it.
 * What a note lacks, or has otherwise, came from elsewhere and is judged.
 */
export class TypedEntries {
  constructor(
    private readonly keys: Pick<StorageKeys, 'getNotes' | 'putNotes'>,
    /** Which of some entries that came from elsewhere somebody must have typed. */
    private readonly judge: (log: DriverLog, some: readonly Entry[]) => readonly Entry[],
  ) {}

  of(log: DriverLog): Entry[] {
    const note = (this.keys.getNotes('typed.entries')[`${log.uuid}`] ?? {}) as Note;
    const unknown = entries.filter((entry) => note[entry]?.[0] !== readingOf(log, entry));
    const typed = unknown.length > 0 ? this.judge(log, unknown) : [];
    return entries.filter((entry) => (unknown.includes(entry) ? typed.includes(entry) : note[entry]?.[1]));
  }

  note(log: DriverLog, typed: readonly Entry[]): void {
    const notes = this.keys.getNotes('typed.entries');
    this.keys.putNotes('typed.entries', { ...notes, [`${log.uuid}`]: noteOf(log, typed) });
  }

  /** These are all the heads there are: with a head, its note goes too. */
  noteAll(logs: readonly DriverLog[]): void {
    const notes = logs.map((log) => [`${log.uuid}`, noteOf(log, this.of(log))]);
    this.keys.putNotes('typed.entries', Object.fromEntries(notes));
  }
}
