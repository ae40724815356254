/*
 * Checks which marks in a text count as math and how the formulas then read. The Markdown tables
 * run whole strings through renderMathAsText, so all its passes act on each row together; the
 * LaTeX table tests the converter and the spacing step without any search for marks. Two further
 * tests guard time and stack depth on input that no real text would contain.
 */
import { describe, expect, it } from 'vitest';
import { latexToUnicode, tidyMathSpacing } from './latex.ts';
import { renderMathAsText } from './mathText.ts';

describe('math in Markdown', () => {
  // Rows are pairs of input and result. Many put a formula beside code, a price or a unit, because
  // the few characters around a span help decide whether it is one.
  it.each([
    ['no math  \n\n\n\nkept ', 'no math  \n\n\n\nkept '],
    ['面积 $x^2$，`$x^2$`', '面积 x²，`$x^2$`'],
    ['```\n$x^2$\n```\n\\(a_1\\)', '```\n$x^2$\n```\na₁'],
    ['`a```$x^2$```b` $x^2$', '`a```$x^2$```b` x²'],
    ['票价 $5-$10，公式 $x^2$', '票价 $5-$10，公式 x²'],
    ['$5 和 $10', '$5 和 $10'],
    ['\\$5 到 \\$10', '\\$5 到 \\$10'],
    ['上$$E=mc^2$$下', '上\n\nE = mc²\n\n下'],
    ['甲$$ $$乙', '甲乙'],
    ['\\[a\\]', 'a'],
    ['未完 \\[ $$ \\(', '未完 \\[ $$ \\('],
    ['$10^3$kg，$25^\\circ$C，$3\\mu$m，"$x^2$"', '10³kg，25∘C，3μm，"x²"'],
    ['当$x>0$时$ x^2 $(平方)，$a-b$(差)', '当x > 0时x²(平方)，a-b(差)'],
    ['\\(\\Delta x\\)/\\(t\\)，\\(x\\)/2，\\(\\alpha\\|xy\\|\\)', 'Δx/t，x/2，α∣xy∣'],
    ['\\(\\begin{matrix}1&2\\\\3&4\\end{matrix}\\)', '1 2 3 4'],
    ['"$x>0$"是"\\(x^2>0\\)"的条件，则$x=$____，$y=$( )', '"x > 0"是"x² > 0"的条件，则x =____，y =( )'],
    ['距离$x$($\\mathrm{m}$)，so $$\nx=1\n$$', '距离$x$(m)，so\n\nx = 1'],
    ['电压$U=220$V，$v=3$m/s，H$_2$O，直线$y=kx$(k≠0)', '电压U = 220V，v = 3m/s，H₂O，直线y = kx(k≠0)'],
    ['设 $ v = \\frac{\\text{路程}}{t} $，$$ 利润 = 收入 - 成本 $$', '设 v = 路程/t，\n\n利润 = 收入 - 成本'],
    ["\\(f\\)'s zero", "f's zero"],
    ['速度是 3 m/\\(s^2\\)，\\(CO_2\\)/水，\\(x\\)/y，求$x^2 $的值', '速度是 3 m/s²，CO₂/水，x/y，求x²的值'],
    ['边长$a+b$cm，Na$^+$K$^+$泵，$y=x+a$(ab为常数)', '边长a+bcm，Na⁺K⁺泵，y = x+a(ab为常数)'],
    ["A.$AB=CD$B.$y=2x$C.$ m=5 $kg，$y=s''$", "A.AB = CDB.y = 2xC.m = 5kg，y = s''"],
    ['变量 $A、转义 \\( 和公式 $x^2$、\\(a_1\\)', '变量 $A、转义 \\( 和公式 x²、a₁'],
    ['echo $$ 给出进程号。$$a_1$$', 'echo $$ 给出进程号。\n\na₁'],
  ])('%j', (text, expected) => expect(renderMathAsText(text)).toBe(expected));

  // The input is its own expected result. Every row holds a backslash or a dollar sign and so also
  // goes through the final clean-up: a row with trailing blanks would fail even if no mark were
  // touched.
  it.each([
    '$LANG 是 zh_CN.UTF-8。他执行 LANG=en_US.UTF-8 ls -l，接着输入 echo $LANG。',
    'PATH=$HOME/bin:$PATH，$(date +%F)-$(hostname)，"$a-b/$@"',
    'pi@pi:~$后面输入 cd /tmp，显示 pi@pi:/tmp$',
    '先 $ cd a-b 再 $ ls',
    '$ PS1=a\nb $ ls',
    'echo $$; kill -9 $$，/proc/$$/fd 和 /tmp/$$.log',
    'find . \\( -name a -o -name b \\) -print',
    "PS1='\\[\\e[32m\\]\\u\\[\\e[0m\\]\\$ '",
    'Makefile 里的 $<、$^ 和 $@',
    '$total=$price*$n; $$name=1; $$other=2; "{$a}_{$b}"',
    'if ($s =~ /^(\\w+)$/) { $h{a}=$h{b}; print "$1-$2\\n"; }',
    'grep { !$seen{$_}++ } @a; $s !~ /^$name$/; tmp=/tmp/a.$$; rm $tmp /tmp/b.$$',
    's/\\([a-z]*\\) \\([0-9]*\\)/\\2-\\1/',
    "grep '\\(jpg\\|png\\)$'，grep '\\[a_b\\]'，x\\(ab\\)\\1",
    '\\(\\d{3}\\)-\\d+，a$|^b$，行尾 /a$/，空行 /^$/',
    'LaTeX 的公式写在 $$ 和 $$、\\( 和 \\) 或 \\[ 和 \\] 之间',
    "expr \\( 1 + 2 \\) \\* 3，sed 's/.*\\(ERROR\\).*/\\1/'",
    '$5/月，$10/年，US$5-8 或 HK$40-60',
  ])('leaves the program or price %j as it is', (text) => expect(renderMathAsText(text)).toBe(text));

  it.each(['\\[ \\( $$ ``` ', '\\) 水 ', '$ a', '-'])('reads a long text of "%s" in one pass', (marks) => {
    const before = process.cpuUsage();
    // The outer pair gives the repeated marks a closing end far away. The result is dropped, as
    // only the cost matters.
    renderMathAsText(`\\( ${marks.repeat(50_000)} $x\\)`);
    // Microseconds, so two seconds of processor time. Waiting for a busy computer does not count,
    // but a search to the end from each of 50,000 marks would.
    expect(process.cpuUsage(before).user).toBeLessThan(2_000_000);
  });
});

