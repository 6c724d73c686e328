import type { DutyEvent } from '../hos/duty.ts';
import type { DefaultViolationMessage, ViolationType } from '../records/DefaultViolationMessage.ts';
import { DutyStatus } from '../records/DutyStatus.ts';
import { hourInZone, minuteInZone, type ZoneId } from '../time/zones.ts';

/** One day as the graphs draw it. */
export interface LogDay {
  /** Its first instant in the zone. */
  readonly start: number;
  readonly zone: ZoneId;
  /** Where the status line ends: now, or the end of a past day. */
  readonly end: number;
  /** Null: nobody knows. */
  readonly statusAtStart: DutyStatus | null;
  /** Oldest first. */
  readonly events: readonly DutyEvent[];
}

const lineColour = '#4a87ee';
const selectedColour = '#D2691E';

/** Where hours and statuses lie: 24 columns, and a row for each status from off duty down to on duty. */
export class DayGrid {
  readonly right: number;
  readonly bottom: number;

  constructor(
    readonly left: number,
    readonly top: number,
    readonly hourWidth: number,
    readonly rowHeight: number,
  ) {
    this.right = left + 24 * hourWidth;
    this.bottom = top + 4 * rowHeight;
  }

  x(instant: number, zone: ZoneId): number {
    return this.left + (hourInZone(instant, zone) + minuteInZone(instant, zone) / 60) * this.hourWidth;
  }

  /** The middle of the status's row. */
  y(status: DutyStatus | null): number {
    return this.top + (DutyStatus.names.indexOf(status ?? 'OffDuty') + 0.5) * this.rowHeight;
  }

  hoursAt(x: number): number {
    return (x - this.left) / this.hourWidth;
  }

  /** Above and below the grid, that of the nearest row. */
  statusAt(y: number): DutyStatus {
    const row = Math.floor((y - this.top) / this.rowHeight);
    return DutyStatus.names[Math.min(Math.max(row, 0), 3)] as DutyStatus;
  }
}

type Line = readonly [x1: number, y1: number, x2: number, y2: number];

/** Strokes upright and level lines as one path, each from the edge of a device pixel: in between it would blur. */
export function strokeLines(
  context: CanvasRenderingContext2D,
  colour: string,
  width: number,
  lines: Iterable<Line>,
): void {
  const { a: scale, e: originX, f: originY } = context.getTransform();
  const sharp = (position: number, origin: number) =>
    (Math.round((position - width / 2) * scale + origin) - origin) / scale + width / 2;
  context.strokeStyle = colour;
  context.lineWidth = width;
  context.lineCap = 'square';
  context.lineJoin = 'miter';
  context.beginPath();
  for (const [x1, y1, x2, y2] of lines) {
    context.moveTo(sharp(x1, originX), sharp(y1, originY));
    context.lineTo(sharp(x2, originX), sharp(y2, originY));
  }
  context.stroke();
}

const gridLineWidth = 0.5;

function* gridLines({ left, top, right, hourWidth, rowHeight }: DayGrid): Generator<Line> {
  const pitch = rowHeight - gridLineWidth;
  for (let row = 0; row <= 4; row++) yield [left, top + row * pitch, right, top + row * pitch];
  for (let hour = 0; hour <= 24; hour++) {
    const x = left + hour * hourWidth;
    yield [x, top, x, top + 4 * pitch];
  }
  for (let quarter = 0; quarter < 96; quarter++) {
    if (quarter % 4 === 0) continue;
    const x = left + (quarter * hourWidth) / 4;
    const length = (rowHeight * (quarter % 2 === 0 ? 10 : 5)) / 16;
    for (let row = 0; row < 4; row++) {
      const rowTop = top + row * pitch;
      // Ticks hang from the top of the two rows of rest and stand on the bottom of the two of work.
      if (row < 2) yield [x, rowTop, x, rowTop + length];
      else yield [x, rowTop + rowHeight - length, x, rowTop + pitch];
    }
  }
}

export const drawGrid = (context: CanvasRenderingContext2D, grid: DayGrid): void =>
  strokeLines(context, 'rgb(0,0,0)', gridLineWidth, gridLines(grid));

export function drawHourLabels(
  context: CanvasRenderingContext2D,
  font: string,
  left: number,
  hourWidth: number,
  baseline: number,
): void {
  context.font = font;
  context.fillStyle = '#000';
  // On a small phone two digits are wider than their hour.
  const room = hourWidth - 1.5;
  const squeeze = Math.min(1, room / context.measureText('10').width);
  for (let hour = 0; hour < 24; hour++) {
    const label = hour === 0 ? 'M' : hour === 12 ? 'N' : String(hour % 12);
    const before = { 10: 10 * squeeze, 11: 8 * squeeze }[label] ?? 5;
    context.fillText(label, left + hour * hourWidth - before, baseline, room);
  }
}

/** Through the rows of the statuses in force, up to the end of the day or until now. */
export function drawStatusLine(
  context: CanvasRenderingContext2D,
  grid: DayGrid,
  { start, zone, end, statusAtStart, events }: LogDay,
  width: number,
  selected: DutyEvent | null = null,
): void {
  const colour = (isSelected: boolean) => (isSelected ? selectedColour : lineColour);
  let x = grid.x(start, zone);
  let y = statusAtStart && grid.y(statusAtStart);
  let wasSelected = false;
  for (const event of events) {
    const isSelected = event === selected;
    const nextX = grid.x(event.time, zone);
    const nextY = grid.y(event.status);
    if (y !== null) {
      strokeLines(context, colour(wasSelected || isSelected), width, [[x, y, nextX, y]]);
      strokeLines(context, colour(isSelected), width, [[nextX, y, nextX, nextY]]);
    }
    [x, y, wasSelected] = [nextX, nextY, isSelected];
  }
  const endX = grid.x(end, zone);
  if (y !== null && endX > x) strokeLines(context, lineColour, width, [[x, y, endX, y]]);
}

export const limitViolations: readonly ViolationType[] = [
  'Driving',
  'DrivingBreak',
  'OnDutyDay',
  'OnDutyWeekDay',
  'OnDutyWeekHour',
];

/** Marks what of the violations of these types lies between the start and the end of the day. */
export function markViolations(
  context: CanvasRenderingContext2D,
  grid: DayGrid,
  { start, zone, end, statusAtStart, events }: LogDay,
  types: readonly ViolationType[],
  messages: readonly DefaultViolationMessage[],
): void {
  if (events.length === 0 && statusAtStart !== 'Driving') return;
  const y = grid.y('Driving');
  for (const { violation_type: type, violation_start_time, violation_end_time } of messages) {
    const from = Math.max(violation_start_time ?? end, start);
    const to = Math.min(violation_end_time ?? start, end);
    if (type === null || !types.includes(type) || from >= to) continue;
    const left = grid.x(from, zone);
    const right = grid.x(to, zone);
    strokeLines(context, '#DC143C', 4, [[left, y, right, y]]);
    context.fillStyle = 'rgba(255, 0, 0, 0.15)';
    context.fillRect(left, grid.top, right - left, grid.bottom - grid.top);
  }
}
