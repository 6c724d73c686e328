import { expect, test } from 'vitest';
import { Mask } from './mask.ts';

const phone = '(###) ###-####';
const canadian = 'A#A #A#';

/** What the driver does: types a text, edits the box to what stands after "→", or presses Delete ("del →"). */
// biome-ignore format: a table is read by its columns
const cases: [name: string, mask: string, steps: string[], shown: string, value: string][] = [
  ['drops what does not fit', phone, ['5', '5', 'x', '5'], '(555) ___-____', '555'],
  ['is its whole text once it is full', phone, ['5551234567'], '(555) 123-4567', '(555) 123-4567'],
  ['takes a formatted number', phone, ['(555) 123-4567'], '(555) 123-4567', '(555) 123-4567'],
  ['keeps five digits of a longer code', '#####', ['12a3456'], '12345', '12345'],
  ['has no room for small letters', canadian, ['k1a'], '___ ___', ''],
  ['takes the last character away, wherever the caret stands', phone, ['555123', '→(55) 123-____'], '(555) 12_-____', '55512'],
  ['ignores Delete', phone, ['555', 'del →555) ___-____'], '(555) ___-____', '555'],
  ['is emptied as a whole', phone, ['5551234567', '→'], '(___) ___-____', ''],
  ['is replaced as a whole', phone, ['5551234567', '→555 99'], '(555) 99_-____', '55599'],
  ['is replaced by a number that ends alike', phone, ['5551234567', '→(777) 123-4567'], '(777) 123-4567', '(777) 123-4567'],
  ['is replaced by a number that differs in one digit', phone, ['5551234567', '→(555) 123-4568'], '(555) 123-4568', '(555) 123-4568'],
  ['leaves out the country code', phone, ['', '→(+1 555-123-4567___) ___-____'], '(555) 123-4567', '(555) 123-4567'],
  ['leaves out a country code before a number that ends alike', phone, ['5551234567', '→17771234567'], '(777) 123-4567', '(777) 123-4567'],
  ['leaves out a country code that is typed digit by digit', phone, [...'15551234567'], '(555) 123-4567', '(555) 123-4567'],
  ['drops mask characters that mean nothing', '#X#', ['12'], '12', '12'],
];
for (const [name, pattern, steps, shown, value] of cases) {
  test(`a mask ${name}`, () => {
    const mask = new Mask(pattern);
    for (const step of steps) {
      const [before, edited] = step.split('→');
      if (edited === undefined) mask.type(step);
      else mask.accept(edited, before === 'del ');
    }
    expect([mask.shown, mask.value]).toEqual([shown, value]);
  });
}
