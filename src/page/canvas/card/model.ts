/** What measuring a card gives, and where the areas of an open card lie. All numbers are world units. */
import type { BandLayout } from '../chart/chart.ts';
import type { Rect } from '../geometry.ts';
import type { MarkdownLayout, TextRegionKind } from '../markdown/model.ts';
import type { TextLine } from '../text/lines.ts';

interface CardTexts {
  readonly width: number;
  readonly height: number;
  readonly titleLines: readonly TextLine[];
  readonly contentLines: readonly TextLine[];
  readonly titleHeight: number;
  readonly contentHeight: number;
}

/** Kept and shared between cards with the same texts, so never changed. */
export interface CollapsedCardMeasure extends CardTexts {
  readonly isExpanded?: false;
}

/** The lists hold one entry for each slide; a deck without slides leaves them empty. */
export interface ExpandedCardMeasure extends CardTexts {
  readonly isExpanded: true;
  /** The page bar and the slide frame. */
  readonly descriptionHeight: number;
  readonly descriptionPages: readonly MarkdownLayout[];
  readonly descriptionPageCount: number;
  readonly descriptionCurrentPageHeight: number;
  readonly chartPages: readonly (BandLayout | null)[];
  readonly simPages: readonly boolean[];
  readonly animPages: readonly boolean[];
  /** Both only while the narration box is open. */
  readonly narrationPages?: readonly MarkdownLayout[];
  readonly narrationHeight?: number;
}

export type CardMeasure = CollapsedCardMeasure | ExpandedCardMeasure;

/** Text of an open card in which the user can select. */
export interface TextRegion extends Rect {
  region: TextRegionKind;
  layout: MarkdownLayout;
}
