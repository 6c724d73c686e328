import { type ConstantOf, enumeration } from './enumeration.ts';

export const DutyStatus = enumeration(
  'com.kovrelin.transportation.assets.data.log.DutyStatus',
  'OffDuty',
  'SleeperBerth',
  'Driving',
  'OnDutyNotDriving',
);
export type DutyStatus = ConstantOf<typeof DutyStatus>;

const statusTexts: Record<DutyStatus, { short: string; long: string; title: string; icon: string }> = {
  OffDuty: { short: 'OF', long: 'OFF DUTY', title: 'Off Duty', icon: 'armchair' },
  SleeperBerth: { short: 'SB', long: 'SLEEPER', title: 'Sleeper', icon: 'bed' },
  Driving: { short: 'DR', long: 'DRIVING', title: 'Driving', icon: 'steering-wheel' },
  OnDutyNotDriving: { short: 'ON', long: 'ON DUTY', title: 'On Duty', icon: 'briefcase' },
};

export const shortStatus = (status: DutyStatus | null) => (status ? statusTexts[status].short : 'NU');
export const longStatus = (status: DutyStatus | null) => (status ? statusTexts[status].long : 'NOT SET');
/** As lists and headings write it. */
export const statusTitle = (status: DutyStatus | null) => (status ? statusTexts[status].title : '');
/** The name of an icon of the app's icon set. */
export const statusIcon = (status: DutyStatus) => statusTexts[status].icon;
