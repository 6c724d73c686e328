import type { DistanceUnit } from '../hos/odometers.ts';
import { usaSettings } from '../hos/usa.ts';
import type { Clock } from '../platform/clock.ts';
import { DriverSetting } from '../records/index.ts';
import type { AccountService } from './AccountService.ts';
import type { LogCache } from './cache/LogCache.ts';
import type { AppEvents } from './events.ts';
import type { StillToCome } from './StillToCome.ts';

/** Every driver has these. Where one is missing it is written, in this order. */
export const defaults = {
  HoursOfService: usaSettings.limits.byDefault,
  RestartOption: usaSettings.restart.byDefault,
  'government.regulations': 'USA 2014',
  DrivingValidationEnabled: 'true',
  OnDutyValidationEnabled: 'true',
  RealTimeLoggingValue: 'true',
  ZeroRecapOption: 'false',
  'tracking.location': 'true',
  'automatic.logging': 'Semi-Auto',
  'units.of.measure': 'Standard',
  'revenue.type': 'Per Load',
  'revenue.per.hour': '20',
  'revenue.per.mile': '0.35',
  'revenue.per.hour.include': 'All onduty hours',
  'revenue.per.mile.include': 'All Miles/Km.',
  'google.geocode': 'true',
} as const;

export type SettingKey =
  | keyof typeof defaults
  // Who reads these brings a default along.
  | 'AlaskaHoursOfService'
  | 'AlaskaRestartOption'
  | 'CanadaHoursOfService'
  | 'revenue.employment.type'
  | 'terminal.timezone'
  | 'time.resolution';

const decimal = /^\s*[-+]?(\d+\.?\d*|\.\d+)(e[-+]?\d+)?\s*$/i;

/** What it needs of the other services. */
interface SettingSurroundings {
  readonly clock: Clock;
  readonly events: AppEvents;
  readonly cache: Pick<LogCache, 'driverSetting' | 'add' | 'update'>;
  readonly account: Pick<AccountService, 'getLocalUser'>;
  readonly toCome: Pick<StillToCome, 'has'>;
}

/** The driver's settings, which are records like all others: the server and the driver's other phones have them too. */
export class DriverSettingManager {
  readonly #with: SettingSurroundings;

  constructor(surroundings: SettingSurroundings) {
    this.#with = surroundings;
    surroundings.events.on('CacheLoaded', ({ entityType }) => {
      if (entityType === DriverSetting.type) this.#writeMissingDefaults();
    });
  }

  /** `fallback` is for a setting that doesn't exist; one without a value gives null. */
  getSetting(key: SettingKey, fallback: string | null = null): string | null {
    const setting = this.#with.cache.driverSetting(key);
    return setting ? setting.value : fallback;
  }

  getBoolean(key: SettingKey, fallback: boolean | null = null): boolean | null {
    const text = this.getSetting(key, fallback === null ? null : `${fallback}`);
    return text === null ? null : text.toLowerCase() === 'true';
  }

  /** A text that is no number counts as missing. */
  getNumber(key: SettingKey, fallback: number | null = null): number | null {
    const text = this.getSetting(key);
    return text !== null && decimal.test(text) ? Number(text) : fallback;
  }

  /** Whether the setting has been stored. If not, the old value holds. */
  setSetting(key: SettingKey, value: string | null): boolean {
    const { account, cache, clock, toCome } = this.#with;
    // The server's value would replace it without a word.
    if (toCome.has('settings')) return false;
    const known = cache.driverSetting(key);
    try {
      const setting = known?.copy() ?? new DriverSetting({ key });
      setting.value = value;
      setting.lastModified = clock.now();
      if (known) {
        cache.update(setting);
      } else {
        setting.driverAccountId = account.getLocalUser()?.accountId ?? null;
        cache.add(setting);
      }
      return true;
    } catch (error) {
      console.error('Failed save driver setting.', error);
      return false;
    }
  }

  isMetricUnits(): boolean {
    return this.getSetting('units.of.measure', defaults['units.of.measure']) !== 'Standard';
  }
  distanceUnit(): DistanceUnit {
    return this.isMetricUnits() ? 'KM' : 'MILE';
  }
  weightUnit(): 'LBS' | 'KG' {
    return this.isMetricUnits() ? 'KG' : 'LBS';
  }
  volumeUnit(): 'GALLON' | 'LITER' {
    return this.isMetricUnits() ? 'LITER' : 'GALLON';
  }

  #writeMissingDefaults(): void {
    for (const [key, value] of Object.entries(defaults) as [SettingKey, string][]) {
      if (this.getSetting(key) === null) this.setSetting(key, value);
    }
  }
}
