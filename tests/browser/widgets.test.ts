import { expect, type Locator, type Page, test } from '@playwright/test';
import { drag, paste } from './gestures.ts';
import { openModules } from './modules.ts';

test.beforeEach(async ({ context, page }) => {
  await context.grantPermissions(['clipboard-read', 'clipboard-write']);
  await openModules(page);
  await page.evaluate(async () => {
    const { showWidgets } = await import('./widgets.ts');
    globalThis.shown = showWidgets();
  });
});

const row = (page: Page, field: string) => page.locator(`[data-field="${field}"]`);
const box = (page: Page, field: string) => row(page, field).locator('input');
const tapButton = (page: Page, name: string) => page.getByRole('button', { name, exact: true }).tap();
const changes = (page: Page) => page.evaluate(() => globalThis.shown.changes);

/** What a row opens has the focus as soon as it has come up, and not before. */
const chooserIsUp = (page: Page) => expect(page.locator('ion-modal')).toBeFocused();

/** Turns a wheel by a key. It counts where it has stopped only a quarter of a second later, whatever was pressed since. */
async function turn(wheel: Locator, key: string): Promise<void> {
  // Listens before the key is pressed: a wheel may stop at once.
  const turned = await wheel.evaluateHandle((wheel) => ({
    counted: new Promise((counted) => {
      wheel.addEventListener('scrollend', () => setTimeout(counted, 300), { once: true });
    }),
  }));
  await wheel.press(key);
  await turned.evaluate(({ counted }) => counted);
}

/** The button inside an item, which takes the focus of a row that opens something. */
const opener = (page: Page, field: string) => row(page, field).locator('button').first();

test('a time is chosen by touch and keyboard, and only "Done" takes it over', async ({ page }) => {
  for (const [button, time] of [
    ['Cancel', 'Tue, Oct 13, 2026 04:15 PM'],
    ['Done', 'Tue, Oct 13, 2026 05:15 PM'],
  ] as const) {
    await row(page, 'time').tap();
    const hours = page.getByRole('slider', { name: 'Select an hour' });
    await chooserIsUp(page);
    await turn(hours, 'ArrowUp');
    await expect(hours).toHaveAttribute('aria-valuetext', '5');
    await tapButton(page, button);
    await expect(page.locator('ion-modal')).toHaveCount(0);
    await expect(row(page, 'time')).toContainText(time);
  }
  expect(await changes(page)).toEqual(['time']);
});

test('the wheels open at the minute of a value, which chosen again is no change', async ({ page }) => {
  await page.evaluate(() => {
    const { time } = globalThis.shown.fields;
    time.value = Temporal.PlainDateTime.from('2026-10-13T16:15:07.120456');
    time.min = time.max = null;
  });
  await row(page, 'time').tap();
  await expect(page.getByRole('slider', { name: 'Select a date' })).toHaveAttribute(
    'aria-valuetext',
    'Tue, Oct 13',
  );
  await chooserIsUp(page);
  const minutes = page.getByRole('slider', { name: 'Select a minute' });
  await turn(minutes, 'ArrowUp');
  await turn(minutes, 'ArrowDown');
  await expect(minutes).toHaveAttribute('aria-valuetext', '15');
  await tapButton(page, 'Done');
  await expect(page.locator('ion-modal')).toHaveCount(0);
  expect(await changes(page)).toEqual([]);
});

test('"Done" waits for wheels that still roll', async ({ page }) => {
  await row(page, 'time').tap();
  await expect(page.locator('ion-modal.show-modal')).toBeInViewport();
  await page.getByRole('slider', { name: 'Select a minute' }).evaluate(async (wheel) => {
    wheel.scrollBy({ top: 3 * 34, behavior: 'smooth' });
    await new Promise((drawn) => setTimeout(drawn, 100));
    document.querySelector<HTMLElement>('.chooser header ion-button:last-child')?.click();
  });
  await expect(row(page, 'time')).toContainText('04:18 PM');
});

test('a date without a latest one may lie in the next ten years', async ({ page }) => {
  await row(page, 'hired').tap();
  const years = page.locator('ion-datetime .year-column ion-picker-column-option');
  // On the phone, another year may have begun.
  const year = await page.evaluate(() => new Date().getFullYear());
  await expect(years.last()).toHaveText(`${year + 10}`);
});

test('the days to choose from have dates, as the phone may have another "Today" than the home terminal', async ({
  page,
}) => {
  await page.clock.setFixedTime('2026-10-14T09:00:00+09:00');
  await row(page, 'time').tap();
  const days = page.locator('ion-datetime .date-column ion-picker-column-option');
  await expect(days).toHaveText(['Tue, Oct 13', 'Wed, Oct 14']);
});

test('on a small phone what a row opens fits side by side, also with large letters', async ({ page }) => {
  await page.setViewportSize({ width: 360, height: 640 });
  await page.evaluate(() => {
    document.documentElement.style.fontSize = '150%';
    globalThis.shown.fields.time.label = 'Deauthorization Date:';
  });
  await row(page, 'time').tap();
  for (const name of ['Cancel', 'Done', 'AM', 'PM']) {
    const button = page.locator('.chooser').getByRole('button', { name, exact: true });
    await expect(button).toBeInViewport({ ratio: 1 });
  }
});

