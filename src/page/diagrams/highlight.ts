/**
 * Lights the parts of a diagram that the spoken step names: by the names of its nodes, which stand in their ids, and by
 * their labels.
 */
import { diagramSvg } from './cache.ts';
import { withFixedInks } from './inks.ts';
import { type LitTerms, matchesWholeWord, textContainsAnyTerm } from './lit.ts';
import { SHAPES, TEXTS } from './shapes.ts';

const HIGHLIGHT_FILL = '#ffc93c';
const HIGHLIGHT_STROKE = '#d99a06';
const HIGHLIGHT_STROKE_WIDTH = 2.5;
/** The letters on a lit ground, in the dark theme too. */
const HIGHLIGHT_INK = '#2c2842';
const HIGHLIGHT_TRANSITION = 'transition:fill .4s ease,stroke .4s ease';

const IDENTIFIED = '[id], [data-id]';
const IDENTITY_ATTRIBUTES = ['id', 'class', 'data-id', 'data-source', 'data-target'];

/** The `style` of every touched element as the diagram was rendered. */
const renderedStyles = new WeakMap<Element, string>();

/** Gives the boxes that it lights. */
export function highlightDiagramSvg(root: Element, lit: LitTerms | null): Element[] {
  root.querySelectorAll(`${IDENTIFIED}, ${SHAPES}, ${TEXTS}`).forEach(restoreStyle);
  const boxes: Element[] = [];
  if (!lit) return boxes;
  for (const element of root.querySelectorAll(IDENTIFIED)) {
    if (!isNamed(element, lit.now)) continue;
    const targets = paintTargets(element);
    targets.forEach(paint);
    if (!targets.some((target) => target.matches(SHAPES) && isFilled(target))) continue;
    for (const text of element.querySelectorAll(TEXTS)) restyle(text, [`fill:${HIGHLIGHT_INK}`]);
    boxes.push(element);
  }
  return boxes;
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
    // A label of several lines has lost the blanks at which it was broken.
    textContainsAnyTerm(withoutBlanks(ownLabel(element)), phrases.map(withoutBlanks))
  );
}

const withoutBlanks = (text: string) => text.replace(/\s/g, '');

/** The text of an element without the parts that have a name of their own. */
function ownLabel(element: Element): string {
  if (element.children.length === 0) return element.textContent ?? '';
  return [...element.children]
    .filter((child) => !child.matches(IDENTIFIED))
    .map(ownLabel)
    .join('');
}

function paint(element: Element): void {
  if (element.matches(TEXTS)) restyle(element, [`fill:${HIGHLIGHT_STROKE}`]);
  else if (isFilled(element)) restyle(element, [`fill:${HIGHLIGHT_FILL}`, `stroke:${HIGHLIGHT_STROKE}`]);
  else restyle(element, [`stroke:${HIGHLIGHT_STROKE}`, `stroke-width:${HIGHLIGHT_STROKE_WIDTH}`]);
}

function restyle(element: Element, declarations: readonly string[]): void {
  const style = renderedStyles.get(element) ?? '';
  // Colours that a diagram gives its nodes itself are marked important.
  const ending = style.includes('!important') ? ' !important;' : ';';
  const lit = declarations.map((declaration) => declaration + ending).join('');
  element.setAttribute('style', `${style};${lit}${HIGHLIGHT_TRANSITION}`.replace(/^;/, ''));
}

function isFilled(shape: Element): boolean {
  if (shape.matches('line, polyline')) return false;
  const style = renderedStyles.get(shape) ?? '';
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
  const key = [source, lit?.now.join('\u0001'), document.documentElement.dataset.theme].join('\0');
  let url = dataUrls.get(key);
  if (url === undefined) {
    url = `data:image/svg+xml;charset=utf-8,${encodeURIComponent(highlightSvgText(withFixedInks(svg), lit))}`;
    dataUrls.set(key, url);
    if (dataUrls.size > MAX_DATA_URLS) dataUrls.delete(dataUrls.keys().next().value!);
  }
  return url;
}
