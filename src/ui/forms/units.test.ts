import { expect, test } from 'vitest';
import { unitOfTyped } from './units.ts';

type Reading = [odometer: number | null, unit: string | null];

test.each<[name: string, before: Reading, typed: number, present: string, unit: string]>([
  ['a corrected digit stays in miles after a change of units', [412_400, 'MILE'], 412_510, 'KM', 'MILE'],
  ['what the truck shows in kilometres is in kilometres', [411_000, 'MILE'], 661_442, 'KM', 'KM'],
  ['so is what lies nearer to them', [411_000, 'MILE'], 540_000, 'KM', 'KM'],
  ['a corrected digit stays in kilometres, too', [661_442, 'KM'], 661_542, 'MILE', 'KM'],
  ['a first reading has the unit of the settings', [null, null], 412_400, 'KM', 'KM'],
  ['so has one over a reading without a unit', [412_400, null], 412_510, 'KM', 'KM'],
])('%s', (_name, [before, unitBefore], typed, present, unit) => {
  expect(unitOfTyped(typed, before, unitBefore, present)).toBe(unit);
});