test('the last day of a range outlasts the way of the first one into another month', async ({ page }) => {
  await page.evaluate(() => {
    const { days } = globalThis.shown.fields;
    const [min, day, max] = ['2026-12-19', '2027-01-02', '2027-01-03'].map((text) =>
      Temporal.PlainDate.from(text),
    );
    Object.assign(days, { min, max, value: { start: day, end: day } });
  });
  await row(page, 'days').tap();
  const first = page.locator('ion-datetime').first();
  const lastDays = page.locator('ion-datetime').last().locator('.day-column');
  for (const [wheel, option, date] of [
    ['year', '2026', /^2026-12-19/],
    ['day', '30', /^2026-12-30/],
  ] as const) {
    await first.locator(`.${wheel}-column ion-picker-column-option`, { hasText: option }).tap();
    await expect.poll(() => first.evaluate(({ value }: HTMLIonDatetimeElement) => value)).toMatch(date);
    // On a busy phone, a wheel that the app turns says on its way that it has stopped.
    await lastDays.evaluate((wheel: HTMLIonPickerColumnElement) =>
      wheel.setValue(wheel.querySelector('ion-picker-column-option')?.value),
    );
  }
  await tapButton(page, 'Done');
  await expect(row(page, 'days')).toContainText('12/30/2026 - 01/02/2027');
});

test('pasted dates and times count within their limits', async ({ page }) => {
  const cases = [
    ['time', 'Wed, Oct 14, 2026 09:05 AM', 'Wed, Oct 14, 2026 09:05 AM'],
    ['time', 'Thu, Oct 15, 2026 09:05 AM', 'Wed, Oct 14, 2026 09:05 AM'],
    ['time', 'tomorrow', 'Wed, Oct 14, 2026 09:05 AM'],
    ['hired', '02/28/2025', '02/28/2025'],
    ['days', '10/07/2026 - 10/14/2026', '10/07/2026 - 10/14/2026'],
    ['days', '10/06/2026 - 10/14/2026', '10/07/2026 - 10/14/2026'],
    ['rate', '3.5', '3.50'],
  ] as const;
  for (const [field, text, shown] of cases) {
    await paste(page, opener(page, field), text);
    await expect(row(page, field)).toContainText(shown);
  }
});

test('a picked day begins on the clock of the phone or of the zone that is meant', async ({ page }) => {
  const instants = await page.evaluate(() => {
    const { hired, time } = globalThis.shown.fields;
    const picked = [hired.getDate(), hired.getDate('America/Chicago'), time.getDateTime('America/Chicago')];
    hired.value = time.value = null;
    return [...picked, hired.getDate(), time.getDateTime('America/Chicago')];
  });
  expect(instants).toEqual([
    Date.parse('2026-10-13T00:00+09:00'),
    Date.parse('2026-10-13T00:00-05:00'),
    Date.parse('2026-10-13T16:15-05:00'),
    null,
    null,
  ]);
});

test('in an hour that comes twice, a time that is corrected stays in the same one', async ({ page }) => {
  const instants = await page.evaluate(() => {
    const { time } = globalThis.shown.fields;
    time.value = Temporal.PlainDateTime.from('2026-11-01T01:45');
    const before = Date.parse('2026-11-01T01:40-06:00');
    return [time.getDateTime('America/Chicago'), time.getDateTime('America/Chicago', before)];
  });
  expect(instants).toEqual([Date.parse('2026-11-01T01:45-05:00'), Date.parse('2026-11-01T01:45-06:00')]);
});

test('a choice is told once, and only if it is another one', async ({ page }) => {
  const choose = async (option: string | null, button: string) => {
    await row(page, 'status').tap();
    if (option) await page.getByRole('radio', { name: option, exact: true }).tap();
    await tapButton(page, button);
    await expect(page.locator('ion-modal')).toHaveCount(0);
  };
  await choose('Sleeper Berth', 'Cancel');
  await choose(null, 'Done');
  await choose('Off Duty', 'Done');
  expect(await changes(page)).toEqual([]);
  await choose('On Duty Not Driving', 'Done');
  await expect(row(page, 'status')).toContainText('On Duty Not Driving');
  await choose('None', 'Done');
  expect(await changes(page)).toEqual(['status', 'status']);
  expect(await page.evaluate(() => globalThis.shown.fields.status.value)).toBeNull();
  await expect(row(page, 'state')).toContainText('Quebec');
});

test('a rate is chosen in dollars and cents', async ({ page }) => {
  await row(page, 'rate').tap();
  await chooserIsUp(page);
  const dollars = page.getByRole('slider', { name: 'Dollars' });
  await turn(dollars, 'ArrowUp');
  await expect(dollars).toHaveAttribute('aria-valuetext', '2');
  await expect(page.getByRole('slider', { name: 'Cents' })).toHaveAttribute('aria-valuetext', '.25');
  await tapButton(page, 'Done');
  await expect(row(page, 'rate')).toContainText('2.25');
});

