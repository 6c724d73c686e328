import type { DutyStatus } from '../../records/DutyStatus.ts';
import { DutyStatusLogEvent } from '../../records/DutyStatusLogEvent.ts';
import { minuteMs } from '../../time/zones.ts';
import type { Settings } from '../RuleSet.ts';

const statuses: Record<string, DutyStatus> = {
  OF: 'OffDuty',
  SB: 'SleeperBerth',
  DR: 'Driving',
  ON: 'OnDutyNotDriving',
};

/** "OF 10:00 DR 8:30 ON 0:15" as the status changes that follow each other from `start` on. */
export function changes(text: string, start: number, timezone: string): DutyStatusLogEvent[] {
  let time = start;
  return [...text.matchAll(/(OF|SB|DR|ON)(!?) (\d+):(\d\d)/g)].map(
    ([, status = '', mark, hours, minutes]) => {
      const event = new DutyStatusLogEvent({
        time,
        timezone,
        status: statuses[status] ?? null,
        resetBreak: mark ? true : null,
      });
      time += (Number(hours) * 60 + Number(minutes)) * minuteMs;
      return event;
    },
  );
}

/** Settings of which only these were ever stored. */
export const storedSettings = (stored: Record<string, string | null>): Settings => ({
  getSetting: (key, fallback) => (key in stored ? (stored[key] ?? null) : fallback),
});
