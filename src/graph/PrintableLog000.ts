import { cycleLabel, type HOSSummary } from '../hos/HOSSummary.ts';
import type { Carrier } from '../records/assets.ts';
import { type DriverLog, headTexts } from '../records/DriverLog.ts';
import { DutyStatus, statusTitle } from '../records/DutyStatus.ts';
import { placeText } from '../records/texts.ts';
import { durationText } from '../time/durations.ts';
import { formatInZone } from '../time/formats.ts';
import { minuteMs } from '../time/zones.ts';
import { DayGrid, drawGrid, drawHourLabels, drawStatusLine, type LogDay, strokeLines } from './DayGrid.ts';
import { hoursByStatus } from './totals.ts';

const black = '#000';
const [leftEdge, middle, rightEdge] = [5, 285, 570];
const totalsCentre = 520;
const signatureTop = 700;
const carrierHeight = 38;

const columns = [
  ['No.', 10],
  ['Status', 50],
  ['Start', 120],
  ['Duration', 200],
  ['Location', 270],
  ['Comments', 400],
] as const;

/** A driver's daily log as one page, for the phone's gallery and for paper. */
export class PrintableLog000 {
  readonly #canvas = document.createElement('canvas');
  readonly #context: CanvasRenderingContext2D;
  /** Each carrier moves all that stands below it, but for certification and signature. */
  readonly #shift: number;

  constructor(
    private readonly log: DriverLog,
    private readonly day: LogDay,
    private readonly summary: HOSSummary | null,
    private readonly carriers: readonly Carrier[],
  ) {
    this.#canvas.width = 612;
    this.#canvas.height = 792;
    const context = this.#canvas.getContext('2d');
    if (context === null) throw new Error('This device cannot draw a log sheet.');
    this.#context = context;
    this.#shift = carriers.length * carrierHeight;
  }

  async draw(): Promise<HTMLCanvasElement> {
    const context = this.#context;
    context.fillStyle = 'rgb(255,255,255)';
    context.fillRect(0, 0, this.#canvas.width, this.#canvas.height);
    context.translate(20, 10);
    context.fillStyle = black;
    this.#drawHeader();
    this.#drawCarriers();
    this.#drawGraph();
    this.#drawTotals();
    this.#drawEvents();
    await this.#drawCertification();
    return this.#canvas;
  }

  /** A text too long for its place is condensed: cut off, it would read as another one. */
  #write(font: string, text: string | number | null, x: number, y: number, width = rightEdge - x): void {
    this.#context.font = font;
    this.#context.fillText(String(text ?? ''), x, y, width);
  }

