/** Math spans of a Markdown text, written out as Unicode. */
import { latexToUnicode, tidyMathSpacing } from './latex.ts';

const MATH_PLACEHOLDER_MARK = '\0';
const MATH_CHARACTER = /[\\^_{}=<>/*+\-≈≡≤≥≠×÷√∑∏∞]/;

export function renderMathAsText(text: string | null | undefined): string {
  if (!text) return '';
  if (!text.includes('\\') && !text.includes('$')) return text;

  const code: string[] = [];
  const restore = (marked: string) =>
    marked.replace(/\0(\d+)\0/g, (mark, index) => code[Number(index)] ?? mark);
  const protect = (span: string) => {
    // Backticks on one line can enclose a fence that is protected already.
    code.push(restore(span));
    return `${MATH_PLACEHOLDER_MARK}${code.length - 1}${MATH_PLACEHOLDER_MARK}`;
  };

  // A mark in the text itself would stand for code that lies elsewhere, as often as it is repeated.
  let out = text.replaceAll(MATH_PLACEHOLDER_MARK, '');
  out = replaceSpans(out, '```', '```', 0, (_, span) => protect(span));
  out = out.replace(/`[^`\n]*`/g, protect);
  out = replaceSpans(out, '$$', '$$', 0, displayMath);
  out = replaceSpans(out, '\\[', '\\]', 1, displayMath);
  out = replaceSpans(out, '\\(', '\\)', 0, inlineMath);
  out = out.replace(/\$([^$\n]+)\$(\d?)/g, (span, inside: string, digit: string) =>
    // A digit right after the closing sign means two prices, as in "$5-$10".
    digit || !MATH_CHARACTER.test(inside) ? span : inlineMath(inside, span),
  );
  out = out
    .replace(/(?<![ \t])[ \t]+$/gm, '')
    .replace(/\n{3,}/g, '\n\n')
    .replace(/^\n+/, '')
    .trimEnd();
  return restore(out);
}

/** Display math always stands as a paragraph of its own. */
function displayMath(inside: string): string {
  const latex = inside.trim();
  return latex ? `\n\n${tidyMathSpacing(latexToUnicode(latex))}\n\n` : '';
}

function inlineMath(inside: string, span: string): string {
  const latex = inside.trim();
  return latex ? tidyMathSpacing(latexToUnicode(latex)) : span;
}

/**
 * Replaces every span from an opening mark to the next closing one. A pattern would look for the missing end of each
 * unclosed mark again and again.
 */
function replaceSpans(
  text: string,
  open: string,
  close: string,
  minInside: number,
  replace: (inside: string, span: string) => string,
): string {
  let out = '';
  let done = 0;
  for (;;) {
    const start = text.indexOf(open, done);
    const inside = start + open.length;
    const end = start < 0 ? -1 : text.indexOf(close, inside + minInside);
    if (end < 0) return out + text.slice(done);
    out += text.slice(done, start) + replace(text.slice(inside, end), text.slice(start, end + close.length));
    done = end + close.length;
  }
}
