import type { DutyEvent } from '../hos/duty.ts';
import { lastReadBefore } from '../hos/odometers.ts';
import type { DutyStatus } from '../records/DutyStatus.ts';
import { DutyStatusLogEvent } from '../records/DutyStatusLogEvent.ts';
import { minuteMs, setTimeOfDayInZone } from '../time/zones.ts';
import type { LogDay } from './DayGrid.ts';

interface Place {
  readonly city: string | null;
  readonly state: string | null;
}

const minutesPerDay = 24 * 60;
const minuteOf = (instant: number) => Math.floor(instant / minuteMs);

/**
 * The duty status changes of one day while the driver corrects them. It writes into the changes it is given, so
 * these are copies, and keeps apart what has to be stored in the end.
 */
export class DayEdits {
  readonly changedEvents = new Set<DutyEvent>();
  readonly addedEvents = new Set<DutyEvent>();
  readonly removedEvents = new Set<DutyEvent>();
  #events: DutyEvent[];
  readonly #listeners: (() => void)[] = [];
  #selected: DutyEvent | null = null;

  constructor(
    private readonly loaded: LogDay,
    /** Where the driver is, for a change without any other near it. */
    private readonly lastKnownPlace: () => Place | null,
    private readonly resolutionMinutes: 1 | 15,
    /** What lies further ahead can't be entered yet. */
    private readonly latestTime = () => Number.POSITIVE_INFINITY,
    private readonly handovers: readonly number[] = [],
    /** The log before that day, for its odometers. */
    private readonly earlier: readonly DutyEvent[] = [],
  ) {
    this.#events = [...loaded.events];
  }

