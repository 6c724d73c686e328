import { expect, test } from 'vitest';
import { Mask } from './mask.ts';

const phone = '(###) ###-####';
const canadian = 'A#A #A#';

/**
 * What the driver does: types or pastes a text, or edits the box to what stands after "→" by typing, Backspace or Delete.
 * The caret is then at "|" or, where the phone fills in a whole text, at its end.
 */
const inputTypes = { '': 'insertText', 'back ': 'deleteContentBackward', 'del ': 'deleteContentForward' };
// biome-ignore format: a table is read by its columns
const cases: [name: string, mask: string, steps: string[], shown: string, value: string][] = [
  ['drops what does not fit', phone, ['5', '5', 'x', '5'], '(555) ___-____', '555'],
  ['is its whole text once it is full', phone, ['5551234567'], '(555) 123-4567', '(555) 123-4567'],
  ['takes a formatted number', phone, ['(555) 123-4567'], '(555) 123-4567', '(555) 123-4567'],
  ['keeps five digits of a longer code', '#####', ['12a3456'], '12345', '12345'],
  ['takes small letters for capitals', canadian, [...'k1a0b1'], 'K1A 0B1', 'K1A 0B1'],
  ['takes the last character away, wherever the caret stands', phone, ['555123', 'back →(55|) 123-____'], '(555) 12_-____', '55512'],
  ['ignores Delete', phone, ['555', 'del →|555) ___-____'], '(555) ___-____', '555'],
  ['is emptied as a whole', phone, ['5551234567', '→'], '(___) ___-____', ''],
  ['is replaced as a whole', phone, ['5551234567', '→555 99'], '(555) 99_-____', '55599'],
  ['is replaced by a number that ends alike', phone, ['5551234567', '→(777) 123-4567'], '(777) 123-4567', '(777) 123-4567'],
  ['is replaced by a number that differs in one digit', phone, ['5551234567', '→(555) 123-4568'], '(555) 123-4568', '(555) 123-4568'],
  ['leaves out the country code', phone, ['', '→(+1 555-123-4567|___) ___-____'], '(555) 123-4567', '(555) 123-4567'],
  ['leaves out a country code before a number that ends alike', phone, ['5551234567', '→17771234567'], '(777) 123-4567', '(777) 123-4567'],
  ['leaves out a country code that is typed digit by digit', phone, [...'15551234567'], '(555) 123-4567', '(555) 123-4567'],
  ['waits for the last digit after a country code', phone, [...'1555123456'], '(155) 512-3456', '1555123456'],
  ['is replaced by a whole number that is pasted behind the first digits', phone, ['555', '7771234567'], '(777) 123-4567', '(777) 123-4567'],
  ['keeps its place when an area code is typed over', phone, ['5551234567', '→(7|) 123-4567', '0'], '(70_) 123-4567', '701234567'],
  ['keeps its place when digits are typed over by one of them', phone, ['5551234567', '→(55|) 123-4567'], '(55_) 123-4567', '551234567'],
  ['keeps its place when an area code is typed over by its last digit', phone, ['5145550123', '→(4|) 555-0123', '3', '8'], '(438) 555-0123', '(438) 555-0123'],
  ['takes back what was typed over', phone, ['5551234567', '→(7|) 123-4567', 'back →(|__) 123-4567'], '(___) 123-4567', '1234567'],
  ['is whole again with another area code', phone, ['5551234567', '→(7|) 123-4567', '0', '7'], '(707) 123-4567', '(707) 123-4567'],
  ['is open behind more than was selected', phone, ['5551234567', '→(7778|) 123-4567'], '(777) 8__-____', '7778'],
  ['drops mask characters that mean nothing', '#X#', ['12'], '12', '12'],
];
for (const [name, pattern, steps, shown, value] of cases) {
  test(`a mask ${name}`, () => {
    const mask = new Mask(pattern);
    for (const step of steps) {
      const typed = `${mask.shown.slice(0, mask.caret)}${step}|${mask.shown.slice(mask.caret)}`;
      const [key = '', edited = typed] = step.split('→');
      const [before = '', behind = ''] = edited.split('|');
      mask.accept(before + behind, before.length, inputTypes[key as keyof typeof inputTypes] ?? 'insertText');
    }
    expect([mask.shown, mask.value]).toEqual([shown, value]);
  });
}
