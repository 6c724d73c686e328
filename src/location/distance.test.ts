/*
 * Walks once around the compass in steps of 22.5 degrees. Cosine serves as latitude and sine as
 * longitude, so angle 0 is north and 90 is east.
 */
import { expect, test } from 'vitest';
import { compassDirection } from './distance.ts';

test('each of the sixteen sectors has its direction', () => {
  const directions = Array.from({ length: 16 }, (_, sector) => {
    const angle = (sector * 22.5 * Math.PI) / 180;
    const position = { latitude: Math.cos(angle), longitude: Math.sin(angle) };
    return compassDirection(position, { latitude: 0, longitude: 0 });
  });
  expect(directions.join(' ')).toBe('N NNE NE ENE E ESE SE SSE S SSW SW WSW W WNW NW NNW');
});
