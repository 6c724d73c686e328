import type { Locator, Page } from '@playwright/test';

export type Point = readonly [x: number, y: number];

/** Leads a finger over the screen until it is lifted, or until the phone takes the touch away. */
export async function drag(
  page: Page,
  path: readonly Point[],
  end: 'touchEnd' | 'touchCancel' = 'touchEnd',
): Promise<void> {
  // A page that has just come up takes no touches yet.
  await page.waitForFunction(() => !document.querySelector('.shield'));
  const phone = await page.context().newCDPSession(page);
  for (const [index, [x, y]] of path.entries()) {
    const type = index === 0 ? 'touchStart' : 'touchMove';
    await phone.send('Input.dispatchTouchEvent', { type, touchPoints: [{ x, y }] });
  }
  // A finger lifted in full swing would be a fling, and the browser ignores the tap after one.
  await page.waitForTimeout(100);
  await phone.send('Input.dispatchTouchEvent', { type: end, touchPoints: [] });
}

/** Needs the permissions "clipboard-read" and "clipboard-write". */
export async function paste(page: Page, into: Locator, text: string): Promise<void> {
  await page.evaluate((text) => navigator.clipboard.writeText(text), text);
  await into.focus();
  await page.keyboard.press('Control+v');
}

// The graph on which a day is corrected, on a phone 390 px wide

const graphTop = 56 + 24 + 20;
const hourWidth = (390 - 16 - 51) / 24;
const rowHeight = 38.75;

/** The handle below the graph, when it holds a change of that hour. */
export const timeHandle = (hour: number, top = graphTop): Point => [
  16 + hour * hourWidth,
  top + 4 * rowHeight + 30,
];

/** A moment in the row of a status, counted from that of off duty. */
export const onGraph = (hour: number, row: number, top = graphTop): Point => [
  16 + hour * hourWidth,
  top + (row + 0.5) * rowHeight,
];
