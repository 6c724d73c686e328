import { expect, test } from 'vitest';
import { Random } from '../platform/testing/Random.ts';
import type { DutyStatus } from '../records/DutyStatus.ts';
import { DutyStatusLogEvent } from '../records/DutyStatusLogEvent.ts';
import { DutyStatusNotification } from '../records/index.ts';
import { dayMs, hourMs, minuteMs } from '../time/zones.ts';
import { distanceDriven } from './odometers.ts';
import { reportUuid } from './reports.ts';

const midnight = Date.UTC(2015, 5, 17);

/**
 * "DR 8:00 1000" is a change of status with its reading, and "DR 8:00 1000r" one that an engine device has reported. Hours
 * count from midnight, "-1:30" is half past ten before.
 */
function log(text: string, odometerUnits = 'MILE'): DutyStatusLogEvent[] {
  const changes = [...text.matchAll(/(DR|ON|OF) (-?)(\d+):(\d\d) ([\d.]+|-)(r?)/g)];
  return changes.map(([, status, sign, hours, minutes, odometer, isReported]) => {
    const minute = (Number(hours) * 60 + Number(minutes)) * (sign ? -1 : 1);
    const time = midnight + minute * minuteMs;
    return new DutyStatusLogEvent({
      uuid: isReported ? reportUuid(new DutyStatusNotification({ id: 1, time }), 'Ann') : null,
      time,
      status: ({ DR: 'Driving', ON: 'OnDutyNotDriving', OF: 'OffDuty' } as const)[status as 'DR'],
      odometer: odometer === '-' ? null : Number(odometer),
      odometerUnits,
    });
  });
}

const milesOfDay = (events: DutyStatusLogEvent[], handovers?: number[]) =>
  distanceDriven(midnight, midnight + dayMs - 1, events, 'MILE', handovers);

