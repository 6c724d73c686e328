/*
 * Checks the nearest-place search against a plain scan of every distance, then pins which of
 * several identical places wins and which inputs give null. Each test first drains the build
 * generator, and the answers compared are positions in the list given to it.
 */
import { expect, test } from 'vitest';
import { Random } from '../platform/testing/Random.ts';
import { type Coordinates, distanceMeters } from './distance.ts';
import { KDTree } from './KDTree.ts';

const at = (latitude: number, longitude: number): Coordinates => ({ latitude, longitude });

function build(places: Coordinates[]): KDTree {
  const steps = KDTree.build(places);
  // The tree is the generator's return value, which a for-of loop would discard, so the steps are
  // taken by hand.
  for (;;) {
    const step = steps.next();
    if (step.done) return step.value;
  }
}

test('the nearest place is the one that a search through all of them finds', () => {
  const random = new Random(1).next;
  const anywhere = () => at(14 + random() * 60, -170 + random() * 120);
  const places = Array.from({ length: 3000 }, anywhere);
  const tree = build(places);
  for (let query = 0; query < 500; query++) {
    const position = anywhere();
    const distances = places.map((place) => distanceMeters(position, place));
    expect(tree.nearest(position)).toBe(distances.indexOf(Math.min(...distances)));
  }
});

test('of places at the same spot the search keeps the same one as ever', () => {
  // Sorted by the list, the upper middle is the root and what follows it is searched first on a tie.
  const here = at(43, -79);
  expect(build([here, here]).nearest(here)).toBe(1);
  expect(build([here, here, here]).nearest(here)).toBe(2);
  // Root is 2; the right half, 3 to 4, has its middle at 4, which is met first and kept.
  expect(build([here, here, here, here, here]).nearest(here)).toBe(4);
});

test('without places, or without a position, there is no nearest one', () => {
  expect(build([]).nearest(at(43, -79))).toBeNull();
  expect(build([at(43, -79)]).nearest(at(Number.NaN, -79))).toBeNull();
});
