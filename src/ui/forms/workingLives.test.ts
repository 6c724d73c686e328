import { expect, test } from 'vitest';
import { type Belongs, inTimeOrder, isBerth, isResting, stretches } from '../../hos/duty.ts';
import { Random } from '../../platform/testing/Random.ts';
import {
  type DutyStatus,
  DutyStatusLogEvent,
  DutyStatusNotification,
  FuelLogEvent,
} from '../../records/index.ts';
import { addReported, timeOfNewStatus } from '../../services/changeTimes.ts';
import { DateManager } from '../../services/DateManager.ts';
import { DriverSettingManager } from '../../services/DriverSettingManager.ts';
import { HoursOfServiceManager } from '../../services/HoursOfServiceManager.ts';
import { toLogEvent } from '../../services/notificationEvents.ts';
import { RecapManager } from '../../services/RecapManager.ts';
import { driverUuid, event, TestPhone, zone } from '../../services/testing/phone.ts';
import { formatInZone } from '../../time/formats.ts';
import { dayMs, hourMs, minuteMs } from '../../time/zones.ts';
import type { AppServices } from '../AppServices.ts';
import { latestReading } from './hereAndNow.ts';
import { timeOfNewRecord } from './proposedTimes.ts';

interface Log {
  readonly resolution: '15 Minute' | '1 Minute';
  /** An engine device reports when the truck moves and stops, so the driver need not tap "Driving". */
  readonly hasDevice: boolean;
}

/** A driver who keeps to the hours that his phone shows, and what the phone makes of his days. Times are in ms. */
class WorkingLife {
  /** What he did, and where the log has it. */
  readonly story: string[] = [];
  readonly faults: string[] = [];
  readonly #phone = new TestPhone();
  readonly #app: AppServices;
  readonly #random: Random;
  #status: DutyStatus = 'OffDuty';
  #since: number;
  #restingSince: number;
  #inBerthSince = 0;
  /** For which the phone has a reminder, until a break makes it void. */
  #mustStopAt = Number.POSITIVE_INFINITY;
  #miles = 412_000;