const cases: [name: string, log: string, miles: number, otherTruckAt?: number][] = [
  ['the first drive after a night off', 'OF -9:00 1000, DR 8:00 1000, OF 10:00 1120', 120],
  ['a drive over midnight, by the time at the wheel', 'DR -1:00 900, OF 3:00 1140', 180],
  ['a drive over midnight with a reading there', 'DR -1:00 900, DR 0:00 970, OF 3:00 1140', 170],
  ['a drive that ends at midnight belongs to the day before', 'DR -2:00 900, OF 0:00 1020', 0],
  ['a drive until midnight', 'DR 22:00 900, OF 24:00 1020', 120],
  ['a change without a reading', 'DR 8:00 1000, ON 9:00 -, DR 9:15 -, OF 10:15 1120', 120],
  ['no reading before the next day', 'DR 20:00 1000, OF 22:00 -, ON 30:00 1120, DR 31:00 1120', 120],
  ['a reading that was not typed at the wheel', 'DR 8:00 1000, DR 9:00 1000, OF 10:00 1120', 120],
  ['a reading that was mistyped at the wheel', 'DR 8:00 1000, DR 9:00 103, OF 10:00 1120', 120],
  ['one that was mistyped after it', 'DR 8:00 1000, OF 10:00 112, DR 12:00 1120, OF 13:00 1180', 180],
  ['one that was mistyped far too high', 'DR 8:00 1000, OF 10:00 9120, DR 12:00 1120, OF 13:00 1180', 180],
  [
    'one that was put right only after "Driving" had taken it over',
    'DR 8:00 1000, OF 10:00 1120, DR 11:00 1220, OF 13:00 1240',
    240,
  ],
  ['the last one, however high: nothing tells otherwise', 'DR 8:00 1000, OF 9:00 1300', 300],
  [
    'a truck that a co-driver has driven meanwhile',
    'DR 8:00 1000, OF 11:00 1180, DR 15:00 1240, OF 18:00 1420',
    360,
  ],
  [
    'a co-driver who drives on before the driver has gone to rest',
    'DR 6:00 1000, ON 10:00 1240, OF 10:30 1265, DR 17:00 1600, OF 19:00 1720',
    360,
    11.5,
  ],
  ['a drive of a lone driver that was never tapped', 'DR 6:00 1000, ON 10:00 1240, OF 10:30 1265', 265],
  [
    'such a drive, after which he gave the truck back',
    'DR 6:00 1000, ON 10:00 1240, OF 10:30 1265, DR 17:00 1265, OF 19:00 1385',
    385,
    11.4,
  ],
  ['a drive that was tapped late', 'DR 6:00 1000, ON 10:00 1240, DR 10:45 1260, OF 13:00 1395', 395],
  [
    'a stop that was entered the next morning, after "On Duty" had taken over the old number',
    'DR -10:00 1000, OF -6:00 1230, ON 6:00 1000, DR 6:15 1000, OF 10:00 1460',
    230,
  ],
  [
    'a stop whose number was put right in the evening',
    'DR 6:00 1000, OF 10:00 1230, DR 10:30 1000, OF 14:00 1000, ON 30:00 1460',
    460,
  ],
  ['readings on each morning', 'ON 6:00 1000, DR 7:00 1000, ON 9:00 1000, OF 9:15 1000, ON 30:00 1120', 120],
  ['a move in the yard', 'DR 8:00 1000, OF 8:10 1000, ON 30:00 1000, DR 31:00 1000, OF 33:00 1120', 0],
  [
    'stops at which it was left as proposed',
    'DR -4:00 1000, OF -1:00 1000, ON -0:30 1000, DR 0:00 1000, ON 2:00 1000, DR 3:00 1000, OF 5:00 1420',
    240,
  ],
  [
    'taps that knew nothing yet of what an engine device has reported',
    'DR 8:00 1000r, ON 8:10 1010r, OF 8:11 1000, DR 9:00 1000, DR 9:01 1010r, ON 11:00 1129r, ON 11:01 1010, DR 12:00 1010, DR 12:01 1129r, OF 13:00 1188r',
    188,
  ],
  [
    'taps for a drive that the device tells at another time',
    'DR 8:00 1000r, ON 9:00 1060r, DR 9:04 1000, ON 9:05 1000, DR 9:16 1060r, OF 10:16 1119r',
    119,
  ],
  [
    'a dashboard that has another odometer than the engine device',
    'ON 5:00 1000, DR 5:20 1150r, ON 7:20 1270r, OF 7:21 1120, DR 8:00 1270r, OF 9:00 1330r, ON 9:01 1180',
    180,
  ],
  [
    'a drive in a truck without a device',
    'DR 8:00 1000r, OF 9:00 1060r, DR 10:00 72830, OF 11:00 72890, DR 12:00 1060r, OF 13:00 1120r',
    180,
  ],
  ['another truck', 'DR 8:00 1000, OF 10:00 1120, DR 12:00 72830, OF 13:00 72890', 180, 11],
  ['another truck, and no reading', 'DR 8:00 1000, OF 10:00 -, DR 12:00 72830, OF 13:00 72890', 60, 11],
  ['a truck that was read at work only', 'OF 5:00 1120, ON 6:00 72830, DR 7:00 -, OF 9:00 72950', 120, 5.9],
  ['one that was not read there either', 'OF 5:00 1120, ON 6:00 1120, DR 7:00 -, OF 9:00 72950', 0, 5.9],
  [
    'one that was read before it was taken',
    'OF 5:00 1120, ON 6:00 72830, DR 7:00 -, OF 9:00 72950',
    120,
    6.1,
  ],
  [
    'the same after an evening in the yard',
    'DR 1:00 1120, OF 1:10 1120, ON 6:00 72830, DR 7:00 72830',
    0,
    6.1,
  ],
  [
    'a single drive with another truck that the driver knows',
    'OF -20:00 5000, DR -10:00 1000, OF -8:00 1120, DR 6:00 5000, OF 7:00 5040, ON 12:00 1120, DR 13:00 1120, OF 14:00 1180',
    100,
  ],
  [
    'a day of which the engine device, with another odometer than the dashboard, has told nothing',
    'DR -10:00 930r, ON -6:01 1130r, OF -6:00 1000, ON 6:00 1000, DR 6:15 1000, OF 10:00 1215, DR 30:00 1345r, ON 31:00 1400r',
    215,
  ],
  [
    'a truck that was noted after its first drive',
    'DR 1:00 1120, OF 1:10 1120, ON 6:00 72830, DR 7:00 72830, ON 9:00 72950, DR 10:00 72950, OF 11:00 73010',
    180,
    8.8,
  ],
  ['a truck that was picked up before the drive was rounded back', 'DR 8:00 1000, OF 10:00 1120', 120, 8.1],
  ['a truck that was picked up before the stop was rounded on', 'DR 8:00 1000, OF 10:00 1120', 120, 9.9],
];
test.each(cases)('%s', (_name, text, miles, otherTruckAt) => {
  const changes = otherTruckAt === undefined ? [] : [midnight + otherTruckAt * hourMs];
  expect(milesOfDay(log(text), changes)).toBeCloseTo(miles, 9);
});

