import 'temporal-polyfill/global';
import { chosenRuleSet } from '../../src/hos/ruleSets.ts';
import { changes, storedSettings } from '../../src/hos/testing/logDays.ts';
import { validate } from '../../src/hos/validate.ts';
import type { DutyStatusLogEvent } from '../../src/records/index.ts';
import { dayMs, startOfDayInZone } from '../../src/time/zones.ts';
import type { Comparison } from './run.ts';

const zone = 'America/Chicago';
const day = startOfDayInZone(Date.UTC(2015, 5, 17, 12), zone);
const now = day + 10 * dayMs;

/** Fifteen working days of 13 changes each, and the first hours of the judged one. */
const workingDay =
  'OF 6:00 ON 0:15 DR 2:15 ON 0:30 DR 2:00 OF 0:45 DR 1:30 ON 0:15 DR 1:00 OF 0:30 DR 1:00 ON 0:15 SB 7:45';
const workingDays = changes(`${workingDay} `.repeat(15), day - 14 * dayMs, zone);
/** The same number of changes without a single night: nearly every drive breaks several rules. */
const sleepless = changes('DR 1:48 ON 1:48 DR 1:48 OF 1:48 '.repeat(50), day - 14 * dayMs, zone);

function minutesInEachStatus(events: readonly DutyStatusLogEvent[]) {
  const minutes = { OffDuty: 0, SleeperBerth: 0, Driving: 0, OnDutyNotDriving: 0 };
  let previous: DutyStatusLogEvent | null = null;
  for (const event of events) {
    if (previous?.status) {
      minutes[previous.status] += Math.trunc(((event.time as number) - (previous.time as number)) / 60_000);
    }
    previous = event;
  }
  return minutes;
}

function repeatedly(work: () => unknown) {
  return () => {
    for (let count = 0; count < 300; count++) work();
  };
}

export const comparisons: readonly Comparison[] = Object.entries({ workingDays, sleepless }).flatMap(
  ([name, events]) =>
    ['USA 2014', 'USA 2012', 'Alaska 2012', 'Canada 2007'].map((regulations) => {
      const rules = chosenRuleSet(storedSettings({ 'government.regulations': regulations }));
      if (!rules) throw new Error(`No rules for ${regulations}`);
      return {
        name: `judging a day over 15 days (${name}) by ${regulations}, against adding up their minutes`,
        measured: repeatedly(() => validate(rules, day, zone, events, 'OffDuty', now)),
        against: repeatedly(() => minutesInEachStatus(events)),
      };
    }),
);
