import { expect, type Locator, test } from '@playwright/test';
import { drag, onGraph, type Point, timeHandle } from './gestures.ts';
import { openModules } from './modules.ts';

// The pictures are kept with the results of the run, to be looked at.
test.use({ deviceScaleFactor: 3 });
test.beforeEach(({ page }) => openModules(page));

/** The colours down one line of the canvas's own pixels, as runs: "255,255,255 × 12". Places are in CSS pixels. */
const coloursDown = (canvas: Locator, [x, top]: Point, height: number) =>
  canvas.evaluate(
    (element: HTMLCanvasElement, [x, top, height]) => {
      const scale = element.width / element.clientWidth;
      const pixels = element.getContext('2d')?.getImageData(x * scale, top * scale, 1, height * scale).data;
      const runs: [colour: string, length: number][] = [];
      for (let index = 0; pixels && index < pixels.length; index += 4) {
        const colour = pixels.slice(index, index + 3).join();
        const last = runs.at(-1);
        if (last?.[0] === colour) last[1]++;
        else runs.push([colour, 1]);
      }
      return runs.map(([colour, length]) => `${colour} × ${length}`);
    },
    [x, top, height] as const,
  );

test('a day with a violation, on a phone and on a tablet', async ({ page }, info) => {
  await page.setViewportSize({ width: 390, height: 290 });
  await page.evaluate(async () => void (await import('./logGraphs.ts')).showLogDay());
  const totals = page.locator('.daily-summary');
  await expect(totals).toHaveText('OF0.50SB11.00DR11.50ON1.00');
  await page.screenshot({ path: info.outputPath('phone.png') });
  // Two CSS pixels of line are six of the screen's, with no blur beside them.
  const line = await coloursDown(page.locator('canvas'), [10, 80], 10);
  expect(line).toContain('74,135,238 × 6');
  expect(line).toHaveLength(3);

  await page.setViewportSize({ width: 720, height: 290 });
  await expect(totals.getByText('11.50')).toBeHidden();
  await page.screenshot({ path: info.outputPath('tablet.png') });
});

/** Alone on the page, the graph begins here. */
const top = 20;

test('a day is corrected by finger and mouse', async ({ page }, info) => {
  await page.setViewportSize({ width: 390, height: 225 });
  const editor = await page.evaluateHandle(async () => (await import('./logGraphs.ts')).showEditor());
  const day = () => editor.evaluate(({ day }) => day());
  const selected = () => editor.evaluate(({ selected }) => selected());
  const hasViolation = () => editor.evaluate(({ hasViolation }) => hasViolation());
  const at = (hour: number, row: number) => onGraph(hour, row, top);
  const handle = (hour: number) => timeHandle(hour, top);
  const besideGrid = (row: number): Point => [370, at(0, row)[1]];
  expect(await day()).toBe('SB 00:00, ON 05:00, DR 05:30, ON 09:30, DR 10:00');
  expect(await hasViolation()).toBe(true);
  await page.screenshot({ path: info.outputPath('before.png') });

  await drag(page, [besideGrid(3), besideGrid(2), besideGrid(0)]);
  expect(await selected()).toBe('OF 09:30');
  expect(await hasViolation()).toBe(false);
  await drag(page, [handle(9.5), handle(9), handle(8.1)]);
  expect(await selected()).toBe('OF 08:00');
  await page.screenshot({ path: info.outputPath('after.png') });

  await drag(page, [handle(8), handle(7)], 'touchCancel');
  await drag(page, [handle(4), handle(6)]);
  expect(await selected()).toBe('OF 07:00');

  await page.touchscreen.tap(handle(7)[0] + 15, handle(7)[1]);
  expect(await selected()).toBe('OF 07:00');

  // The mouse lets go of the handle inside the grid, where a click would add a change.
  await page.mouse.move(...handle(7));
  await page.mouse.down();
  await page.mouse.move(...at(9, 1), { steps: 3 });
  await page.mouse.up();
  expect(await day()).toBe('SB 00:00, ON 05:00, DR 05:30, OF 09:00, DR 10:00');

  await page.touchscreen.tap(...at(14, 3));
  await expect.poll(selected).toBe('ON 14:00');
});

test('the printable sheet keeps every change above the signature', async ({ page }, info) => {
  await page.setViewportSize({ width: 612, height: 792 });
  const sheet = page.locator('canvas');
  const texts = await page.evaluate(async () => {
    const texts: string[] = [];
    const { fillText } = CanvasRenderingContext2D.prototype;
    CanvasRenderingContext2D.prototype.fillText = function (text, ...place) {
      texts.push(text);
      fillText.call(this, text, ...place);
    };
    await (await import('./logGraphs.ts')).showLogSheet();
    return texts;
  });
  await sheet.screenshot({ path: info.outputPath('sheet.png') });
  // By the clock of the home terminal.
  const changes = '12:00 am, 05:30 am, 06:00 am, 10:30 am, 11:00 am, 04:00 pm, 04:30 pm, 06:30 pm';
  expect(texts.filter((text) => /^\d\d:\d\d [ap]m$/.test(text)).join(', ')).toBe(changes);

  await page.evaluate(async () => {
    const deliveries = `SB 4:00 ${'DR 0:30 ON 0:15 '.repeat(20)} SB 5:00`;
    await (await import('./logGraphs.ts')).showLogSheet(deliveries, 2);
  });
  await sheet.screenshot({ path: info.outputPath('many-changes.png') });
  expect(await sheet.evaluate(({ width, height }: HTMLCanvasElement) => [width, height])).toEqual([612, 792]);
  // Beside the signature, from the last line of the table to that of the certification.
  expect(await coloursDown(sheet, [500, 710], 39)).toEqual(['255,255,255 × 39']);
  expect((await coloursDown(sheet, [500, 370], 340)).length).toBeGreaterThan(2 * 42);
});

test('rings and timeline of the dashboard', async ({ page }, info) => {
  const dashboard = await page.evaluateHandle(async () => (await import('./logGraphs.ts')).showDashboard());
  const rows = page.locator('.timeline-row');
  await expect(rows.nth(0)).toHaveText(
    /SB\s*Weatherford, OK\s*Mon, Oct 12, 12:00 AM CDT\s*State Line\s*Trip End/,
  );
  await expect(rows.nth(2)).toContainText('<b>Nowhere</b>, NM');
  await expect(rows.nth(3)).toContainText('Location Unknown');
  // The weighing has no icon but uses up its place; there is no room for a third record.
  await expect(rows.nth(1).getByRole('button', { name: 'Fueling' })).toHaveCount(1);
  await page.getByRole('button', { name: 'Trip End' }).tap();
  await rows.nth(0).locator('ion-item').tap();
  expect(await dashboard.evaluate(({ tapped }) => tapped)).toEqual(['TripLogEvent', 'Weatherford']);
  await page.screenshot({ path: info.outputPath('dashboard.png'), fullPage: true });
});
