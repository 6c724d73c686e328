import { expect, test } from 'vitest';
import { RegionTables } from './regions.ts';

test('neighbours exist for US states only, and always both ways', () => {
  expect(RegionTables.neighbours('TX')).toEqual(['AR', 'LA', 'NM', 'OK']);
  for (const code of ['ON', 'PR', 'AA', 'QE', 'constructor', null]) {
    expect(RegionTables.neighbours(code)).toBeNull();
  }
  for (const code of RegionTables.usStates().keys()) {
    for (const neighbour of RegionTables.neighbours(code) ?? []) {
      expect(RegionTables.neighbours(neighbour), `${neighbour} borders on ${code}`).toContain(code);
    }
  }
});

test.each([
  ['QE', 'MX'],
  ['CA', 'US'],
  ['MX', 'MX'],
  ['ON', 'CA'],
  ['ZZ', null],
  [null, null],
])('region %s lies in %s', (code, country) => {
  expect(RegionTables.countryOfRegion(code)).toBe(country);
});

test.each([
  ['Quebec', 'QE'],
  ['Queretaro', 'QE'],
  ['Texas', 'TX'],
  ['texas', null],
  ['NAYARIT', 'NA'],
  ['Nayarit', null],
  [null, null],
])('the region named %s has the code %s', (name, code) => {
  expect(RegionTables.codeForName(name)).toBe(code);
});

test('the US and Canadian codes are 72, and a caller may change its map', () => {
  const codes = RegionTables.usStates();
  for (const [code, name] of RegionTables.canadianProvinces()) codes.set(code, name);
  expect(codes.size).toBe(72);
  expect(RegionTables.usStates().size).toBe(59);
});
