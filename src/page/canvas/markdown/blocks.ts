/** Lays out block tokens one below the other; lists and quotations hold blocks of their own. */
import type { Token, Tokens } from 'marked';
import { measureTextWidth } from '../text/width.ts';
import { fenceBlocks } from './fences.ts';
import { collectImageTokens, imageBlock } from './images.ts';
import type { MarkdownBlock, MarkdownLine, TextSpan } from './model.ts';
import { inlineTokensToSpans, wrapSpans } from './spans.ts';
import {
  MD_COLORS,
  MD_FONT_H1,
  MD_FONT_H2,
  MD_FONT_H3,
  MD_FONT_NORMAL,
  MD_HEADING_LINE_HEIGHT,
  MD_LINE_HEIGHT,
} from './style.ts';
import { tableBlocks } from './tables.ts';

/** What blocks inside a list item or a quotation have less than the text around them. */
const NESTED_INSET = 20;
const ORDERED_INDENT = 20;
const BULLET_INDENT = 16;
/**
 * Comes on top of the item's own indent: nested blocks move by 16 + 8 = 24 under a bullet and by
 * 20 + 8 = 28 under a number.
 */
const NESTED_IN_ITEM = 8;
const QUOTE_INDENT = 12;
const QUOTE_BAR_WIDTH = 3;
const RULE_HEIGHT = 12;

/**
 * Quotations and list items call this again with less width. Their blocks are laid out as if they
 * began at the left edge, and `moveRight` shifts them afterwards, once for each level.
 */
export function layoutMarkdownBlocks(tokens: readonly Token[], width: number): MarkdownBlock[] {
  return tokens.flatMap((token) => blocksOf(token, width));
}

function blocksOf(token: Token, width: number): MarkdownBlock[] {
  switch (token.type) {
    case 'paragraph':
      return paragraphBlocks(token as Tokens.Paragraph, width);
    case 'heading':
      return headingBlocks(token as Tokens.Heading, width);
    case 'list':
      return listBlocks(token as Tokens.List, width);
    case 'blockquote':
      return quoteBlocks(token as Tokens.Blockquote, width);
    case 'code':
      return fenceBlocks(token as Tokens.Code, width);
    case 'table':
      return tableBlocks(token as Tokens.Table, width);
    // A block without lines is allowed and gives only its margin, so callers can't count on a
    // first line.
    case 'space':
      return [{ lines: [], marginTop: 4, marginBottom: 0 }];
    case 'hr':
      return [ruleBlock()];
    default:
      return [];
  }
}

/** Pictures among the text get blocks of their own and cut the text in pieces. */
function paragraphBlocks(token: Tokens.Paragraph, width: number): MarkdownBlock[] {
  const blocks: MarkdownBlock[] = [];
  let text: Token[] = [];
  // Runs before each picture and once at the end: text, picture, text makes three blocks. Emptying
  // the list keeps a piece from being laid out again after the next picture.
  const closeText = () => {
    const spans = inlineTokensToSpans(text, MD_FONT_NORMAL, MD_COLORS.normal);
    blocks.push(...textBlock(wrapSpans(spans, width, 0, MD_LINE_HEIGHT), 0, 8));
    text = [];
  };
  for (const inline of token.tokens) {
    if (inline.type !== 'image') {
      text.push(inline);
      continue;
    }
    closeText();
    blocks.push(imageBlock(inline as Tokens.Image, width));
  }
  closeText();
  return blocks;
}

/**
 * Text that wraps to no lines gives no block at all, so its margins don't leave a gap.
 */
function textBlock(lines: MarkdownLine[], marginTop: number, marginBottom: number): MarkdownBlock[] {
  return lines.length > 0 ? [{ lines, marginTop, marginBottom }] : [];
}

/**
 * Depths from 3 on share the smallest heading font. Only depth 1 gets the taller lines and the
 * wider margin above.
 */
