/**
 * How fast a map opens, answers a click and follows the hand, with every card unfolded. Beside each time stands its ratio
 * to drawing the same cards on a bare canvas in the same run, which holds on every machine and when it is busy.
 */
import './canvas/canvasBench.ts';
import type { Figures } from './canvas/canvasBench.ts';
import { openCanvasPage } from './canvasPage.ts';

const LINES = {
  firstPicture: 'nodes arrived → first picture',
  click: 'click → first glide frame',
  fold: 'all folded → first glide frame',
  unfold: 'all unfolded → first glide frame',
  frame: 'pan, zoom or glide frame',
} satisfies Partial<Record<keyof Figures, string>>;

/** Ratios that no map should exceed: two to three times the usual ones, since a busy machine disturbs these too. */
const LIMITS = [
  { nodes: 1_000, firstPicture: 20, click: 4, fold: 2, unfold: 4, frame: 1.5 },
  { nodes: 5_000, firstPicture: 15, click: 3, fold: 1, unfold: 3, frame: 0.6 },
  { nodes: 20_000, firstPicture: 15, click: 3, fold: 1, unfold: 4, frame: 0.4 },
];

export async function benchCanvas(): Promise<void> {
  const { browser, url, close } = await openCanvasPage();
  try {
    for (const limits of LIMITS) {
      const page = await browser.newPage({ viewport: { width: 1400, height: 900 } });
      await page.goto(url);
      const figures = await page.evaluate((count) => canvasBench.measure(count), limits.nodes);
      await page.close();
      console.log(`canvas, ${limits.nodes} cards, ${figures.bare.toFixed(1)} ms on a bare canvas:`);
      for (const name of Object.keys(LINES) as (keyof typeof LINES)[]) {
        const ratio = figures[name] / figures.bare;
        const verdict = ratio > limits[name] ? ' (TOO SLOW)' : '';
        console.log(`  ${LINES[name]}: ${figures[name].toFixed(1)} ms, ${ratio.toFixed(2)} ×${verdict}`);
      }
      console.log(`  frames in a second at rest: ${figures.framesAtRest}`);
    }
  } finally {
    await close();
  }
}
