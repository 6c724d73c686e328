import { expect, test } from 'vitest';
import {
  type DutyEvent,
  inTimeOrder,
  isBerth,
  isDriving,
  isResting,
  minutesIn,
  stretches,
} from '../../src/hos/duty.ts';
import { nextViolation, timeLeft } from '../../src/hos/lookAhead.ts';
import { Random } from '../../src/platform/testing/Random.ts';
import {
  type DutyStatus,
  DutyStatusLogEvent,
  DutyStatusNotification,
  FuelLogEvent,
  latestFirst,
  Notification,
} from '../../src/records/index.ts';
import { DriverSettingManager } from '../../src/services/DriverSettingManager.ts';
import { addProposed, addReported, timeOfNewStatus } from '../../src/services/hours/changeTimes.ts';
import { DateManager } from '../../src/services/hours/DateManager.ts';
import { HoursOfServiceManager } from '../../src/services/hours/HoursOfServiceManager.ts';
import { toLogEvent } from '../../src/services/hours/notificationEvents.ts';
import { RecapManager } from '../../src/services/hours/RecapManager.ts';
import { TaskManager } from '../../src/services/TaskManager.ts';
import { driverUuid, event, TestPhone, zone } from '../../src/services/testing/phone.ts';
import { NotificationManager } from '../../src/sync/NotificationManager.ts';
import { formatInZone } from '../../src/time/formats.ts';
import {
  dayMs,
  dayStartAfter,
  hourMs,
  minuteMs,
  startOfDayInZone,
  truncateToMinute,
} from '../../src/time/zones.ts';
import type { AppServices } from '../../src/ui/AppServices.ts';
import { latestReading } from '../../src/ui/forms/hereAndNow.ts';
import { timeOfNewRecord } from '../../src/ui/forms/proposedTimes.ts';

const regulations = ['USA 2014', 'USA 2012', 'Alaska 2012', 'Canada 2007'] as const;
const resolutions = ['15 Minute', '1 Minute'] as const;

interface Log {
  readonly regulations: (typeof regulations)[number];
  readonly resolution: (typeof resolutions)[number];
  /** What becomes of the reports of an engine device; null: there is none. */
  readonly reports: 'Automatic' | 'Semi-Auto' | null;
  /** Whether he looks at the phone first, and taps only if it shows another status than his. */
  readonly believesScreen?: boolean;
}

interface Report {
  readonly notification: DutyStatusNotification;
  /** When the server hears of it. */
  readonly arrival: number;
}

/** No screen tells of these ahead. */
const unannounced = /Daily off duty time|reset breaks/;
const never = Number.POSITIVE_INFINITY;

/** A driver who keeps to his hours, and what the phone makes of his days. Times are in ms. */
class WorkingLife {
  /** What he did, and where the log has it. */
  readonly story: string[] = [];
  readonly faults: string[] = [];
  readonly #phone = new TestPhone();
  readonly #app: AppServices;
  readonly #notifications: NotificationManager;
  readonly #tasks = new TaskManager(this.#phone.clock);
  #isWaking = false;
  readonly #random: Random;
  /** How many of the changes that a device reports he taps nevertheless: all, some or none. */
  readonly #tapped: number;
  /** What he really did, to the millisecond. */
  readonly #lived: DutyEvent[] = [];
  readonly #reports: Report[] = [];
  readonly #answered = new Set<string | null>();
  #hasLineFrom = 0;
  /** Until a break makes it void. */
  #mustStopAt = never;
  #miles = 412_000;

