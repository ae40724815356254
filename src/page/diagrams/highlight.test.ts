import { describe, expect, it } from 'vitest';
import { renderDiagram } from './cache.ts';
import { highlightDiagramSvg, highlightedDiagramDataUrl, highlightSvgText } from './highlight.ts';
import { setDiagramRenderer } from './renderer.ts';

const FILL = 'fill:#ffc93c;stroke:#d99a06;transition:fill .4s ease,stroke .4s ease';
/** Letters on a lit box can be read in both themes. */
const INK = 'fill:#2c2842;transition:fill .4s ease,stroke .4s ease';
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
    expect(lit(inner, '深处')).toEqual([null, FILL, INK]);
    expect(lit('<text id="x">任务</text>', '任务')).toEqual([
      'fill:#d99a06;transition:fill .4s ease,stroke .4s ease',
    ]);
  });

  it('a node by a label that was broken at a blank', () => {
    const label = '<text><tspan>合成</tspan><tspan>ATP 和糖</tspan></text>';
    expect(lit(`<g id="x"><rect/>${label}</g>`, '合成 ATP')).toEqual([FILL, INK]);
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

it('draws a picture in the colours of the theme', async () => {
  const svg =
    '<svg><rect fill="#f1eafc"/><rect style="fill: rgb(241, 234, 252)"/><rect fill="#123456"/></svg>';
  setDiagramRenderer({ render: async () => ({ svg, diagramType: 'graph' }) });
  await renderDiagram('graph themed');
  const colors = () =>
    decodeURIComponent(highlightedDiagramDataUrl('graph themed', null)!).match(/(?<=<rect.*?)#\w{6}/g);
  expect(colors()).toEqual(['#f1eafc', '#f1eafc', '#123456']);
  const page = document.documentElement;
  page.dataset.theme = 'dark';
  page.style.setProperty('--diagram-fill', '#372c5e');
  expect(colors()).toEqual(['#372c5e', '#372c5e', '#123456']);
  page.removeAttribute('style');
  delete page.dataset.theme;
});

it('leaves text alone that is no XML', () => {
  expect(highlightSvgText('<svg><p></svg>', { now: ['a'] })).toBe('<svg><p></svg>');
});