  /** What somebody entered. Condensed too far it could not be read: where there is room, it takes two small lines. */
  #writeEntry(points: number, text: string | number | null, x: number, y: number, width: number): void {
    const entry = String(text ?? '');
    const font = (size: number) => `normal ${size}pt serif`;
    this.#context.font = font(points);
    const isTooLong = this.#context.measureText(entry).width > 1.5 * width;
    const cut = entry.indexOf(' ', entry.length / 2 - 5);
    if (isTooLong && cut > 0 && points > 7) {
      this.#write(font(0.65 * points), entry.slice(0, cut), x, y - 0.62 * points, width);
      this.#write(font(0.65 * points), entry.slice(cut + 1), x, y + 0.3 * points, width);
    } else {
      this.#write(font(points), entry, x, y, width);
    }
  }

  #writeCentred(font: string, text: string, centre: number, y: number): void {
    this.#context.textAlign = 'center';
    this.#write(font, text, centre, y);
    this.#context.textAlign = 'start';
  }

  #drawHeader(): void {
    const { log, day } = this;
    const date = formatInZone('ddd MMM DD, YYYY', day.start, day.zone);
    this.#writeCentred('normal 10pt serif', date, 290, 11);

    const bottom = 115 + this.#shift;
    strokeLines(this.#context, black, 1, [
      ...[15, 40, 65, 90, 115, bottom].map((y) => [leftEdge, y, rightEdge, y] as const),
      ...[leftEdge, middle, rightEdge].map((x) => [x, 15, x, bottom] as const),
    ]);
    const texts = [...Object.values(headTexts(log)), ['Carrier:', null], ['Main Office:', null]] as const;
    texts.forEach(([label, value], index) => {
      const y = 30 + 25 * Math.trunc(index / 2);
      const x = index % 2 === 0 ? 10 : 290;
      this.#write('bold 7pt serif', label, x, y);
      this.#writeEntry(8, value, index % 2 === 0 ? 80 : 365, y, 200);
    });
    this.#write('bold 7pt serif', 'Time Std:', 10, 143);
  }

  #drawCarriers(): void {
    const { certificationRules, certificationHoursOfService, timezone } = this.log;
    const font = 'normal 8pt serif';
    this.carriers.forEach((carrier, index) => {
      const y = 130 + carrierHeight * index;
      this.#writeEntry(8, carrier.name, 80, y, 200);
      this.#writeEntry(8, carrier.address1, 365, y, 200);
      this.#write(font, `${placeText(carrier)} ${carrier.postalCode ?? ''}`, 365, y + 14, 200);
      if (index === 0 && certificationRules) {
        this.#write(font, `${cycleLabel(certificationHoursOfService)} - ${timezone ?? ''}`, 80, y + 14, 200);
      }
    });
  }

  #drawGraph(): void {
    const context = this.#context;
    const side = 17.9375;
    const grid = new DayGrid(71, 144 + this.#shift, side, side);
    drawGrid(context, grid);
    for (const baseline of [142, 225]) {
      drawHourLabels(context, 'normal 5pt serif', 73, side, baseline + this.#shift);
    }
    const legend = [
      ['1: OFF DUTY', 10, 155],
      ['2: SLEEPER', 10, 168],
      ['BERTH', 30, 177],
      ['3: DRIVING', 10, 191],
      ['4: ON DUTY', 10, 205],
    ] as const;
    for (const [text, x, y] of legend) this.#write('normal 5pt serif', text, x, y + this.#shift);
    this.#write('normal 3pt serif', '(NOT DRIVING)', 20, 214 + this.#shift);
    drawStatusLine(context, grid, this.day, 1.5);
  }

  #drawTotals(): void {
    const { summary, day } = this;
    this.#writeCentred('7pt serif', 'TOTAL', totalsCentre, 135 + this.#shift);
    this.#writeCentred('7pt serif', 'HOURS', totalsCentre, 143 + this.#shift);
    const baselines = [160, 178, 196, 214, 232].map((y) => y + this.#shift);
    strokeLines(
      this.#context,
      black,
      0.75,
      baselines.map((y) => [totalsCentre - 15, y + 2, totalsCentre + 15, y + 2] as const),
    );
    if (summary === null) return;
    const hours = hoursByStatus(summary, day.start, day.end);
    const totals = DutyStatus.names.map((status) => hours[status]);
    totals.push(totals.reduce((sum, some) => sum + some, 0));
    totals.forEach((total, row) => {
      this.#writeCentred('bold 8pt serif', total.toFixed(2), totalsCentre, baselines[row] as number);
    });
  }

  #drawEvents(): void {
    const { events, end, zone } = this.day;
    const top = 264 + this.#shift;
    // On a day with many changes the rows move closer together, and none runs into the signature.
    const pitch = Math.min(18, (signatureTop - 4 - top) / events.length);
    const size = Math.min(8, pitch * 0.55);
    const lines = [top - 20, top];
    for (const [heading, x] of columns) this.#write('bold 8pt serif', heading, x, top - 6);
    events.forEach((event, index) => {
      const until = events[index + 1]?.time ?? end;
      const wholeMinutes = Math.trunc((until - event.time) / minuteMs) * minuteMs;
      const texts = [
        index + 1,
        statusTitle(event.status),
        formatInZone('hh:mm a', event.time, zone),
        durationText(wholeMinutes),
        placeText(event),
        event.comments,
      ];
      const bottom = top + 2 + (index + 1) * pitch;
      columns.forEach(([, x], column) => {
        const next = columns[column + 1]?.[1] ?? rightEdge + 4;
        this.#writeEntry(size, texts[column] ?? null, x, bottom - pitch / 3, next - x - 4);
      });
      lines.push(bottom);
    });
    strokeLines(
      this.#context,
      black,
      0.75,
      lines.map((y) => [leftEdge, y, rightEdge, y] as const),
    );
  }

  async #drawCertification(): Promise<void> {
    strokeLines(this.#context, black, 1, [[leftEdge, 740, rightEdge, 740]]);
    this.#write('normal 7pt serif', 'I certify these entries are true and correct', 10, 753);
    const { driverSignature } = this.log;
    if (!driverSignature?.startsWith('data:image/')) return;
    const signature = new Image();
    signature.src = driverSignature;
    await signature.decode();
    const scale = Math.min(1, 40 / signature.height, 500 / signature.width);
    this.#context.drawImage(signature, 20, signatureTop, signature.width * scale, signature.height * scale);
  }
}
