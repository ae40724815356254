import { describe, expect, it } from 'vitest';
import type { TextSelection } from '../markdown/model.ts';
import { fetchSlideLayouter } from '../markdown/slideLayouter.ts';
import { testNode } from '../node.fixture.ts';
import { useSquareFont } from '../text/measurer.fixture.ts';
import { cardTextRegions } from './areas.ts';
import { askBubbleRect, flashcardPillRect, flashcardPillText, sourceIconRect } from './badges.ts';
import { actionRowsHeight, cardActionButtons } from './buttons.ts';
import { pageTicks } from './controls.ts';
import { measureExpandedCard } from './measure.ts';
import { cardPagerLayout } from './pager.ts';
import { type CardUiState, createCardUiState } from './state.ts';

await fetchSlideLayouter();

useSquareFont();

describe('action buttons', () => {
  const node = testNode({ title: '甲', description: '# 一\n\n正文' });
  const state: CardUiState = {
    ...createCardUiState(),
    cardActions: ['play-deck', 'play-page', 'recall', 'animation', 'narration'],
  };
  const labels = (recall: boolean) => {
    const measure = measureExpandedCard(node, 0, state);
    return cardPagerLayout(node, measure, state, 0, recall)?.actions.map((action) => action.label);
  };

  it('offer the recall only when it is allowed, with the card as high as ever', () => {
    expect(labels(true)).toEqual(['全卡播放', '单页播放', '主动回想', '动画演示', '口播稿 ▸']);
    expect(labels(false)).toEqual(['全卡播放', '单页播放', '动画演示', '口播稿 ▸']);
    expect(actionRowsHeight(node.id, state, 0, 680)).toBe(34 + 12);
  });

  it('wrap into rows on a narrow card, and are only those that are asked for', () => {
    const narrow = { ...state, expandedWidth: 240 };
    const measure = measureExpandedCard(node, 0, narrow);
    const pager = cardPagerLayout(node, measure, narrow, 0, true)!;
    expect(pager.pills.length).toBeGreaterThan(1);
    for (const pill of pager.pills) expect(pill.x + pill.w).toBeLessThanOrEqual(240 - 16);
    expect(cardActionButtons(node.id, { ...state, cardActions: ['narration'] }, 0, true)).toHaveLength(1);
    expect(cardPagerLayout(node, measure, createCardUiState())).toMatchObject({ pills: [], actions: [] });
  });
});

it('page ticks stand in the middle, or share a track that is too short', () => {
  expect(pageTicks({ x: 0, w: 100 }, 3, 0)).toEqual([
    { x: 30.5, w: 15 },
    { x: 51.5, w: 6 },
    { x: 63.5, w: 6 },
  ]);
  const crowded = pageTicks({ x: 0, w: 100 }, 20, 4);
  expect(crowded[4]).toEqual({ x: 21, w: 3 });
  expect(crowded[19]!.x + crowded[19]!.w).toBeLessThan(100);
});

it('the flashcard count and the document icon lie at the card edges', () => {
  const node = testNode({ pos_x: 100, pos_y: 50, source_doc: 'a.pdf' });
  const measure = measureExpandedCard(node, 0, createCardUiState());
  expect(flashcardPillText(100)).toBe('闪卡 99+');
  expect(flashcardPillRect(node, measure, 0)).toBeNull();
  const pill = flashcardPillRect(node, measure, 3)!;
  expect([pill.x + pill.w, pill.y]).toEqual([170, 41]);
  expect(sourceIconRect(node, measure)).toEqual({ x: 170, y: 72, w: 16, h: 16 });
});

describe('the ask bubble', () => {
  // Above and left of the map's origin, where most branches of a map lie.
  const node = testNode({ title: '甲', description: '一段话\n\n二段话\n\n三段话', pos_x: -900, pos_y: -700 });
  const state = createCardUiState();
  const measure = measureExpandedCard(node, 0, state);
  const bubble = (height: number) => {
    const selection: TextSelection = {
      nodeId: '1',
      pageIndex: 0,
      region: 'slide',
      anchor: { line: 2, ch: 3 },
      focus: { line: 2, ch: 0 },
    };
    return askBubbleRect(node, { ...measure, height }, selection)!;
  };

  it('lies below the selected text, or above it where the card ends', () => {
    const line = cardTextRegions(node, measure, 0)[0]!;
    const top = line.y + line.layout.lineBoxes[2]!.y;
    expect(bubble(measure.height)).toMatchObject({ y: top + 21 + 4, h: 22 });
    expect(bubble(measure.height).x).toBeGreaterThan(node.pos_x);
    expect(bubble(top + 30 - node.pos_y).y).toBe(top - 22 - 4);
  });
});
