/** Paints a laid-out text with its highlights and its selection. */
import { diagramHasError } from '../../diagrams/cache.ts';
import { type LitTerms, litLines, litTermsAt } from '../../diagrams/lit.ts';
import { roundRectPath, strokeWith } from '../brush.ts';
import type { Rect } from '../geometry.ts';
import type {
  CaretRange,
  LineBox,
  MarkdownBlock,
  MarkdownLayout,
  MermaidDiagramPart,
  RevealRange,
  TableGrid,
} from './model.ts';
import { diagramPicture, isImageReady, loadCanvasImage } from './pictureCache.ts';
import { caretX, selectedPart } from './selection.ts';
import { MD_CODE_INDENT, MD_COLORS } from './style.ts';

type Context = CanvasRenderingContext2D;

const PLACEHOLDER_FONT = '12px system-ui, -apple-system, sans-serif';

/** `stepIndex` is the step of the narration whose phrases are lit, −1 for none. */
export function paintMarkdownDocument(
  context: Context,
  layout: MarkdownLayout,
  x: number,
  y: number,
  width: number,
  selection: CaretRange | null = null,
  stepIndex = -1,
): void {
  const lit = litTermsAt(layout.groups, stepIndex);
  // Pictures have no line boxes, so their place comes from this running sum. It must add the same
  // margins and heights in the same order as layoutMarkdownDocument, or pictures drift away from
  // the text, which is placed by its line boxes.
  let top = y;
  let line = 0;
  for (const block of layout.blocks) {
    top += block.marginTop;
    const { image, diagram } = block;
    if (image) {
      const box = { x: x + image.indent, y: top, w: image.width, h: image.height };
      const picture = loadCanvasImage(image.url);
      // Null means that loading failed. A picture still on its way is not null, and paintPicture
      // shows the note for both.
      paintPicture(context, picture, box, picture ? '图片加载中…' : '图片没能加载出来');
      top += image.height;
    } else if (diagram?.kind === 'mermaid') {
      paintMermaid(context, diagram, lit, x, top, width);
      top += diagram.height;
    } else {
      const lines = layout.lineBoxes.slice(line, line + block.lines.length);
      // Painted from back to front: background, highlights, selection, text and at last the table
      // rules. Another order would lay colour over the letters.
      paintBackground(context, block, lines, x, y, width);
      if (lit && block.reveal) paintRevealHighlights(context, lines, block.reveal, lit, x, y, width);
      for (const box of lines) {
        if (selection) paintLineSelection(context, box, x, y, line, selection);
        paintLine(context, box, x, y);
        // Counts through the whole layout, not the block, because both the slice above and the
        // selection use indexes into layout.lineBoxes.
        line++;
        top += box.height;
      }
      if (block.tableGrid) paintTableRules(context, block.tableGrid, lines, x, y);
    }
    top += block.marginBottom;
  }
}

function paintLine(context: Context, line: LineBox, x: number, y: number): void {
  // Set again for each line, since the placeholder in paintPicture leaves the context centred.
  context.textAlign = 'left';
  context.textBaseline = 'alphabetic';
  for (const span of line.boxes) {
    context.font = span.font;
    context.fillStyle = span.color;
    context.fillText(span.text, x + span.x, y + line.baseline);
  }
}

/**
 * `lines` and `boxes` describe the same lines, index by index: the first tells the indent and the
 * code background, the second where they lie.
 */
function paintBackground(
  context: Context,
  { lines, tableGrid, ...block }: MarkdownBlock,
  boxes: LineBox[],
  x: number,
  y: number,
  width: number,
): void {
  const first = boxes[0];
  if (!first) return;
  const top = y + first.y;
  const height = bottomOf(boxes) - first.y;
  if (block.isBlockquote) {
    context.fillStyle = MD_COLORS.quote;
    context.fillRect(x + (block.blockquoteIndent ?? 0) + 4, top, block.blockquoteBarWidth ?? 0, height);
  }
  if (lines[0]!.hasCodeBg) {
    const left = lines[0]!.indent - MD_CODE_INDENT;
    // The box ends 12 past the longest line, but at most 2 before the right edge. At width 300
    // with no extra indent it runs from 2 to 298 at most.
    const boxWidth = Math.min(rightOf(boxes) + 12, width - 4) - left;
    roundRectPath(context, x + left + 2, top - 6, boxWidth, height + 12, 4);
    context.fillStyle = MD_COLORS.codeBg;
    context.fill();
  }
  if (tableGrid) {
    // A grid needs at least one header line, because bottomOf reads the last box without a check.
    const head = boxes.slice(0, tableGrid.headerLines);
    context.fillStyle = MD_COLORS.tableHeadBg;
    context.fillRect(x + tableGrid.indent - 6, top + 2, tableGrid.width + 12, bottomOf(head) - first.y - 2);
  }
}

