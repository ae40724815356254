import { beforeEach, describe, expect, it, vi } from 'vitest';
import { eventually } from '../../shared/eventually.fixture.ts';
import { asciiDiagramLines, asciiLinesHtml, diagramKindOfFence, fitFontSize } from './ascii.ts';
import {
  diagramHasError,
  diagramSvg,
  diagramSvgSize,
  ensureDiagramRendered,
  onDiagramsChanged,
  renderDiagram,
} from './cache.ts';
import { installMermaidCheckResponder } from './checkResponder.ts';
import { litTermsAt, matchesWholeWord } from './lit.ts';
import { setDiagramRenderer } from './renderer.ts';
import { fixSvgSize, readSvgSize } from './svgSize.ts';

describe('which code blocks are drawings', () => {
  const box = '┌─┐';
  it.each<[string, string, string | null]>([
    ['Mermaid', 'x', 'mermaid'],
    ['mermaid title', 'x', 'mermaid'],
    ['box,wide', 'x', 'ascii'],
    ['text', 'x', null],
    ['text', box, 'ascii'],
    ['', box, 'ascii'],
    ['python', box, null],
  ])('%s: %s', (info, code, kind) => expect(diagramKindOfFence(info, code)).toBe(kind));
});

describe('drawings made of characters', () => {
  it('lose the blank lines around them only', () => {
    expect(asciiDiagramLines('\n \r\n  ┌┐ \r\n\n  └┘\n\n')).toEqual(['  ┌┐ ', '', '  └┘']);
    expect(asciiDiagramLines('\n \n')).toEqual([]);
  });

  it('shrink to their box', () => {
    expect([fitFontSize(300, 200, 13), fitFontSize(300, 10, 13), fitFontSize(100, 200, 13)]).toEqual([
      8, 6, 13,
    ]);
  });

  it('light up line by line, as text', () => {
    expect(asciiLinesHtml(['<a>', ''], { now: ['a'] })).toBe(
      '<span class="qo-ascii-line is-lit">&lt;a&gt;</span>\n<span class="qo-ascii-line"> </span>',
    );
  });
});

it('lights the phrases of the spoken step, if it has any', () => {
  const groups = [['a', ''], ['']];
  expect([0, 1, 2, -1].map((step) => litTermsAt(groups, step))).toEqual([{ now: ['a'] }, null, null, null]);
});

it('finds a node by its whole name only', () => {
  expect(['x-A-0', 'AB A', 'x-AB-0', 'BA'].map((id) => matchesWholeWord(id, 'A'))).toEqual([
    true,
    true,
    false,
    false,
  ]);
  expect(matchesWholeWord('x', '')).toBe(false);
});

describe('the size of a drawing', () => {
  it.each([
    ['<svg width="10px" height="20">', { width: 10, height: 20 }],
    ['<svg width="100%" viewBox="0 0 30 40">', { width: 30, height: 40 }],
    ["<SVG viewBox='0,0,3.5,4'>", { width: 3.5, height: 4 }],
    ['<svg viewBox="0 0 0 4">', null],
    ['<p>', null],
  ])('%s', (svg, size) => expect(readSvgSize(svg)).toEqual(size));

  it('is written onto its root', () => {
    const svg = '<svg id="a" width="100%" viewBox="0 0 3 4"><rect width="1"/></svg>';
    expect(fixSvgSize(svg)).toBe(
      '<svg id="a" viewBox="0 0 3 4" width="3" height="4"><rect width="1"/></svg>',
    );
    expect(fixSvgSize('<svg><g/></svg>')).toBe('<svg><g/></svg>');
  });
});

describe('the diagram cache', () => {
  const render = vi.fn();
  beforeEach(() => {
    render.mockReset();
    setDiagramRenderer({ render });
  });

  it('renders each text once, however often and early it is asked for', async () => {
    render.mockResolvedValue({ svg: '<svg width="3" height="4"></svg>' });
    const changed = vi.fn();
    const stop = onDiagramsChanged(changed);
    const [first, second] = await Promise.all([renderDiagram('once'), renderDiagram('once')]);
    expect(first).toBe(second);
    expect(await renderDiagram('once')).toBe(diagramSvg('once'));
    expect(diagramSvgSize('once')).toEqual({ width: 3, height: 4 });
    stop();
    await renderDiagram('once ');
    expect(new Set(render.mock.calls.map(([id]) => id)).size).toBe(2);
    expect(changed).toHaveBeenCalledTimes(1);
  });

  it('keeps the signs in boxes that the renderer drops', async () => {
    render.mockImplementation(async (_id, text: string) => ({
      svg: `<svg><text>${/\[(.*)\]/.exec(text)![1]!.replace(/[<>]/g, '')}</text></svg>`,
    }));
    expect(await renderDiagram('flowchart LR\n A["1 < f(x) -> 3"] --> B')).toContain('1 &lt; f(x) -&gt; 3');
  });

  it('does not try a broken text again', async () => {
    render.mockRejectedValue(new Error('line 1'));
    await expect(renderDiagram('broken')).rejects.toThrow('line 1');
    await expect(renderDiagram('broken')).rejects.toThrow('line 1');
    ensureDiagramRendered('broken');
    expect(diagramHasError('broken')).toBe(true);
    expect(render).toHaveBeenCalledTimes(1);
  });
});

it('tells the host whether a diagram can be read', async () => {
  setDiagramRenderer(null);
  const answers: unknown[] = [];
  let ask: (request: { id: string; code: string }) => void = () => {};
  vi.stubGlobal('desktopAPI', {
    mermaid: {
      onCheckRequest: (listener: typeof ask) => {
        ask = listener;
      },
      sendCheckResult: (answer: unknown) => answers.push(answer),
    },
  });
  installMermaidCheckResponder();
  ask({ id: 'good', code: 'flowchart LR\n  A --> B' });
  ask({ id: 'bad', code: 'flowchart LR\n  A[ --> B' });
  await eventually(() => expect(answers).toHaveLength(2));
  expect(answers).toContainEqual({ id: 'good', ok: true });
  expect(answers).toContainEqual({ id: 'bad', ok: false, error: expect.stringContaining('Parse error') });
});
