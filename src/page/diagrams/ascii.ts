/** Code blocks that are drawings: which kind they are, and how drawings made of characters are shown. */
import { escapeHtmlText } from '../ui/markdown/escape.ts';
import { type LitTerms, litLines } from './lit.ts';

export type DiagramKind = 'mermaid' | 'ascii';

const BOX_DRAWING = /[\u2500-\u25ff]/;

/** What a fenced block draws, by the text behind its fence; null for ordinary code. */
export function diagramKindOfFence(info: string | null | undefined, code: string): DiagramKind | null {
  const name = (info ?? '').trim().toLowerCase().split(/[\s,]/)[0]!;
  if (name === 'mermaid') return 'mermaid';
  if (['ascii', 'diagram', 'box'].includes(name)) return 'ascii';
  return ['', 'text', 'plaintext', 'txt'].includes(name) && BOX_DRAWING.test(code) ? 'ascii' : null;
}

export function asciiDiagramLines(text: string): string[] {
  const lines = text.replaceAll('\r\n', '\n').split('\n');
  const isDrawn = (line: string) => line.trim() !== '';
  return lines.slice(Math.max(0, lines.findIndex(isDrawn)), lines.findLastIndex(isDrawn) + 1);
}

/** The size at which content that must not wrap fits its box. */
export function fitFontSize(content: number, box: number, base: number, minimum = 6): number {
  if (content <= 0 || box <= 0 || content <= box) return base;
  return Math.max(minimum, Math.floor((base * box) / content));
}

/** Beside box-drawing characters these take two columns, in whatever font. */
const CHINESE = /[\u3000-\u303e\u3400-\u9fff\uff01-\uff60]+/g;

export function asciiLinesHtml(lines: readonly string[], lit: LitTerms | null): string {
  const isLit = litLines(lines, lit);
  return lines
    .map((line, index) => {
      const classes = isLit[index] ? 'qo-ascii-line is-lit' : 'qo-ascii-line';
      return `<span class="${classes}">${escapeHtmlText(line).replace(CHINESE, '<b>$&</b>') || ' '}</span>`;
    })
    .join('\n');
}