  constructor(
    seed: number,
    private readonly log: Log,
  ) {
    this.#random = new Random(seed);
    this.#tapped = (seed % 3) / 2;
    const phone = this.#phone;
    const settings = new DriverSettingManager(phone);
    const dates = new DateManager({ ...phone, settings, hos: { activeValidator: () => null }, alert() {} });
    phone.cache.loadAll();
    settings.setSetting('terminal.timezone', zone);
    settings.setSetting('time.resolution', log.resolution);
    settings.setSetting('government.regulations', log.regulations);
    settings.setSetting('automatic.logging', log.reports ?? 'Manual');
    const hos = new HoursOfServiceManager({ ...phone, settings, dates });
    const reminders = {
      schedule: async (time: number) => {
        this.#mustStopAt = time;
      },
      async cancelAll() {},
      async withdraw() {},
    };
    if (!log.reports)
      new RecapManager({ ...phone, dates, hos, notifications: reminders, tasks: { addTask() {} } });
    const selectedDutyStatusEvent = { getSelected: () => null };
    this.#app = { ...phone, settings, dates, hos, selectedDutyStatusEvent } as unknown as AppServices;
    const remote = {
      isOnline: () => this.#now >= this.#hasLineFrom,
      call: (name: string, [since]: number[], reply: (answer: unknown) => void) =>
        reply(name === 'getUser' ? null : this.#noticedSince(since ?? 0)),
    };
    const sync = { isSyncInProgress: () => this.#isWaking, lastSyncComplete: () => this.#now };
    const tasks = this.#tasks;
    this.#notifications = new NotificationManager({ ...this.#app, remote, sync, tasks } as never);
    this.#notifications.registerTask();

    // For every other driver, the clocks go back in the first night.
    if (seed % 2 === 0) this.#pass(Date.parse('2024-11-02T17:00Z') - this.#now);
    const start = this.#now - 12 * hourMs;
    if (log.reports) {
      this.#report('Driving', start - hourMs, 0);
      this.#notifications.fetchNotifications();
      this.#answerAlerts();
    }
    phone.cache.add(event(DutyStatusLogEvent, { time: start, status: 'OffDuty' }));
    this.#live('OffDuty', start);
    this.#pass(this.#random.whole(0, hourMs));
  }

  work(days: number): void {
    const random = this.#random;
    const start = this.#now;
    while (this.#now < start + days * dayMs) {
      if (random.chance(0.7)) this.#load();
      this.#drive();
      if (random.chance(0.4)) this.#load();
      if (this.#drivingLeft < 20 * minuteMs) this.#sleep();
      else if (this.#mustStopAt - this.#now < 20 * minuteMs) this.#rest(30 * minuteMs);
    }
    this.#change('OffDuty');
    // In the end all is heard.
    this.#hasLineFrom = 0;
    this.#pass(hourMs);
    this.#notifications.fetchNotifications();
    this.#answerAlerts();

    this.#judgeDays(start);
    this.#judgeRests();
    if (this.log.reports) this.#judgeDrives(start);
  }

  get #now(): number {
    return this.#phone.clock.now();
  }
  get #status(): DutyStatus {
    return this.#lived.at(-1)?.status ?? 'OffDuty';
  }
  get #since(): number {
    return this.#lived.at(-1)?.time ?? 0;
  }

  /** What he did, as a log by minutes can have it: of two changes in one minute it has the later one. */
  get #ownLog(): DutyEvent[] {
    const changes = this.#lived.map((one) => Object.assign(one.copy(), { time: truncateToMinute(one.time) }));
    return [...new Map(changes.map((one) => [one.time, one])).values()] as DutyEvent[];
  }

  /** What the dashboard shows. Whose phone may hear late of his drives counts for himself. */
  get #drivingLeft(): number {
    const { hos } = this.#app;
    const rules = this.log.reports && hos.activeValidator();
    const left = rules ? timeLeft(rules, this.#ownLog, zone, this.#now) : hos.timeLeft();
    return (left?.drivingLeft ?? 0) * minuteMs;
  }

