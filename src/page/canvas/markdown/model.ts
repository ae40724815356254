/** What a Markdown text becomes when it is laid out for the canvas. All numbers are world units. */

export interface TextSpan {
  text: string;
  font: string;
  color: string;
  isCode?: boolean;
  /** A fixed width in place of the measured one: fillers between table cells, columns of a drawing. */
  advance?: number;
}

export interface MarkdownLine {
  spans: TextSpan[];
  /** x of the first span from the layout's left edge. */
  indent: number;
  height: number;
  hasCodeBg: boolean;
  /** This line goes on with the text of the one before, which was not cut at a blank. */
  continuation?: boolean;
}

interface ImagePart {
  url: string;
  width: number;
  height: number;
  indent: number;
}

interface AsciiDiagramPart {
  kind: 'ascii';
  lines: string[];
}

export interface MermaidDiagramPart {
  kind: 'mermaid';
  code: string;
  width: number;
  height: number;
  indent: number;
}

export interface TableGrid {
  indent: number;
  width: number;
  /** x of each column rule from the grid's left edge. */
  columnXs: number[];
  headerLines: number;
  /** Index of the last line of each row, header first. */
  rowEnds: number[];
}

/** The lines from `from` to the next range's start light up together. */
export interface RevealRange {
  from: number;
  text: string;
}

export interface MarkdownBlock {
  lines: MarkdownLine[];
  marginTop: number;
  marginBottom: number;
  image?: ImagePart;
  diagram?: AsciiDiagramPart | MermaidDiagramPart;
  tableGrid?: TableGrid;
  isBlockquote?: boolean;
  blockquoteBarWidth?: number;
  /** How far the quotation that holds the block lies from the layout's left edge. */
  blockquoteIndent?: number;
  reveal?: RevealRange[];
}

export interface SpanBox {
  text: string;
  x: number;
  width: number;
  font: string;
  color: string;
}

/** Where one line lies and which text it holds: what selecting and copying work on. */
export interface LineBox {
  y: number;
  height: number;
  /** Of the text, from the layout's top. */
  baseline: number;
  boxes: SpanBox[];
  text: string;
}

export interface MarkdownLayout {
  blocks: MarkdownBlock[];
  totalHeight: number;
  lineCount: number;
  lineBoxes: LineBox[];
  /** For each step of the narration, the phrases that light up while it is spoken. */
  groups: (readonly string[])[];
}

/** A place in a layout's text: a line box and an index into its text. */
export interface Caret {
  line: number;
  ch: number;
}

export interface CaretRange {
  start: Caret;
  end: Caret;
}

export type TextRegionKind = 'slide' | 'narration';

/** A selection on one card as the user made it: the focus may come before the anchor. */
export interface TextSelection {
  nodeId: string;
  pageIndex: number;
  region: TextRegionKind;
  anchor: Caret;
  focus: Caret;
}
