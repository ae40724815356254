import { afterEach, describe, expect, it, vi } from 'vitest';
import { markdownTokens } from './parser.ts';
import { renderMarkdown } from './render.ts';

afterEach(() => vi.unstubAllGlobals());

function rendered(text: string): HTMLElement {
  const element = document.createElement('div');
  element.innerHTML = renderMarkdown(text);
  return element;
}

describe('bold beside Chinese text', () => {
  it.each([
    ['**注意：**不要', '<strong>注意：</strong>不要'],
    ['前**“引*用*”**后', '前<strong>“引<em>用</em>”</strong>后'],
    ['甲** 乙**丙', '甲** 乙**丙'],
    ['a**b**c', 'a<strong>b</strong>c'],
  ])('%s', (text, html) => expect(renderMarkdown(text).trim()).toBe(`<p>${html}</p>`));

  it('gives the canvas the same tokens', () => {
    const [paragraph] = markdownTokens('**注意：**不要');
    expect(paragraph).toMatchObject({
      tokens: [{ type: 'strong', tokens: [{ text: '注意：' }] }, { text: '不要' }],
    });
  });
});

describe('what reaches the page', () => {
  it.each([
    ['a script', '<script>alert(1)</script>'],
    ['a handler', '<img src="x" onerror="alert(1)">'],
    ['a script address', '[x](javascript:alert(1))'],
    ['a script address in disguise', '<a href="java&#10;script:alert(1)">x</a>'],
    ['a cover over the page', '<div style="position:fixed;inset:0" class="overlay" id="app">x</div>'],
    ['a style sheet', 'x <style>*{display:none}</style>'],
    ['a frame', '<iframe srcdoc="<script>alert(1)</script>"></iframe>'],
    ['a form', '<form action="//x"><input type="submit"></form>'],
  ])('never %s', (_, text) => {
    const element = rendered(text);
    expect(
      element.querySelector('script, style, iframe, form, [onerror], [style], [class], [id], a[href]'),
    ).toBeNull();
  });

  it('has tables, code with its language, and links that open outside', () => {
    const element = rendered(
      '|a|\n|:-:|\n|b|\n\n```js\n<b>\n```\n\n[x](https://e.org/?a=1&b=2)\n\n- [x] done',
    );
    expect(element.querySelector('td')?.getAttribute('align')).toBe('center');
    expect(element.querySelector('code.language-js')?.textContent).toBe('<b>\n');
    expect(element.querySelector('a')?.outerHTML).toBe(
      '<a href="https://e.org/?a=1&amp;b=2" target="_blank" rel="noopener noreferrer">x</a>',
    );
    expect(element.querySelector<HTMLInputElement>('input[type=checkbox]')?.disabled).toBe(true);
  });

  it('has pasted pictures, at the address that the page can load', () => {
    const source = (text: string) => rendered(text).querySelector('img')?.getAttribute('src');
    expect(source('![图](app-image://local/a.png#8x4)')).toBe('app-image://local/a.png#8x4');
    expect(source('![](/images/b.png)')).toBe('/images/b.png');
    vi.stubGlobal('__QUORVANTILE_WEB__', true);
    expect(source('![图](app-image://local/a.png#8x4)')).toBe('/images/a.png#8x4');
    expect(source('![图](<app-image://local/a b.png>)')).toBe('/images/a%20b.png');
  });
});

it('calls no foreign address for the words of a talk', () => {
  const text =
    '![图](https://a.test/?q=1) <img srcset="https://a.test/2 2x"> <input type="image" src="https://a.test/5"> ![](/images/b.png)\n\n<table background="//a.test/3"><tr><td background="//a.test/4">甲</table>';
  const element = document.createElement('div');
  element.innerHTML = renderMarkdown(text, { isTalk: true });
  expect(element.querySelector('a')?.outerHTML).toBe(
    '<a href="https://a.test/?q=1" target="_blank" rel="noopener noreferrer">图</a>',
  );
  expect(element.innerHTML.match(/a\.test/g)).toHaveLength(1);
  expect(element.querySelector('img[src]')?.getAttribute('src')).toBe('/images/b.png');
  expect(rendered(text).querySelector('img')?.getAttribute('src')).toBe('https://a.test/?q=1');
});

it('keeps single line breaks on request', () => {
  expect(renderMarkdown('a\nb')).not.toContain('<br>');
  expect(renderMarkdown('a\nb', { breaks: true })).toContain('<br>');
  expect(renderMarkdown(null)).toBe('');
});

it.each([
  ['# 备份所有 txt\ncp *.txt ~/old', '<p># 备份所有 txt<br>cp *.txt ~/old</p>'],
  ['甲\n===\n---\n# 乙\n| a | b |\n|---|---|', '<p>甲<br>===<br>---<br># 乙<br>| a | b |<br>|---|---|</p>'],
  ['    def __old__(*a):\n        return a*2', '<p>    def __old__(*a):<br>        return a*2</p>'],
  ['tar \\\n  -x', '<p>tar \\<br>  -x</p>'],
  [`ls${' '.repeat(40)}# 列出`, `<p>ls${' '.repeat(40)}# 列出</p>`],
  ['#include <stdio.h>', '<p>#include &lt;stdio.h&gt;</p>'],
  ['s/\\(a\\)/&lt;/ **甲** ~~x~~ f[i](x)', '<p>s/\\(a\\)/&amp;lt;/ **甲** ~~x~~ f[i](x)</p>'],
  ['[1]: https', '<p>[1]: https</p>'],
  ['看 `a_b`：\n```\n__x__\n```', '<p>看 <code>a_b</code>：</p><pre><code>__x__\n</code></pre>'],
  ['> 引\n\n问\n- 一\n- 二', '<blockquote><p>引</p></blockquote><p>问</p><ul><li>一</li><li>二</li></ul>'],
])('leaves what a learner has typed as %j', (text, html) => {
  const element = document.createElement('div');
  element.innerHTML = renderMarkdown(text, { isTyped: true });
  expect(element.innerHTML.replace(/>\n+(?=<|$)/g, '>')).toBe(html);
});

it('draws the links that a learner has typed', () => {
  const element = document.createElement('div');
  element.innerHTML = renderMarkdown('[书](https://e.org/a) https://e.org/b_c_d', { isTyped: true });
  const links = [...element.querySelectorAll('a')].map((link) => `${link.textContent} ${link.href}`);
  expect(links).toEqual(['书 https://e.org/a', 'https://e.org/b_c_d https://e.org/b_c_d']);
});

it('loses no bold word and no line break in a paragraph full of them', () => {
  const lines = Array.from({ length: 500 }, (_, index) => `**词${index}**：意思  `);
  const element = rendered(lines.join('\n'));
  expect(element.querySelectorAll('p strong')).toHaveLength(500);
  expect(element.querySelectorAll('p br')).toHaveLength(499);
});

it('shows what is nested too deep as text', () => {
  expect(rendered(`${'> '.repeat(5_000)}甲`).textContent).toContain('甲');
  const list = Array.from({ length: 100 }, (_, level) => `${'  '.repeat(level)}- 第${level}层`).join('\n');
  expect(rendered(list).textContent).toContain('第99层');
  const element = rendered(`${'<div><b>'.repeat(500)}乙`);
  expect(element.textContent).toContain('乙');
  expect(element.querySelector('div '.repeat(50))).toBeNull();
});