  #load(): void {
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
    const { reports } = this.log;
    if (Math.min(this.#drivingLeft, this.#mustStopAt - this.#now) < 10 * minuteMs) return;
    if (reports && random.chance(0.3)) {
      // He taps "On Duty" and drives off.
      this.#change('OnDutyNotDriving');
      this.#pass(random.whole(5000, 90_000));
    }
    this.#change('Driving');
    this.#pass(2000);
    const rules = reports && this.#app.hos.activeValidator();
    if (rules) this.#mustStopAt = nextViolation(rules, this.#ownLog, zone, this.#now) ?? never;
    // In the minute in which his time is up he still stops in time, by a phone that counts with him.
    const longest = this.#mustStopAt - this.#now + (reports ? -minuteMs : minuteMs - 1000);
    const drive = random.chance(0.5)
      ? longest - random.duration(1000, 15 * minuteMs)
      : random.duration(reports ? 5000 : minuteMs, 5 * hourMs);
    this.#pass(Math.min(drive, longest));
    if (reports && longest - drive > 10 * minuteMs && random.chance(0.3)) this.#stopAtGate();
  }

  /** Just before he parks. Only the device notices. */
  #stopAtGate(): void {
    for (const status of ['OnDutyNotDriving', 'Driving'] as const) {
      this.#live(status, this.#now);
      this.#report(status, this.#now);
      this.#pass(this.#random.whole(5000, 40_000));
    }
  }

  #sleep(): void {
    const random = this.#random;
    if (random.chance(0.7)) {
      this.#rest(10 * hourMs);
    } else {
      // The night in two parts
      this.#rest(random.duration(minuteMs, 25 * minuteMs));
      this.#change('SleeperBerth');
      this.#pass(8 * hourMs + random.whole(this.#leastMore, 15 * minuteMs));
      this.#mustStopAt = never;
    }
    for (const hours of [34, 72]) if (this.#drivingLeft < 20 * minuteMs) this.#rest(hours * hourMs);
  }

