import type { DriverLog } from '../../src/records/index.ts';
import { endOfDayInZone, getOrAdd } from '../../src/time/zones.ts';

const kinds = ['codriver', 'truck', 'trailer', 'load'] as const;
type Kind = (typeof kinds)[number];

/** What the driver had from one instant to another, perhaps until now. */
interface Had {
  readonly kind: Kind;
  readonly name: string;
  readonly from: number;
  to: number;
}

interface Drive {
  readonly from: number;
  readonly to: number;
  miles: number;
}

/** What the driver himself says of a day. */
type Entered = Partial<Pick<DriverLog, 'comments' | 'trailerNumbers'>> & {
  /** The names for which his signature vouches. */
  signed?: string;
};

/** What really happened, whichever phones know of it. Days go by their starts. */
export class Truth {
  readonly drives: Drive[] = [];
  #had: Had[] = [];
  readonly #entered = new Map<number, Entered>();

  constructor(private readonly zone: string) {}

  begin(kind: Kind, name: string, from: number): void {
    this.#had.push({ kind, name, from, to: Number.POSITIVE_INFINITY });
  }

  end(name: string, now: number): void {
    for (const one of this.#had) if (one.name === name) one.to = Math.min(one.to, now);
  }

  /** What he took since then was mistyped. */
  takeBack(name: string, since: number): void {
    this.#had = this.#had.filter((one) => one.name !== name || one.from < since);
  }

  /** What he has now. */
  present(kind: Kind): string | undefined {
    return this.#had.find((one) => one.kind === kind && one.to === Number.POSITIVE_INFINITY)?.name;
  }

  entered = (day: number): Entered => getOrAdd(this.#entered, day, () => ({}));

  names(day: number): string {
    const end = endOfDayInZone(day, this.zone);
    const [codrivers, trucks, trailers, loads] = kinds.map((kind) => {
      const some = this.#had.filter((one) => one.kind === kind && one.from <= end && one.to >= day);
      return [...new Set(some.map(({ name }) => name))].sort().join(' ');
    });
    const vehicles = `${trucks} ${this.entered(day).trailerNumbers ?? trailers}`;
    return [codrivers, vehicles.trim(), loads].join(' | ');
  }

  /** A drive over midnight was as fast before as after it. */
  miles(day: number): number {
    const end = endOfDayInZone(day, this.zone) + 1;
    const share = ({ from, to }: Drive) => Math.max(0, Math.min(to, end) - Math.max(from, day)) / (to - from);
    return this.drives.reduce((sum, drive) => sum + drive.miles * share(drive), 0);
  }
}
