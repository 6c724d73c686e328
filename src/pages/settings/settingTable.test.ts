import { describe, expect, test } from 'vitest';
import { type SettingField, shownSettings } from './settingTable.ts';

type Values = Partial<Record<SettingField, string>>;

/** What the fields do not show by `values`, they show by default; in the set-up they begin empty. */
const fieldsShown = (isSetup: boolean, values: Values) => [
  ...shownSettings(isSetup, (field, { byDefault }) => values[field] ?? (isSetup ? null : byDefault)).keys(),
];

describe('the account page shows', () => {
  const always = ['timeZone', 'timeResolution', 'units', 'employmentType'];
  const afterSetup = ['location', 'automaticLogging', 'zeroRecap', 'googleGeocode'];
  const usa = ['regulations', 'hoursOfServiceOption', 'usaRestartOptions'];
  const company = { employmentType: 'Company Driver' };
  const cases: [name: string, values: Values, fields: string[]][] = [
    ['what every driver needs', {}, [...usa, ...always, ...afterSetup]],
    ['USA 2012 as USA 2014', { regulations: 'USA 2012' }, [...usa, ...always, ...afterSetup]],
    [
      'the restart of Alaska',
      { regulations: 'Alaska 2012' },
      ['regulations', 'hoursOfServiceOption', 'alaskaRestartOptions', ...always, ...afterSetup],
    ],
    [
      'no restart for Canada',
      { regulations: 'Canada 2007' },
      ['regulations', 'hoursOfServiceOption', ...always, ...afterSetup],
    ],
    [
      'how miles are paid',
      company,
      [...usa, ...always, 'revenueType', 'revenueIncludeMile', 'revenueRate', ...afterSetup],
    ],
    [
      'how hours are paid',
      { ...company, revenueType: 'Per Hour' },
      [...usa, ...always, 'revenueType', 'revenueIncludeHour', 'revenueHourlyRate', ...afterSetup],
    ],
    [
      'an old way of pay without its rate',
      { ...company, revenueType: 'Per Load' },
      [...usa, ...always, 'revenueType', ...afterSetup],
    ],
    [
      'no logging without positions',
      { location: 'false' },
      [...usa, ...always, 'location', 'zeroRecap', 'googleGeocode'],
    ],
  ];
  for (const [name, values, fields] of cases) {
    test(name, () => expect(fieldsShown(false, values)).toEqual(fields));
  }
});

test('each rule set has its limits, its own key for them, and the default by which it judges', () => {
  const limits = (regulations: string) => {
    const shown = shownSettings(false, (field, { byDefault }) =>
      field === 'regulations' ? regulations : byDefault,
    );
    const { key, options, value } = shown.get('hoursOfServiceOption') ?? {};
    return [key, ...(options ?? []), value];
  };
  expect(limits('USA 2014')).toEqual([
    'HoursOfService',
    '60 Hrs / 7 Days',
    '70 Hrs / 8 Days',
    '70 Hrs / 8 Days',
  ]);
  expect(limits('Alaska 2012')).toEqual([
    'AlaskaHoursOfService',
    '70 Hrs / 7 Days',
    '80 Hrs / 8 Days',
    '80 Hrs / 8 Days',
  ]);
  expect(limits('Canada 2007')).toEqual([
    'CanadaHoursOfService',
    '70 Hrs / 7 Days',
    '120 Hrs / 14 Days',
    '120 Hrs / 14 Days',
  ]);
});

test('the set-up asks for one setting after the other, and then for the pay', () => {
  const values: Values = {};
  const asked: (string | undefined)[] = [];
  const answers: Values = {
    regulations: 'Alaska 2012',
    hoursOfServiceOption: '80 Hrs / 8 Days',
    alaskaRestartOptions: '395.1(h)(1) - Property Carrying Vehicle',
    timeZone: 'US/Alaska',
    timeResolution: '1 Minute',
    units: 'Standard',
    employmentType: 'Company Driver',
    revenueType: 'Per Hour',
  };
  for (const [field, answer] of Object.entries(answers)) {
    asked.push(fieldsShown(true, values).at(-1));
    Object.assign(values, { [field]: answer });
  }
  expect(asked).toEqual(Object.keys(answers));
  expect(fieldsShown(true, values).slice(-2)).toEqual(['revenueIncludeHour', 'revenueHourlyRate']);
});
