import { defineCustomElement as defineDatetime } from '@ionic/core/components/ion-datetime.js';
import { formatDateTime, parseDateTime } from '../../time/formats.ts';
import { instantAt, startOfDate, type ZoneId } from '../../time/zones.ts';
import type { Widget } from '../binder.ts';
import type { Owner } from '../owner.ts';
import { ChoiceField } from './ChoiceField.ts';
import { choose } from './chooser.ts';

defineDatetime();

/*
 * What these fields hold has no zone: it is a date, or a date and time, on the clock that the driver reads. Whoever
 * fills them and reads them knows whose clock that is.
 */

interface Limits<T> {
  readonly min: T | null;
  readonly max: T | null;
}

function wheels<T extends Temporal.PlainDate | Temporal.PlainDateTime>(
  presentation: 'date' | 'date-time',
  value: T,
  { min, max }: Limits<T>,
): HTMLIonDatetimeElement {
  const picker = document.createElement('ion-datetime');
  // It would call a day "Today" by the phone's calendar, which may be a day ahead of the one that the driver reads here.
  Object.defineProperty(picker, 'todayParts', { get: () => ({}), set() {} });
  Object.assign(picker, {
    presentation,
    preferWheel: true,
    size: 'cover',
    locale: 'en-US',
    hourCycle: 'h12',
  });
  // A value with parts of a second would be none to it, and it would begin with a day of its own.
  const wholeMinutes = (time: Temporal.PlainDate | Temporal.PlainDateTime) =>
    time.toString({ smallestUnit: 'minute' });
  picker.value = wholeMinutes(value);
  if (min !== null) picker.min = wholeMinutes(min);
  // By itself it would end with the present year.
  picker.max = wholeMinutes(max ?? Temporal.Now.plainDateISO().add({ years: 10 }));
  return picker;
}

const chosen = (picker: HTMLIonDatetimeElement) => Temporal.PlainDateTime.from(String(picker.value));

/** A row that holds a date and time: "Tue, Oct 13, 2026 04:15 PM". */
export class DateTimePickerTextBox extends ChoiceField<Temporal.PlainDateTime | null> {
  min: Temporal.PlainDateTime | null = null;
  max: Temporal.PlainDateTime | null = null;
  /** Sets limits that move with the time. */
  limit = () => {};
  required = true;
  /** Where the wheels of an empty box begin: now, on the clock that it shows. */
  now = () => Temporal.Now.plainDateTimeISO();
  static readonly pattern = 'ddd, MMM D, YYYY hh:mm A';

  constructor(row: HTMLElement, owner: Owner) {
    super(row, owner, null);
  }

  override get problem(): string | null {
    return this.required && this.value === null ? 'Time is required.' : null;
  }

  /** The instant at which the clocks of that zone show what the box does; if twice, the one on the side of `near`. */
  getDateTime(zone: ZoneId, near: number | null = null): number | null {
    return this.value && instantAt(this.value, zone, near ?? startOfDate(this.value.toPlainDate(), zone));
  }

  protected override textOf(value: Temporal.PlainDateTime | null): string {
    return value === null ? '' : formatDateTime(DateTimePickerTextBox.pattern, value);
  }

  protected override parse(text: string): Temporal.PlainDateTime | null {
    this.limit();
    const value = parseDateTime(text, DateTimePickerTextBox.pattern);
    return value !== null && isWithin(value, this, Temporal.PlainDateTime.compare) ? value : null;
  }

  protected override async open(): Promise<void> {
    this.limit();
    const picker = wheels('date-time', this.value ?? this.now(), this);
    if (await choose(this.owner, this.row, this.title, picker)) this.choose(chosen(picker));
  }
}

/** A row that holds a date: "10/13/2026". */
export class DatePickerTextBox extends ChoiceField<Temporal.PlainDate | null> {
  min: Temporal.PlainDate | null = null;
  max: Temporal.PlainDate | null = null;

  constructor(row: HTMLElement, owner: Owner) {
    super(row, owner, null);
  }

  protected override textOf(value: Temporal.PlainDate | null): string {
    return value === null ? '' : dateText(value);
  }

  /** The start of the day: on the phone's clock, unless that of another zone is meant. */
  getDate(zone: ZoneId = null): number | null {
    return this.value && startOfDate(this.value, zone);
  }

  protected override parse(text: string): Temporal.PlainDate | null {
    const value = parseDateTime(text, datePattern)?.toPlainDate() ?? null;
    return value !== null && isWithin(value, this, Temporal.PlainDate.compare) ? value : null;
  }

