import { type ConstantOf, enumeration } from './enumeration.ts';
import { constant, date, goesWith, record, text } from './record.ts';

export const ViolationType = enumeration(
  'com.kovrelin.transportation.ui.client.hos.ViolationType',
  'Driving',
  'DrivingBreak',
  'Speed',
  'OnDutyDay',
  'OnDutyWeekDay',
  'OnDutyWeekHour',
  'Info',
  'RecordExpiration',
  'Rule',
  'Record',
);
export type ViolationType = ConstantOf<typeof ViolationType>;

/** One violation or notice of the hours-of-service checks. */
export class DefaultViolationMessage extends record(
  'com.kovrelin.transportation.ui.client.hos.DefaultViolationMessage',
  {
    violation_start_time: date(),
    violation_end_time: date(),
    message: text(),
    short_message: text(),
    violation_type: constant(ViolationType),
    violationStartTimezone: text(goesWith('violation_start_time')),
    violationEndTimezone: text(goesWith('violation_end_time')),
  },
) {}
