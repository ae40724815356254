import { describe, expect, it } from 'vitest';
import { latexToUnicode, tidyMathSpacing } from './latex.ts';
import { renderMathAsText } from './mathText.ts';

describe('math in Markdown', () => {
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
  ])('%j', (text, expected) => expect(renderMathAsText(text)).toBe(expected));

  it('reads a long text of unclosed marks in one pass', () => {
    const before = process.cpuUsage();
    renderMathAsText('\\[ \\( $$ ``` '.repeat(50_000));
    expect(process.cpuUsage(before).user).toBeLessThan(2_000_000);
  });
});

describe('LaTeX', () => {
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
    expect(latexToUnicode('^{'.repeat(20_000))).toContain('^{');
  });
});
