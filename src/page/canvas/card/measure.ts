/** How large a card is. The tree layout asks this of every card of a map, so plain measures are kept by their texts. */
import { parseDeck, type Slide } from '../../../shared/deck.ts';
import {
  findFirstChart,
  findFirstSimulation,
  slideSpeechText,
  slideToMarkdown,
  stepLitTermLists,
} from '../../../shared/deckText.ts';
import type { LightNode } from '../../../shared/records/mindmap.ts';
import { onDiagramsChanged } from '../../diagrams/cache.ts';
import { chartBandLayout } from '../chart/chart.ts';
import type { MarkdownLayout } from '../markdown/model.ts';
import { slideLayouter } from '../markdown/slideLayouter.ts';
import { layoutTextLines, prepareCardText, type TextLine } from '../text/lines.ts';
import { activeThemeName } from '../theme.ts';
import { contentRoom, pageBarHeight, pageOf, slideBandsHeight } from './areas.ts';
import { actionRowsHeight } from './buttons.ts';
import {
  CARD_MAX_WIDTH,
  CARD_MIN_WIDTH,
  CARD_PAD_X,
  CARD_PAD_Y,
  CONTENT_FONT,
  CONTENT_LINE_HEIGHT,
  DESCRIPTION_GAP,
  NARRATION_GAP,
  NARRATION_HEADER,
  NARRATION_PAD,
  RECALL_SCORE_ROOM,
  SLIDE_PAD,
  TITLE_FONT,
  TITLE_LINE_HEIGHT,
} from './metrics.ts';
import type { CollapsedCardMeasure, ExpandedCardMeasure } from './model.ts';
import { type CardUiState, cardSlideHasAnim, isNarrationOpen } from './state.ts';

/** More than the largest map has cards; then the measures start afresh. */
const MAX_KEPT_MEASURES = 50_000;
/** The open card and the one that it replaces, each with its slides and their narration. */
const MAX_KEPT_DECKS = 4;

/**
 * Just what the size of a closed card depends on. Position and level don't count.
 */
type CardText = Pick<LightNode, 'title' | 'content' | 'recall_score'>;

interface KeptMeasure {
  title: string;
  content: string;
  /**
   * Whether there is a score is enough, because the room for it is the same for every score.
   */
  hasScore: boolean;
  measure: CollapsedCardMeasure;
}

const keptMeasures = new Map<number, KeptMeasure>();

/**
 * There is one entry for each node id, and it holds only while title, content and the presence of
 * a score are the same. Changed texts replace the entry, and the same object is handed out until
 * then.
 */
export function measureCollapsedCard(node: LightNode): CollapsedCardMeasure {
  const hasScore = node.recall_score !== null;
  const kept = keptMeasures.get(node.id);
  // Without an entry the first comparison already fails, because undefined equals no title.
  if (kept?.title === node.title && kept.content === node.content && kept.hasScore === hasScore) {
    return kept.measure;
  }
  if (keptMeasures.size >= MAX_KEPT_MEASURES) keptMeasures.clear();
  const measure = measurePlain(node);
  keptMeasures.set(node.id, { title: node.title, content: node.content, hasScore, measure });
  return measure;
}

/**
 * The text may take 280 − 32 = 248 units. The card then shrinks to its widest line, but not below
 * the minimum: a title line of 90 makes it 122 wide, an empty card is 80.
 */
function measurePlain(node: CardText): CollapsedCardMeasure {
  const texts = measureTexts(node, CARD_MAX_WIDTH - 2 * CARD_PAD_X);
  const textWidth = Math.max(widest(texts.titleLines) + scoreRoom(node), widest(texts.contentLines));
  return {
    ...texts,
    width: Math.max(CARD_MIN_WIDTH, textWidth + 2 * CARD_PAD_X),
    height: CARD_PAD_Y + texts.titleHeight + contentRoom(texts) + CARD_PAD_Y,
  };
}

function measureTexts(node: CardText, width: number) {
  // Every title line gives up the room for the score, not only the first one beside which it
  // stands. The content has the full width.
  const title = layoutTextLines(
    prepareCardText(node.title, TITLE_FONT),
    width - scoreRoom(node),
    TITLE_LINE_HEIGHT,
  );
  const content = layoutTextLines(prepareCardText(node.content, CONTENT_FONT), width, CONTENT_LINE_HEIGHT);
  return {
    titleLines: title.lines,
    titleHeight: title.height,
    contentLines: content.lines,
    contentHeight: content.height,
  };
}

function scoreRoom(node: CardText): number {
  // A score of 0 is a score too and gets its room, hence the comparison with null.
  return node.recall_score === null ? 0 : RECALL_SCORE_ROOM;
}

function widest(lines: readonly TextLine[]): number {
  return lines.reduce((width, line) => Math.max(width, line.width), 0);
}

