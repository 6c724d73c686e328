import { expect, test } from 'vitest';
import { badgesShown } from './violationStrip.ts';

test.each([
  [7, 245, 7],
  [7, 175, 3],
  [7, 70, 0],
  [7, 35, -1],
])('of %i violations a strip of %i px shows %i', (count, width, shown) => {
  expect(badgesShown(count, width)).toBe(shown);
});
