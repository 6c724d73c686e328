import { DriverLog, isBlank, type RecordBase, shownNumber, valuesOf } from '../../records/index.ts';
import { joined } from '../../records/texts.ts';
import type { LogCache } from '../cache/LogCache.ts';
import type { StorageKeys } from '../StorageKeys.ts';
import { type DayRecords, namesOfLoads } from './DayRecords.ts';
import { namesIn } from './nameLists.ts';

// What the driver has typed in the head of a day stays, and everything else follows the records. A head has no field that
// says which is which, so of one that another phone has stored this must guess: what the records say at no moment of the day
// was typed. It may take for typed what came before its records, and for the records' own what was typed just as they say it.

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
/** As much of a head as its form may show: anything else that was typed there would be lost. */
export type TypedHead = RecordBase & Pick<DriverLog, Entry>;

const fieldsOf = (entry: Entry) =>
  DriverLog.fields.filter(({ name }) => name === entry || name === `${entry}Units`);

/** As it is shown. Forms store a blank text for none, and distances with three places. */
const readingOf = (log: DriverLog, entry: Entry): string =>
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

/** What it needs of the other services. */
interface TypedEntriesSurroundings {
  readonly cache: LogCache;
  readonly keys: Pick<StorageKeys, 'getNotes' | 'putNotes'>;
}

/**
 * Knows which entries of his logs the driver has typed. That is noted beside the heads, whose fields have no place for it.
 * What a note lacks, or has otherwise, came from elsewhere and is judged.
 */
export class TypedEntries {
  constructor(
    private readonly surroundings: TypedEntriesSurroundings,
    private readonly records: DayRecords,
  ) {}

  of(log: DriverLog): Entry[] {
    const note = (this.surroundings.keys.getNotes('typed.entries')[`${log.uuid}`] ?? {}) as Note;
    const unknown = entries.filter((entry) => note[entry]?.[0] !== readingOf(log, entry));
    const typed = unknown.length > 0 ? this.#neverSaid(log, unknown) : [];
    return entries.filter((entry) => (unknown.includes(entry) ? typed.includes(entry) : note[entry]?.[1]));
  }

  note(log: DriverLog, typed: readonly Entry[]): void {
    const { keys } = this.surroundings;
    const notes = keys.getNotes('typed.entries');
    keys.putNotes('typed.entries', { ...notes, [`${log.uuid}`]: noteOf(log, typed) });
  }

  /** These are all the heads there are: with a head, its note goes too. */
  noteAll(logs: readonly DriverLog[]): void {
    const notes = logs.map((log) => [`${log.uuid}`, noteOf(log, this.of(log))]);
    this.surroundings.keys.putNotes('typed.entries', Object.fromEntries(notes));
  }

  /**
   * Those entries that the records say at no moment of the day, and which somebody must have typed. An empty one is left to
   * them; a distance that somebody has emptied still has its unit.
   */
  #neverSaid(log: DriverLog, some: readonly Entry[]): readonly Entry[] {
    const { cache } = this.surroundings;
    const { start, end } = this.records.dayOf(log);
    const derived = this.#surelyDerived(log);
    let unsaid = some.filter((entry) => !isBlank(readingOf(log, entry)) && !derived.includes(entry));
    const changes = [
      ...cache.dutyStatusEventsBetween(start, end).map(({ time }) => time),
      ...cache.driverVehiclesInRange(start, end).map(({ pickupTime }) => pickupTime),
      ...cache.driverCargoManifestsInRange(start, end).map(({ pickupTime }) => pickupTime),
    ];
    const moments = new Set([end, ...changes.map((time) => Math.max(time ?? 0, start)), start]);
    const { codriverName, time, timezone } = log;
    for (const until of moments) {
      for (const unit of ['MILE', 'KM'] as const) {
        if (unsaid.length === 0) return [];
        // Whose pairing has ended is named by no record any more.
        const said = this.records.fill(new DriverLog({ time, timezone, codriverName }), { until, unit });
        unsaid = unsaid.filter((entry) => sorted(readingOf(said, entry)) !== sorted(readingOf(log, entry)));
      }
    }
    return unsaid;
  }

  /** What the head itself tells to be the records' own: they may have been corrected since. */
  #surelyDerived(log: DriverLog): readonly Entry[] {
    const { start, end } = this.records.dayOf(log);
    const { beginningOdometer, endingOdometer, tractorNumbers, trailerNumbers, vehicleNumbers } = log;
    // Its records may still be on their way.
    const hasMiles = beginningOdometer !== endingOdometer || this.records.numbersOf(log).driverDistance > 0;
    const lacksLoad = this.records.lacksLoad(start, end);
    const areVehicles = sorted(joined(', ', tractorNumbers, trailerNumbers)) === sorted(vehicleNumbers ?? '');
    return [
      ...(hasMiles && haveSameMiles(log.driverDistance, log.vehicleDistance)
        ? numbers.filter((entry) => log[entry] !== null)
        : []),
      ...(areVehicles ? (['tractorNumbers', 'trailerNumbers'] as const) : []),
      // A name that no load on the phone has may be that of the one which is missing. One that a load has may come from a
      // phone that did not know yet who hauls it.
      ...namesOfLoads.filter((entry) => lacksLoad || this.records.unknownLoads(log, entry) === ''),
    ];
  }
}

const numbers = ['driverDistance', 'vehicleDistance', 'beginningOdometer', 'endingOdometer'] as const;

/** To the tenth: the one may be in another unit, and the records say it in more places than a form. */
const haveSameMiles = (a: number | null, b: number | null) => Math.abs((a ?? 0) - (b ?? 0)) < 0.1;

/** Another phone or version may have listed vehicles and loads in another order. */
const sorted = (list: string) => namesIn(list).sort().join();
