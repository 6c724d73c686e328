import type { DefaultViolationMessage } from '../records/DefaultViolationMessage.ts';
import type { DutyEvent, Stretch } from './duty.ts';

/** The driver's settings; the fallback stands in for one that was never stored. */
export interface Settings {
  getSetting(key: string, fallback: string): string | null;
}

/** A setting stored without a value counts as its default. */
export function isOn(settings: Settings, key: string, byDefault: boolean): boolean {
  const value = settings.getSetting(key, String(byDefault));
  return value ? value.toLowerCase() === 'true' : byDefault;
}

/** The same, with every limit switched on. */
export const withAllLimits = (settings: Settings): Settings => ({
  getSetting: (key, fallback) =>
    key === 'DrivingValidationEnabled' || key === 'OnDutyValidationEnabled'
      ? 'true'
      : settings.getSetting(key, fallback),
});

/** One of the driver's settings that shape a rule set. */
interface RuleSetting {
  readonly key: string;
  readonly options: readonly string[];
  readonly byDefault: string;
}

/** What the driver chooses under a rule set: limits, and in some countries what a restart takes. */
export interface RuleSettings {
  readonly limits: RuleSetting;
  readonly restart: RuleSetting | null;
}

/** The rules of one country and year as data. What only one has is a function in one of the lists. */
export interface RuleSet {
  readonly drivingLimitHours: number;
  readonly onDutyWindowHours: number;
  readonly cycleDays: number;
  readonly cycleHours: number;
  readonly zeroRecap: boolean;
  /** A break of this length opens a new duty period; null when none ever does. */
  readonly resetHours: number | null;
  readonly splitPair: SplitPair | null;
  readonly periodChecks: readonly PeriodCheck[];
  readonly dayChecks: readonly DayCheck[];
  /** Null while the driver has on-duty validation switched off. */
  readonly cycle: CycleRule | null;
  readonly notices: NoticeTexts;
}

/** Two shorter breaks that count as one reset together. */
export interface SplitPair {
  canBePart(rest: Stretch, day: JudgedDay): boolean;
  /** What counts of the two breaks, or null when they don't make a pair. */
  pair(first: Stretch, second: Stretch, day: JudgedDay): readonly [first: Stretch, second: Stretch] | null;
}

export interface CycleRule {
  readonly text: string;
  /** Null: the hours of the last days count, whatever breaks there were. */
  readonly restart: RestartRule | null;
  /** The first of those days then reads as the last restart. */
  readonly windowIsRestart: boolean;
  readonly checks: readonly DayCheck[];
}

export interface RestartRule {
  readonly hours: number;
  /** A break that still runs today counts only once it has really lasted long enough. */
  readonly inRealTime: boolean;
  /** What this break needs beyond those hours, in minutes. */
  extraMinutes(rest: Stretch, day: JudgedDay): number;
  /** The restart that counts, of those earned, in the order of their starts. */
  choose(earned: readonly Stretch[]): Stretch | null;
  readonly notice: { readonly text: string; readonly hasZone: boolean };
}

interface NoticeTexts {
  /** The exception that the driver's settings put in force. */
  readonly exception: string | null;
  readonly reset: { readonly text: string; readonly hasZone: boolean };
  readonly periodStart: string;
  readonly windowEnd: { readonly text: string; readonly hasZone: boolean };
  /** A longer window that some days allow to those who set out on them. */
  readonly longWindow: {
    readonly hours: number;
    readonly text: string;
    isAllowed(day: JudgedDay, dutyStart: number): boolean;
  } | null;
  /** The break whose notices stand beside those of the latest reset. */
  firstBreak(day: JudgedDay): Stretch | null;
}

/** What the checks look at: a day, with all that is known of the days before it. */
export interface JudgedDay {
  readonly start: number;
  /** 23:59:59.999 */
  readonly end: number;
  readonly zone: string | null;
  readonly now: number;
  readonly judgedUntil: number;
  /** Oldest first, the last one closing the day with the status in force. */
  readonly events: readonly DutyEvent[];
  /** When the driver's own events begin. */
  readonly firstKnown: number;
  readonly drives: readonly Stretch[];
  readonly berths: readonly Stretch[];
  /** To the end of the day, as if a running one went on. */
  readonly breaks: readonly Stretch[];
  /** Only what has been taken of them by the end of the judgement. */
  readonly breaksTaken: readonly Stretch[];
}

export interface Reset {
  readonly start: number;
  readonly end: number;
  readonly minutes: number;
  /** Both parts of a split one. */
  readonly parts: readonly [first: Stretch, second: Stretch] | null;
  /** Where the duty period begins that it opens. */
  readonly periodStart: number;
}

/** From one reset to the end of the next. */
export interface Period {
  /** Null for the time before the first reset, which counts from the first work. */
  readonly opening: Reset | null;
  readonly start: number;
  readonly end: number;
}

export type PeriodCheck = (day: JudgedDay, period: Period) => DefaultViolationMessage[];
export type DayCheck = (day: JudgedDay) => DefaultViolationMessage[];
