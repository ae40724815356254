/** How fast a map opens, answers a click and follows the hand, with every card unfolded. */
import './canvas/canvasBench.ts';
import { openCanvasPage } from './canvasPage.ts';

/** Milliseconds that each map may take. */
const BUDGETS = [
  { nodes: 1_000, firstPicture: 100, click: 10, frame: 8 },
  { nodes: 5_000, firstPicture: 400, click: 25, frame: 10 },
  { nodes: 20_000, firstPicture: 1_500, click: 80, frame: 16 },
];

export async function benchCanvas(): Promise<void> {
  const { browser, url, close } = await openCanvasPage();
  try {
    for (const budget of BUDGETS) {
      const page = await browser.newPage({ viewport: { width: 1400, height: 900 } });
      await page.goto(url);
      const figures = await page.evaluate((count) => canvasBench.measure(count), budget.nodes);
      await page.close();
      const line = (name: 'firstPicture' | 'click' | 'frame') =>
        `${figures[name].toFixed(1)} ms of ${budget[name]}${figures[name] > budget[name] ? ' (TOO SLOW)' : ''}`;
      console.log(`canvas, ${budget.nodes} cards:`);
      console.log(`  nodes arrived → first picture: ${line('firstPicture')}`);
      console.log(`  click → first glide frame: ${line('click')}`);
      console.log(`  pan, zoom or glide frame: ${line('frame')}`);
      console.log(`  frames in a second at rest: ${figures.framesAtRest}`);
    }
  } finally {
    await close();
  }
}
