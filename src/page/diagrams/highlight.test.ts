import { describe, expect, it } from 'vitest';
import { highlightDiagramSvg, highlightSvgText } from './highlight.ts';

const FILL = 'fill:#ffc93c;stroke:#d99a06;transition:fill .4s ease,stroke .4s ease';
const STROKE = 'stroke:#d99a06;stroke-width:2.5;transition:fill .4s ease,stroke .4s ease';

function drawing(inside: string): SVGElement {
  const element = document.createElement('div');
  element.innerHTML = `<svg id="root">${inside}</svg>`;
  return element.querySelector('svg')!;
}

/** The style of every shape and text after lighting one phrase. */
function lit(inside: string, phrase: string): (string | null)[] {
  const root = drawing(inside);
  highlightDiagramSvg(root, { now: [phrase] });
  return [...root.querySelectorAll('rect, path, line, text')].map((element) => element.getAttribute('style'));
}

describe('what a phrase lights in a diagram', () => {
  it('a node by its name, and not its namesake', () => {
    expect(lit('<g id="f-A-0"><rect/></g><g id="f-AB-1"><rect/></g>', 'A')).toEqual([FILL, null]);
  });

  it('a group by its own label, not by that of a named part', () => {
    const inner = '<g id="x"><rect/><g id="y"><rect/><text>深处</text></g></g>';
    expect(lit(inner, '深处')).toEqual([null, FILL, null]);
    expect(lit('<text id="x">任务</text>', '任务')).toEqual([
      'fill:#d99a06;transition:fill .4s ease,stroke .4s ease',
    ]);
  });

  it('lines along their length', () => {
    expect(lit('<path id="A" fill="none"/><path id="A" style="fill: none"/><line id="A"/>', 'A')).toEqual([
      STROKE,
      `fill: none;${STROKE}`,
      STROKE,
    ]);
  });

  it('nodes that the diagram coloured itself', () => {
    const [style] = lit('<rect id="A" style="fill:#f96 !important"/>', 'A');
    expect(style).toContain('fill:#ffc93c !important');
  });
});

it('goes back to the diagram as rendered', () => {
  const root = drawing('<g id="A"><rect style="opacity:1"/><rect/></g>');
  const before = root.outerHTML;
  highlightDiagramSvg(root, { now: ['A'] });
  highlightDiagramSvg(root, { now: ['A'] });
  expect(root.outerHTML).not.toBe(before);
  highlightDiagramSvg(root, null);
  expect(root.outerHTML).toBe(before);
});

it('leaves text alone that is no XML', () => {
  expect(highlightSvgText('<svg><p></svg>', { now: ['a'] })).toBe('<svg><p></svg>');
});
