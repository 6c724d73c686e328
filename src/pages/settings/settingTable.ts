import { offeredRegulations, ruleSettings } from '../../hos/ruleSets.ts';
import { defaults, type SettingKey } from '../../services/DriverSettingManager.ts';
import { terminalZones } from '../../time/terminalZones.ts';
import { deviceZone } from '../../time/zones.ts';

export interface Setting {
  readonly key: SettingKey;
  /** What a list offers; rates and switches have none. */
  readonly options?: readonly string[];
  /** Shown where nothing is stored. */
  readonly byDefault: string;
}

/** What the fields before it show decides about many a setting: which one it is, or whether there is one at all. */
type Row = Setting | ((shown: Readonly<Record<string, string | null>>) => Setting | null);

const restartOf =
  (key: SettingKey): Row =>
  ({ regulations }) => {
    const { restart } = ruleSettings(regulations ?? null);
    return restart?.key === key ? restart : null;
  };
const paid =
  (how: string, setting: Setting): Row =>
  ({ revenueType }) =>
    revenueType === how ? setting : null;

/** Without these there is no log. The set-up asks for one after the other. */
const required = {
  regulations: {
    key: 'government.regulations',
    options: offeredRegulations,
    byDefault: defaults['government.regulations'],
  },
  hoursOfServiceOption: ({ regulations }) => ruleSettings(regulations ?? null).limits,
  usaRestartOptions: restartOf('RestartOption'),
  alaskaRestartOptions: restartOf('AlaskaRestartOption'),
  timeZone: () => ({ key: 'terminal.timezone', options: terminalZones, byDefault: deviceZone() }),
  timeResolution: { key: 'time.resolution', options: ['1 Minute', '15 Minute'], byDefault: '15 Minute' },
  units: {
    key: 'units.of.measure',
    options: ['Standard', 'Metric'],
    byDefault: defaults['units.of.measure'],
  },
  employmentType: {
    key: 'revenue.employment.type',
    options: ['Owner Operator', 'Company Driver'],
    byDefault: 'Owner Operator',
  },
} satisfies Record<string, Row>;

const pay = {
  revenueType: ({ employmentType }) =>
    employmentType === 'Company Driver'
      ? { key: 'revenue.type', options: ['Per Hour', 'Per Mi/Km.'], byDefault: 'Per Mi/Km.' }
      : null,
  revenueIncludeHour: paid('Per Hour', {
    key: 'revenue.per.hour.include',
    options: ['All onduty hours', 'Driving hours only'],
    byDefault: defaults['revenue.per.hour.include'],
  }),
  revenueIncludeMile: paid('Per Mi/Km.', {
    key: 'revenue.per.mile.include',
    options: ['All Miles/Km.', 'Loaded Miles/Km. only'],
    byDefault: defaults['revenue.per.mile.include'],
  }),
  revenueRate: paid('Per Mi/Km.', { key: 'revenue.per.mile', byDefault: defaults['revenue.per.mile'] }),
  revenueHourlyRate: paid('Per Hour', { key: 'revenue.per.hour', byDefault: defaults['revenue.per.hour'] }),
} satisfies Record<string, Row>;

const afterSetup = {
  location: { key: 'tracking.location', byDefault: defaults['tracking.location'] },
  automaticLogging: ({ location }) =>
    location === 'true'
      ? {
          key: 'automatic.logging',
          options: ['Manual', 'Semi-Auto', 'Automatic'],
          byDefault: defaults['automatic.logging'],
        }
      : null,
  zeroRecap: { key: 'ZeroRecapOption', byDefault: defaults.ZeroRecapOption },
  googleGeocode: { key: 'google.geocode', byDefault: defaults['google.geocode'] },
} satisfies Record<string, Row>;

export type SettingField = keyof (typeof required & typeof pay & typeof afterSetup);
export interface ShownSetting extends Setting {
  readonly value: string | null;
}

/** The settings that there are for a driver, by the fields that show them. `read` tells what a field shows. */
export function shownSettings(
  isSetup: boolean,
  read: (field: SettingField, setting: Setting) => string | null,
): ReadonlyMap<SettingField, ShownSetting> {
  const shown = new Map<SettingField, ShownSetting>();
  const values: Record<string, string | null> = {};
  const rows: Record<string, Row> = isSetup
    ? { ...required, ...pay }
    : { ...required, ...pay, ...afterSetup };
  for (const [name, row] of Object.entries(rows)) {
    const field = name as SettingField;
    const setting = typeof row === 'function' ? row(values) : row;
    if (setting === null) continue;
    const value = read(field, setting);
    values[field] = value;
    shown.set(field, { ...setting, value });
    if (isSetup && value === null && field in required) break;
  }
  return shown;
}
