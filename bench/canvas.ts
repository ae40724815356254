/**
 * How fast a map opens, answers a click and follows the hand, with every card unfolded: in ratios to drawing the same cards
 * on a bare canvas in the same run, which hold on every machine and when it is busy.
 */
import './canvas/canvasBench.ts';
import type { Figures } from './canvas/canvasBench.ts';
import { openCanvasPage } from './canvasPage.ts';

const SIZES = [1_000, 5_000, 20_000];

/** With ratios that no map of these sizes should exceed: two to three times the usual ones, for a busy machine. */
const LINES = {
  firstPicture: ['nodes arrived → first picture', [20, 15, 15]],
  click: ['click → first glide frame', [4, 3, 3]],
  fold: ['all folded → first glide frame', [2, 1, 1]],
  unfold: ['all unfolded → first glide frame', [4, 3, 4]],
  frame: ['pan, zoom or glide frame', [1.5, 0.6, 0.4]],
} as const;

export async function benchCanvas(): Promise<void> {
  const { browser, url, close } = await openCanvasPage();
  try {
    const measured: Figures[] = [];
    for (const size of SIZES) {
      const page = await browser.newPage({ viewport: { width: 1400, height: 900 } });
      await page.goto(url);
      measured.push(await page.evaluate((count) => canvasBench.measure(count), size));
      await page.close();
    }
    console.log(`Maps of ${SIZES.join(', ')} cards, beside the same cards on a bare canvas`);
    for (const name of Object.keys(LINES) as (keyof typeof LINES)[]) {
      const [what, limits] = LINES[name];
      const ratios = measured.map((figures) => figures[name] / figures.bare);
      const verdict = ratios.some((ratio, i) => ratio > limits[i]!) ? `  over ${limits.join(', ')} ×` : '';
      const shown = ratios.map((ratio) => `${ratio.toFixed(1)} ×`.padStart(9)).join('');
      console.log(`  ${what.padEnd(46)}${shown}${verdict}`);
    }
    const atRest = measured.reduce((sum, { framesAtRest }) => sum + framesAtRest, 0);
    if (atRest > 0) console.log(`  ${atRest} frames are drawn while nothing moves`);
  } finally {
    await close();
  }
}