/** A node without a description stays a plain card also when it is open, and so does one whose slides are still to come. */
export function measureExpandedCard(
  node: LightNode,
  pageIndex: number,
  state: CardUiState,
): CollapsedCardMeasure | ExpandedCardMeasure {
  if (!node.description || !slideLayouter()) return measureCollapsedCard(node);
  const width = state.expandedWidth;
  const innerWidth = width - 2 * CARD_PAD_X;
  // An open card 680 wide leaves 648 between its paddings and 626 for the text of a slide.
  const slideWidth = innerWidth - 2 * SLIDE_PAD;
  const texts = measureTexts(node, innerWidth);
  const textHeight = CARD_PAD_Y + texts.titleHeight + contentRoom(texts);

  const slides = parseDeck(node.description);
  // The pages are found again only if parseDeck returns the same array as before, since deckPages
  // compares the slides by identity.
  const descriptionPages = deckPages(slides, slideWidth, layoutSlide);
  // The bands are worked out for every slide, but only those of the shown page count towards the
  // height.
  const bands = {
    chartPages: slides.map((slide) => chartBandLayout(findFirstChart(slide)?.chart ?? null, slideWidth)),
    simPages: slides.map((slide) => findFirstSimulation(slide) !== null),
    animPages: slides.map((_, index) => cardSlideHasAnim(node.id, index, state)),
  };
  const page = pageOf(descriptionPages, pageIndex);
  const measure = {
    ...texts,
    ...bands,
    isExpanded: true as const,
    width,
    descriptionPages,
    descriptionPageCount: slides.length,
    descriptionCurrentPageHeight: page?.totalHeight ?? 0,
  };
  // A deck without slides ends here with its texts alone: no frame, no buttons, no narration.
  if (!page) return { ...measure, height: textHeight + CARD_PAD_Y, descriptionHeight: 0 };

  const descriptionHeight =
    pageBarHeight(slides.length) + slideBandsHeight(bands, pageIndex) + page.totalHeight + 2 * SLIDE_PAD;
  const actionsHeight = actionRowsHeight(node.id, state, pageIndex, width);
  // The order of the sum is that of the areas from top to bottom, except that the narration, added
  // below, lies between the slide and the buttons. The painter and the pager rely on this height,
  // as the pager places the buttons from the bottom upwards.
  const height = textHeight + DESCRIPTION_GAP + descriptionHeight + actionsHeight + CARD_PAD_Y;
  if (!isNarrationOpen(node.id, state)) return { ...measure, height, descriptionHeight };

  const narrationPages = deckPages(slides, innerWidth - 2 * NARRATION_PAD, layoutNarration);
  // There are as many narration pages as slides, and a page was found for this index above, so one
  // is found here too.
  const narrationHeight =
    pageOf(narrationPages, pageIndex)!.totalHeight + 2 * NARRATION_PAD + NARRATION_HEADER;
  return {
    ...measure,
    height: height + NARRATION_GAP + narrationHeight,
    descriptionHeight,
    narrationPages,
    narrationHeight,
  };
}

type SlideLayouter = (slide: Slide, width: number) => MarkdownLayout;

/**
 * The layouter is there, because measureExpandedCard turns back before it lays out anything
 * without one.
 */
function layoutSlide(slide: Slide, width: number): MarkdownLayout {
  return slideLayouter()!(slideToMarkdown(slide), width, stepLitTermLists(slide));
}

function layoutNarration(slide: Slide, width: number): MarkdownLayout {
  return slideLayouter()!(slideSpeechText(slide), width);
}

/**
 * Slides, width, theme and layouter together are the key of the pages. The layouter keeps a
 * slide's text apart from its narration, which come from the same slides.
 */
interface KeptDeck {
  slides: readonly Slide[];
  width: number;
  theme: string;
  layouter: SlideLayouter;
  pages: MarkdownLayout[];
}

let keptDecks: KeptDeck[] = [];

// A diagram that is ready takes its own size in place of the placeholder's.
onDiagramsChanged(() => {
  keptDecks = [];
});

/** A presented card is measured at every frame, but its deck is laid out only when something in it changed. */
function deckPages(slides: readonly Slide[], width: number, layouter: SlideLayouter): MarkdownLayout[] {
  const theme = activeThemeName();
  const kept = keptDecks.find(
    (deck) =>
      deck.slides === slides && deck.width === width && deck.theme === theme && deck.layouter === layouter,
  );
  if (kept) return kept.pages;
  const pages = slides.map((slide) => layouter(slide, width));
  // The newest deck goes first and the one laid out longest ago drops out. Being found again
  // doesn't move a deck forward.
  keptDecks = [{ slides, width, theme, layouter, pages }, ...keptDecks].slice(0, MAX_KEPT_DECKS);
  return pages;
}
