import { expect, test } from '@playwright/test';
import { openModules } from './modules.ts';

const cases: [name: string, html: string, problem: string | null][] = [
  ['a field that is there', '<div><b data-field="city"></b></div>', null],
  ['the root itself', '<div data-field="city"></div>', null],
  ['a missing field', '<div></div>', 'LoadForm: field "city" of LoadForm.html is missing.'],
  [
    'a name that stands twice',
    '<div><b data-field="city"></b><i data-field="city"></i></div>',
    'LoadForm: field "city" of LoadForm.html is there twice.',
  ],
  [
    'a component that nobody defined',
    '<div><ion-range data-field="city"></ion-range></div>',
    'LoadForm: field "city" of LoadForm.html needs <ion-range>, which is not defined.',
  ],
  ['two roots', '<div></div><div></div>', 'LoadForm.html must have one root element, not 2.'],
  [
    'a row that has the same field',
    '<div data-field="city"></div><template><b data-field="load"><i data-field="city"></i></b></template>',
    null,
  ],
];

test('a template that does not fit its page is named with the field', async ({ page }) => {
  await openModules(page);
  for (const [name, html, problem] of cases) {
    const found = await page.evaluate(async (html) => {
      const { plain, Template } = await import('../../src/ui/binder.ts');
      const { Owner } = await import('../../src/ui/owner.ts');
      try {
        new Template('LoadForm', html).bind(new Owner(), { city: plain });
        return null;
      } catch (error) {
        return (error as Error).message;
      }
    }, html);
    expect(found, name).toBe(problem);
  }
});

test('what an owner started ends with it, the latest first, whatever fails', async ({ page }) => {
  await openModules(page);
  const ended = await page.evaluate(async () => {
    const { Owner } = await import('../../src/ui/owner.ts');
    const ended: string[] = [];
    const owner = new Owner();
    const late = owner.debounce(1, () => ended.push('timer'));
    owner.own(() => ended.push('first'));
    owner.own(() => {
      throw new Error('broken');
    });
    owner.own(() => ended.push('forgotten'))();
    owner.own(() => ended.push('last'));
    late();
    owner.end();
    late();
    owner.own(() => ended.push('too late'));
    await new Promise((passed) => setTimeout(passed, 20));
    return ended;
  });
  expect(ended).toEqual(['last', 'first', 'too late']);
});