test('a long list opens where the present choice stands', async ({ page }) => {
  await row(page, 'state').tap();
  await expect(page.getByRole('radio', { name: 'Quebec' })).toBeInViewport();
});

test('who chooses by keyboard goes on where he was', async ({ page }) => {
  await opener(page, 'status').focus();
  await page.keyboard.press('Enter');
  await expect(page.getByRole('dialog', { name: 'Status' })).toBeVisible();
  await chooserIsUp(page);
  for (const key of ['Tab', 'Tab', 'Tab', 'ArrowDown']) await page.keyboard.press(key);
  // For a frame the choice before can still be reached, faster than by any hand.
  await expect(page.getByRole('radio', { name: 'Off Duty' })).toHaveAttribute('tabindex', '-1');
  for (const key of ['Shift+Tab', 'Enter']) await page.keyboard.press(key);
  await expect(row(page, 'status')).toContainText('Sleeper Berth');
  await expect(opener(page, 'status')).toBeFocused();
});

test('a masked box takes keys, corrections and pastes through its mask', async ({ page }) => {
  const phone = box(page, 'phone');
  await phone.tap();
  await page.keyboard.type('55x5123');
  await expect(phone).toHaveValue('(555) 123-____');
  await page.keyboard.press('Home');
  await page.keyboard.press('Delete');
  await expect(phone).toHaveValue('(555) 123-____');
  await page.keyboard.press('End');
  await page.keyboard.press('Backspace');
  await expect(phone).toHaveValue('(555) 12_-____');
  // As a soft keyboard does it: no key presses, only text.
  await page.keyboard.insertText('9');
  await expect(phone).toHaveValue('(555) 129-____');
  await page.keyboard.press('Control+a');
  await paste(page, phone, '+1 (505) 555-0199');
  await expect(phone).toHaveValue('(505) 555-0199');
  await page.keyboard.press('Control+a');
  await paste(page, phone, '(707) 555-0199');
  await expect(phone).toHaveValue('(707) 555-0199');
  await page.keyboard.press('Control+a');
  await page.keyboard.press('Backspace');
  await expect(phone).toHaveValue('(___) ___-____');
  expect(await page.evaluate(() => globalThis.shown.fields.phone.value)).toBeNull();
});

test('numbers are read as a driver means them', async ({ page }) => {
  const read = async (text: string) => {
    await box(page, 'odometer').fill(text);
    return page.evaluate(() => {
      const { problem, value } = globalThis.shown.fields.odometer;
      return [value, problem];
    });
  };
  expect(await read('412,538.5')).toEqual([412538.5, null]);
  expect(await read(' ')).toEqual([null, null]);
  expect(await read('1,5')).toEqual([null, '"1,5" is not a number.']);
  expect(await read('12 miles')).toEqual([null, '"12 miles" is not a number.']);
});

test('a signature is drawn with a finger, while the page stands still', async ({ page }) => {
  const isEmpty = () => page.evaluate(() => globalThis.shown.signature.isEmpty);
  const pad = page.getByRole('img', { name: 'Signature' });
  await pad.scrollIntoViewIfNeeded();
  expect(await isEmpty()).toBe(true);
  const { x, y, width, height } = (await pad.boundingBox()) as NonNullable<
    Awaited<ReturnType<Locator['boundingBox']>>
  >;
  await drag(
    page,
    [0.2, 0.3, 0.5, 0.7].map((part) => [x + width * part, y + height * part]),
  );
  expect(await isEmpty()).toBe(false);
  const image = await page.evaluate(async () => {
    const image = new Image();
    image.src = globalThis.shown.signature.image;
    await image.decode();
    return { address: image.src, width: image.width, height: image.height };
  });
  expect(image.address).toMatch(/^data:image\/png;/);
  // The strokes and their margin, not the whole pad.
  expect(image.width).toBeCloseTo(0.5 * width + 16, -1);
  expect(image.height).toBeCloseTo(0.5 * height + 16, -1);
  expect(
    await page.locator('ion-content').evaluate((content: HTMLIonContentElement) => content.scrollY),
  ).toBe(false);
  await page.evaluate(() => globalThis.shown.owner.end());
  expect(
    await page.locator('ion-content').evaluate((content: HTMLIonContentElement) => content.scrollY),
  ).toBe(true);
});

test('a row is swiped open, and its button acts', async ({ page }) => {
  const load = row(page, 'load');
  await load.scrollIntoViewIfNeeded();
  const { x, y, width } = (await load.boundingBox()) as NonNullable<
    Awaited<ReturnType<Locator['boundingBox']>>
  >;
  await page.mouse.move(x + width - 20, y + 20);
  await page.mouse.down();
  await page.mouse.move(x + 60, y + 22, { steps: 10 });
  await page.mouse.up();
  await row(page, 'delete').click();
  expect(await changes(page)).toEqual(['deleted']);
});