function rightOf(boxes: readonly LineBox[]): number {
  // Boxes run from left to right, so the last one marks the end of its line. A line without boxes
  // counts as 0.
  return Math.max(0, ...boxes.map(({ boxes: spans }) => (spans.at(-1)?.x ?? 0) + (spans.at(-1)?.width ?? 0)));
}

function bottomOf(boxes: readonly LineBox[]): number {
  const last = boxes.at(-1)!;
  return last.y + last.height;
}

function paintRevealHighlights(
  context: Context,
  lines: readonly LineBox[],
  reveal: readonly RevealRange[],
  lit: LitTerms,
  x: number,
  y: number,
  width: number,
): void {
  const isLit = litLines(
    reveal.map((range) => range.text),
    lit,
  );
  // In one path: where two lines touch, the colour would be laid on twice.
  context.beginPath();
  for (const [index, range] of reveal.entries()) {
    if (!isLit[index]) continue;
    const covered = lines.slice(range.from, reveal[index + 1]?.from);
    const top = covered[0]!.y;
    // A text that ends at 100 gets a box from −4 to 108. The cap lets it reach 4 past the right
    // edge.
    const boxWidth = Math.min(rightOf(covered) + 12, width + 8);
    context.roundRect(x - 4, y + top - 3, boxWidth, bottomOf(covered) - top + 6, 4);
  }
  context.fillStyle = MD_COLORS.reveal;
  context.fill();
}

function paintLineSelection(
  context: Context,
  box: LineBox,
  x: number,
  y: number,
  line: number,
  range: CaretRange,
): void {
  // Nothing comes back for a line outside the selection. Otherwise the part is a pair of text
  // indexes, which caretX turns into x positions.
  const part = selectedPart(box, line, range);
  if (!part) return;
  const left = caretX(box, part.from);
  context.fillStyle = MD_COLORS.select;
  context.fillRect(x + left, y + box.y, caretX(box, part.to) - left, box.height);
}

function paintTableRules(context: Context, grid: TableGrid, lines: LineBox[], x: number, y: number): void {
  const left = x + grid.indent;
  const top = lines[0]!.y + 2;
  context.fillStyle = MD_COLORS.tableGrid;
  for (const column of grid.columnXs) {
    context.fillRect(left + column, y + top, 1, bottomOf(lines) - top);
  }
  for (const [row, end] of grid.rowEnds.slice(0, -1).entries()) {
    context.fillStyle = row === 0 ? MD_COLORS.tableRule : MD_COLORS.tableGrid;
    context.fillRect(left, y + lines[end + 1]!.y, grid.width, 1);
  }
}

function paintMermaid(
  context: Context,
  diagram: MermaidDiagramPart,
  lit: LitTerms | null,
  x: number,
  y: number,
  width: number,
): void {
  const box = { x: x + diagram.indent, y, w: diagram.width, h: diagram.height };
  const picture = diagramPicture(diagram.code, lit);
  // Only the painted box narrows; the caller still moves on by the height from the layout.
  if (!isImageReady(picture)) box.w = Math.min(box.w, width - 16);
  const note = diagramHasError(diagram.code) ? '示意图画不出来' : '示意图绘制中…';
  paintPicture(context, picture, box, note);
}

function paintPicture(context: Context, picture: HTMLImageElement | null, box: Rect, note: string): void {
  roundRectPath(context, box.x, box.y, box.w, box.h, 6);
  if (isImageReady(picture)) {
    // A clip can only be undone by restoring the saved state, and without that it would cut off
    // everything painted later.
    context.save();
    context.clip();
    context.drawImage(picture, box.x, box.y, box.w, box.h);
    context.restore();
    return;
  }
  context.fillStyle = MD_COLORS.imageBg;
  context.fill();
  strokeWith(context, MD_COLORS.imageBorder, 1);
  context.font = PLACEHOLDER_FONT;
  context.fillStyle = MD_COLORS.muted;
  context.textAlign = 'center';
  context.textBaseline = 'middle';
  context.fillText(note, box.x + box.w / 2, box.y + box.h / 2);
}