test('kilometres', () =>
  expect(milesOfDay(log('DR 8:00 1000, OF 10:00 1100', 'KM'))).toBeCloseTo(62.137119, 6));

/** A change of status as it was: in which truck, whatever the phone knows. */
interface Change {
  readonly minute: number;
  readonly status: DutyStatus;
  readonly truck: number;
  readonly odometer: number | null;
}

/**
 * Three days at a mile a minute. One reading in eight is missing, and some trucks are exchanged. In a log of quarter hours
 * the pick-up, which has its own minute, may come to lie within the drive.
 */
function someDays(random: Random) {
  const isRounded = random.chance(0.5);
  const odometers = [random.whole(0, 900_000)];
  const changes: Change[] = [];
  const pickUps: number[] = [];
  let status: DutyStatus = random.of(['OffDuty', 'Driving']);
  for (let minute = -1440; minute < 2880; ) {
    const [before, truck] = [changes.at(-1)?.status, odometers.length - 1];
    const isExchange = (before === 'Driving') !== (status === 'Driving') && random.chance(0.15);
    if (isExchange) {
      odometers.push(random.whole(0, 900_000));
      pickUps.push(minute + (isRounded ? random.whole(-7, 7) : 0));
    }
    // Who stops reads the odometer of the truck that he leaves, who starts that of the one he takes.
    const read = status === 'Driving' ? odometers.length - 1 : truck;
    const odometer = random.chance(1 / 8) ? null : (odometers[read] as number);
    changes.push({ minute, status, truck: read, odometer });
    const length = isRounded ? 15 * random.whole(1, 40) : random.duration(1, 800);
    if (status === 'Driving') odometers[odometers.length - 1] = (odometers.at(-1) as number) + length;
    status = random.of(['OffDuty', 'Driving', 'OnDutyNotDriving', 'Driving']);
    minute += length;
  }
  return { changes, pickUps };
}

/** Minute by minute: one at the wheel is a mile if the same truck was read before and after it. */
function slowMiles(changes: readonly Change[]): number {
  let miles = 0;
  for (let minute = 0; minute < 1440; minute++) {
    if (changes.findLast((change) => change.minute <= minute)?.status !== 'Driving') continue;
    const read = changes.filter(({ odometer }) => odometer !== null);
    const before = read.findLast((change) => change.minute <= minute);
    const after = read.find((change) => change.minute > minute);
    if (before && after?.truck === before.truck) miles++;
  }
  return miles;
}

test('random days have the miles of their minutes at the wheel', () => {
  for (let seed = 1; seed <= 500; seed++) {
    const { changes, pickUps } = someDays(new Random(seed));
    const events = changes.map(
      ({ minute, odometer, status }) =>
        new DutyStatusLogEvent({
          time: midnight + minute * minuteMs,
          status,
          odometer,
          odometerUnits: 'MILE',
        }),
    );
    const found = milesOfDay(
      events,
      pickUps.map((minute) => midnight + minute * minuteMs),
    );
    expect(found, `seed ${seed}`).toBeCloseTo(slowMiles(changes), 6);
  }
});
