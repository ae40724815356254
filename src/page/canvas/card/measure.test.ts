/*
 * Checks the sizes of closed and open cards, and that measures and laid-out pages are reused only
 * as long as nothing they depend on has changed. The slide layouter is loaded and a font of square
 * letters is set up before the tests run, so widths can be worked out by hand from the number of
 * letters. The tests of open cards share one node with a deck of two pages, the second with a
 * chart, a simulation and narration, and most pass a fresh UI state. The positions of areas and
 * buttons are compared with the measured height, so that layout and measuring can't drift apart.
 */
import { beforeAll, describe, expect, it } from 'vitest';
import { serializeDeck } from '../../../shared/deck.ts';
import { fetchSlideLayouter } from '../markdown/slideLayouter.ts';
import { testNode } from '../node.fixture.ts';
import { useSquareFont } from '../text/measurer.fixture.ts';
import { setActiveThemeName } from '../theme.ts';
import { cardTextRegions, slideFrameRect } from './areas.ts';
import { measureCollapsedCard, measureExpandedCard } from './measure.ts';
import type { ExpandedCardMeasure } from './model.ts';
import { cardPagerLayout } from './pager.ts';
import { type CardUiState, createCardUiState, setExpandedCardWidth, toggleNarration } from './state.ts';

// Without the layouter an open card is measured as a closed one, and the tests of open cards would
// get no pages.
await fetchSlideLayouter();

beforeAll(useSquareFont);

const chart = { type: 'bar', labels: ['a'], series: [{ name: '', values: [1] }] };
const description = serializeDeck([
  { title: '一', body: '第一页' },
  { title: '二', body: '第二页\n\n再一段', steps: [{ say: '讲', chart, simulation: '<p>' }] },
]);

describe('a closed card', () => {
  // Letters are as wide as their font size: six of 15 and the padding of 32 give 122, and a score
  // adds 40. Seventeen would need 255 where 248 are free, so 16 stay on the first line and the
  // card is 272 wide. The score leaves only 208, so there 14 letters already wrap after 13.
  it.each([
    ['nothing', {}, 80, 20],
    ['a score only', { recall_score: 5 }, 80, 20],
    ['a title', { title: '一二三四五六' }, 122, 41],
    ['a score beside the title', { title: '一二三四五六', recall_score: 5 }, 162, 41],
    ['a title of two lines', { title: '一'.repeat(17) }, 272, 62],
    ['a title that wraps earlier for its score', { title: '一'.repeat(14), recall_score: 5 }, 267, 62],
    ['a summary', { title: '一', content: '一二三四五六七八' }, 132, 64],
  ])('with %s', (_, fields, width, height) => {
    expect(measureCollapsedCard(testNode(fields))).toMatchObject({ width, height });
  });

  it('is measured once for its texts, wherever the card moves', () => {
    const node = testNode({ title: '甲', content: '乙' });
    const measure = measureCollapsedCard(node);
    expect(measureCollapsedCard({ ...node, pos_x: 5 })).toBe(measure);
    // The id is the same, so only the changed text can make the card be measured again.
    expect(measureCollapsedCard({ ...node, content: '乙丙丁戊己' }).width).toBeGreaterThan(measure.width);
  });
});

describe('an open card', () => {
  const node = testNode({ title: '甲', description, pos_x: 100, pos_y: 50 });
  const open = (page: number, state = createCardUiState()) =>
    measureExpandedCard(node, page, state) as ExpandedCardMeasure;

  it('stays a plain card without a deck', () => {
    const plain = testNode({ title: '甲' });
    expect(measureExpandedCard(plain, 0, createCardUiState())).toBe(measureCollapsedCard(plain));
  });

  it('has only its texts when the deck has no slides', () => {
    // The height of 41 is one title line of 21 within its padding. The narration action adds
    // nothing, since a deck without slides has no buttons.
    const empty = testNode({ title: '甲', description: '{"__deck":9}' });
    const state: CardUiState = { ...createCardUiState(), cardActions: ['narration'] };
    const measure = measureExpandedCard(empty, 0, state);
    expect(measure).toMatchObject({ width: 680, height: 41, descriptionPageCount: 0 });
    expect(slideFrameRect(empty, measure, 0)).toBeNull();
  });

  it('holds its areas one below the other, up to its bottom', () => {
    const state: CardUiState = { ...createCardUiState(), cardActions: ['narration'] };
    toggleNarration(node.id, state);
    for (const page of [0, 1]) {
      const measure = open(page, state);
      const frame = slideFrameRect(node, measure, page)!;
      const [slide, narration] = cardTextRegions(node, measure, page);
      const pager = cardPagerLayout(node, measure, state, page, true)!;
      expect(frame.y).toBe(pager.bar.y + 32);
      expect(slide!.y + slide!.h + 11).toBe(frame.y + frame.h);
      // The 36 are the gap of 10 above the box, its padding of 10 and its heading of 16.
      expect(narration!.y).toBe(frame.y + frame.h + 36);
      expect(pager.pills[0]!.y).toBe(narration!.y + narration!.h + 10 + 12);
      expect(pager.pills.at(-1)!.y + 34).toBe(node.pos_y + measure.height - 10);
    }
  });

  it('makes room for the bands of the page that it shows', () => {
    const state = createCardUiState();
    // The key joins node and page, so only the second page gets an animation band.
    state.animPending.add(`${node.id}:1`);
    const bands = 210 + 8 + (210 + 8) + (20 + 8);
    const measure = open(1, state);
    expect(slideFrameRect(node, measure, 1)!.h).toBe(bands + measure.descriptionPages[1]!.totalHeight + 22);
    // An index past the end shows the last page.
    expect(open(7, state).height).toBe(measure.height);
    expect(open(0, state).height).toBeLessThan(measure.height - bands);
  });

  it('keeps its laid-out pages until its width or the theme changes', () => {
    const state = createCardUiState();
    const pages = open(0, state).descriptionPages;
    expect(open(1, state).descriptionPages).toBe(pages);
    setActiveThemeName('dark');
    expect(open(0, state).descriptionPages).not.toBe(pages);
    // The theme is shared by the whole module, so it must be set back for what follows.
    setActiveThemeName('light');
    // The result tells whether the width changed: 1000 leaves it as it was, and 500.4 is kept as
    // 500, so 500 after it changes nothing.
    expect([1000, 100, 500.4, 500].map((width) => setExpandedCardWidth(width, state))).toEqual([
      false,
      true,
      true,
      false,
    ]);
    expect(open(0, state).width).toBe(500);
    expect(open(0, state).descriptionPages).not.toBe(pages);
  });
});
