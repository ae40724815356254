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
    ['<script>永远不结束<p>还有</p>', '永远不结束\n还有'],
    ['A&nbsp;&amp;lt; &quot;B&#39; &copy;', 'A &lt; "B\' ©'],
    [
      '&#8220;光&#x201D;&#151;&hellip; Pho&shy;to &pi; &Omega; &yuml; &ne; &apos; &#x110000; &toString;',
      "“光”—… Photo π Ω ÿ ≠ ' &#x110000; &toString;",
    ],
    ['<h1>题</h1>\n\n\n\n<div>a  \t b</div>', '题\n\na b'],
    ['a < b', 'a < b'],
    // The file's own lines.
    [
      '<p>植物用\n  光，把\n<em>水</em>\n变成 糖。\nLeaves\neat\nlight.</p>',
      '植物用光，把水变成 糖。 Leaves eat light.',
    ],
    ['<h2>第二节\n氧气</h2>文字\n<ul>\n <li>光\n </li>\n <li>水</li>\n</ul>', '第二节 氧气\n文字\n\n光\n水'],
    ['<p>甲</p>\n<p>&nbsp;</p>\n \n<p> </p>\n<br></br><br></br>\n<p>&nbsp; 乙</p>', '甲\n\n乙'],
    [
      '<table>\n<tr>\n<td>\n<p>温度</p>\n</td>\n<td><p>25</p><p>度</p></td>\n</tr>\n<tr>\n<td/><td><p>时间</p></td></tr></table>',
      '温度 25 度 \n时间',
    ],
    [
      '<p>步骤：</p><ol start="9"><li>光</li><li><p>水</p><p>雨</p><ol type="a"><li>冷</li><li>热</li></ol></li><li>糖</li></ol>后',
      '步骤：\n9. 光\n10. 水\n雨\n   a. 冷\n   b. 热\n11. 糖\n后',
    ],
    // Numbers of their own, headings, programs, and a list that shows none.
    [
      '<ol><li>1、光</li><li><h3>水</h3></li><li><pre>a=(1)</pre></li></ol><ol style="list-style-type:none"><li>糖</ol>',
      '1、光\n水\n3.\n```\na=(1)\n```\n糖',
    ],
    ['<td><ol><li>光</li><li><p>水</p></li></ol></td><td>3</td>', '1. 光 2. 水 3'],
    [`<td><p>${'长'.repeat(81)}</p><p>第二章</p></td>`, `${'长'.repeat(81)}\n第二章`],
  ])('turns %j into %j', (html, text) => {
    expect(htmlToText(html)).toBe(text);
  });

  const program = ['if x &gt; 0:', '    print(x)', '', 'else:', '    pass'];
  const asWritten = '```\nif x > 0:\n    print(x)\n\nelse:\n    pass\n```';
  it.each([
    ['a program', `<pre>\n${program.join('\n')}\n</pre>`, asWritten],
    [
      'one in coloured lines',
      `<pre>${program.map((line) => `<div><b>${line}</b>\n</div>`).join('')}</pre>`,
      asWritten,
    ],
    [
      'one that is marked by its blanks',
      `<p>${program.join('<br></br>').replaceAll(' ', '&nbsp;')}</p>`,
      asWritten,
    ],
    ['one from Word', `<p>${program.join('<br/>').replace(/ {4}/g, '<i>$&</i>')}</p>`, asWritten],
    ['a story with indents', '<p>他说。<br/>&nbsp;&nbsp;她走了。</p>', '他说。\n她走了。'],
    ['a story set as a program', '<pre>  他说。\n她走了。</pre>', '  他说。\n她走了。'],
  ])('keeps the lines and blanks of %s', (_, html, text) => {
    expect(htmlToText(`前${html}后`)).toBe(`前\n${text}\n后`);
  });

  // Any way back over the text would take hours.
  it.each([
    ['brackets without an end', '<'.repeat(1e6), 1e6],
    ['scripts without an end', '<script>a'.repeat(2e5), 2e5],
    ['blanks in a tag and behind it', `<br${' '.repeat(5e5)}/>${' '.repeat(5e5)}a`, 1],
    ['headings without an end', '<h1>a'.repeat(2e5), 4e5 - 1],
    ['cells in cells', '<table><tr><td>a'.repeat(1e5), 2e5 - 1],
    ['lists in lists', '<ol><li>a'.repeat(1e5), 17e5 - 31],
    ['lines of a program without an end', '<pre>a<div>'.repeat(1e5), 2e5 + 7],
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