function headingBlocks(token: Tokens.Heading, width: number): MarkdownBlock[] {
  const isTop = token.depth <= 1;
  const smallFont = token.depth === 2 ? MD_FONT_H2 : MD_FONT_H3;
  const spans = inlineTokensToSpans(token.tokens, isTop ? MD_FONT_H1 : smallFont, MD_COLORS.heading);
  const lineHeight = isTop ? MD_HEADING_LINE_HEIGHT + 4 : MD_HEADING_LINE_HEIGHT;
  return textBlock(wrapSpans(spans, width, 0, lineHeight), isTop ? 8 : 4, 8);
}

function ruleBlock(): MarkdownBlock {
  const spans = [{ text: '', font: MD_FONT_NORMAL, color: MD_COLORS.normal }];
  return {
    lines: [{ spans, indent: 0, height: RULE_HEIGHT, hasCodeBg: false }],
    marginTop: 8,
    marginBottom: 8,
  };
}

/**
 * The text gives up 20 of the width but moves by only 12, which leaves 8 free at the right. The
 * bar starts at 0 and moves along when the quotation itself lies in a list item.
 */
function quoteBlocks(token: Tokens.Blockquote, width: number): MarkdownBlock[] {
  return layoutMarkdownBlocks(token.tokens, width - NESTED_INSET).map((block) => ({
    ...moveRight(block, QUOTE_INDENT),
    isBlockquote: true,
    blockquoteBarWidth: QUOTE_BAR_WIDTH,
    blockquoteIndent: 0,
  }));
}

function listBlocks(list: Tokens.List, width: number): MarkdownBlock[] {
  // Numbers count on from the first one, whatever the later items say: a list that starts at 3 is
  // labelled 3, 4, 5.
  const firstNumber = Number(list.start) || 1;
  const blocks = list.items.flatMap((item, index) =>
    itemBlocks(item, list.ordered ? `${firstNumber + index}. ` : '• ', list.ordered, width),
  );
  const last = blocks.at(-1);
  // Replaces the smaller margin that the last item's block brought along. A nested list ends the
  // same way, as it comes through here too.
  if (last) last.marginBottom = 8;
  return blocks;
}

/**
 * The order is fixed: the first text beside the marker, further texts, all pictures of the item,
 * then nested blocks. The text indent depends on the label's measured width, so the text after
 * "10. " begins further right than after "9. ".
 */
function itemBlocks(item: Tokens.ListItem, label: string, ordered: boolean, width: number): MarkdownBlock[] {
  const indent = ordered ? ORDERED_INDENT : BULLET_INDENT;
  const marker: TextSpan = { text: label, font: MD_FONT_NORMAL, color: MD_COLORS.bullet };
  const textIndent = indent + measureTextWidth(label, MD_FONT_NORMAL);
  const { groups, nested } = groupItemTokens(item.tokens);
  if (groups.length === 0 && nested[0]?.type === 'list')
    return besideMarker(marker, indent, textIndent, layoutMarkdownBlocks(nested, width - textIndent));

  // An item without text, such as one that holds only a code block, falls back to an empty first
  // group and still gets a line for its marker.
  const [first = [], ...others] = groups.map((group) =>
    inlineTokensToSpans(group, MD_FONT_NORMAL, MD_COLORS.normal),
  );
  const blocks: MarkdownBlock[] = [
    { lines: itemLines(marker, first, width, indent, textIndent), marginTop: 0, marginBottom: 4 },
    ...others.flatMap((spans) => textBlock(wrapSpans(spans, width, textIndent, MD_LINE_HEIGHT), 4, 4)),
  ];

  const images: Tokens.Image[] = [];
  for (const group of groups) collectImageTokens(group, images);
  blocks.push(...images.map((image) => imageBlock(image, width - textIndent, textIndent)));
  const inner = layoutMarkdownBlocks(nested, width - NESTED_INSET);
  return [...blocks, ...inner.map((block) => moveRight(block, indent + NESTED_IN_ITEM))];
}

