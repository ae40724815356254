/**
 * Lights the parts of a diagram that the spoken step names: by the names of its nodes, which stand in their ids, and by
 * their labels.
 */
import { diagramSvg } from './cache.ts';
import { type LitTerms, matchesWholeWord, textContainsAnyTerm } from './lit.ts';
import { SHAPES, TEXTS } from './shapes.ts';

const HIGHLIGHT_FILL = '#ffc93c';
const HIGHLIGHT_STROKE = '#d99a06';
const HIGHLIGHT_STROKE_WIDTH = 2.5;
const HIGHLIGHT_TRANSITION = 'transition:fill .4s ease,stroke .4s ease';

const IDENTIFIED = '[id], [data-id]';
const IDENTITY_ATTRIBUTES = ['id', 'class', 'data-id', 'data-source', 'data-target'];

/** The `style` of every touched element as the diagram was rendered. */
const renderedStyles = new WeakMap<Element, string>();

export function highlightDiagramSvg(root: Element, lit: LitTerms | null): void {
  const identified = [...root.querySelectorAll(IDENTIFIED)].map((element) => ({
    element,
    targets: paintTargets(element),
  }));
  for (const { element, targets } of identified) [element, ...targets].forEach(restoreStyle);
  if (!lit) return;
  for (const { element, targets } of identified) {
    if (isNamed(element, lit.now)) targets.forEach(paint);
  }
}

function paintTargets(element: Element): Element[] {
  if (element.matches(SHAPES)) return [element];
  const shapes = [...element.querySelectorAll(SHAPES)];
  if (shapes.length > 0) return shapes;
  return element.matches(TEXTS) ? [element] : [...element.querySelectorAll(TEXTS)];
}

function restoreStyle(element: Element): void {
  const style = renderedStyles.get(element) ?? element.getAttribute('style') ?? '';
  renderedStyles.set(element, style);
  if (style) element.setAttribute('style', style);
  else element.removeAttribute('style');
}

function isNamed(element: Element, phrases: readonly string[]): boolean {
  const identity = IDENTITY_ATTRIBUTES.map((name) => element.getAttribute(name) ?? '').join(' ');
  return (
    phrases.some((phrase) => matchesWholeWord(identity, phrase)) ||
    textContainsAnyTerm(ownLabel(element), phrases)
  );
}

/** The text of an element without the parts that have a name of their own. */
function ownLabel(element: Element): string {
  if (element.children.length === 0) return element.textContent ?? '';
  return [...element.children]
    .filter((child) => !child.matches(IDENTIFIED))
    .map(ownLabel)
    .join('');
}

function paint(element: Element): void {
  const style = renderedStyles.get(element) ?? '';
  const declarations = element.matches(TEXTS)
    ? [`fill:${HIGHLIGHT_STROKE}`]
    : isFilled(element, style)
      ? [`fill:${HIGHLIGHT_FILL}`, `stroke:${HIGHLIGHT_STROKE}`]
      : [`stroke:${HIGHLIGHT_STROKE}`, `stroke-width:${HIGHLIGHT_STROKE_WIDTH}`];
  // Colours that a diagram gives its nodes itself are marked important.
  const ending = style.includes('!important') ? ' !important;' : ';';
  const lit = declarations.map((declaration) => declaration + ending).join('');
  element.setAttribute('style', `${style};${lit}${HIGHLIGHT_TRANSITION}`.replace(/^;/, ''));
}

function isFilled(shape: Element, style: string): boolean {
  if (shape.matches('line, polyline')) return false;
  const fill = /(?:^|;)\s*fill\s*:([^;!]*)/i.exec(style)?.[1] ?? shape.getAttribute('fill') ?? '';
  return !['none', 'transparent'].includes(fill.trim().toLowerCase());
}

export function highlightSvgText(svg: string, lit: LitTerms | null): string {
  if (!lit) return svg;
  const root = new DOMParser().parseFromString(svg, 'image/svg+xml').documentElement;
  if (root.tagName === 'parsererror') return svg;
  highlightDiagramSvg(root, lit);
  return new XMLSerializer().serializeToString(root);
}

const MAX_DATA_URLS = 60;
const dataUrls = new Map<string, string>();

/** The lit diagram as a picture for the canvas, or null until the diagram is rendered. */
export function highlightedDiagramDataUrl(source: string, lit: LitTerms | null): string | null {
  const svg = diagramSvg(source);
  if (svg === null) return null;
  const key = `${source}\0${lit?.now.join('\u0001') ?? ''}`;
  let url = dataUrls.get(key);
  if (url === undefined) {
    url = `data:image/svg+xml;charset=utf-8,${encodeURIComponent(highlightSvgText(svg, lit))}`;
    dataUrls.set(key, url);
    if (dataUrls.size > MAX_DATA_URLS) dataUrls.delete(dataUrls.keys().next().value!);
  }
  return url;
}
