import type { Clock } from '../../src/platform/clock.ts';
import type { Http } from '../../src/platform/http.ts';
import type { Random } from '../../src/platform/testing/Random.ts';
import { slowLine } from '../../src/platform/testing/slowLine.ts';

type Quality = 'good' | 'bad' | 'slow' | 'none';

/**
 * What lies between a phone and the server: requests and answers get lost, come late, twice and out of order. Over a
 * slow line they take minutes.
 */
export class Network {
  #quality: Quality = 'good';
  #report: ((online: boolean) => void) | null = null;

  constructor(
    private readonly time: Clock,
    private readonly random: Random,
    private readonly server: Http,
  ) {}

  get quality(): Quality {
    return this.#quality;
  }
  set quality(quality: Quality) {
    const before = this.#quality;
    this.#quality = quality;
    // A slow line is another network. A good one may turn bad without a word.
    const isOther = before !== quality && [before, quality].some((one) => one === 'none' || one === 'slow');
    if (isOther) this.#report?.(quality !== 'none');
  }

  readonly watch = (report: (online: boolean) => void): (() => void) => {
    this.#report = report;
    report(this.#quality !== 'none');
    return () => {
      this.#report = null;
    };
  };

  /** `clock`: that of the app which asks. What arrives slowly arrives no more when it has ended. */
  http(address: string, request: RequestInit = {}, clock = this.time): Promise<Response> {
    const { method, headers, body, signal } = request;
    const server = () => this.server(address, { method, headers, body });
    if (this.#quality === 'slow')
      return slowLine(server, clock, this.random.duration(1, 50))(address, { signal });
    return new Promise((resolve, reject) => {
      const giveUp = () => reject(signal?.reason);
      signal?.addEventListener('abort', giveUp);
      const answer = (response: Response | null) => {
        signal?.removeEventListener('abort', giveUp);
        if (response) resolve(response);
        else reject(new TypeError('Failed to fetch'));
      };
      this.#send(server, answer);
    });
  }

  #send(deliver: () => Promise<Response>, answer: (response: Response | null) => void): void {
    this.time.after(this.#delay(), async () => {
      if (this.#isLost()) {
        this.time.after(this.random.duration(10, 20_000), () => answer(null));
        return;
      }
      const response = await deliver();
      this.time.after(this.#delay(), () => answer(this.#isLost() ? null : response));
    });
    if (this.#quality === 'bad' && this.random.chance(0.2))
      this.time.after(this.random.duration(10, 100_000), () => this.#isLost() || deliver());
  }

  #isLost(): boolean {
    return this.#quality === 'none' || (this.#quality === 'bad' && this.random.chance(0.25));
  }
  #delay(): number {
    return this.#quality === 'good' ? this.random.whole(5, 80) : this.random.duration(5, 60_000);
  }
}