/** An item that begins with a list of its own, as in "- 1. …". */
function besideMarker(
  marker: TextSpan,
  indent: number,
  textIndent: number,
  list: readonly MarkdownBlock[],
): MarkdownBlock[] {
  // Puts the inner list's marker where this item's text would begin. With a bullet label 8 wide,
  // the text indent is 16 + 8 = 24; an inner numbered list begins at 20, so all its blocks move by
  // 4. This needs a line in the first block, which a list's first item provides.
  const shift = textIndent - list[0]!.lines[0]!.indent;
  const [first, ...others] = list.map((block) => moveRight(block, shift));
  const [line, ...lines] = first!.lines;
  // The first line goes back to the outer indent because the outer marker now leads it; the
  // marker's width then brings the inner one to the text indent.
  return [{ ...first!, lines: [{ ...line!, indent, spans: [marker, ...line!.spans] }, ...lines] }, ...others];
}

/** The text runs on beside its marker; only a first word too long for that leaves the marker alone on its line. */
function itemLines(
  marker: TextSpan,
  spans: TextSpan[],
  width: number,
  indent: number,
  textIndent: number,
): MarkdownLine[] {
  // Only the first span is looked at, so a word that goes on in another font is measured up to the
  // change. An item without text takes this branch too.
  const first = spans[0];
  if (!first || textIndent + measureTextWidth(firstWord(first.text), first.font) > width) {
    return [
      ...wrapSpans([marker], width, indent, MD_LINE_HEIGHT),
      ...wrapSpans(spans, width, textIndent, MD_LINE_HEIGHT),
    ];
  }
  return wrapSpans(spans, width, indent, MD_LINE_HEIGHT, marker);
}

/** A Chinese character is a word of its own. */
function firstWord(text: string): string {
  // "Hello world" gives "Hello", and a text that begins with a space or a Chinese character gives
  // just that character. The `u` flag keeps a surrogate pair whole.
  return /^[^\s\u3000-\u9fff\uff00-\uffef]+|^./su.exec(text)?.[0] ?? '';
}

/** The item's runs of text, and the blocks that it holds besides. */
function groupItemTokens(tokens: readonly Token[]): { groups: Token[][]; nested: Token[] } {
  const groups: Token[][] = [];
  const nested: Token[] = [];
  // True only right after a text token, so a last group is there to append to. Text, text, list,
  // text gives two groups, the first with two tokens; a paragraph always opens its own.
  let runsOn = false;
  for (const token of tokens) {
    const isText = token.type === 'text';
    if (isText || token.type === 'paragraph') {
      if (isText && runsOn) groups.at(-1)!.push(token);
      else groups.push([token]);
    } else if (token.type !== 'space') {
      nested.push(token);
    }
    runsOn = isText;
  }
  return { groups, nested };
}

/** Takes the block's pictures, grid and quotation bar along with its text. */
function moveRight(block: MarkdownBlock, by: number): MarkdownBlock {
  const { image, diagram, tableGrid, blockquoteIndent } = block;
  // Returns a copy and leaves the given block as it was. Any further field with a horizontal
  // position must be shifted here too, or it stays behind when its block is nested. A character
  // diagram has no indent of its own and moves with its lines. The quotation indent is compared
  // with undefined because 0 is a valid position.
  return {
    ...block,
    lines: block.lines.map((line) => ({ ...line, indent: line.indent + by })),
    ...(image && { image: { ...image, indent: image.indent + by } }),
    ...(diagram?.kind === 'mermaid' && { diagram: { ...diagram, indent: diagram.indent + by } }),
    ...(tableGrid && { tableGrid: { ...tableGrid, indent: tableGrid.indent + by } }),
    ...(blockquoteIndent !== undefined && { blockquoteIndent: blockquoteIndent + by }),
  };
}
