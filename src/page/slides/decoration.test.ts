import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { eventually } from '../../shared/eventually.fixture.ts';
import { setDiagramRenderer } from '../diagrams/renderer.ts';
import { highlightSlideHtml } from './decoration.ts';

const render = vi.fn();

let container: HTMLElement;
beforeEach(() => {
  setDiagramRenderer({ render });
  container = document.createElement('div');
  document.body.append(container);
});
afterEach(() => container.remove());

const lit = () => [...container.querySelectorAll('.qo-lit')].map((element) => element.textContent?.trim());

it('lights the blocks that hold the phrase themselves', () => {
  container.innerHTML =
    '<blockquote><p>甲</p></blockquote><table><tr><td>甲</td><td>乙</td></tr></table>' +
    '<ul><li>外<ul><li>甲内</li></ul></li></ul><p>丙</p>';
  highlightSlideHtml(container, [['甲'], ['丙']], 0);
  expect(lit()).toEqual(['甲', '甲乙', '甲内']);
  highlightSlideHtml(container, [['甲'], ['丙']], 1);
  expect(lit()).toEqual(['丙']);
  highlightSlideHtml(container, [['甲'], ['丙']], -1);
  expect(lit()).toEqual([]);
});

it('lights the item of a list that is quoted with its number', () => {
  container.innerHTML = '<ol start="3"><li>甲</li><li>乙</li></ol>';
  highlightSlideHtml(container, [['4. 乙']], 0);
  expect(lit()).toEqual(['乙']);
  container.innerHTML = '<ol><li><p>甲</p></li><li><p>乙</p><p>丙</p></li></ol>';
  highlightSlideHtml(container, [['2. 乙']], 0);
  expect(lit()).toEqual(['乙']);
});

it('draws ASCII blocks, leaves code alone, and lights single lines', () => {
  container.innerHTML = '<pre><code>┌甲┐\n└乙┘\n</code></pre><pre><code class="language-js">甲</code></pre>';
  highlightSlideHtml(container, [['乙']], -1);
  highlightSlideHtml(container, [['乙']], 0);
  expect(container.querySelectorAll('.qo-ascii-line')).toHaveLength(2);
  expect(container.querySelector('.is-lit')?.textContent).toBe('└乙┘');
  expect(container.querySelector('code.language-js')).not.toBeNull();
  expect(lit()).toEqual([]);
});

it.each([
  ['mid = x2', ['mid = x**2']],
  ['a == b:\n  return a', ['if a == b:', '  return a']],
  ['search', []],
])('lights the lines of a program on which %j stands', (phrase, lines) => {
  container.innerHTML =
    '<pre><code class="language-py">mid = x**2\nif a == b:\n  return a\nreturn &lt;b&gt;\n</code></pre>';
  const text = container.textContent;
  highlightSlideHtml(container, [['return']], 0);
  highlightSlideHtml(container, [[phrase]], 0);
  const marked = [...container.querySelectorAll('.qo-lit, .is-lit')].map((element) => element.textContent);
  expect(marked).toEqual(lines);
  expect(container.textContent).toBe(text);
});

const mermaid = (code: string) => `<pre><code class="language-mermaid">${code}\n</code></pre>`;

it('shows a note while a diagram is drawn, then the diagram as the latest step lights it', async () => {
  let finish: (result: { svg: string }) => void = () => {};
  render.mockReturnValue(new Promise((resolve) => (finish = resolve)));
  container.innerHTML = mermaid('flowchart');
  highlightSlideHtml(container, [['A'], ['B']], 0);
  highlightSlideHtml(container, [['A'], ['B']], 1);
  expect(container.textContent).toBe('示意图绘制中…');
  finish({ svg: '<svg><g id="A"><rect/></g><g id="B"><rect/></g></svg>' });
  await eventually(() => expect(container.querySelector('svg')).not.toBeNull());
  const styles = [...container.querySelectorAll('rect')].map((rect) => rect.getAttribute('style') ?? '');
  expect(styles.map((style) => style.includes('#ffc93c'))).toEqual([false, true]);
});

it('draws from top to bottom what a narrow page would cut off at the right', async () => {
  render.mockImplementation(async (_, code: string) => {
    const [width, height] = code.includes('LR') ? [900, 50] : [90, 500];
    return { svg: `<svg width="${width}" height="${height}"><text>${code.split(' ')[1]}</text></svg>` };
  });
  const drawnAt = async (width: number) => {
    container.innerHTML = mermaid('flowchart LR ;A--&gt;B');
    const place = vi.spyOn(HTMLElement.prototype, 'clientWidth', 'get').mockReturnValue(width);
    highlightSlideHtml(container, null, -1);
    await eventually(() => expect(container.querySelector('svg')).not.toBeNull());
    place.mockRestore();
    return container.querySelector('text')!.textContent;
  };
  expect([await drawnAt(360), await drawnAt(800)]).toEqual(['TB', 'LR']);
});

it('shows the source of a diagram that failed, as text', async () => {
  render.mockRejectedValue(new Error('bad'));
  container.innerHTML = mermaid('A &lt;b&gt;') + mermaid('A &lt;b&gt;');
  highlightSlideHtml(container, null, -1);
  await eventually(() => expect(container.querySelectorAll('.qo-diagram-fallback')).toHaveLength(2));
  highlightSlideHtml(container, null, -1);
  expect(container.querySelector('.qo-diagram-fallback')?.textContent).toBe('示意图没画成，下面是原文A <b>');
});
