import { expect, test } from 'vitest';
import { inUnits } from '../../src/hos/odometers.ts';
import { odometerQuestion } from '../../src/pages/duty/neighbours.ts';
import { Random } from '../../src/platform/testing/Random.ts';
import {
  DriverCodriver,
  DriverVehicle,
  type DutyStatus,
  DutyStatusLogEvent,
  DutyStatusNotification,
} from '../../src/records/index.ts';
import { DriverSettingManager } from '../../src/services/DriverSettingManager.ts';
import { DriverLogCache } from '../../src/services/heads/DriverLogCache.ts';
import { addReported, timeOfNewStatus } from '../../src/services/hours/changeTimes.ts';
import { DateManager } from '../../src/services/hours/DateManager.ts';
import { HoursOfServiceManager } from '../../src/services/hours/HoursOfServiceManager.ts';
import { toLogEvent } from '../../src/services/hours/notificationEvents.ts';
import { driverUuid, event, TestPhone, zone } from '../../src/services/testing/phone.ts';
import { formatInZone } from '../../src/time/formats.ts';
import { hourMs, minuteMs } from '../../src/time/zones.ts';
import type { AppServices } from '../../src/ui/AppServices.ts';
import { latestReading } from '../../src/ui/forms/hereAndNow.ts';

interface Habits {
  /** How often he types what the odometer says. Otherwise he leaves what the form proposes. */
  readonly reads: 'always' | 'at times' | 'at the end of a shift';
  readonly startsAt: number;
  readonly trucks: number;
  /** By how many miles the odometer of an engine device differs from that on the dashboard. */
  readonly device?: number;
  /** While he rests, a co-driver may drive on. */
  readonly isInTeam?: boolean;
  /** What he does at times. */
  readonly slip?: 'forgets a stop' | 'mistypes an odometer' | 'notes his truck late';
}

/** A week of shifts at a mile a minute, and what the log says of it. Times are in ms. */
class Shifts {
  readonly story: string[] = [];
  readonly #phone = new TestPhone();
  readonly #app: AppServices;
  readonly #logs: DriverLogCache;
  readonly #random: Random;
  /** In miles, and the one that he drives. */
  readonly #odometers: number[];
  #truck = 0;
  readonly #questions: string[] = [];
  readonly #drives: { readonly from: number; readonly to: number }[] = [];
  /** What he has yet to enter or to put right. */
  #remembered: (() => void) | null = null;

  constructor(
    seed: number,
    private readonly habits: Habits,
  ) {
    const random = new Random(seed);
    this.#random = random;
    this.#odometers = Array.from({ length: habits.trucks }, () => random.whole(1000, 900_000));
    const phone = this.#phone;
    const settings = new DriverSettingManager(phone);
    const dates = new DateManager({ ...phone, settings, hos: { activeValidator: () => null }, alert() {} });
    phone.cache.loadAll();
    settings.setSetting('terminal.timezone', zone);
    settings.setSetting('time.resolution', random.of(['15 Minute', '1 Minute']));
    settings.setSetting('units.of.measure', random.of(['Standard', 'Metric']));
    const hos = new HoursOfServiceManager({ ...phone, settings, dates });
    const account = { ...phone.account, driverCreatedDate: () => null };
    this.#logs = new DriverLogCache({ ...phone, account, dates, settings });
    this.#app = { ...phone, settings, dates, hos } as unknown as AppServices;
    if (habits.isInTeam) this.#pair();
    this.#take();
    this.#change('OffDuty', true);
    for (let day = 1; day <= 7; day++) this.#work(dates.dayEndDaysAhead(0) + habits.startsAt * hourMs);
    this.#pass(9 * 60);
    this.#change('OnDutyNotDriving', true);
  }

