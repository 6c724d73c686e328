/*
 * Runs one table of texts through `readNumber` twice, under an English and a French language tag,
 * with only the device plugin mocked. `learnLanguage` has to run after the tag is set and before
 * the first text is read.
 */
import { expect, test, vi } from 'vitest';
import { learnLanguage } from '../../platform/device.ts';
import { readNumber } from './readNumber.ts';

/**
 * Hoisted because `vi.mock` moves above the imports, and its factory reads this object.
 */
const phone = vi.hoisted(() => ({ language: '' }));
vi.mock('@capacitor/device', () => ({
  Device: { getLanguageTag: async () => ({ value: phone.language }) },
}));

const none = Number.NaN;
/**
 * In French "57,125" has its comma swapped for a point and gives 57.125; in English the comma
 * parts thousands, hence 57125.
 */
const cases: [text: string, english: number | null, french: number | null][] = [
  ['', null, null],
  ['412538', 412538, 412538],
  ['57.125', 57.125, 57.125],
  ['57,125', 57125, 57.125],
  ['98,40', none, 98.4],
  ['0,350', none, 0.35],
  [',5', none, 0.5],
  ['-0.5', -0.5, -0.5],
  ['1,250.50', 1250.5, 1250.5],
  ['1.250,50', none, 1250.5],
  ['1\u202f250,50', none, 1250.5],
  ['412 538', 412538, 412538],
  ['1,250,000', 1250000, 1250000],
  ['1,250 000', none, none],
  ['12 miles', none, none],
  ['.', none, none],
];
test.each([
  ['en-CA', 1],
  ['fr-CA', 2],
] as const)('numbers are read as a driver means them whose phone speaks %s', async (language, column) => {
  phone.language = language;
  await learnLanguage();
  expect(cases.map(([text]) => [text, readNumber(text)])).toEqual(cases.map((row) => [row[0], row[column]]));
});
