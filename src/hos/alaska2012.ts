import { drivingLimit, elapsedLimit } from './checks.ts';
import { isOn, type RuleSet, type RuleSettings, type Settings } from './RuleSet.ts';

const propertyOption = '395.1(h)(1) - Property Carrying Vehicle';
const propertyCarrying = {
  reset: { text: '10 Hour Off Duty Reset', hasZone: true },
  periodStart: 'Start Of 20 Hour On Duty Period In Day',
  windowEnd: { text: '20th Hour On Duty in Day - 395.1(h)(ii)', hasZone: true },
};
const vehicles = new Map<string, { resetHours: number; notices: typeof propertyCarrying }>([
  [propertyOption, { resetHours: 10, notices: propertyCarrying }],
  [
    '395.1(h)(2) - Passenger Carrying Vehicle',
    {
      resetHours: 8,
      notices: {
        reset: { text: '8 Hour Off Duty Reset', hasZone: true },
        periodStart: 'Start Of 15 Hour On Duty Period In Day',
        windowEnd: { text: '15th Hour On Duty in Day - 395.5(a)(2)', hasZone: true },
      },
    },
  ],
]);

const seventyHours = '70 Hrs / 7 Days';
const eightyHours = '80 Hrs / 8 Days';

export const alaskaSettings = {
  limits: { key: 'AlaskaHoursOfService', options: [seventyHours, eightyHours], byDefault: eightyHours },
  restart: { key: 'AlaskaRestartOption', options: [...vehicles.keys()], byDefault: propertyOption },
} as const satisfies RuleSettings;

export function alaska2012(settings: Settings): RuleSet {
  // An option that names neither vehicle leaves the driver without any reset.
  const vehicle = vehicles.get(
    settings.getSetting(alaskaSettings.restart.key, propertyOption) ?? propertyOption,
  );
  const resetHours = vehicle?.resetHours ?? null;
  const isSeventyHours = settings.getSetting(alaskaSettings.limits.key, eightyHours) === seventyHours;
  const checksOnDuty = isOn(settings, 'OnDutyValidationEnabled', true);
  return {
    drivingLimitHours: 15,
    onDutyWindowHours: 20,
    cycleDays: isSeventyHours ? 7 : 8,
    cycleHours: isSeventyHours ? 70 : 80,
    zeroRecap: false,
    resetHours,
    splitPair: null,
    periodChecks: [
      ...(isOn(settings, 'DrivingValidationEnabled', true)
        ? [drivingLimit(15, 'Violation: 15 Hrs driving 395.1(h)(i) Alaska')]
        : []),
      ...(checksOnDuty ? [elapsedLimit(20, 'Violation: 20 Hrs on duty 395.1(h)(ii) Alaska')] : []),
    ],
    dayChecks: [],
    cycle: checksOnDuty
      ? {
          text: isSeventyHours
            ? 'Violation: 70 Hrs on duty 395.1(h)(iii) Alaska'
            : 'Violation: 80 Hrs on duty 395.1(h)(iv) Alaska',
          restart: null,
          windowIsRestart: true,
          checks: [],
        }
      : null,
    notices: {
      ...(vehicle?.notices ?? propertyCarrying),
      exception: null,
      longWindow: null,
      firstBreak: (day) => day.breaksTaken.find(({ minutes }) => minutes >= (resetHours ?? 0) * 60) ?? null,
    },
  };
}