  /**
   * A device that ends a rest adds no minute that this may lack, nor does an alert that is accepted in the evening. Who looks at
   * his screen first taps later.
   */
  get #leastMore(): number {
    if (this.log.believesScreen) return 3 * minuteMs;
    return { Automatic: minuteMs, 'Semi-Auto': 2 * minuteMs, none: 0 }[this.log.reports ?? 'none'];
  }

  /** For so long from the first tap on, and perhaps a moment more; some go to bed meanwhile. */
  #rest(length: number): void {
    const random = this.#random;
    const rests = ['OffDuty', 'SleeperBerth'] as const;
    if (!isResting(this.#status)) this.#change(random.of(rests));
    const begun = this.#lived[this.#lived.findLastIndex(({ status }) => !isResting(status)) + 1]?.time ?? 0;
    const end = begun + length + random.whole(this.#leastMore, 4 * minuteMs);
    if (random.chance(0.3)) {
      this.#pass(random.duration(20_000, length / 2));
      this.#change(random.of(rests));
    }
    this.#pass(end - this.#now);
    if (length >= 30 * minuteMs) this.#mustStopAt = never;
  }

  #fuel(): void {
    if (this.log.believesScreen) this.#isShown(this.#status);
    const { time } = timeOfNewRecord(this.#app);
    this.#phone.cache.add(event(FuelLogEvent, { time }));
    this.#tell('fuels', time);
  }

  #change(status: DutyStatus): void {
    const random = this.#random;
    const before = this.#status;
    if (status === before) return;
    const { reports } = this.log;
    if (!reports) this.#expectPresent();
    const hours = (this.#now - this.#since) / hourMs;
    if (before === 'Driving') this.#miles += hours * (hours < 0.5 ? 30 : 60);
    this.#live(status, this.#now);
    const isNoticed = reports && [before, status].includes('Driving');
    if (isNoticed) {
      this.#report(status === 'Driving' ? status : 'OnDutyNotDriving', this.#now);
      // First he stops, or looks at the road.
      this.#pass(random.whole(1000, random.of([10_000, minuteMs])));
    }
    const isTapped =
      !isNoticed || isResting(status) || random.chance(this.log.believesScreen ? 0 : this.#tapped);
    if (isTapped && !(this.log.believesScreen && this.#isShown(status))) this.#tap(status);
    if (!reports) this.#expectPresent();
    if (isNoticed && random.chance(0.7)) this.#pass(2 * minuteMs);
    if (random.chance(0.2)) this.#answerAlerts();
    if (!this.log.believesScreen && random.chance(0.05))
      this.#hasLineFrom = this.#now + random.duration(minuteMs, 10 * hourMs);
  }

  /** He takes the phone out while it synchronises, and reads after a while what it shows. */
  #isShown(status: DutyStatus): boolean {
    this.#isWaking = true;
    this.#tasks.held = false;
    this.#tasks.start();
    this.#pass(this.#random.whole(1000, 4000));
    this.#isWaking = false;
    this.#phone.events.fire('SyncComplete');
    this.#pass(this.#random.whole(10_000, 30_000));
    this.#tasks.stop();
    this.#answerAlerts();
    return this.#phone.cache.latestDutyStatus()?.status === status;
  }

  #live(status: DutyStatus, time: number): void {
    this.#lived.push(new DutyStatusLogEvent({ status, time, timezone: zone }) as DutyEvent);
  }

  #tap(status: DutyStatus): void {
    const time = timeOfNewStatus(this.#app);
    const proposed = latestReading(this.#app);
    // Mostly he leaves the odometer as the form proposes it.
    const odometer = this.#random.chance(0.8) ? proposed.odometer : Math.floor(this.#miles);
    const change = event(DutyStatusLogEvent, { time, status, ...proposed, odometer });
    // Beside a device, a report may come while the form is open.
    if (this.log.reports) this.#pass(this.#random.whole(0, 40_000));
    addProposed(this.#phone.cache, change);
    this.#tell(status, time);
  }

  /** Of ten reports, one is up to 25 minutes late. But who moves his truck by some yards is heard in that order. */
  #report(status: DutyStatus, time: number, delay = this.#delay()): void {
    const random = this.#random;
    const { clock } = this.#phone;
    const id = 2 ** 50 + (time % hourMs);
    const notification = new DutyStatusNotification({ id, time, timezone: zone, status });
    const last = this.#reports.at(-1);
    const earliest = time - (last?.notification.time ?? 0) < minuteMs ? (last?.arrival ?? 0) : 0;
    const arrival = Math.max(this.#now + delay, earliest);
    this.#reports.push({ notification, arrival });
    this.#tell(`${status} is reported`, time);
    if (this.log.believesScreen) return;
    // The phone asks each minute. One that wakes up takes a moment, in which the driver may tap.
    const asked = Math.max(arrival, this.#hasLineFrom) + random.whole(0, minuteMs);
    clock.after(asked - this.#now, () => clock.after(5000, () => this.#notifications.fetchNotifications()));
  }

  #delay(): number {
    if (this.log.believesScreen) return this.#random.whole(0, 1000);
    return this.#random.whole(0, this.#random.chance(0.1) ? 25 * minuteMs : minuteMs);
  }

  #noticedSince(since: number): Notification[] {
    const known = this.#reports.filter(({ arrival }) => arrival <= this.#now);
    const noticed = known.map(({ notification }) => notification.copy());
    return noticed.filter(({ time }) => (time ?? 0) > since).sort((a, b) => latestFirst(b, a));
  }

  #answerAlerts(): void {
    const { cache } = this.#phone;
    const alerts = cache.list(Notification).toSorted(latestFirst);
    for (const alert of this.#random.chance(0.5) ? alerts : alerts.reverse()) {
      const reported = toLogEvent(alert, driverUuid);
      if (!reported) continue;
      this.#expect(!this.#answered.has(reported.uuid), 'An alert comes again.');
      this.#answered.add(reported.uuid);
      this.#expect(addReported(cache, reported), 'Duplicate event');
      cache.remove(alert);
      this.#tell('accepts', alert.time ?? 0);
    }
  }

  /** Beside a device, the phone mostly sleeps in his pocket. */
  #pass(time: number): void {
    const { clock } = this.#phone;
    const whole = Math.max(0, Math.round(time));
    const isInPocket = this.log.reports && whole > 3 * minuteMs && this.#random.chance(0.5);
    if (isInPocket) clock.sleep(whole);
    else clock.advance(whole);
  }

  #tell(what: string, time: number): void {
    const [now, then] = [this.#now, time].map((instant) => formatInZone('D HH:mm:ss', instant, zone));
    this.story.push(`${now} ${what}: ${then}`);
  }

  #expect(isRight: boolean, fault: string, time = this.#now): void {
    if (!isRight) this.faults.push(`${formatInZone('D HH:mm', time, zone)} ${fault}`);
  }

  #expectPresent(): void {
    const counted = this.#phone.cache.latestDutyStatus()?.status;
    this.#expect(counted === this.#status, `${this.#status} counts as ${counted}.`);
  }

  /** Each has all its hours, and no violation that he knows nothing of. */
  #judgeDays(start: number): void {
    const { hos } = this.#app;
    let next: number;
    for (let day = startOfDayInZone(start, zone); day < this.#now; day = next) {
      next = dayStartAfter(day, 1, zone);
      for (const { message, violation_start_time: time } of hos.violationsOfDay(day, this.#now))
        this.#expect(unannounced.test(`${message}`), `${message}`, time ?? 0);
      const summary = hos.judgeDay(hos.logDay(day, zone))?.summary;
      if (!summary || next > this.#now) continue;
      const worked = summary.drivingHours(day) + summary.onDutyHours(day);
      const hours = worked + summary.offDutyHours(day) + summary.sleeperHours(day);
      this.#expect(Math.abs(hours - (next - day) / hourMs) < 0.001, `The day has ${hours} hours.`, day);
    }
  }

  /** Whoever has rested for so many minutes has them in the log. */
  #judgeRests(): void {
    const log = inTimeOrder(this.#phone.cache.dutyStatusEvents());
    for (const belongs of [isResting, isBerth]) {
      for (const { start, end } of stretches(belongs, this.#lived)) {
        const rested = (end - start) / minuteMs;
        const least = this.log.reports ? 1 : 0;
        const due = [34 * 60, 10 * 60, 8 * 60, 30].find((length) => length + least <= rested) ?? 0;
        const middle = (start + end) / 2;
        const logged = stretches(belongs, log, this.#now).find(
          (one) => one.start <= middle && one.end > middle,
        );
        const minutes = logged?.minutes ?? 0;
        this.#expect(minutes >= due, `A rest of ${rested} minutes counts as ${minutes}.`, start);
      }
    }
  }

  /** Each drive that was reported is in the log, and no other one, give or take the minute of a tap beside it. */
  #judgeDrives(since: number): void {
    const log = inTimeOrder(this.#phone.cache.dutyStatusEvents()).filter(
      ({ time }) => time >= since - minuteMs,
    );
    for (const [index, { time }] of log.entries())
      this.#expect(time !== log[index - 1]?.time, 'Two changes have one minute.', time);
    const own = this.#ownLog;
    for (const { start, end, minutes } of stretches(isDriving, own))
      this.#expect(minutesIn(isDriving, log, start, end) >= minutes - 1, `${minutes} minutes driven`, start);
    for (const { start, end, minutes } of stretches(isDriving, log))
      this.#expect(
        minutesIn(isDriving, own, start, end) >= minutes - 2,
        `${minutes} minutes not driven`,
        start,
      );
  }
}

const logs = regulations.flatMap((name) =>
  ([null, 'Automatic', 'Semi-Auto'] as const).map((reports) => ({ regulations: name, reports })),
);
test.each(logs)(
  'a log has what the driver did: $regulations, reports of an engine device: $reports',
  (log) => {
    for (let seed = 1; seed <= 12; seed++) {
      const life = new WorkingLife(seed, { ...log, resolution: resolutions[seed % 2] ?? '1 Minute' });
      life.work(4);
      expect(life.faults, `seed ${seed}:\n${life.story.join('\n')}`).toEqual([]);
    }
  },
);

test.each(['Automatic', 'Semi-Auto'] as const)(
  'so it has beside a driver who believes what his screen shows: %s',
  (reports) => {
    for (let seed = 1; seed <= 12; seed++) {
      const life = new WorkingLife(seed, {
        regulations: 'USA 2014',
        resolution: '15 Minute',
        reports,
        believesScreen: true,
      });
      life.work(4);
      expect(life.faults, `seed ${seed}:\n${life.story.join('\n')}`).toEqual([]);
    }
  },
);
