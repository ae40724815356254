import { PAPER, withThemeInks } from './inks.ts';
import { SHAPES } from './shapes.ts';

const DARK_INK = '#2c2842';
const LIGHT_INK = '#ffffff';

/** A node that the diagram colours itself looks the same in both themes; so must the text on it. */
function inkOwnColours(root: Element): void {
  for (const node of root.querySelectorAll('.node, .cluster')) {
    const coloured = [...node.querySelectorAll<SVGElement>(SHAPES)].find((shape) => shape.style.fill);
    const [red, green, blue, alpha = 1] = coloured ? numbersIn(getComputedStyle(coloured).fill) : [];
    if (!alpha || red === undefined) continue;
    const isBright = 0.3 * red + 0.59 * green! + 0.11 * blue! > 140;
    for (const text of node.querySelectorAll('text')) text.style.fill ||= isBright ? DARK_INK : LIGHT_INK;
  }
}

const numbersIn = (color: string) => (color.match(/[\d.]+/g) ?? []).map(Number);

const MARGIN = 8;

/** Some kinds of diagrams leave wide margins, for which a phone has no room. */
function trimMargins(root: SVGSVGElement): void {
  const view = root.viewBox?.baseVal;
  if (!view?.width) return;
  const drawn = root.getBBox();
  const [left, top] = [Math.max(view.x, drawn.x - MARGIN), Math.max(view.y, drawn.y - MARGIN)];
  const right = Math.min(view.x + view.width, drawn.x + drawn.width + MARGIN);
  const bottom = Math.min(view.y + view.height, drawn.y + drawn.height + MARGIN);
  root.setAttribute('viewBox', [left, top, right - left, bottom - top].join(' '));
  root.removeAttribute('width');
  root.removeAttribute('height');
}

/**
 * Makes a rendered diagram stand on its own: proper XML, so that it also loads as a picture, links that open outside, and
 * the fact that a line has no fill on the line itself, where highlighting looks for it.
 */
export function bakeSvg(svg: string): string {
  const stage = document.createElement('div');
  stage.style.cssText = 'position:fixed;visibility:hidden;width:0;height:0;overflow:hidden';
  stage.innerHTML = withThemeInks(svg);
  const root = stage.querySelector('svg');
  if (!root) return svg;

  document.body.append(stage);
  for (const shape of root.querySelectorAll(SHAPES)) {
    if (getComputedStyle(shape).fill === 'none') shape.setAttribute('fill', 'none');
  }
  inkOwnColours(root);
  trimMargins(root);
  stage.remove();
  // Else the arrowheads of a lit line grow with its width.
  for (const marker of root.querySelectorAll('marker:not([markerUnits])')) {
    marker.setAttribute('markerUnits', 'userSpaceOnUse');
  }
  for (const link of root.querySelectorAll('a')) {
    link.setAttribute('target', '_blank');
    link.setAttribute('rel', 'noopener noreferrer');
  }
  // By the language a browser chooses among Chinese fonts, and a picture hears nothing of the page's.
  root.setAttribute('lang', document.documentElement.lang);
  // The canvas has another ground, on which the labels of lines would stand out.
  root.style.background = PAPER;
  root.style.borderRadius = '8px';
  return new XMLSerializer().serializeToString(root);
}