  constructor(
    seed: number,
    private readonly log: Log,
  ) {
    this.#random = new Random(seed);
    const phone = this.#phone;
    const settings = new DriverSettingManager(phone);
    const dates = new DateManager({ ...phone, settings, hos: { activeValidator: () => null }, alert() {} });
    phone.cache.loadAll();
    settings.setSetting('terminal.timezone', zone);
    settings.setSetting('time.resolution', log.resolution);
    const hos = new HoursOfServiceManager({ ...phone, settings, dates });
    const notifications = {
      schedule: async (time: number) => {
        this.#mustStopAt = time;
      },
      async cancelAll() {},
      async withdraw() {},
    };
    new RecapManager({ ...phone, dates, hos, notifications, tasks: { addTask() {} } });
    const selectedDutyStatusEvent = { getSelected: () => null };
    this.#app = { ...phone, settings, dates, hos, selectedDutyStatusEvent } as unknown as AppServices;

    // For every other driver, the clocks go back in the first night.
    if (seed % 2 === 0) this.#pass(Date.parse('2024-11-02T17:00Z') - this.#now);
    this.#since = this.#restingSince = this.#now - 12 * hourMs;
    if (log.hasDevice) this.#enterReport('Driving', this.#since - hourMs);
    phone.cache.add(event(DutyStatusLogEvent, { time: this.#since, status: 'OffDuty' }));
    this.#pass(this.#random.whole(0, hourMs));
  }

  live(days: number): void {
    const random = this.#random;
    const start = this.#now;
    while (this.#now < start + days * dayMs) {
      if (random.chance(0.7)) this.#work();
      this.#drive();
      if (random.chance(0.4)) this.#work();
      if (this.#drivingLeft < 20 * minuteMs) this.#sleep();
      else if (this.#mustStopAt - this.#now < 20 * minuteMs) this.#rest(30 * minuteMs);
    }
    for (let day = start; day < this.#now + dayMs; day += dayMs) {
      for (const { message, violation_start_time: time } of this.#app.hos.violationsOfDay(day, this.#now)) {
        this.faults.push(`${formatInZone('D HH:mm', time ?? 0, zone)} ${message}`);
      }
    }
  }

  get #now(): number {
    return this.#phone.clock.now();
  }

  /** What the dashboard shows. */
  get #drivingLeft(): number {
    return (this.#app.hos.timeLeft()?.drivingLeft ?? 0) * minuteMs;
  }

  #work(): void {
    const random = this.#random;
    for (let stints = random.whole(1, 3); stints > 0; stints--) {
      this.#change('OnDutyNotDriving');
      this.#pass(random.duration(minuteMs, 25 * minuteMs));
      if (this.#now - this.#since > 2 * minuteMs && random.chance(0.5)) this.#fuel();
      if (random.chance(0.2)) this.#rest(random.duration(minuteMs, 20 * minuteMs));
    }
  }

  #drive(): void {
    const random = this.#random;
    if (Math.min(this.#drivingLeft, this.#mustStopAt - this.#now) < 10 * minuteMs) return;
    this.#change('Driving');
    this.#pass(2000);
    // In the minute in which his time is up he still stops in time.
    const longest = this.#mustStopAt - this.#now + (this.log.hasDevice ? 0 : minuteMs - 1000);
    const isLongDrive = random.chance(0.5);
    const drive = isLongDrive
      ? longest - random.duration(1000, 15 * minuteMs)
      : random.duration(minuteMs, 5 * hourMs);
    this.#pass(Math.min(drive, longest));
  }

  #sleep(): void {
    const random = this.#random;
    if (random.chance(0.7)) {
      this.#rest(10 * hourMs);
    } else {
      // The night in two parts
      this.#rest(random.duration(minuteMs, 25 * minuteMs));
      this.#change('SleeperBerth');
      this.#pass(8 * hourMs + random.whole(0, 15 * minuteMs));
      this.#mustStopAt = Number.POSITIVE_INFINITY;
    }
    if (this.#app.hos.timeLeft()?.onDutyLeft === 0) this.#rest(34 * hourMs);
  }

  /** For so long from the first tap on, and perhaps a moment more; some go to bed meanwhile. */
  #rest(length: number): void {
    const random = this.#random;
    const rests = ['OffDuty', 'SleeperBerth'] as const;
    if (!isResting(this.#status)) this.#change(random.of(rests));
    // A device that ends a rest adds no minute that this may lack.
    const least = this.log.hasDevice ? minuteMs : 0;
    const end = this.#restingSince + length + random.whole(least, 3 * minuteMs);
    if (random.chance(0.3)) {
      this.#pass(random.duration(20_000, length / 2));
      this.#change(random.of(rests));
    }
    this.#pass(end - this.#now);
    if (length >= 30 * minuteMs) this.#mustStopAt = Number.POSITIVE_INFINITY;
  }

  #fuel(): void {
    const { time } = timeOfNewRecord(this.#app);
    this.#phone.cache.add(event(FuelLogEvent, { time }));
    this.#tell('fuels', time);
  }

  #change(status: DutyStatus): void {
    const before = this.#status;
    if (status === before) return;
    this.#expectPresent();
    const hours = (this.#now - this.#since) / hourMs;
    if (before === 'Driving') this.#miles += hours * (hours < 0.5 ? 30 : 60);
    this.#status = status;
    this.#since = this.#now;
    const isNoticed = this.log.hasDevice && [before, status].includes('Driving');
    if (isNoticed) {
      this.#report(status === 'Driving' ? status : 'OnDutyNotDriving');
      this.#pass(this.#random.whole(1000, minuteMs));
    }
    if (!isNoticed || isResting(status) || this.#random.chance(0.3)) this.#tap(status, before);
    if (isNoticed) this.#pass(2 * minuteMs);
    this.#expectPresent();
  }

  #tap(status: DutyStatus, before: DutyStatus): void {
    const { cache } = this.#phone;
    const time = timeOfNewStatus(this.#app);
    const proposed = latestReading(this.#app);
    // Mostly he leaves the odometer as the form proposes it.
    const odometer = this.#random.chance(0.8) ? proposed.odometer : Math.floor(this.#miles);
    const change = event(DutyStatusLogEvent, { time, status, ...proposed, odometer });
    this.#expect(!cache.isDuplicateLogEvent(change), 'Duplicate Event!');
    cache.add(change);
    this.#tell(status, time);
    if (isResting(status) && !isResting(before)) this.#restingSince = this.#now;
    if (isBerth(status)) this.#inBerthSince = this.#now;
    if (isResting(status)) return;
    if (isResting(before)) this.#expectRest(isResting, this.#restingSince, [34 * 60, 10 * 60, 30]);
    if (isBerth(before)) this.#expectRest(isBerth, this.#inBerthSince, [8 * 60]);
  }

  /** It comes a little later, and sometimes twice. */
  #report(status: DutyStatus): void {
    const time = this.#now;
    const arrive = () => this.#enterReport(status, time);
    const delay = this.#random.whole(1000, 70_000);
    this.#phone.clock.after(delay, arrive);
    if (this.#random.chance(0.3)) this.#phone.clock.after(delay + 40_000, arrive);
  }

  #enterReport(status: DutyStatus, time: number): void {
    const id = 2 ** 50 + (time % hourMs);
    const notification = new DutyStatusNotification({ id, time, timezone: zone, status });
    const reported = toLogEvent(notification, driverUuid);
    if (reported) addReported(this.#phone.cache, reported);
    this.#tell(`${status} is reported`, time);
  }

  #pass(time: number): void {
    this.#phone.clock.advance(Math.max(0, Math.round(time)));
  }

  #tell(what: string, time: number): void {
    const [now, then] = [this.#now, time].map((instant) => formatInZone('D HH:mm:ss', instant, zone));
    this.story.push(`${now} ${what}: ${then}`);
  }

  #expect(isRight: boolean, fault: string): void {
    if (!isRight) this.faults.push(`${formatInZone('D HH:mm', this.#now, zone)} ${fault}`);
  }

  #expectPresent(): void {
    const counted = this.#phone.cache.latestDutyStatus()?.status;
    this.#expect(counted === this.#status, `${this.#status} counts as ${counted}.`);
  }

  /** Whoever has rested for so many minutes has them in the log. */
  #expectRest(belongs: Belongs, start: number, lengths: readonly number[]): void {
    const rested = (this.#now - start) / minuteMs;
    const due = lengths.find((length) => length <= rested) ?? 0;
    const { minutes = 0 } =
      stretches(belongs, inTimeOrder(this.#phone.cache.dutyStatusEvents())).at(-1) ?? {};
    this.#expect(minutes >= due, `A rest of ${rested} minutes counts as ${minutes}.`);
  }
}

test.each<Log>([
  { resolution: '15 Minute', hasDevice: false },
  { resolution: '1 Minute', hasDevice: false },
  { resolution: '15 Minute', hasDevice: true },
  { resolution: '1 Minute', hasDevice: true },
])('a log counts what the driver did from each tap on: $resolution, engine device: $hasDevice', (log) => {
  for (let seed = 1; seed <= 20; seed++) {
    const life = new WorkingLife(seed, log);
    life.live(4);
    expect(life.faults, `seed ${seed}:\n${life.story.join('\n')}`).toEqual([]);
  }
});
