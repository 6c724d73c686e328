import { beforeEach, expect, test } from 'vitest';
import { DriverSetting } from '../records/index.ts';
import { DriverSettingManager } from './DriverSettingManager.ts';
import { TestPhone } from './testing/phone.ts';

let phone: TestPhone;
let settings: DriverSettingManager;

beforeEach(() => {
  phone = new TestPhone();
  settings = new DriverSettingManager(phone);
});

const store = (key: string, value: string | null) =>
  phone.daos.DriverSetting.persist(new DriverSetting({ key, value }));

test('what is missing gets its default as soon as the settings are loaded, and nothing else is touched', () => {
  store('revenue.per.mile', '0.5');
  store('revenue.per.hour', 'by agreement');
  store('units.of.measure', null);
  phone.events.fire('CacheLoaded', { entityType: 'another' });
  expect(phone.daos.DriverSetting.findAll()).toHaveLength(3);

  phone.cache.loadAll();
  const stored = phone.daos.DriverSetting.findAll().map(({ key }) => key);
  expect(stored.length).toBeGreaterThan(3);
  expect(new Set(stored).size).toBe(stored.length);
  const keys = ['revenue.per.mile', 'revenue.per.hour', 'units.of.measure', 'HoursOfService'] as const;
  expect(keys.map((key) => settings.getSetting(key))).toEqual([
    '0.5',
    'by agreement',
    'Standard',
    '70 Hrs / 8 Days',
  ]);
  expect(phone.cache.driverSetting('HoursOfService')).toMatchObject({
    driverAccountId: '77',
    lastModified: phone.clock.now(),
  });
});

test('a missing setting reads as the fallback, one without a value as none', () => {
  expect(settings.getSetting('time.resolution', '15 Minute')).toBe('15 Minute');
  settings.setSetting('time.resolution', null);
  expect(settings.getSetting('time.resolution', '15 Minute')).toBeNull();
  expect(settings.getBoolean('time.resolution', true)).toBeNull();
});

test.each([
  ['TRUE', true, 7],
  ['yes', false, 7],
  ['0.35', false, 0.35],
  ['', false, 7],
])('the stored text "%s" reads as %s and as %d', (text, boolean, number) => {
  settings.setSetting('revenue.per.mile', text);
  expect(settings.getBoolean('revenue.per.mile')).toBe(boolean);
  expect(settings.getNumber('revenue.per.mile', 7)).toBe(number);
});

test('a setting that cannot be stored keeps its value, and the caller knows', () => {
  expect(settings.setSetting('units.of.measure', 'Metric')).toBe(true);
  phone.storage.changesLeft = 0;
  expect(settings.setSetting('units.of.measure', 'Standard')).toBe(false);
  expect([settings.isMetricUnits(), settings.distanceUnit()]).toEqual([true, 'KM']);
});
