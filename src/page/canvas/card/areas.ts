/** Where the areas of an open card lie. The painter and the hit tests both ask here, so what is drawn is what is hit. */
import type { LightNode } from '../../../shared/records/mindmap.ts';
import type { Rect } from '../geometry.ts';
import {
  ANIM_BAND_HEIGHT,
  ANIM_FRAME_INSET,
  ANIM_FRAME_TOP,
  BAND_GAP,
  CARD_PAD_X,
  CARD_PAD_Y,
  DESCRIPTION_GAP,
  NARRATION_GAP,
  NARRATION_HEADER,
  NARRATION_PAD,
  PAGE_BAR_HEIGHT,
  SIM_BAND_HEIGHT,
  SLIDE_PAD,
  TITLE_CONTENT_GAP,
} from './metrics.ts';
import type { CardMeasure, ExpandedCardMeasure, TextRegion } from './model.ts';

type SlideBands = Pick<ExpandedCardMeasure, 'chartPages' | 'animPages' | 'simPages'>;

/** The last page stands for every page beyond it. */
export function pageOf<T>(pages: readonly T[], pageIndex: number): T | undefined {
  return pages[Math.min(pageIndex, pages.length - 1)];
}

export function pageBarHeight(pageCount: number): number {
  return pageCount > 1 ? PAGE_BAR_HEIGHT : 0;
}

/** The content with the gap above it. */
export function contentRoom(measure: Pick<CardMeasure, 'contentLines' | 'contentHeight'>): number {
  return measure.contentLines.length > 0 ? TITLE_CONTENT_GAP + measure.contentHeight : 0;
}

export function descriptionTop(node: LightNode, measure: CardMeasure): number {
  return node.pos_y + CARD_PAD_Y + measure.titleHeight + contentRoom(measure) + DESCRIPTION_GAP;
}

function chartBandRoom(bands: SlideBands, pageIndex: number): number {
  const chart = pageOf(bands.chartPages, pageIndex);
  return chart ? chart.bandHeight + BAND_GAP : 0;
}

export function slideBandsHeight(bands: SlideBands, pageIndex: number): number {
  return (
    chartBandRoom(bands, pageIndex) +
    (pageOf(bands.animPages, pageIndex) ? ANIM_BAND_HEIGHT + BAND_GAP : 0) +
    (pageOf(bands.simPages, pageIndex) ? SIM_BAND_HEIGHT + BAND_GAP : 0)
  );
}

/** How far below the slide's inner top its animation band begins; −1 without an animation. */
function animBandOffset(bands: SlideBands, pageIndex: number): number {
  return pageOf(bands.animPages, pageIndex) ? chartBandRoom(bands, pageIndex) : -1;
}

export function slideFrameRect(node: LightNode, measure: CardMeasure, pageIndex: number): Rect | null {
  const page = measure.isExpanded && pageOf(measure.descriptionPages, pageIndex);
  if (!page) return null;
  return {
    x: node.pos_x + CARD_PAD_X,
    y: descriptionTop(node, measure) + pageBarHeight(measure.descriptionPageCount),
    w: measure.width - 2 * CARD_PAD_X,
    h: slideBandsHeight(measure, pageIndex) + page.totalHeight + 2 * SLIDE_PAD,
  };
}

export function slideInnerRect(frame: Rect): Rect {
  return {
    x: frame.x + SLIDE_PAD,
    y: frame.y + SLIDE_PAD,
    w: frame.w - 2 * SLIDE_PAD,
    h: frame.h - 2 * SLIDE_PAD,
  };
}

/** Where the live animation lies over its band. */
export function animFrameRect(node: LightNode, measure: CardMeasure, pageIndex: number): Rect | null {
  const frame = slideFrameRect(node, measure, pageIndex);
  const offset = measure.isExpanded ? animBandOffset(measure, pageIndex) : -1;
  if (!frame || offset < 0) return null;
  const inner = slideInnerRect(frame);
  return {
    x: inner.x + ANIM_FRAME_INSET,
    y: inner.y + offset + ANIM_FRAME_TOP,
    w: inner.w - 2 * ANIM_FRAME_INSET,
    h: ANIM_BAND_HEIGHT - ANIM_FRAME_TOP - ANIM_FRAME_INSET,
  };
}

export function narrationBoxRect(node: LightNode, measure: CardMeasure, pageIndex: number): Rect | null {
  const frame = slideFrameRect(node, measure, pageIndex);
  if (!frame || !measure.isExpanded || !measure.narrationHeight) return null;
  return { x: frame.x, y: frame.y + frame.h + NARRATION_GAP, w: frame.w, h: measure.narrationHeight };
}

/** The texts in which the user can select: the slide's, then the narration's. */
export function cardTextRegions(node: LightNode, measure: CardMeasure, pageIndex: number): TextRegion[] {
  const frame = slideFrameRect(node, measure, pageIndex);
  if (!frame || !measure.isExpanded) return [];
  const regions: TextRegion[] = [];
  const slide = pageOf(measure.descriptionPages, pageIndex)!;
  if (slide.lineCount > 0) {
    const inner = slideInnerRect(frame);
    const y = inner.y + slideBandsHeight(measure, pageIndex);
    regions.push({ region: 'slide', x: inner.x, y, w: inner.w, h: slide.totalHeight, layout: slide });
  }
  const box = narrationBoxRect(node, measure, pageIndex);
  const narration = pageOf(measure.narrationPages ?? [], pageIndex);
  if (box && narration && narration.lineCount > 0) {
    regions.push({
      region: 'narration',
      x: box.x + NARRATION_PAD,
      y: box.y + NARRATION_PAD + NARRATION_HEADER,
      w: box.w - 2 * NARRATION_PAD,
      h: narration.totalHeight,
      layout: narration,
    });
  }
  return regions;
}
