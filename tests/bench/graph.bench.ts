import { BenchPhone } from './browser.ts';
import type { Comparison } from './run.ts';

const phone = await BenchPhone.start();
export const close = () => phone.close();

const graphs = await phone.import<typeof import('../browser/logGraphs.ts')>('/tests/browser/logGraphs.ts');
const redraw = await graphs.evaluateHandle(({ showLogDay }) => {
  const draw = showLogDay();
  const context = document.querySelector('canvas')?.getContext('2d');
  return () => {
    draw();
    // Until somebody looks, the browser only notes what to draw.
    context?.getImageData(0, 0, 1, 1);
  };
});

const frames = 10;

export const comparisons: readonly Comparison[] = [
  {
    name: `redrawing the graph of a day ${frames} times, against ${frames} frames of the screen`,
    measured: () =>
      redraw.evaluate((redraw, frames) => {
        for (let frame = 0; frame < frames; frame++) redraw();
      }, frames),
    against: () =>
      phone.page.evaluate(async (frames) => {
        for (let frame = 0; frame < frames; frame++) await new Promise(requestAnimationFrame);
      }, frames),
  },
];
