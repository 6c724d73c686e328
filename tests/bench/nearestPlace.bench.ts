import { readFileSync } from 'node:fs';
import { around } from 'geokdbush';
import KDBush from 'kdbush';
import { KDTree } from '../../src/location/KDTree.ts';
import { readPlaces } from '../../src/location/placeList.ts';
import type { Comparison } from './run.ts';

function finish<T>(slices: Generator<void, T>): T {
  for (;;) {
    const slice = slices.next();
    if (slice.done) return slice.value;
  }
}

const places = finish(readPlaces(readFileSync('public/us_ca_mx.txt', 'utf8')));

const tree = finish(KDTree.build(places));

const index = new KDBush(places.length);
for (const { longitude, latitude } of places) index.add(longitude, latitude);
index.finish();

// Between the places, where trucks are: a few kilometres off every tenth one.
const positions = places
  .filter((_, number) => number % 10 === 0)
  .map(({ latitude, longitude }) => ({ latitude: latitude + 0.05, longitude: longitude - 0.03 }));

export const comparisons: readonly Comparison[] = [
  {
    name: 'naming 3,900 positions by the nearest of 39,000 places, against geokdbush',
    measured: () => positions.map((position) => tree.nearest(position)),
    against: () => positions.map(({ longitude, latitude }) => around(index, longitude, latitude, 1)[0]),
  },
];
