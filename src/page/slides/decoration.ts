/**
 * Turns the HTML of a slide into what is shown: code blocks that are diagrams become drawings, and what the spoken step
 * names lights up. Every pass may follow any other; whatever stands already is only lit anew.
 */
import './decoration.css';
import {
  asciiDiagramLines,
  asciiLinesHtml,
  type DiagramKind,
  diagramKindOfFence,
} from '../diagrams/ascii.ts';
import { diagramHasError, diagramSvg, diagramSvgSize, renderDiagram } from '../diagrams/cache.ts';
import { codeToFit } from '../diagrams/downwards.ts';
import { highlightDiagramSvg } from '../diagrams/highlight.ts';
import { type LitTerms, litLines, litTermsAt, textMatchesLit } from '../diagrams/lit.ts';
import { escapeHtmlText } from '../ui/markdown/escape.ts';

const LIT_BLOCKS = 'h1, h2, h3, h4, h5, h6, p, li, tr, blockquote, pre';
const ASCII_FONT_SIZE = 13;
/** A formula with its limits above and below takes no more: it is text, and has the letters of one. */
const FORMULA_LINES = 5;
/** The smallest share of its own size at which a drawing can be read, as in the style sheet. */
const SMALLEST_SCALE = 0.6;

interface DiagramBlockState {
  kind: DiagramKind;
  code: string;
  /** The lines of an ASCII drawing. */
  lines: string[];
  content: 'none' | 'pending' | 'drawn' | 'fallback';
  /** What is drawn, or waited for: the code, or its form for a narrow page. */
  shown?: string;
  /** What the latest pass lights, for a drawing that is still to come. */
  lit: LitTerms | null;
}

const diagramBlockStates = new WeakMap<Element, DiagramBlockState>();

/** A whole pass over a container whose HTML was made from a slide. Step -1 lights nothing. */
export function highlightSlideHtml(
  container: Element,
  phraseLists: readonly (readonly string[])[] | null,
  step: number,
): void {
  decorateDiagramBlocks(container);
  const lit = litTermsAt(phraseLists, step);
  markLitBlocks(container, lit);
  for (const diagram of container.querySelectorAll('.qo-diagram')) {
    const state = diagramBlockStates.get(diagram);
    if (state?.kind === 'ascii') renderAsciiDiagram(diagram, state, lit);
    else if (state) renderMermaidDiagram(diagram, state, lit);
  }
}

function decorateDiagramBlocks(container: Element): void {
  for (const block of container.querySelectorAll('pre')) {
    const element = block.querySelector('code');
    if (!element) continue;
    const code = (element.textContent ?? '').replace(/(?<![\r\n])[\r\n]+$/, '');
    const kind = diagramKindOfFence(codeBlockLanguage(element), code);
    if (!kind) continue;
    const diagram = document.createElement('div');
    diagram.className = `qo-diagram qo-diagram-${kind}`;
    const lines = kind === 'ascii' ? asciiDiagramLines(code) : [];
    diagramBlockStates.set(diagram, { kind, code, lines, content: 'none', lit: null });
    block.replaceWith(diagram);
  }
}

function codeBlockLanguage(code: Element): string {
  const prefix = 'language-';
  return [...code.classList].find((name) => name.startsWith(prefix))?.slice(prefix.length) ?? '';
}

function markLitBlocks(container: Element, lit: LitTerms | null): void {
  container.classList.add('qo-lightable');
  for (const block of container.querySelectorAll(LIT_BLOCKS)) {
    if (block.closest('.qo-diagram')) continue;
    if (block.matches('pre')) markLitCode(block.querySelector('code') ?? block, lit);
    else block.classList.toggle('qo-lit', textMatchesLit(numberOf(block) + ownText(block), lit));
  }
}

/** A program is explained line by line. */
function markLitCode(code: Element, lit: LitTerms | null): void {
  if (!code.querySelector('.qo-code-line')) {
    const lines = (code.textContent ?? '').split('\n').map(escapeHtmlText);
    code.innerHTML = lines.map((line) => `<span class="qo-code-line">${line}</span>`).join('\n');
  }
  markLitLines(code.querySelectorAll('.qo-code-line'), lit);
}