describe('LaTeX', () => {
  // Both steps run in the order used for real formulas: "\left( x \right)" first becomes "( x )",
  // and only the spacing step makes it "(x)".
  it.each([
    ['\\frac{a+b}{2}', '(a+b)/2'],
    ['\\frac12', '1/2'],
    ['\\sqrt[3]{x}', '³√x'],
    ['\\sqrt x', '√x'],
    ['\\binom{n}{k}', '(n, k)'],
    ['\\alpha x', 'αx'],
    ['\\sin x', 'sin x'],
    ['\\mathbb{R1}', 'ℝ𝟙'],
    ['\\mathbb{Ab}', '𝔸𝕓'],
    ['\\foo\\', 'foo'],
    ['a \\equiv b \\pmod{n}', 'a ≡ b (mod n)'],
    ['\\left( x \\right)', '(x)'],
    ['\\begin{cases}a & b\\\\c\\end{cases}', 'a b c'],
    ['\\text{若 } x\\in\\{1,2\\}', '若 x ∈ {1,2}'],
    ['x_{n+1}^𝑘', 'xₙ₊₁𝑘'],
  ])('%s', (latex, text) => expect(tidyMathSpacing(latexToUnicode(latex))).toBe(text));

  it('survives nesting beyond the stack', () => {
    // Levels 0 to 8 each consume one "^{"; the tenth call returns the rest unread, so the marks
    // must still be there.
    expect(latexToUnicode('^{'.repeat(20_000))).toContain('^{');
  });
});
