import { describe, expect, it } from 'vitest';
import { firstHeadingText, htmlToText } from './htmlToText.ts';

describe('htmlToText', () => {
  it.each([
    ['<p>甲</p><p>乙</p>', '甲\n乙'],
    ['甲<BR />乙<br>丙', '甲\n乙\n丙'],
    ['<tr><td>温度</td><td>25</td></tr><tr><td>时间</td></tr>', '温度 25 \n时间'],
    ['一<script type="a">if (a<b) p("</p>")</script >二<style>p{}</style>三', '一 二 三'],
    // Books in XML close an empty script at once; what follows is text.
    ['<script src="a.js"/><p>正文</p><script></script>', '正文'],
    ['<script>永远不结束<p>还有</p>', '永远不结束还有'],
    ['A&nbsp;&amp;lt; &quot;B&#39; &copy;', 'A < "B\' &copy;'],
    ['<h1>题</h1>\n\n\n\n<div>a  \t b</div>', '题\n\na b'],
    ['a < b', 'a < b'],
  ])('turns %j into %j', (html, text) => {
    expect(htmlToText(html)).toBe(text);
  });

  // Any way back over the text would take hours.
  it.each([
    ['brackets without an end', '<'.repeat(1e6), 1e6],
    ['scripts without an end', '<script>a'.repeat(2e5), 2e5],
    ['blanks in a tag and behind it', `<br${' '.repeat(5e5)}/>${' '.repeat(5e5)}a`, 1],
    ['headings without an end', '<h1>a'.repeat(2e5), 2e5],
  ])('reads %s in one pass', (_, html, length) => {
    expect(htmlToText(html)).toHaveLength(length);
    expect(firstHeadingText(html)).toBe('');
  });
});

it.each([
  ['<p>序</p><H2 class="a">第二章<br/>光<em>反应</em> &amp; 热</H2><h1>后</h1>', '第二章 光 反应 & 热'],
  ['<h4>小标题</h4>', ''],
  ['<h1>没有结束', ''],
])('finds the first heading of %j', (html, title) => {
  expect(firstHeadingText(html)).toBe(title);
});
