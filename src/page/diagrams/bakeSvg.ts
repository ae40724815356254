import { SHAPES } from './shapes.ts';

/** Diagrams are drawn in dark ink, so they bring their paper along into the dark theme. */
export const PAPER = '#fcfaf4';

/**
 * Makes a rendered diagram stand on its own: proper XML, so that it also loads as a picture, links that open outside, and
 * the fact that a line has no fill on the line itself, where highlighting looks for it.
 */
export function bakeSvg(svg: string): string {
  const stage = document.createElement('div');
  stage.style.cssText = 'position:fixed;visibility:hidden;width:0;height:0;overflow:hidden';
  stage.innerHTML = svg;
  const root = stage.querySelector('svg');
  if (!root) return svg;

  document.body.append(stage);
  for (const shape of root.querySelectorAll(SHAPES)) {
    if (getComputedStyle(shape).fill === 'none') shape.setAttribute('fill', 'none');
  }
  stage.remove();
  // Else the arrowheads of a lit line grow with its width.
  for (const marker of root.querySelectorAll('marker:not([markerUnits])')) {
    marker.setAttribute('markerUnits', 'userSpaceOnUse');
  }
  for (const link of root.querySelectorAll('a')) {
    link.setAttribute('target', '_blank');
    link.setAttribute('rel', 'noopener noreferrer');
  }
  root.style.background = PAPER;
  root.style.borderRadius = '8px';
  return new XMLSerializer().serializeToString(root);
}