function markLitLines(elements: Iterable<Element>, lit: LitTerms | null): void {
  const lines = [...elements];
  const isLit = litLines(
    lines.map((line) => line.textContent ?? ''),
    lit,
  );
  for (const [index, line] of lines.entries()) line.classList.toggle('is-lit', isLit[index]);
}

/** The browser draws the numbers of a list, but what names its items may quote them. */
function numberOf(block: Element): string {
  // Between items that stand apart, each text is a paragraph.
  const item = block.matches('li > p:first-child') ? block.parentElement! : block;
  const list = item.parentElement;
  if (!(list instanceof HTMLOListElement)) return '';
  return `${list.start + [...list.children].indexOf(item)}. `;
}

/** Without the blocks inside, which light up for themselves. */
function ownText(block: Node): string {
  return [...block.childNodes]
    .map((node) => {
      if (node instanceof Element) return node.matches(LIT_BLOCKS) ? '' : ownText(node);
      return node.textContent ?? '';
    })
    .join('');
}

function renderAsciiDiagram(container: Element, state: DiagramBlockState, lit: LitTerms | null): void {
  if (state.content === 'drawn') {
    markLitLines(container.querySelectorAll('.qo-ascii-line'), lit);
    return;
  }
  container.innerHTML = `<pre class="qo-ascii">${asciiLinesHtml(state.lines, lit)}</pre>`;
  state.content = 'drawn';
  const drawing = container.querySelector<HTMLElement>('.qo-ascii')!;
  drawing.classList.toggle('qo-ascii-formula', state.lines.length <= FORMULA_LINES);
  const fontSize = Number.parseFloat(getComputedStyle(drawing).fontSize) || ASCII_FONT_SIZE;
  // With this the style sheet fits its type to any width.
  drawing.style.setProperty('--widest-line', String(drawing.scrollWidth / fontSize));
}

function renderMermaidDiagram(container: Element, state: DiagramBlockState, lit: LitTerms | null): void {
  state.lit = lit;
  if (diagramHasError(state.code)) {
    if (state.content === 'fallback') return;
    container.innerHTML =
      '<div class="qo-diagram-fallback"><span>示意图没画成，下面是原文</span>' +
      `<pre>${escapeHtmlText(state.code)}</pre></div>`;
    state.content = 'fallback';
    return;
  }

  const code = codeToFit(state.code, SMALLEST_SCALE, container.clientWidth);
  const svg = diagramSvg(code);
  if (svg === null) {
    if (state.content === 'pending' && state.shown === code) return;
    state.shown = code;
    container.innerHTML = '<div class="qo-diagram-pending">示意图绘制中…</div>';
    state.content = 'pending';
    const showResult = () => {
      if (container.isConnected) renderMermaidDiagram(container, state, state.lit);
    };
    renderDiagram(code).then(showResult, showResult);
    return;
  }

  if (state.content !== 'drawn') {
    container.addEventListener('scroll', () => fadeSides(container), { passive: true });
  }
  if (state.content !== 'drawn' || state.shown !== code) container.innerHTML = svg;
  state.content = 'drawn';
  state.shown = code;
  const drawing = container.querySelector('svg');
  if (!drawing) return;
  const size = diagramSvgSize(code);
  drawing.style.setProperty('--drawing-width', String(size?.width ?? 0));
  drawing.style.setProperty('--drawing-height', String(size?.height || 1));
  drawing.querySelector('.is-lit')?.classList.remove('is-lit');
  const [box] = highlightDiagramSvg(drawing, lit);
  box?.classList.add('is-lit');
  if (box) container.scrollLeft += middleOf(box) - middleOf(container);
  fadeSides(container);
}

function middleOf(element: Element): number {
  const { left, width } = element.getBoundingClientRect();
  return left + width / 2;
}

/** Where a drawing is pushed sideways, the side fades at which there is more. */
function fadeSides(container: Element): void {
  const { scrollLeft, scrollWidth, clientWidth } = container;
  container.classList.toggle('more-before', scrollLeft > 1);
  container.classList.toggle('more-after', scrollLeft + clientWidth < scrollWidth - 1);
}