  /** As edited up to now. A change that lies ahead of now is part of it. */
  get day(): LogDay {
    const end = Math.max(this.loaded.end, this.#events.at(-1)?.time ?? 0);
    return { ...this.loaded, end, events: this.#events };
  }

  get hasChanges(): boolean {
    return this.changedEvents.size + this.addedEvents.size + this.removedEvents.size > 0;
  }

  get editedEvents(): readonly DutyEvent[] {
    return this.#events;
  }

  /** What the driver changed or added and did not delete again. */
  get unsavedEvents(): DutyEvent[] {
    const corrected = new Set([...this.changedEvents, ...this.addedEvents]);
    return [...corrected].filter((event) => !this.removedEvents.has(event));
  }

  /** Takes over what was corrected on the day as it was some time ago. All else is as it is by now. */
  goOnWith(begun: DayEdits): void {
    for (const set of ['addedEvents', 'changedEvents', 'removedEvents'] as const)
      for (const event of begun[set]) this[set].add(event);
    const corrected = new Set([...this.changedEvents, ...this.removedEvents].map(({ uuid }) => uuid));
    const others = this.#events.filter(({ uuid }) => !corrected.has(uuid));
    this.#events = [...others, ...this.unsavedEvents].sort((a, b) => a.time - b.time);
  }

  get selected(): DutyEvent | null {
    return this.#selected;
  }

  /** Tells of each selection, of each step of a drag and of its end. */
  onSelection(listener: () => void): void {
    this.#listeners.push(listener);
  }

  selectEvent(event: DutyEvent | null): void {
    this.#selected = event;
    for (const listener of this.#listeners) listener();
  }

  get hasPrevious(): boolean {
    return this.#neighbour(-1) !== null;
  }
  get hasNext(): boolean {
    return this.#neighbour(1) !== null;
  }
  selectPrevious(): void {
    this.#selectNeighbour(-1);
  }
  selectNext(): void {
    this.#selectNeighbour(1);
  }

  /** For the page, which edits place, odometer and comments itself. */
  markChanged(event: DutyEvent): void {
    this.changedEvents.add(event);
  }

  /**
   * Moves the selected change to a time of day, but never past a neighbour, nor ahead of time; without room between them it
   * stays.
   */
  dragTime(hours: number): void {
    const event = this.#selected;
    if (event === null) return;
    const previous = this.#neighbour(-1)?.time ?? null;
    const next = this.#neighbour(1)?.time ?? null;
    const pointed = this.#timeAt(hours, event.time, 1);
    if ((previous !== null && pointed < previous) || (next !== null && pointed > next)) return;
    const earliest = previous === null ? this.loaded.start : Math.ceil(previous / minuteMs + 1) * minuteMs;
    const latest = next === null ? this.#timeAt(24) : Math.floor(next / minuteMs - 1) * minuteMs;
    const time = Math.min(Math.max(this.#timeAt(hours, event.time), earliest), latest);
    if (earliest > latest || time > this.latestTime()) return;
    event.time = time;
    this.#changeSelected(event);
  }

  dragStatus(status: DutyStatus): void {
    const event = this.#selected;
    if (event === null) return;
    event.status = status;
    this.#changeSelected(event);
  }

  /** Adds a change and selects it, unless the minute has one already. */
  addEventAt(hours: number, status: DutyStatus): void {
    const time = this.#timeAt(hours);
    if (time > this.latestTime()) return;
    if (this.#events.some((event) => minuteOf(event.time) === minuteOf(time))) return;
    const place = this.#placeFor(time, status);
    const event = new DutyStatusLogEvent({ status, time, timezone: this.loaded.zone, ...place }) as DutyEvent;
    this.addedEvents.add(event);
    this.#events.push(event);
    this.#events.sort((a, b) => a.time - b.time);
    this.selectEvent(event);
  }

  /** The change stays among the changed ones; one that was never stored is only forgotten. */
  deleteSelected(): void {
    const event = this.#selected;
    if (event === null) return;
    const index = this.#events.indexOf(event);
    this.removedEvents.add(event);
    this.addedEvents.delete(event);
    this.#events.splice(index, 1);
    this.selectEvent(this.#events[index] ?? this.#events[index - 1] ?? null);
  }

  #neighbour(distance: 1 | -1): DutyEvent | null {
    if (this.#selected === null) return null;
    return this.#events[this.#events.indexOf(this.#selected) + distance] ?? null;
  }

  #selectNeighbour(distance: 1 | -1): void {
    const event = this.#neighbour(distance);
    if (event !== null) this.selectEvent(event);
  }

  #changeSelected(event: DutyEvent): void {
    this.changedEvents.add(event);
    this.selectEvent(event);
  }

  /** A drive takes the place of the stop after it, a stop that of the stop before. */
  #placeFor(time: number, status: DutyStatus): Partial<DutyStatusLogEvent> {
    const before = this.#events.findLast((event) => event.time < time);
    const after = this.#events.find((event) => event.time >= time);
    const [first, second] = status === 'Driving' ? [after, before] : [before, after];
    const neighbour = first && first.status !== 'Driving' ? first : second;
    const { latitude = null, longitude = null } = neighbour ?? {};
    const { city = null, state = null } = neighbour ?? this.lastKnownPlace() ?? {};
    // The odometer of a later stop would put all miles of the drive before this change.
    const read = lastReadBefore(time, [...this.earlier, ...this.#events], this.handovers);
    const { odometer = null, odometerUnits = null } = read?.change ?? {};
    return { city, state, latitude, longitude, odometer, odometerUnits };
  }

  /**
   * Past the day's end it is 23:59:59: midnight would be the next day's. Where the clocks show that time twice, it is the
   * one on the side of `near`.
   */
  #timeAt(hours: number, near = this.loaded.start, resolution = this.resolutionMinutes): number {
    const { zone } = this.loaded;
    // A change pointed at where it lies must not slip into the minute before.
    const minutes = Math.floor(hours * 60 + 1e-6);
    const rounded = Math.round(minutes / resolution) * resolution;
    return rounded < minutesPerDay
      ? setTimeOfDayInZone(near, zone, 0, rounded, 0, 0)
      : setTimeOfDayInZone(near, zone, 23, 59, 59, 0);
  }
}