  protected override async open(): Promise<void> {
    const day = await pickDay(
      this.owner,
      this.row,
      this.title,
      this.value ?? Temporal.Now.plainDateISO(),
      this,
    );
    if (day !== null) this.choose(day);
  }
}

const datePattern = 'MM/DD/YYYY';
const dateText = (date: Temporal.PlainDate) => formatDateTime(datePattern, date.toPlainDateTime());

function isWithin<T>(value: T, { min, max }: Limits<T>, compare: (a: T, b: T) => number): boolean {
  return (min === null || compare(value, min) >= 0) && (max === null || compare(value, max) <= 0);
}

/** Lets the driver pick a day; `null` if he doesn't. */
export async function pickDay(
  owner: Owner,
  anchor: HTMLElement,
  title: string,
  day: Temporal.PlainDate,
  limits: Limits<Temporal.PlainDate>,
  display?: 'bubble',
): Promise<Temporal.PlainDate | null> {
  const picker = wheels('date', day, limits);
  return (await choose(owner, anchor, title, picker, display)) ? chosen(picker).toPlainDate() : null;
}

export interface DayRange {
  readonly start: Temporal.PlainDate;
  readonly end: Temporal.PlainDate;
}

const longestRange = 8;

/** A row that holds the first and the last of at most eight days. */
class RangeTextBox extends ChoiceField<DayRange | null> {
  min: Temporal.PlainDate | null = null;
  max: Temporal.PlainDate | null = null;

  constructor(row: HTMLElement, owner: Owner) {
    super(row, owner, null);
  }

  protected override textOf(value: DayRange | null): string {
    return value === null ? '' : `${dateText(value.start)} - ${dateText(value.end)}`;
  }

  protected override parse(text: string): DayRange | null {
    const [start, end = start] = text
      .split(' - ')
      .map((day) => parseDateTime(day, datePattern)?.toPlainDate());
    if (start === undefined || end === undefined) return null;
    const isAllowed = [start, end].every((day) => isWithin(day, this, Temporal.PlainDate.compare));
    const days = start.until(end).days + 1;
    return isAllowed && days >= 1 && days <= longestRange ? { start, end } : null;
  }

  /** Opens the picker, as a tap does. */
  async open(): Promise<void> {
    const today = Temporal.Now.plainDateISO();
    const { start, end } = this.value ?? { start: today, end: today };
    const first = wheels('date', start, this);
    const last = wheels('date', end, this);
    const put = new Map([
      [first, start],
      [last, end],
    ]);
    /** Where the app has turned wheels that the driver has not touched since. */
    const turned = new Map<HTMLIonDatetimeElement, string>();
    // The day that the driver moves stays where he put it. The other one keeps as near as it may to where it was put: on the
    // way to another month, the wheels pass days that he doesn't mean.
    const follow = (
      moved: HTMLIonDatetimeElement,
      other: HTMLIonDatetimeElement,
      nearest: number,
      furthest: number,
    ) => {
      for (const touch of ['pointerdown', 'wheel', 'keydown'])
        moved.addEventListener(touch, () => turned.delete(moved), { passive: true });
      moved.addEventListener('ionChange', () => {
        // On a busy phone, wheels may say that they have stopped before they are there.
        const goal = turned.get(moved);
        if (goal !== undefined) {
          moved.value = goal;
          return;
        }
        const day = chosen(moved).toPlainDate();
        put.set(moved, day);
        const distance = day.until(put.get(other) ?? day).days;
        const allowed = day.add({ days: Math.min(Math.max(distance, nearest), furthest) });
        if (allowed.equals(chosen(other).toPlainDate())) return;
        other.value = allowed.toString();
        turned.set(other, other.value);
      });
    };
    follow(first, last, 0, longestRange - 1);
    follow(last, first, 1 - longestRange, 0);

    const content = document.createElement('div');
    for (const [caption, picker] of [['First day', first] as const, ['Last day', last] as const]) {
      const heading = document.createElement('h3');
      heading.textContent = caption;
      content.append(heading, picker);
    }
    if (await choose(this.owner, this.row, this.title, content)) {
      this.choose({ start: chosen(first).toPlainDate(), end: chosen(last).toPlainDate() });
    }
  }
}

export const dateTimeBox: Widget<DateTimePickerTextBox> = (row, owner) =>
  new DateTimePickerTextBox(row, owner);
export const dateBox: Widget<DatePickerTextBox> = (row, owner) => new DatePickerTextBox(row, owner);
export const rangeBox: Widget<RangeTextBox> = (row, owner) => new RangeTextBox(row, owner);