  /** What is wrong in the log of any day, and what he was asked for nothing. */
  faults(): string[] {
    const { dates, hos } = this.#app;
    const ofDays = Array.from({ length: 10 }, (_, daysAgo) => daysAgo).flatMap((daysAgo) => {
      const [start, end] = [dates.dayStartDaysAgo(daysAgo), dates.dayStartDaysAgo(daysAgo - 1)];
      const { driverDistance, driverDistanceUnits } = this.#logs.getOrCreateLog(start, zone);
      const logged = inUnits(driverDistance, driverDistanceUnits, 'MILE') ?? 0;
      const driven = this.#drives.map(({ from, to }) => Math.min(to, end) - Math.max(from, start));
      const miles = driven.reduce((sum, time) => sum + Math.max(0, time), 0) / minuteMs;
      const speeding = hos.violationsOfDay(start, end).filter((one) => one.violation_type === 'Speed');
      return [
        // Drives may have been rounded, also over midnight, and one reading may tell of several.
        ...(Math.abs(logged - miles) > 25 ? [`${logged} miles for ${miles}`] : []),
        ...speeding.map(({ message }) => `${message}`),
      ].map((fault) => `${formatInZone('D', start, zone)}: ${fault}`);
    });
    return [...ofDays, ...this.#questions];
  }

  #work(start: number): void {
    const random = this.#random;
    this.#pass((start - this.#now) / minuteMs + random.whole(0, 60));
    if (random.chance(0.7)) this.#truck = random.whole(0, this.habits.trucks - 1);
    // Some note their truck on the way to it, some once they have looked it over.
    const isEarly = random.chance(0.5);
    const isLate = this.#slips('notes his truck late');
    if (isEarly && !isLate) this.#take();
    this.#pass(random.whole(0, 10));
    this.#change('OnDutyNotDriving');
    this.#pass(random.whole(1, 14));
    if (!isEarly && !isLate) this.#take();
    for (let drives = random.whole(1, 4); drives > 0; drives--) {
      this.#pass(random.duration(1, 60));
      this.#report('Driving');
      this.#change('Driving');
      const [from, minutes] = [this.#now, random.duration(3, 240)];
      this.#pass(minutes);
      this.#odometers[this.#truck] = this.#odometer + minutes;
      this.#drives.push({ from, to: this.#now });
      this.#report('OnDutyNotDriving');
      const isLast = drives === 1;
      this.#stop(isLast ? 'OffDuty' : random.of(['OnDutyNotDriving', 'OffDuty']), isLast);
      this.#take();
      if (this.habits.isInTeam && !isLast) this.#restBesideCodriver();
    }
  }

  #stop(status: DutyStatus, isEnd: boolean): void {
    if (!this.#slips('forgets a stop')) {
      this.#change(status, isEnd);
      return;
    }
    const { cache } = this.#phone;
    const time = this.#app.dates.roundTime(this.#now);
    const odometer = this.#random.chance(0.7) ? Math.floor(this.#odometer) : null;
    this.#tell(`forgets ${status} ${odometer}`, time);
    this.#remembered = () => {
      cache.add(event(DutyStatusLogEvent, { time, status, odometer, odometerUnits: 'MILE' }));
      this.#tell(`enters ${status} ${odometer}`, time);
    };
  }

  #pair(): void {
    for (const [own, other] of [
      [driverUuid, 'Ben'],
      ['Ben', driverUuid],
    ])
      this.#phone.cache.add(
        new DriverCodriver({ driverUuid: own, codriverUuid: other, dateAssigned: this.#now }),
      );
  }

  #restBesideCodriver(): void {
    const random = this.#random;
    this.#pass(random.whole(1, 20));
    this.#change('SleeperBerth');
    const minutes = random.duration(60, 400);
    this.#pass(minutes);
    this.#odometers[this.#truck] = this.#odometer + random.whole(0, minutes);
    this.#tell(`co-driver: ${this.#odometer}`, this.#now);
  }

  #slips = (slip: Habits['slip']) => this.habits.slip === slip && this.#random.chance(0.15);

  #take(): void {
    const { cache } = this.#phone;
    const vehicleUuid = `T${this.#truck}`;
    const [present] = cache.activeDriverVehicles();
    if (present?.vehicleUuid === vehicleUuid) return;
    if (present) cache.dropOff(Object.assign(present.copy(), { dropoffTime: this.#now }));
    const link = { vehicleUuid, vehicleType: 'SemiTruck', driverUuid, pickupTime: this.#now } as const;
    cache.add(new DriverVehicle(link));
    this.#tell(vehicleUuid, this.#now);
  }

  #report(status: DutyStatus): void {
    const { device } = this.habits;
    if (device === undefined) return;
    const told = { status, odometer: this.#odometer + device, odometerUnits: 'MILE' };
    const notification = new DutyStatusNotification({
      id: this.#now,
      time: this.#now,
      timezone: zone,
      ...told,
    });
    addReported(this.#phone.cache, toLogEvent(notification, driverUuid) as DutyStatusLogEvent);
    this.#tell(`${status} ${told.odometer}, reported`, this.#now);
  }

  #change(status: DutyStatus, isEnd = false): void {
    const { cache } = this.#phone;
    const remembered = this.#remembered;
    this.#remembered = null;
    // Some remember before they go on, some later.
    const isAhead = remembered !== null && this.#random.chance(0.5);
    if (isAhead) remembered();
    const proposed = latestReading(this.#app);
    const hasReadings = cache.dutyStatusEvents().some(({ odometer }) => odometer !== null);
    const isAsked = status === 'Driving' && hasReadings && proposed.odometer === null;
    const { reads } = this.habits;
    const isRead =
      isEnd || isAsked || reads === 'always' || (reads === 'at times' && this.#random.chance(0.5));
    const read = Math.floor(inUnits(this.#odometer, 'MILE', proposed.odometerUnits) ?? 0);
    const isMistyped = isRead && this.#slips('mistypes an odometer');
    const odometer = isMistyped ? this.#mistyped(read) : isRead ? read : proposed.odometer;
    const time = timeOfNewStatus(this.#app);
    const change = event(DutyStatusLogEvent, { ...proposed, time, status, odometer });
    const question = odometerQuestion(cache, change, driverUuid);
    if (isMistyped && question) {
      change.odometer = read;
    } else if (isMistyped) {
      this.#remembered = () => {
        // A report may have taken its place.
        const stored = cache.findByUuid(DutyStatusLogEvent, change.uuid);
        if (!stored || this.#random.chance(0.5)) return;
        cache.update(Object.assign(stored.copy(), { odometer: read }));
        this.#tell(`mends ${read}`, time);
      };
    } else if (question && this.#isKnown) {
      this.#questions.push(`${formatInZone('D HH:mm', time, zone)}: ${question}`);
    }
    cache.add(change);
    this.#tell(`${status} ${change.odometer}${odometer === read ? '' : `, in truth ${read}`}`, time);
    if (!isAhead) remembered?.();
  }

  /** One digit is left out, doubled or another one. Only a number that is far off can be told from a true one. */
  #mistyped(odometer: number): number {
    const digits = `${odometer}`;
    const at = this.#random.whole(0, digits.length - 4);
    const instead = this.#random.of(['', `${digits[at]}${digits[at]}`, `${this.#random.whole(1, 9)}`]);
    return Number(digits.slice(0, at) + instead + digits.slice(at + 1));
  }

  /** Of a truck that he has not noted yet, or a number that was mistyped before, the phone can't know. */
  get #isKnown(): boolean {
    const isNoted = this.#phone.cache.activeDriverVehicles()[0]?.vehicleUuid === `T${this.#truck}`;
    return isNoted && this.habits.slip !== 'mistypes an odometer';
  }
  get #odometer(): number {
    return this.#odometers[this.#truck] as number;
  }
  get #now(): number {
    return this.#phone.clock.now();
  }
  #pass(minutes: number): void {
    this.#phone.clock.advance(Math.round(minutes * minuteMs));
  }
  #tell(what: string, time: number): void {
    const [now, then] = [this.#now, time].map((instant) => formatInZone('D HH:mm', instant, zone));
    this.story.push(`${now} ${what}: ${then}`);
  }
}

test.each([-150, 3, 150])(
  'the same beside an engine device that is %s miles ahead of the dashboard',
  (device) => {
    for (const reads of ['always', 'at times', 'at the end of a shift'] as const) {
      for (let seed = 1; seed <= 3; seed++) {
        const shifts = new Shifts(seed, { reads, startsAt: 6, trucks: 1, device });
        expect(shifts.faults(), `seed ${seed}\n${shifts.story.join('\n')}`).toEqual([]);
      }
    }
  },
);

test.each(['always', 'at times', 'at the end of a shift'] as const)(
  'each day has its own miles, and no speed that nobody drove, where odometers are read %s',
  (reads) => {
    for (const startsAt of [6, 19]) {
      for (const trucks of [1, 3]) {
        for (let seed = 1; seed <= 3; seed++) {
          const shifts = new Shifts(seed, { reads, startsAt, trucks });
          const story = `seed ${seed}, from ${startsAt}:00, ${trucks} trucks\n${shifts.story.join('\n')}`;
          expect(shifts.faults(), story).toEqual([]);
        }
      }
    }
  },
);

const mishaps: Partial<Habits>[] = [
  { isInTeam: true },
  { slip: 'forgets a stop' },
  { slip: 'mistypes an odometer' },
  { slip: 'notes his truck late', trucks: 3 },
];
test.each(mishaps)(
  'nobody is accused of a speed that he did not drive, whatever goes wrong: %o',
  (mishap) => {
    for (const reads of ['always', 'at times', 'at the end of a shift'] as const) {
      for (let seed = 1; seed <= 3; seed++) {
        const shifts = new Shifts(seed, { reads, startsAt: 6, trucks: 1, ...mishap });
        // Who reads seldom has no number where others drive on, or another truck begins.
        const faults = shifts.faults().filter((fault) => reads === 'always' || fault.includes('Speed'));
        expect(faults, `seed ${seed}\n${shifts.story.join('\n')}`).toEqual([]);
      }
    }
  },
);
