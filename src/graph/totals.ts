import type { HOSSummary } from '../hos/HOSSummary.ts';
import type { DutyStatus } from '../records/DutyStatus.ts';

type Hours = Record<DutyStatus, number>;

export function hoursByStatus(summary: HOSSummary, from: number, to: number): Hours {
  // Of tomorrow, the summary would count all day in the present status.
  if (to <= from) return { OffDuty: 0, SleeperBerth: 0, Driving: 0, OnDutyNotDriving: 0 };
  return {
    OffDuty: summary.offDutyHours(from, to),
    SleeperBerth: summary.sleeperHours(from, to),
    Driving: summary.drivingHours(from, to),
    OnDutyNotDriving: summary.onDutyHours(from, to),
  };
}

const largestSpreadRest = 0.03;

/** For the screen: a minute lost in counting whole ones goes to one status, and a full day has its 24 hours. */
export function roundedHoursByStatus(summary: HOSSummary, from: number, to: number): Hours {
  const hours = hoursByStatus(summary, from, to);
  const rest = 24 - Object.values(hours).reduce((sum, some) => sum + some, 0);
  if (Math.abs(rest) <= largestSpreadRest) {
    const receivers = ['OffDuty', 'SleeperBerth', 'OnDutyNotDriving'] as const;
    hours[receivers.find((status) => hours[status] !== 0) ?? 'Driving'] += rest;
  }
  return hours;
}
